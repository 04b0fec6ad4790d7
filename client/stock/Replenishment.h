#pragma once

class QWidget;
class Session;

// What a store has to order: one list for all, filled from reports of shortages, from limits and by hand.
QWidget *replenishmentCentre(Session &session);
