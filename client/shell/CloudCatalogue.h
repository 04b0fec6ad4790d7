#pragma once

#include <QStringList>

class Dataset;
class QWidget;

// Lets the user find a record in the cloud catalogue and takes it into the row, but for these columns. `lookup` is
// CloudGet_ShangPin or CloudGet_DanWei. Refuses when the catalogue isn't to be had.
void takeFromCloud(QWidget *at, Dataset &row, const QString &lookup, const QStringList &except);
