#pragma once

#include <QWidget>

class Database;
class QCheckBox;

// Days of the month and of the week, ticked as a table keeps them.
class DayPicker : public QWidget
{
public:
    DayPicker(Database &database, const QString &table, const QString &column);

    void store() const; // in the transaction of whoever stores more
    bool hasChanged() const { return m_hasChanged; } // since it was opened, or taken as stored
    void setStored() { m_hasChanged = false; }

private:
    enum Kind { OfMonth = 1, OfWeek = 2 }; // youxj
    QWidget *makeDays(Kind kind, const QString &title, const QStringList &captions, int inRow);

    Database &m_database;
    QString m_table, m_column;
    QList<QCheckBox *> m_days[3];
    bool m_hasChanged = false;
};
