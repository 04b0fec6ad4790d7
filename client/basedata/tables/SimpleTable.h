#pragma once

#include <QList>
#include <QStringList>

class Dataset;
class Session;

// A small table of master data, told by the registry alone: its key, code and name in tblist, its fields in zilfld.
class SimpleTable
{
public:
    struct Column
    {
        QString name;
        QString caption;
        int width;
        bool isRequired;
        QStringList values; // no others may stand there
        bool isTyped; // money and points aren't
    };

    SimpleTable(Session &session, const QString &name); // refuses when it isn't registered

    const QString &name() const { return m_name; }
    const QString &caption() const { return m_caption; }
    const QString &keyColumn() const { return m_key; }
    const QString &codeColumn() const { return m_code; }
    const QList<Column> &columns() const { return m_columns; }
    void storeWidth(const QString &column, int width) const;

    // --- its rows that are in use ---
    void openAll(Dataset &rows) const;
    void openFound(Dataset &rows, const QStringList &columns, const QString &part) const; // in any of them
    // New rows get their key and code, typed ones are checked.
    void prepare(Dataset &rows) const;
    QString missing(const Dataset &rows) const; // the first column that the current one lacks
    void checkTyped(Dataset &rows) const; // the checks alone, for rows that a window has opened by itself
    void remove(const Dataset &rows) const; // the current one

private:
    QString nextCode() const;
    bool isFree(const QString &code, const QString &ownId = {}) const;

    Session &m_session;
    QString m_name, m_caption, m_key, m_code, m_nameColumn, m_series;
    QString m_listed; // columns
    QList<Column> m_columns;
};
