#pragma once

#include "platform/data/RowStore.h"

struct SortKey
{
    QString column;
    Qt::SortOrder order = Qt::AscendingOrder;
};

// Numbers by value, codes by their characters, Chinese by pinyin. Equal rows keep their order.
QList<int> sortedRows(const QList<int> &rows, const QList<SortKey> &keys, const RowStore &store);

// Finds rows by a part of their text, in any letter case. Each row's searched columns are joined once, since people
// expect an answer at every key.
class TextFilter
{
public:
    TextFilter(const QString &text, const QStringList &columns)
        : m_columns(columns)
    {
        setText(text);
    }

    const QStringList &columns() const { return m_columns; }
    const QString &text() const { return m_text; }
    void setText(const QString &text) { m_text = text.trimmed(); }
    void forget() { m_starts.clear(); } // the rows have changed

    // Which rows contain the text, by row number.
    QList<bool> matches(const RowStore &store, int rowCount);

private:
    void join(const RowStore &store, int rowCount);

    QStringList m_columns;
    QString m_text;
    QByteArray m_joined;
    QList<qsizetype> m_starts;
};
