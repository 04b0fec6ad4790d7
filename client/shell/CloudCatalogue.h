#pragma once

#include <QStringList>

class Dataset;

// Lets the user find a record in the cloud catalogue and takes it into the row, but for these columns. `lookup` is
// CloudGet_ShangPin or CloudGet_DanWei. Refuses when the catalogue isn't to be had.
void takeFromCloud(Dataset &row, const QString &lookup, const QStringList &except);
