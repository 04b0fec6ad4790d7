#pragma once

#include "platform/widgets/Commands.h"

#include <QHash>

class Dataset;
class Session;
class TPublicInfo;
class TPublicInfoGridAdd;

// What one list of master data has of its own. Everything else stands in the registry: a table that has its rows there
// needs none of this.
struct MasterListKind
{
    enum class First { Few, Active, All }; // the first 25 in use; all in use; all, also those that aren't
    // When a new row gets its code: no two have the same, unless it only says where they belong.
    enum class Codes { WhenStored, AtOnce, Typed, Shared };
    enum class Deletion { Mark, Remove };
    enum class AfterEntry { RowAlone, ChangedRowAlone, SameList }; // what the list shows

    QString table = {};
    First first = First::Active;
    Codes codes = Codes::WhenStored;
    Deletion deletion = Deletion::Mark;
    AfterEntry afterEntry = AfterEntry::RowAlone;
    bool onlyHeadOfficeDeletes = false;
    bool isEditable = false; // in the list itself, where its layout allows it
    QString adds = QStringLiteral("增加(&A)"); // the caption of its first command
    bool prints = true;
    bool storesColumns = true; // by a command in the toolbar, not only in the menu of the list
    bool staysAfterMove = false; // the same rows are listed when some were dropped on a class
    bool followsRow = false; // a new row goes to the class of the current one
    QString own = {}; // the key of a row that the program needs itself: new ones don't follow it
    bool entersSeveral = true; // its dialog can go on with another new row
    QString search = {}; // the scheme of its find box; empty: named like the table
    QString alsoFound = {}; // a condition with :typed, besides code, name and mnemonic: sptm = :typed
    QString dialogTitle = QStringLiteral("信息快速录入维护");

    QHash<QString, QString> needed = {}; // fields besides those that the registry requires, and what is told
    // Each may throw Refused.
    std::function<void()> beforeAdd = {};
    std::function<void(Dataset &row)> onNewRow = {}; // after the defaults that all tables have
    std::function<QString(const Dataset &row)> needsLeave = {}; // what a supervisor has to allow
    std::function<void(const Dataset &row)> beforeStore = {}; // may ask: nothing is locked yet
    std::function<void(Dataset &row)> beforeSave = {};
    // A new row that has its numbers. More may be changed in the same transaction; what comes back is told to the user.
    std::function<QString(Dataset &row)> onFirstStore = {};
    std::function<void(const QString &id)> alsoAdd = {}; // the new row is stored; more in the same transaction
    std::function<void()> onStored = {}; // for good
    std::function<void(const Dataset &row)> beforeDelete = {}; // before the question
    std::function<QString(const Dataset &row)> isLost = {}; // what goes with it, said in the question
    // More to be changed in the same transaction.
    std::function<void(const QString &id)> alsoDelete = {};
    std::function<void(const QStringList &ids, const QString &classId)> alsoMove = {};

    std::function<QList<Command>(TPublicInfo &list)> commands = {}; // after 刷新
    std::function<void(TPublicInfo &list)> onOpened
        = {}; // for entries of the popup menu, fields beside the find box ...
    std::function<void(TPublicInfo &list)> onTaken = {}; // Enter or a double click on a row, in place of 编辑
    std::function<QList<Command>(TPublicInfoGridAdd &dialog)> newRowCommands = {}; // of its dialog, in place of 保存
    std::function<void(TPublicInfoGridAdd &dialog)> onEntry = {}; // for what its dialog has beside the fields
    std::function<void(TPublicInfoGridAdd &dialog, const QString &field)> onChanged
        = {}; // the user has changed and left it
};
