#include "platform/data/RowOrder.h"

#include <QByteArrayMatcher>
#include <QCollator>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// The place of each of the rows when ordered by one column; equal values share a place.
template <class Value, class Less> QList<int> placesOf(const std::vector<Value> &values, Less less)
{
    QList<int> order(qsizetype(values.size()));
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [&](int a, int b) { return less(values[a], values[b]); });
    QList<int> places(order.size());
    int place = 0;
    for (qsizetype i = 0; i < order.size(); ++i) {
        if (i > 0 && less(values[order.at(i - 1)], values[order.at(i)]))
            ++place;
        places[order.at(i)] = place;
    }
    return places;
}

QList<int> placesIn(const QList<int> &rows, int column, const RowStore &store)
{
    const Rows::Kind kind = store.columns().at(column).kind;
    if (kind == Rows::Kind::Number || kind == Rows::Kind::Integer) {
        std::vector<double> numbers;
        numbers.reserve(rows.size());
        for (const int row : rows)
            numbers.push_back(store.raw(row, column).toDouble());
        return placesOf(numbers, std::less<double>());
    }

    std::vector<QByteArrayView> texts;
    texts.reserve(rows.size());
    bool plain = true;
    for (const int row : rows) {
        texts.push_back(store.raw(row, column));
        plain = plain && std::all_of(texts.back().begin(), texts.back().end(), [](char c) { return uchar(c) < 0x80; });
    }
    if (plain)
        return placesOf(texts, [](QByteArrayView a, QByteArrayView b) { return a.compare(b) < 0; });

    const QCollator pinyin{ QLocale(QLocale::Chinese, QLocale::China) };
    std::vector<QCollatorSortKey> keys;
    keys.reserve(rows.size());
    for (const QByteArrayView text : texts)
        keys.push_back(pinyin.sortKey(QString::fromUtf8(text)));
    return placesOf(keys, std::less<QCollatorSortKey>());
}

} // namespace

QList<int> sortedRows(const QList<int> &rows, const QList<SortKey> &keys, const RowStore &store)
{
    struct Places
    {
        QList<int> of;
        bool descending;
    };
    std::vector<Places> places;
    for (const SortKey &key : keys)
        if (const int column = store.column(key.column); column >= 0)
            places.push_back({ placesIn(rows, column, store), key.order == Qt::DescendingOrder });
    if (places.empty())
        return rows;

    QList<int> order(rows.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
        for (const Places &column : places)
            if (column.of.at(a) != column.of.at(b))
                return column.descending ? column.of.at(a) > column.of.at(b) : column.of.at(a) < column.of.at(b);
        return false;
    });
    QList<int> sorted;
    sorted.reserve(rows.size());
    for (const int at : std::as_const(order))
        sorted.append(rows.at(at));
    return sorted;
}

void TextFilter::join(const RowStore &store, int rowCount)
{
    QList<int> columns;
    for (const QString &name : std::as_const(m_columns))
        if (const int column = store.column(name); column >= 0)
            columns += column;
    m_joined.clear();
    m_starts.clear();
    m_starts.reserve(rowCount + 1);
    for (int row = 0; row < rowCount; ++row) {
        m_starts.append(m_joined.size());
        for (const int column : std::as_const(columns)) {
            const QByteArrayView text = store.raw(row, column);
            m_joined.append(text.data(), text.size());
            m_joined.append('\n');
        }
    }
    m_starts.append(m_joined.size());
    m_joined = std::move(m_joined).toLower(); // Chinese has no capitals
}

QList<bool> TextFilter::matches(const RowStore &store, int rowCount)
{
    if (m_starts.size() != rowCount + 1)
        join(store, rowCount);
    QList<bool> found(rowCount, false);
    const QByteArrayMatcher text(m_text.toUtf8().toLower());
    for (qsizetype at = text.indexIn(m_joined); at >= 0;) {
        const auto behind = std::upper_bound(m_starts.cbegin(), m_starts.cend(), at);
        found[behind - m_starts.cbegin() - 1] = true;
        at = behind == m_starts.cend() ? -1 : text.indexIn(m_joined, *behind);
    }
    return found;
}
