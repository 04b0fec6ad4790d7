#pragma once

#include <QStringList>

class FieldForm;
class QWidget;
class Session;

// The fields of a table's record dialog, as its rows in S_TableFieldDisplayStyle describe them, with their pages and
// the values of the drop-downs. What is withheld is there, but not to be seen.
//
//     FieldForm *form = makeRecordForm(session, u"spkfk"_s);
//     content()->addWidget(form);
//     form->fields().bind(goods);
FieldForm *makeRecordForm(Session &session, const QString &table, const QStringList &alsoRequired = {});

// What a drop-down of this column offers: the rows of its statement, where it has one, else the kept list.
QStringList fieldValues(Session &session, const QString &field);
// What alone may stand in it. Nothing: any text may.
QStringList onlyValues(Session &session, const QString &field);
