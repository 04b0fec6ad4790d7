#pragma once

class QWidget;
class Session;

QWidget *slipMonitor(Session &session); // every slip ever priced; the way to the payment
QWidget *slipManager(Session &session); // those that wait: a stopped one may be taken up again
