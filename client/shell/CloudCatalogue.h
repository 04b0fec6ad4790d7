#pragma once

#include <QStringList>

class Dataset;
class FieldGroup;
class QWidget;
class Session;

// Finds what was typed into the row in the cloud catalogue, lets the user choose, and takes the record into the row,
// but for these columns. What was typed and is different there goes only when the user agrees; without fields that is
// what the row has. `lookup` is CloudGet_ShangPin or CloudGet_DanWei. Refuses when the catalogue isn't to be had.
void takeFromCloud(QWidget *at, Session &session, Dataset &row, const QString &lookup, const QStringList &except,
    FieldGroup *fields = nullptr);
