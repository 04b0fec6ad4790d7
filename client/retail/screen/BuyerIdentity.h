#pragma once

class Dataset;
class QWidget;

// Some drugs are sold only to people who show who they are: the head of the bill says who it was. Throws when the
// cashier leaves.
void requireBuyer(QWidget *at, Dataset &head, const Dataset &lines);
