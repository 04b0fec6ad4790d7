#pragma once

#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"

class Database;
class Dataset;
class FieldForm;
class MasterTable;
class Session;

// One row of master data, entered or changed. The row is open in the caller's dataset, which the table has prepared. A
// refused row stays here with all that was typed.
class TPublicInfoGridAdd : public Dialog
{
public:
    TPublicInfoGridAdd(Session &session, MasterTable &table, Dataset &row, const QString &classCaption, QWidget *at);

    Dataset &row() { return m_row; }
    FieldForm &form() { return *m_form; }
    QString lastStored() const { return m_lastStored; } // its key; empty when nothing was stored

private:
    void fillForm();
    void addAnother();
    void save();
    void refuseMissing();

    Database &m_database;
    MasterTable &m_table;
    Dataset &m_row;
    FieldForm *m_form;
    Commands m_commands;
    QString m_lastStored;
};
