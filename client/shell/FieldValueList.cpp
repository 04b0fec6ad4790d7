#include "client/shell/FieldValueList.h"

#include "client/shell/RecordForm.h"
#include "platform/widgets/Look.h"

#include <QAction>
#include <QCollator>
#include <QLabel>
#include <QListWidget>

#include <algorithm>

using namespace Qt::StringLiterals;

TFrmInfo_FieldValueListView::TFrmInfo_FieldValueListView(
    QWidget *at, const QStringList &values, const QStringList &ticked, Ticked most)
    : Dialog(at, u"字段值列表"_s)
    , m_values(new QListWidget)
{
    for (const QString &value : values) {
        auto *const item = new QListWidgetItem(value, m_values);
        item->setCheckState(ticked.contains(value) ? Qt::Checked : Qt::Unchecked);
    }
    const bool isOne = most == Ticked::One;
    if (isOne)
        connect(m_values, &QListWidget::itemChanged, this, [this](QListWidgetItem *changed) {
            if (changed->checkState() == Qt::Checked)
                tickOnly(changed);
        });
    m_values->setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto add = [this](const QString &caption, const QKeySequence &key, Qt::CheckState state) {
        auto *const action = new QAction(caption, m_values);
        action->setShortcut(key);
        connect(action, &QAction::triggered, this, [this, state] { tickAll(state); });
        m_values->addAction(action);
    };
    if (!isOne)
        add(u"全选"_s, QKeySequence::SelectAll, Qt::Checked);
    add(u"全不选"_s, QKeySequence(u"Ctrl+U"_s), Qt::Unchecked);
    m_values->setCurrentRow(0);
    content()->addWidget(m_values);
    QLabel *const note
        = look::makeLabel(isOne ? u"按空格键勾选，只能选一个"_s : u"按空格键勾选，可以选几个"_s, look::Text::Note);
    content()->addWidget(note);
    addConfirm(u"保  存"_s);
    addCancel(u"取  消"_s);
    resize(614, 368);
}

void TFrmInfo_FieldValueListView::tickAll(Qt::CheckState state)
{
    for (int i = 0; i < m_values->count(); ++i)
        m_values->item(i)->setCheckState(state);
}

void TFrmInfo_FieldValueListView::tickOnly(const QListWidgetItem *chosen)
{
    for (int i = 0; i < m_values->count(); ++i)
        if (m_values->item(i) != chosen)
            m_values->item(i)->setCheckState(Qt::Unchecked);
}

QStringList TFrmInfo_FieldValueListView::ticked() const
{
    QStringList ticked;
    for (int i = 0; i < m_values->count(); ++i)
        if (m_values->item(i)->checkState() == Qt::Checked)
            ticked += m_values->item(i)->text();
    return ticked;
}

std::optional<QStringList> chosenFieldValues(
    QWidget *at, Session &session, const QString &field, const QStringList &ticked, Ticked most)
{
    QStringList values = fieldValues(session, field);
    std::ranges::sort(values, QCollator(QLocale(QLocale::Chinese, QLocale::China)));
    TFrmInfo_FieldValueListView list(at, values, ticked, most);
    return list.exec() == QDialog::Accepted ? std::optional(list.ticked()) : std::nullopt;
}
