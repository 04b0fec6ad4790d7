/*
 * Offers what can go on a report as a tree of headings with draggable entries below them. The
 * constructor fills the tree from the row sources, the variables and a fixed set of names; each
 * entry's description goes into m_fields and its index there onto the tree item. Headings carry -1
 * instead, which is how current tells them apart. Enter and a double click both ask current first
 * and call onTaken only when an entry is chosen.
 */
#include "platform/reports/DesignFields.h"

#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

DesignFields::DesignFields(const ReportData &data, QWidget *parent)
    : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setIndentation(look::treeIndent);
    setUniformRowHeights(true);
    setDragEnabled(true);
    setItemDelegate(new CellDelegate(this));

    for (int source = 0; source < data.sources.size(); ++source) {
        QTreeWidgetItem *columns = group(data.sources.at(source).title);
        // A hidden column is still offered when it has a title; only one both hidden and untitled
        // is left out.
        for (const RowSource::Column &column : data.sources.at(source).rows.columns)
            if (!column.hidden || !column.title.isEmpty())
                add(columns, { source, column });
        columns->setExpanded(source == 0);
    }
    QHash<QString, QTreeWidgetItem *> categories;
    for (const ReportData::Variable &variable : data.variables) {
        // The reference points into the hash, so a heading made for the first variable of a
        // category is found again for the next one.
        QTreeWidgetItem *&category = categories[variable.category];
        if (!category)
            category = group(variable.category.isEmpty() ? u"变量"_s : variable.category);
        add(category, { -1, { .name = variable.name, .title = variable.caption } });
    }
    QTreeWidgetItem *known = group(u"系统"_s);
    for (const QString &name : { u"页码"_s, u"总页数"_s, u"行号"_s, u"打印日期"_s, u"打印时间"_s })
        add(known, { -1, { .name = name } });

    connect(this, &QTreeWidget::itemDoubleClicked, this, [this] {
        if (current() && onTaken)
            guarded(this, onTaken);
    });
}

QTreeWidgetItem *DesignFields::group(const QString &title)
{
    auto *item = new QTreeWidgetItem(this, { title });
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
    item->setData(0, Qt::UserRole, -1);
    return item;
}

void DesignFields::add(QTreeWidgetItem *group, const Field &field)
{
    auto *item = new QTreeWidgetItem(group, { field.column.shownName() });
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled);
    // The index is the size before the append below, so the first field gets 0 and the order of
    // the two steps matters.
    item->setData(0, Qt::UserRole, int(m_fields.size()));
    if (field.column.shownName() != field.column.name)
        item->setToolTip(0, field.column.name);
    m_fields.append(field);
}

std::optional<DesignFields::Field> DesignFields::current() const
{
    const int at = currentItem() ? currentItem()->data(0, Qt::UserRole).toInt() : -1;
    return at < 0 ? std::nullopt : std::optional(m_fields.at(at));
}

void DesignFields::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // On a heading current is empty, so the key goes on to the tree.
    if (isEnter && current() && onTaken)
        guarded(this, onTaken);
    else
        QTreeWidget::keyPressEvent(event);
}
