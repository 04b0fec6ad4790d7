#pragma once

class Dataset;
class QWidget;
class Session;

// Some drugs are sold only to people who show who they are: the head of the bill says who it was. Throws when the
// cashier leaves.
void requireBuyer(QWidget *at, Session &session, Dataset &head, const Dataset &lines);
