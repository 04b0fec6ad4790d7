#pragma once

class QWidget;
class Session;

// One account of the cash journal: money that comes in, goes out or goes to another account, and what happened today.
void openCashAccount(QWidget *at, Session &session, int account);
