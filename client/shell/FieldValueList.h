#pragma once

#include "platform/widgets/Dialog.h"

class QListWidget;
class QListWidgetItem;

enum class Ticked { Several, One };

// Lets the user tick the values that a field can have.
class TFrmInfo_FieldValueListView : public Dialog
{
public:
    TFrmInfo_FieldValueListView(QWidget *at, const QStringList &values, const QStringList &ticked, Ticked most);

    QStringList ticked() const;

private:
    void tickAll(Qt::CheckState state);
    void tickOnly(const QListWidgetItem *chosen);

    QListWidget *m_values;
};

class Session;

// The same for a column of the registry; nothing when the user leaves.
std::optional<QStringList> chosenFieldValues(
    QWidget *at, Session &session, const QString &field, const QStringList &ticked, Ticked most = Ticked::Several);
