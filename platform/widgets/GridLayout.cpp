#include "platform/widgets/GridLayout.h"

#include "platform/widgets/Look.h"

using namespace Qt::StringLiterals;

namespace {

// "As the system has it", for a table that keeps every colour as a number.
constexpr int systemGround = -16777211, systemInk = -16777208;

struct FooterKind
{
    GridColumn::Footer footer;
    QString name;
};

const QList<FooterKind> &footerKinds()
{
    using enum GridColumn::Footer;
    static const QList<FooterKind> kinds{ { None, u"skNone"_s }, { Count, u"skCount"_s }, { Sum, u"skSum"_s },
        { Average, u"skAverage"_s }, { Min, u"skMin"_s }, { Max, u"skMax"_s } };
    return kinds;
}

GridColumn::Footer footerOf(const QString &name)
{
    for (const FooterKind &kind : footerKinds())
        if (kind.name.compare(name, Qt::CaseInsensitive) == 0)
            return kind.footer;
    return GridColumn::Footer::None;
}

QString nameOf(GridColumn::Footer footer)
{
    for (const FooterKind &kind : footerKinds())
        if (kind.footer == footer)
            return kind.name;
    return {};
}

QString yesNo(bool yes) { return yes ? u"是"_s : u"否"_s; }

int numberOf(const QColor &colour, int none)
{
    return colour.isValid() ? colour.red() | colour.green() << 8 | colour.blue() << 16 : none;
}

} // namespace

LayoutTable LayoutTable::lists()
{
    LayoutTable table = listsBeingChanged();
    table.table = u"S_GridColumnFieldWidthSet_Base"_s;
    table.hasFooter = u"IsNo_ColumnSum"_s;
    table.footer = u"ColumnSumFooterKind"_s;
    return table;
}

LayoutTable LayoutTable::listsBeingChanged()
{
    LayoutTable table = schemes();
    table.table = u"S_GridColumnFieldList"_s;
    table.key = u"TableName"_s;
    table.editable = u"ColumnEdit"_s;
    return table;
}

LayoutTable LayoutTable::masterLists()
{
    return { .table = u"S_GridColumnFieldWidthSet_Info"_s,
        .key = u"TableName"_s,
        .order = u"RowID"_s,
        .field = u"FieldName"_s,
        .title = u"FieldChineseName"_s,
        .width = u"ColumnWidth"_s };
}

LayoutTable LayoutTable::schemes()
{
    LayoutTable table = masterLists();
    table.table = u"S_GridColumnWidthSet"_s;
    table.key = u"FangAnCode"_s;
    table.colour = u"ColumnColor"_s;
    table.fontName = u"ColumnFontName"_s;
    table.fontColour = u"ColumnFontColor"_s;
    table.fontSize = u"ColumnFontSize"_s;
    table.fontStyle = u"ColumnFontStyle"_s;
    return table;
}

LayoutTable LayoutTable::editableGrids()
{
    return { .table = u"gridwidthtable"_s,
        .key = u"fangabh"_s,
        .order = u"disporder"_s,
        .field = u"fieldname"_s,
        .title = u"chnname"_s,
        .width = u"gridwidth"_s,
        .colour = u"columncolor"_s,
        .fontName = u"columnfontname"_s,
        .fontColour = u"columnfontcolor"_s,
        .fontSize = u"columnfontsize"_s,
        .fontStyle = u"columnfontsytle"_s };
}

QList<GridColumn> GridLayout::read(const QString &name) const
{
    const Rows rows = m_database.recall(u"select * from %1 where %2 = :name order by %3, %4"_s.arg(
                                            m_table.table, m_table.key, m_table.order, m_table.field),
        { { u"name"_s, name } });
    QList<GridColumn> columns;
    for (const Rows::Row row : rows) {
        const int width = qBound(0, row.integer(m_table.width), 2000);
        columns += { .field = row.text(m_table.field),
            .title = row.text(m_table.title),
            .width = width,
            .editable = row.isYes(m_table.editable),
            .visible = width > 0,
            .colour = look::colourOf(row.text(m_table.colour).isEmpty() ? -1 : row.integer(m_table.colour)),
            .textColour = look::colourOf(row.text(m_table.fontColour).isEmpty() ? -1 : row.integer(m_table.fontColour)),
            .fontName = row.text(m_table.fontName),
            .fontSize = row.integer(m_table.fontSize),
            .fontStyle = row.text(m_table.fontStyle),
            .footer = row.isYes(m_table.hasFooter) ? footerOf(row.text(m_table.footer)) : GridColumn::Footer::None };
    }
    return columns;
}

void GridLayout::store(const QString &name, const QList<GridColumn> &columns, const Values &others) const
{
    QStringList stored;
    QList<Query> rows{ { u"delete from %1 where %2 = :name"_s.arg(m_table.table, m_table.key),
        { { u"name"_s, name } } } };
    for (int i = 0; i < columns.size(); ++i) {
        const GridColumn &column = columns.at(i);
        if (stored.contains(column.field, Qt::CaseInsensitive))
            continue; // shown twice
        stored += column.field;
        const bool hasFooter = column.footer != GridColumn::Footer::None;
        Values row = others;
        row.set({ { m_table.key, name }, { m_table.order, i }, { m_table.field, column.field },
            { m_table.title, column.title }, { m_table.width, column.visible ? column.width : 0 },
            { m_table.editable, yesNo(column.editable) }, { m_table.colour, numberOf(column.colour, systemGround) },
            { m_table.fontColour, numberOf(column.textColour, systemInk) }, { m_table.fontName, column.fontName },
            { m_table.fontSize, column.fontSize }, { m_table.fontStyle, column.fontStyle },
            { m_table.hasFooter, yesNo(hasFooter) }, { m_table.footer, nameOf(column.footer) } });
        QStringList names, places;
        for (const Values::Value &value : row) {
            if (value.name.isEmpty())
                continue; // the table doesn't keep it
            names += value.name;
            places += u':' + value.name;
        }
        rows += { u"insert into %1 (%2) values (%3)"_s.arg(m_table.table, names.join(u", "_s), places.join(u", "_s)),
            row };
    }
    m_database.runTogether(rows);
}

void GridLayout::update(const QString &name, const QList<GridColumn> &columns) const
{
    const QString editable = m_table.editable.isEmpty() ? QString() : u", %1 = :editable"_s.arg(m_table.editable);
    const QString sql
        = u"update %1 set %2 = :place, %3 = :width%4 where %5 = :name and lower(%6) = lower(:field)"_s.arg(
            m_table.table, m_table.order, m_table.width, editable, m_table.key, m_table.field);
    QList<Query> changes;
    for (int i = 0; i < columns.size(); ++i) {
        const GridColumn &column = columns.at(i);
        changes += { sql,
            { { u"place"_s, i }, { u"width"_s, column.visible ? column.width : 0 },
                { u"editable"_s, yesNo(column.editable) }, { u"name"_s, name }, { u"field"_s, column.field } } };
    }
    m_database.runTogether(changes);
}
