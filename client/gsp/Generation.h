#pragma once

#include "platform/data/Values.h"
#include "platform/widgets/FieldForm.h"

class Session;

// A record, or the sheet for one, is made of the stock that is due. The dialog also keeps how the work is done and what
// is planned.
//
// The function gets what it declares, by name. So a field is named like the input that it is for.
struct GenerationKind
{
    QString name = {}, title = {}; // of the dialog
    QString record = {}; // what the new record is called, behind the month
    FieldSpec person = {}; // who is in charge: she signs
    QList<FieldSpec> fields = {}; // besides her, the code, the name and the day
    QHash<QString, QString> choices = {}; // a statement with what a field offers
    bool isOfToday = false; // another day can't be chosen
    QString notes = {}; // which goods are due

    // Method and plan: a row of this table, and its columns.
    QString plans = {}, plan = {};
    QString method = {}, schedule = {};
    QString keepsPlan = {}; // caption of the button
    QString hasKeptPlan = {};

    QString confirm = {};
    QString function = {};
    Values inputs = {}; // further ones
    QString series = {}; // of the number tmpdjbh, when the dialog draws it
    QString done = {}; // told afterwards
};

bool generate(QWidget *at, Session &session, const GenerationKind &kind);

// `plan` is the table of the lines.
GenerationKind displayMaintenance(const QString &plan);
GenerationKind keyGoodsMaintenance(const QString &plan);
GenerationKind stockMaintenance(const QString &plan);
GenerationKind ownRecord(const Values &scheme); // a row of GSP_Info_FangAn
