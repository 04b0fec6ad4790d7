#pragma once

class Dataset;
class QWidget;
class Session;

// 收款对账单: what was taken by each tender since the last one was printed. Each run is written down with its period.
void printReconciliation(QWidget *at, Session &session, const Dataset &tenders);
void designReconciliation(QWidget *at, Session &session, const Dataset &tenders);
