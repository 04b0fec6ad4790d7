#pragma once

#include <QList>
#include <QString>
#include <QVariant>
#include <functional>
#include <memory>

struct ReportData;

// Where a text stands while it is printed: the current row of each source, the rows that sums run over, the page.
struct ReportScope
{
    struct Place
    {
        int row = 0; // of the source
        int number = 0; // of the row as it is printed, from 1
        QList<int> rows; // sums run over these, from `from` until before `to`
        int from = 0;
        int to = 0;
    };

    QList<Place> places; // one a source
    int nearest = 0; // the source that names without one belong to
    bool inRow = false; // a column wins over a variable of the same name
    int page = 1;
    int pages = 1;

    // Before anything is printed: each source at its first row, sums over all of them.
    static ReportScope of(const ReportData &data);
};

// What stands in [ ] in a template: names, numbers, 'texts', + - * / & = <> < <= > >=, and the functions of the list
// below. A name is that of a variable, a column, source.column, or something that the report knows: 页码, 总页数, 行号,
// 打印日期, 打印时间. Names with other signs stand in " ".
class Expression
{
public:
    Expression() = default;
    // What can't be understood or found is added to `problems`, and reads as nothing.
    Expression(const QString &text, const ReportData &data, const ReportScope &scope, QStringList &problems);

    QVariant value(const ReportScope &scope) const { return m_root ? m_root(scope) : QVariant(); }
    bool holds(const ReportScope &scope) const;
    bool isEmpty() const { return !m_root; }
    bool needsPageCount() const { return m_needsPageCount; }

private:
    std::function<QVariant(const ReportScope &)> m_root;
    bool m_needsPageCount = false;
};

// A text with [expressions] in it; "[[" is a bracket.
class TextTemplate
{
public:
    TextTemplate() = default;
    TextTemplate(const QString &text, const QString &format, const ReportData &data, const ReportScope &scope,
        QStringList &problems);

    QString text(const ReportScope &scope) const;
    // The value itself when the text is one expression and nothing else.
    QVariant value(const ReportScope &scope) const;
    bool needsPageCount() const;

private:
    struct Piece
    {
        QString text;
        Expression expression;
    };
    QList<Piece> m_pieces;
    QString m_format;
};
