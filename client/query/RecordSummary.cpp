#include "client/query/RecordSummary.h"

#include "client/query/QueryWindow.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"

#include <QLabel>
#include <QListWidget>

using namespace Qt::StringLiterals;

namespace {

// Columns to tick, under a title.
QListWidget *addList(QHBoxLayout &row, const QString &title, const QList<GridColumn> &columns)
{
    auto *const list = new QListWidget;
    list->setAccessibleName(title);
    for (const GridColumn &column : columns) {
        auto *const item = new QListWidgetItem(column.title, list);
        item->setCheckState(Qt::Unchecked);
    }
    auto *const part = new QVBoxLayout;
    part->addWidget(look::makeLabel(title));
    part->addWidget(list);
    row.addLayout(part);
    return list;
}

QList<GridColumn> ticked(const QListWidget &list, const QList<GridColumn> &columns)
{
    QList<GridColumn> chosen;
    for (int row = 0; row < list.count(); ++row)
        if (list.item(row)->checkState() == Qt::Checked)
            chosen += columns.at(row);
    return chosen;
}

// The chosen columns, and what the statement selects for them.
struct Summary
{
    QStringList groups;
    QStringList selected;
    QList<GridColumn> columns;

    void group(GridColumn column)
    {
        groups += quotedName(column.field);
        selected += groups.last();
        columns += column;
    }
    void calculate(const QList<GridColumn> &chosen, const QString &function, const QString &suffix)
    {
        for (GridColumn column : chosen) {
            const QString name = column.field.toLower() + u'_' + function;
            selected += u"%1(%2) as %3"_s.arg(function, quotedName(column.field), quotedName(name));
            column.field = name;
            column.title = column.title.replace(u'|', u' ') + suffix;
            column.width += 50;
            column.footer = GridColumn::Footer::None;
            if (function == u"avg")
                column.format = u"0.00"_s;
            columns += column;
        }
    }
    QString statement(const QString &rows) const
    {
        const QString by = groups.join(u", "_s);
        return u"select %1 from (%2) r"_s.arg(selected.join(u", "_s), rows)
            + (by.isEmpty() ? QString() : u" group by %1 order by %1"_s.arg(by));
    }
};

} // namespace

void summarize(
    QWidget *at, Session &session, const Grid &grid, const SideQuery::Question &question, const QString &exportRight)
{
    QList<GridColumn> texts, numbers;
    for (const GridColumn &column : grid.columns()) {
        const int place = grid.dataset()->column(column.field);
        if (!column.visible || place < 0)
            continue;
        const Rows::Kind kind = grid.dataset()->columns().at(place).kind;
        if (kind == Rows::Kind::Integer || kind == Rows::Kind::Number)
            numbers += column;
        else if (kind == Rows::Kind::Text)
            texts += column;
    }

    Summary summary;
    Dialog dialog(at, u"记录汇总选择"_s);
    dialog.resize(720, 420);
    auto *const row = new QHBoxLayout;
    dialog.content()->addLayout(row);
    const QListWidget *const groups = addList(*row, u"分类选择"_s, texts);
    const QListWidget *const sums = addList(*row, u"汇总选择"_s, numbers);
    const QListWidget *const averages = addList(*row, u"平均选择"_s, numbers);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        if (ticked(*sums, numbers).isEmpty() && ticked(*averages, numbers).isEmpty())
            throw Refused(u"汇总或平均选项必须选择不能同时为空！"_s);
        summary = {};
        for (const GridColumn &column : ticked(*groups, texts))
            summary.group(column);
        summary.calculate(ticked(*sums, numbers), u"sum"_s, u"__汇总"_s);
        summary.calculate(ticked(*averages, numbers), u"avg"_s, u"__平均值"_s);
    });
    dialog.addCancel();
    if (dialog.exec() != QDialog::Accepted)
        return;
    showOver(at,
        new QueryWindow(session,
            { .title = u"记录汇总"_s,
                .pages = { { .lists = { { .statement = summary.statement(question.statement),
                                 .layout = { KeptLayout::OwnColumns, u"caxun_recordhz"_s },
                                 .columns = summary.columns,
                                 .note = grid.remark(),
                                 .before = question.before } } } },
                .commands = { { .caption = u"查询数据导出"_s, .name = u"export"_s },
                    { .caption = u"关闭(&C)"_s, .name = u"leave"_s, .startsGroup = true } },
                .runsAtOnce = true,
                .exportRight = exportRight,
                .given = question.values }));
}
