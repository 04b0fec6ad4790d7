#pragma once

#include "client/chooser/ChooserKind.h"
#include "platform/data/Dataset.h"

class WorkSheet;

// Rows found by what is typed, known to the reader as `typed`. The user chooses one, and its values go into the line's
// columns of the same names.
struct SheetSource
{
    RowReader rows = {};
    QString layout = {}, title = {}; // of the list to choose from
    QString none = {}; // told when there is none
    // Goods that stand in another line already are refused.
    QString twice = {};
};

// A box above the lines.
struct SheetFinder
{
    QString caption;
    SheetSource adds = {}; // a new line. Without a source the box finds among the lines, by what these columns hold:
    QStringList contains = {}, begins = {}, equals = {};
    bool thenTypes = false; // on with what was found; else the box waits for the next text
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
        Workstation, // they have its clientid; a new sheet starts without them
        Sheet, // a key of its own, a new one after each success
        Shop, // everybody's: a line counts as soon as it is left
    };
    enum class Closing { Keeps, Drops, Saves }; // what closing does to them; the user is asked before they are dropped

    QString name = {}; // of the window
    QString title = {}; // of its printouts and exports
    Owner owner = Owner::Workstation;
    Closing closing = Closing::Keeps;
    QString note = {}; // stands above the lines

    // --- the head ---
    QList<FieldSpec> head = {};
    Values initial = {};
    QHash<QString, SheetChoice> choices = {};
    QList<QPair<QString, QString>> needed = {}; // fields without which nothing is posted, and what is told

    // --- the lines ---
    QString table = {};
    QString key = QStringLiteral("clientid");
    QString rows = {}; // when they show more than the table: a statement up to its conditions, with the table as t
    QString order = {};
    QString number = {}; // the column that counts them
    KeptLayout layout = { KeptLayout::Lists, {} };
    QStringList typed = {}; // where Enter goes, one after the other; from any other column it goes to the next line
    QHash<QString, SheetSource> cells = {}; // what is typed in these columns is looked up
    bool isReadOnly = false;
    bool mayAppend = false; // below the last line
    QString remove = {}; // the caption of the command that takes a line away, without a question
    QString clearQuestion = {};
    QList<SheetFinder> finders = {};

    // --- what becomes of them ---
    QString saves = {}; // functions
    QString posts = {};
    QString none = {}; // told when there is nothing to post
    QString question = {}, done = {}; // asked before posting, told after posting or saving
    // After posting the user prints, opens a new sheet or leaves, in a dialog of this title. Else there is a new sheet.
    QString exitTitle = {};
    QString reportCode = {};
    QStringList printed = {}; // name#caption of what templates know besides the lines

    // Each may throw Refused.
    std::function<void(WorkSheet &)> onNew = {}; // after posting: what the head doesn't keep
    std::function<void(Dataset &line)> onNewLine = {};
    std::function<void(Dataset &line, const QString &column)> onTyped = {}; // for the columns that follow from it
    std::function<void(WorkSheet &)> beforeLine = {}; // before the current one is stored
    std::function<void(WorkSheet &)> beforePost = {};
    std::function<void(WorkSheet &)> afterSave = {};

    // Those without work of their own: post save refresh clear add layout preview design close.
    std::function<QList<Command>(WorkSheet &)> commands = {};
    std::function<QWidget *(WorkSheet &)> side = {}; // at the left of the lines
    std::function<void(WorkSheet &)> onOpened = {};
};
