#pragma once

#include "platform/widgets/Commands.h"

class Dataset;
class Session;
class TPublicInfo;
class TPublicInfoGridAdd;

// What one list of master data has of its own. Everything else stands in the registry: a table that has its rows there
// needs none of this.
struct MasterListKind
{
    enum class First { Few, Active, All }; // the first 25 in use; all in use; all, also those that aren't
    enum class Codes { WhenStored, AtOnce, Typed };
    enum class Deletion { Mark, Remove };

    QString table = {};
    First first = First::Active;
    Codes codes = Codes::WhenStored; // when a new row gets its code
    Deletion deletion = Deletion::Mark;
    bool isEditable = false; // in the list itself, where its layout allows it
    bool showsStoredAlone = true; // after an entry; else the list as it was
    bool needsRequired = false; // a row with an empty field that is marked as required isn't stored
    QString alsoFound = {}; // a condition with :typed, besides code, name and mnemonic: sptm = :typed

    // Each may throw Refused.
    std::function<void()> beforeAdd = {};
    std::function<void(Dataset &row)> onNewRow = {}; // after the defaults that all tables have
    std::function<void(Dataset &row)> beforeSave = {};
    std::function<void(const Dataset &row)> beforeDelete = {}; // before the question
    // More to be changed in the same transaction.
    std::function<void(const QString &id)> alsoDelete = {};
    std::function<void(const QStringList &ids, const QString &classId)> alsoMove = {};

    std::function<void(TPublicInfo &list)> onOpened = {}; // for further fields beside the find box
    std::function<QList<Command>(TPublicInfo &list)> commands = {}; // after 刷新
    std::function<void(TPublicInfo &list)> onTaken = {}; // Enter or a double click on a row, in place of 编辑
    std::function<QList<Command>(TPublicInfoGridAdd &dialog)> dialogCommands = {};
    std::function<void(TPublicInfoGridAdd &dialog, const QString &field)> onChanged = {}; // the user has changed and left it
};
