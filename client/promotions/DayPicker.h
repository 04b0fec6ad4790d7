#pragma once

#include <QWidget>

class Database;
class QCheckBox;

// Days of the month and of the week, ticked as a table keeps them.
class DayPicker : public QWidget
{
public:
    DayPicker(Database &database, const QString &table, const QString &column);

    void read();
    void store() const; // what has changed since, in the transaction of whoever stores more
    bool hasChanged() const { return !changes().isEmpty(); }

private:
    enum Kind { OfMonth = 1, OfWeek = 2 }; // youxj
    struct Day
    {
        Kind kind;
        int number;
        QCheckBox *box;
        bool isStored = false;
    };
    QWidget *makeDays(Kind kind, const QString &title, const QStringList &captions, int inRow);
    QList<Day> changes() const;

    Database &m_database;
    QString m_table, m_column;
    QList<Day> m_days;
};
