#pragma once

class Grid;
class QWidget;
class Session;

// 收款对账单: what was taken by each tender since the last one was printed. Each run is written down with its period.
void printReconciliation(QWidget *at, Session &session, const Grid &tenders);
void designReconciliation(QWidget *at, Session &session, const Grid &tenders);
