#pragma once

#include "client/worksheet/WorkSheetKind.h"

// A count goes through three windows: the sheet is made from the stock of a location, counted, perhaps by several at
// once, and posted.
WorkSheetKind newCount(Session &session, const QString &reportCode);
WorkSheetKind countEntry(Session &session, const QString &reportCode);
WorkSheetKind countPosting(Session &session, const QString &reportCode);

// The batch of the current line may have got its right number since the sheet was opened: then nobody has looked for it
// yet. The table is where the sheet has its lines.
Query batchNow(const Dataset &line, const QString &table);
void mustBeRightBatch(Dataset &line, const Rows &now);

// The current line is counted by this user now, or by nobody. What somebody else has counted is changed only knowingly,
// and the log keeps both numbers.
void replaceCount(WorkSheet &sheet, const Rows &others, bool isCounted);
// The same before a sheet is deleted. The column tells what is counted.
void mayForgetCounts(WorkSheet &sheet, const QString &table, const QString &column, const QString &number);

// Tills go on selling while a long sheet is posted: it keeps their goods for a moment each. `next` posts some of them
// and tells how many lines wait.
void postPortions(WorkSheet &sheet, const std::function<int()> &next);

// Counted articles that have been switched off since: the posting leaves them alone. The column tells what is counted.
QString switchedOff(WorkSheet &sheet, const QString &table, const QString &column);
