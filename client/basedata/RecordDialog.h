#pragma once

#include "client/basedata/MasterTable.h"
#include "platform/widgets/Dialog.h"

class FieldForm;

// What is to be entered.
struct RecordEntry
{
    QString id = {}; // of the row to be changed; without it a new one
    MasterClass to = {}; // of a new row
    QString place = {}; // how the dialog names the class, when not by its caption
    std::function<void(Dataset &row)> fill = {}; // a new row that doesn't begin empty
    std::function<void(const QString &id)> alsoStore = {}; // more to be changed in the same transaction
    std::function<void(const QString &id)> onStored = {}; // each row, for good
};

// Lets the user enter new rows, or change one. Returns the key of the last one that was stored, or nothing.
//
//     MasterTable doctors(session, { .table = u"Base_Info_YiShi"_s });
//     const QString id = enterRecord(this, session, doctors);
QString enterRecord(QWidget *at, Session &session, MasterTable &table, const RecordEntry &entry = {});

// Its dialog. A refused row stays here with all that was typed.
class TPublicInfoGridAdd : public Dialog
{
public:
    TPublicInfoGridAdd(QWidget *at, Session &session, MasterTable &table, Dataset &row, const RecordEntry &entry);

    Session &session() const { return m_session; }
    Dataset &row() { return m_row; }
    FieldForm &form() { return *m_form; }
    bool isNew() const { return m_entry.id.isEmpty(); }
    QString lastStored() const { return m_lastStored; }

private:
    void addCommands();
    void fillForm();
    void save();
    void refuseMissing();
    void addAnother();
    void focusName();

    Session &m_session;
    MasterTable &m_table;
    Dataset &m_row;
    RecordEntry m_entry;
    FieldForm *m_form;
    Commands m_commands;
    QString m_lastStored;
};
