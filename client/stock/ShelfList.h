#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLabel;
class WorkSheet;

// The shelves of the count sheet that is open. The current one is where the counter stands; it hides no lines.
class ShelfList : public Page
{
public:
    explicit ShelfList(WorkSheet &sheet);

    void show(const Values &countSheet);

private:
    void find(const QString &text);
    void tellPlace();

    WorkSheet &m_sheet;
    Dataset m_shelves;
    Grid *m_list;
    QLabel *m_place;
};
