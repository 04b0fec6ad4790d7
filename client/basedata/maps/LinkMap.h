#pragma once

#include "client/shell/Modules.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/GridColumn.h"
#include "platform/widgets/Page.h"

class Grid;
class QLineEdit;

// Which rows of one table belong to which rows of another: staff to shops, shelves to goods. The owners stand at the
// left, what can be given to them at the right, and in the middle what the chosen owner has.
struct LinkMapKind
{
    struct Side
    {
        QString name; // of what its rows are
        QString rows; // a statement
        QString order; // its column by which they stand
        QString key;
        QStringList searched;
        QList<GridColumn> columns;
        QString search; // label of the find box
    };

    Side owners, things;
    QString table; // of the links; its rows have a RowGuid
    QString layout, title; // of the grid in the middle
    QString all, free; // commands: all owners, those without a link
    QString add, remove; // buttons
    QString added, removed; // what is said afterwards
    bool onlyOnce = false; // a thing belongs to one owner
    QString note = {};
    QString save = {}; // command, where the links have something to type
};

class LinkMap : public Page
{
public:
    LinkMap(Session &session, const LinkMapKind &kind);

private:
    QWidget *makeSide(
        const LinkMapKind::Side &side, Dataset &rows, Grid *&grid, QLineEdit *&find, const std::function<void()> &read);
    void readOwners(bool onlyFree = false);
    void readThings();
    void readLinks();
    void find(Dataset &rows, Grid &grid, const std::function<void()> &read);
    void addLink();
    void removeLink();

    Session &m_session;
    LinkMapKind m_kind;
    Dataset m_owners, m_things, m_links;
    bool m_onlyFree = false; // owners without a link are shown
    Grid *m_ownerGrid, *m_thingGrid, *m_linkGrid;
    QLineEdit *m_findOwner, *m_findThing;
};

void registerMaps(Modules &modules);
