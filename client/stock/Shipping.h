#pragma once

class QWidget;
class Session;

// Deliveries that leave together on one vehicle.
QWidget *shippingCentre(Session &session);
