#pragma once

#include "platform/widgets/Dialog.h"

class QListWidget;

// Lets the user tick several of the values that a field can have.
class TFrmInfo_FieldValueListView : public Dialog
{
public:
    TFrmInfo_FieldValueListView(QWidget *at, const QStringList &values, const QStringList &ticked);

    QStringList ticked() const;

private:
    void tickAll(Qt::CheckState state);

    QListWidget *m_values;
};

class Session;

// The same for a column of the registry; nothing when the user leaves.
std::optional<QStringList> chosenFieldValues(
    QWidget *at, Session &session, const QString &field, const QStringList &ticked);
