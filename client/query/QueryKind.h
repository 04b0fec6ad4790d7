#pragma once

#include "client/shell/GridLayouts.h"
#include "client/shell/Report.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/FieldForm.h"

class QueryWindow;

// A box that the user fills in; statements have it as :name.
struct QueryBox
{
    enum Matches { Exactly, Beginning, End, Anywhere, Nothing }; // shapes the text for its "like"

    FieldSpec field;
    Matches matches = Exactly;
    QString start = {};
    QString pick = {}; // the stored list that F4 and a double click open
    QString pickWhenLeft = {}; // the one that looks up what was typed
    QString fills = {}; // the column of a picked row that comes here; without it the one of its name
    QString notFound = QStringLiteral("没有可选记录，记录数为零！");
    QString missing = {}; // the refusal when it is empty
    QString entered = {}; // the command that Enter in it gives; without one it goes on to the next box
    bool isAlone = false; // what is typed here empties the others of this kind: they look for the same in another way
};

struct QueryList
{
    enum Place { Below, Beside }; // the list before it

    QString statement; // :names are boxes, today, username, zydengji, fdbs, mkbh, clientid
    QString atOpening = {}; // what it shows until 查询
    KeptLayout layout;
    QList<GridColumn> columns = {}; // until somebody arranges them
    QString title = {};
    QString note = {}; // below the rows, and on paper: what else must be known of their figures
    bool follows = false; // the current row of the list before it: :spid is its column, :hz_rq the box rq
    Place place = Below;
    int height = 0; // in rows; 0: shares what is left
    int width = 0; // in pixels, of one with another beside it; 0: shares what is left
    bool isFigures = false; // the columns of its one row are shown as labelled values
    QString before = {}; // a function that fills what the statement reads; without it nothing can be written
    QString taken = QStringLiteral("document"); // the command that Enter and a double click give
    QStringList key = {}; // tells the rows apart: the same one stays current when they are read again
    QString table = {}; // where typed cells are stored, by the key
    QString failure = {}; // told when the statement is wrong
    QString printedAs = {}; // its name in printed forms, which then may show it beside other pages
};

struct QueryPage
{
    QString title = {};
    QList<QueryList> lists;
    QString report = {}; // the code of its templates, when it has its own
    int printed = -1; // one of the lists, with the row that it follows as variables; -1: the one with the focus
};

// What one query shows, and what can be done with it.
struct QueryKind
{
    QString title;
    QList<QueryBox> boxes = {};
    QString remark = {}; // below them
    QList<QueryPage> pages;
    // Known names: query refresh document ledger summary export preview design columns calculator tool leave. 刷新
    // shows the lists as at opening.
    QList<Command> commands = usualCommands();
    int opensAt = 0; // a page
    bool runsAtOnce = false; // when it opens, and as soon as she has done with a box that she has changed
    bool readsPageInFront = false; // 查询 leaves the others as they are
    bool opensCounts = true; // from their numbers, as any document
    ReportCode report = {};
    ReportFolder reportFiles = {}; // in place of the code
    QString exportRight = {}; // the function of the menu whose 30001 it needs
    Values given = {}; // what nobody types, as the goods of a ledger; boxes of these names show it
    std::function<void(QueryWindow &window)> onOpened = {}; // for rules of typed cells, colours, entries of menus ...
    std::function<void(QueryWindow &window)> beforeRun = {}; // may ask, and refuse
    std::function<void(QueryWindow &window)> onRead = {}; // the page in front has its rows
    std::function<void(QueryWindow &window, const QString &command)> onCommand = {}; // of other names

    static QList<Command> usualCommands();
};
