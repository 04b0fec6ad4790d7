#include "client/shell/FieldValueList.h"

#include "client/shell/RecordForm.h"

#include <QAction>
#include <QListWidget>

using namespace Qt::StringLiterals;

TFrmInfo_FieldValueListView::TFrmInfo_FieldValueListView(
    QWidget *at, const QStringList &values, const QStringList &ticked)
    : Dialog(at, u"字段值列表"_s)
    , lstv_FieldDictList(new QListWidget)
{
    for (const QString &value : values) {
        auto *const item = new QListWidgetItem(value, lstv_FieldDictList);
        item->setCheckState(ticked.contains(value) ? Qt::Checked : Qt::Unchecked);
    }
    lstv_FieldDictList->setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto add = [this](const QString &caption, const QKeySequence &key, Qt::CheckState state) {
        auto *const action = new QAction(caption, lstv_FieldDictList);
        action->setShortcut(key);
        connect(action, &QAction::triggered, this, [this, state] { tickAll(state); });
        lstv_FieldDictList->addAction(action);
    };
    add(u"全选"_s, QKeySequence::SelectAll, Qt::Checked);
    add(u"全不选"_s, QKeySequence(u"Ctrl+U"_s), Qt::Unchecked);
    lstv_FieldDictList->setCurrentRow(0);
    content()->addWidget(lstv_FieldDictList);
    addConfirm(u"保  存"_s);
    addCancel(u"取  消"_s);
    resize(614, 368);
}

void TFrmInfo_FieldValueListView::tickAll(Qt::CheckState state)
{
    for (int i = 0; i < lstv_FieldDictList->count(); ++i)
        lstv_FieldDictList->item(i)->setCheckState(state);
}

QStringList TFrmInfo_FieldValueListView::ticked() const
{
    QStringList ticked;
    for (int i = 0; i < lstv_FieldDictList->count(); ++i)
        if (lstv_FieldDictList->item(i)->checkState() == Qt::Checked)
            ticked += lstv_FieldDictList->item(i)->text();
    return ticked;
}

std::optional<QStringList> chosenFieldValues(
    QWidget *at, Session &session, const QString &field, const QStringList &ticked)
{
    QStringList values = fieldValues(session, field);
    values.sort();
    TFrmInfo_FieldValueListView list(at, values, ticked);
    return list.exec() == QDialog::Accepted ? std::optional(list.ticked()) : std::nullopt;
}
