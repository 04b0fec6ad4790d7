#pragma once

#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"

class Dataset;
class FieldForm;
class SimpleTable;

// The fields of the current row. What isn't stored when the dialog closes is dropped, after a question.
//
//     SimpleTable cards(session, u"lscard"_s);
//     cards.checkTyped(m_rows);
//     TInfo_BaseData_kslr(this, cards, m_rows).exec();
class TInfo_BaseData_kslr : public Dialog
{
public:
    TInfo_BaseData_kslr(QWidget *at, const SimpleTable &table, Dataset &rows);

private:
    void addCommands();
    void add();
    void goToMissing();
    void moveBy(int rows);

    const SimpleTable &m_table;
    Dataset &m_rows;
    FieldForm *m_form;
    Commands m_commands;
};
