#pragma once

#include "client/chooser/ChooserKind.h"
#include "client/shell/Report.h"
#include "platform/data/Dataset.h"

class WorkSheet;

// Reads a stored list, which the shop may have changed, for what is `typed`.
RowReader storedList(Session &session, const QString &hook);

// Rows found by what is typed, known to the reader as `typed`. The user chooses one, and its values go into the line's
// columns of the same names.
struct SheetSource
{
    RowReader rows = {};
    QString layout = {}, title = {}; // of the list to choose from
    QString none = {}; // told when there is none; empty: nothing happens then
    bool takesEmpty = true; // else an empty cell stays so, and an empty finder finds nothing
    // Refuses what another line has already, in this column.
    QString twice = {};
    QString unique = QStringLiteral("spid");
};

// A box above the lines.
struct SheetFinder
{
    QString caption;
    SheetSource adds = {}; // a new line
    std::function<void(WorkSheet &, const QString &typed)> work = {}; // or several, or whatever a text is good for
    // Without either the box finds among the lines: by what these columns hold, or else goods by name, mnemonic, code
    // and barcode.
    QStringList contains = {}, begins = {};
    bool thenTypes = false; // on with what was found or added; else the box waits for the next text
};

// The values of a drop-down: the first column of the statement. The others are shown beside it under their titles.
struct SheetChoice
{
    QString statement;
    QStringList titles = {};
};

// What one work sheet has of its own: a head, lines in a work table, and the database function that takes them over.
//
// A function gets what it declares, by name: the texts of the head, the key of the sheet, and the user, branch and
// workstation. So a field of the head is named like the input that it is for.
struct WorkSheetKind
{
    // Whose lines they are.
    enum class Owner {
        Workstation, // they have its clientid
        Sheet, // a key of its own, a new one after each success
        Shop, // everybody's: a line counts as soon as it is left
        Chosen, // of what the user chooses beside them, see WorkSheet::open; none before that
    };
    enum class Closing { Keeps, Drops, Saves }; // what closing does to them; the user is asked before they are dropped
    enum class Then { Renews, Stays, Closes }; // what follows when they are posted

    QString name = {}; // of the window
    QString title = {}; // of its printouts and exports
    Owner owner = Owner::Workstation;
    Closing closing = Closing::Keeps;
    bool opensEmpty = true; // a workstation's sheet; else it goes on where it was left
    QString note = {}; // stands above the lines
    QString empty = {}; // in their place; else what brings the first one, a finder or command

    // --- the head ---
    QList<FieldSpec> head = {};
    Values initial = {};
    QStringList today = {}; // fields that begin with the day, also when the window was opened yesterday
    QHash<QString, SheetChoice> choices = {};
    QList<QPair<QString, QString>> needed = {}; // fields without which nothing is posted, and what is told
    bool needsHeadFirst = false; // nor is a line added without them
    QStringList notMissed = {}; // fields that find something, or fill the next lines: closing doesn't ask about them
    QStringList headTyped = {}; // where Enter goes, and from the last one to the finder; else through all fields
    // Keeps the fields that are its columns, in one row of the sheet's key: the head survives what the lines survive.
    QString headTable = {};
    QHash<QString, QString> inputs = {}; // those of functions that aren't named like their field: input, field

    // --- the lines ---
    QString table = {};
    QStringList key = { QStringLiteral("clientid") };
    QString part = {}; // goes behind the clientid where two windows of a workstation have a sheet each in one table
    QStringList lineKey = {}; // tells the lines apart where the table is a view
    QStringList beside = {}; // other tables with rows of its key, which go with the lines
    std::function<QString()> drawKey = {}; // of a new sheet; else it is a GUID
    QString rows = {}; // when they show more than the table: a statement up to its conditions, with the table as t
    QString order = {};
    QString number = {}; // the column that counts them
    KeptLayout layout = { KeptLayout::Lists, {} };
    QList<GridColumn> columns = {}; // as long as nobody has kept another layout
    QStringList typed = {}; // where Enter goes, one after the other; from any other column it goes to the next line
    bool typesOne = false; // after the last of them Enter goes back to the finder, not to the next line
    bool storesTyped = false; // at once: others go on with it before the line is left
    QHash<QString, SheetSource> cells = {}; // what is typed in these columns is looked up
    bool isReadOnly = false;
    bool mayAppend = false; // below the last line
    QString remove = {}; // the caption of the command that takes a line away
    QString removeQuestion = {}, removed = {}; // before and after; none: at once, without a word
    QString clearQuestion = {}, cleared = QStringLiteral("全部清空完成!"); // before and after all lines are taken away
    QList<SheetFinder> finders = {};
    std::function<QString(WorkSheet &)> state = {}; // how far one is, in words at the right above the lines

    // --- what becomes of them ---
    QString saves = {}; // functions
    bool savesTyped = false; // nothing else: until something is typed there is nothing to save
    QString posts = {};
    QString none = {}; // told when there is nothing to post; empty: nothing happens then
    bool mayBeEmpty = false;
    QString question = {}, done = {}; // asked before posting, told after posting or saving
    QString switchedBy = {}; // the setting of the tills without which they don't heed it: then that is told, too
    // After posting the user prints, opens a new sheet or leaves, in a dialog of this title. Else `then` says it.
    QString exitTitle = {};
    Then then = Then::Renews;
    QString reportCode = {}, reportType = QStringLiteral("盘点信息");
    ReportFolder reportFolder = {}; // instead of a code
    QStringList printed = {}; // name#caption of what templates know besides the lines

    // Each may throw Refused. Those of a line find it as the current one of sheet.lines().
    std::function<void(WorkSheet &)> onNew = {}; // after posting: what the head doesn't keep
    std::function<void(WorkSheet &, Field &changed)> onField = {}; // of the head
    std::function<void(WorkSheet &)> onNewLine = {};
    std::function<void(WorkSheet &, const QString &column)> onTyped = {}; // for the columns that follow from it
    std::function<void(WorkSheet &)> beforeLine = {}; // before the current one is stored
    std::function<void(WorkSheet &)> afterLine = {};
    std::function<void(WorkSheet &)> beforeLeave = {}; // for another sheet or for good
    std::function<void(WorkSheet &)> beforePost = {};
    std::function<void(WorkSheet &, const Values &answer)> onPosted = {}; // refusing leaves the sheet as it is
    std::function<void(WorkSheet &)> afterSave = {};

    // Those without work of their own: post save refresh clear add remove layout preview design close.
    std::function<QList<Command>(WorkSheet &)> commands = {};
    std::function<QList<Command>(WorkSheet &)> lineCommands = {}; // in the popup menu of the lines only
    std::function<QWidget *(WorkSheet &)> side = {}; // at the left of the lines, a SideList say
    int sideWidth = 236;
    std::function<void(WorkSheet &)> onOpened = {};
};
