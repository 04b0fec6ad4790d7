/*
 * Holds the answer of a query as a Qt table model with one current row that can be opened, changed
 * and written back. Answers come in through take(), which numbers the rows; filters and sorting
 * then choose which numbers are shown and where. A change opens the current row by edit() or
 * append(), and post() writes it, or buffers it until applyChanges(). settle() ends the open row
 * before a move or a new order. When others have changed a row meanwhile, their values are merged
 * before the next try.
 */
#include "platform/data/Dataset.h"

#include "platform/data/Format.h"
#include "platform/data/Joined.h"
#include "platform/data/Rounding.h"
#include "platform/data/TableWriter.h"

#include <QScopeGuard>
#include <QSet>

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// As the cell keeps it.
QByteArray cellText(Rows::Kind kind, const QVariant &value)
{
    const bool whole = kind == Rows::Kind::Integer;
    // This stands before the kinds are told apart, so an infinite or undefined result, as from a
    // division by zero, is refused for a text column too.
    if (value.typeId() == QMetaType::Double && !std::isfinite(value.toDouble()))
        throw Refused(u"计算结果不是有效的数字，请检查数量和价格。"_s);
    if (!whole && kind != Rows::Kind::Number)
        return serverText(value);
    // A calculated 2.6 for a whole-number column is rounded here to 3, whereas a typed "2.6" comes
    // to the check further down and is refused.
    if (value.typeId() != QMetaType::QString)
        return serverText(whole && value.typeId() == QMetaType::Double ? rounded(value.toDouble(), 0) : value);

    // Blank input to a number column becomes a null cell, not a zero.
    const QString text = value.toString().trimmed();
    if (text.isEmpty())
        return {};
    const QString typed = typedNumber(text);
    const double number = typed.toDouble();
    if (typed.isNull())
        throw Refused(u"“%1”不是数字，请重新输入。"_s.arg(text));
    // "3.0" passes, as nothing is lost by it; "2.5" doesn't.
    if (whole && number != std::trunc(number))
        throw Refused(u"“%1”不是整数，请重新输入。"_s.arg(text));
    return typed.size() > 15 ? typed.toLatin1() : serverText(number); // a double would lose the last digits
}

// 12.8 isn't a change of 12.80.
bool isSame(Rows::Kind kind, QByteArrayView a, QByteArrayView b)
{
    // Null and empty text count as different, so clearing a field to null is a change even where
    // both look blank.
    if (a.isNull() != b.isNull())
        return false;
    return a == b || (kind == Rows::Kind::Number && serverWords(kind, a) == serverWords(kind, b));
}

// Those of another answer, by the names of these columns.
class RowsOf
{
public:
    RowsOf(const Rows &rows, const QList<RowStore::Column> &columns)
        : m_rows(rows)
    {
        // Maps each column of the store to its place in the answer: first a look at the same
        // position, then a search by name. So the answer may have its columns in another order.
        for (qsizetype i = 0; i < columns.size(); ++i) // mostly they stand in the same places
            m_sent += rows.columns().value(i) == columns.at(i).name ? int(i) : rows.column(columns.at(i).name);
    }

    Cells cells(int row) const
    {
        // A null cell of the answer stays null in the copy.
        Cells cells;
        cells.reserve(m_sent.size());
        for (const int column : m_sent)
            cells += m_rows.raw(row, column).toByteArray();
        return cells;
    }

    // Compares the bytes, so 12.8 and 12.80 differ here, unlike in the function of the same name
    // above. follow() asks this to find the rows to replace and redraw.
    bool isSame(int row, const Cells &before) const
    {
        for (int i = 0; i < m_sent.size(); ++i)
            if (const QByteArrayView now = m_rows.raw(row, m_sent.at(i));
                now.isNull() != before.at(i).isNull() || now != before.at(i))
                return false;
        return true;
    }

private:
    // A reference: the answer has to outlive this object.
    const Rows &m_rows;
    QList<int> m_sent;
};

const QString isGone = u"这条资料已被别人删除，不能保存。请取消修改后刷新。"_s;

} // namespace

// Ten digits or more, or six or more with a leading zero. "1234567890" and "012345" are codes;
// "123456" isn't, and neither is "12.50", because of its point. enter() relies on this to keep a
// scan out of a quantity.
bool isScannedCode(const QString &typed)
{
    const bool isCode = typed.size() >= 10 || (typed.size() >= 6 && typed.startsWith(u'0'));
    return isCode && std::all_of(typed.cbegin(), typed.cend(), [](QChar each) { return each.isDigit(); });
}

// Two ways of counting meet here. A row number names a row in `store` and stays with it; a
// position is an index into `shown` and shifts with each sort, filter or removal. Whatever must
// survive such a shift is kept as a row number.
struct Dataset::Private
{
    Database *database = nullptr;
    bool isOpen = false;
    QString sql;
    Values values;
    RowStore store;
    // An unknown name is remembered too, as -1. Must be emptied whenever the columns may change,
    // as take() and close() do.
    QHash<QString, int> places; // of columns, as they have been asked for: loops ask for the same ones in each row

    QString table;
    QStringList key;
    std::optional<TableWriter> writer; // made when something is first written, and kept for the same columns
    bool isWriterRight = false;

    QList<int> all; // every row, in the order of the server
    QList<int> shown;
    QList<SortKey> sortKeys;
    // Is given a row number, not a position.
    std::function<bool(int)> keeps;
    QList<TextFilter> texts;

    // A position in `shown`; -1 when there is no current row.
    int current = -1;
    // Set when next() is called on the last row. The current row stays where it is then.
    bool atEnd = true;
    // Counts the Quiet objects alive, so that they can be nested.
    int quiet = 0;
    bool announcementWaits = false;

    State state = State::Browse;
    int edits = 0; // how often a row was opened
    // Decides in settle() whether the open row is posted or cancelled. Defaults from onNewRow
    // don't count as a touch.
    bool touched = false;
    bool givingDefaults = false;
    bool posting = false; // both: a hook is at work on the open row
    bool readOnly = false;
    // A row number, since positions may have changed by the time the new row is cancelled.
    int cameFrom = -1; // the row that was current before a new one
    std::optional<QPair<int, int>> changed; // columns, while several are being set: views hear of them once
    Cells before; // the open row as it stands in the table
    QSet<int> given; // its columns that were set, if only to the same value; not those that beforePost sets
    QSet<int> entered; // by the user, who has seen them

    bool buffered = false;
    // By row number. The first state is kept through later edits, because the table still holds
    // that one.
    QHash<int, Cells> stored; // changed in the buffer: as it stands in the table
    // Rows the table doesn't know yet; removing one of them again needs no write.
    QSet<int> added;
    QList<Cells> removed;

    int row() const { return shown.value(current, -1); }
    bool writes() const { return database && !table.isEmpty(); }
    // One more than the highest number in use. After removals the numbers have gaps: with rows 0,
    // 1 and 4 left this is 5, not 3.
    int rowNumbers() const { return all.isEmpty() ? 0 : *std::max_element(all.cbegin(), all.cend()) + 1; }

    TableWriter &target()
    {
        // The writer is asked once whether it still fits the columns; the answer holds until
        // forgetChanges(), which take() and close() call when they replace the store.
        if (!writer || !(isWriterRight || writer->fits(store)))
            writer.emplace(*database, table, key, store);
        isWriterRight = true;
        return *writer;
    }

    // Drops the open row and the buffer without writing them, so callers that want to keep changes
    // must settle or apply them first.
    void forgetChanges()
    {
        state = State::Browse;
        touched = false;
        stored.clear();
        added.clear();
        removed.clear();
        isWriterRight = false;
        for (TextFilter &text : texts)
            text.forget();
    }

    std::optional<RowChanged> takeChangesOfOthers(int row, Cells &before, const std::function<bool(int)> &isOwn);

    QList<int> arranged()
    {
        QList<int> rows = all;
        for (TextFilter &text : texts) {
            // The list is looked up by row number, hence a size from rowNumbers() and not from the
            // count of rows.
            const QList<bool> found = text.matches(store, rowNumbers());
            rows.removeIf([&](int row) { return !found.at(row); });
        }
        if (keeps)
            rows.removeIf([&](int row) { return !keeps(row); });
        return sortedRows(rows, sortKeys, store);
    }
};

// What is this user's stays; everything else is as the others have left it. So a second post knows what it overwrites.
// Returns what the user is told then; nothing when the others have changed something else or the same, or when it was
// this user, whom no answer has reached.
std::optional<RowChanged> Dataset::Private::takeChangesOfOthers(
    int row, Cells &before, const std::function<bool(int)> &isOwn)
{
    const std::optional<Cells> now = target().read(before);
    if (!now)
        throw Refused(isGone);
    // `isNews`: the others have changed something at all. `meets`: what they changed agrees with
    // what is set here.
    bool isNews = false, meets = true;
    QList<QPair<QString, QString>> overwritten;
    for (int i = 0; i < before.size(); ++i) {
        const Rows::Kind kind = store.columns().at(i).kind;
        const bool isChanged = !isSame(kind, before.at(i), now->at(i));
        isNews = isNews || isChanged;
        // Say a cell was 5 and is 7 here. If the others made it 8, the two collide, and 5 and 8
        // are reported. If they made it 7 as well, there is no collision.
        if (!isOwn(i))
            store.setCell(row, i, now->at(i));
        else if (isChanged && !isSame(kind, store.raw(row, i), now->at(i))) {
            meets = false;
            // A collision in a column that the program has set still stops the save, but its
            // values aren't listed, as the user hasn't entered them.
            if (entered.contains(i))
                overwritten += { serverWords(kind, before.at(i)), serverWords(kind, now->at(i)) };
        }
    }
    // From here on the row counts as read anew, so the next write is compared with what the others
    // left.
    before = *now;
    // Without news there must be a result too: the write was refused though the row reads as
    // before, and post() would otherwise try again without end.
    return isNews && meets ? std::nullopt : std::optional(changedByOthers(overwritten));
}

// What tells a row from the others when it is read again, and where it stood.
struct Dataset::Place
{
    Values key;
    int row = 0;
    bool elseFirst = false; // when the row is gone
};

Dataset::Dataset(Database &database, QObject *parent)
    : QAbstractTableModel(parent)
    , d(new Private)
{
    d->database = &database;
}

// Rows in memory, with no database behind them. writes() is false then, so a post leaves the row
// in the store and goes no further. It counts as open from the start.
Dataset::Dataset(const QList<Column> &columns, QObject *parent)
    : QAbstractTableModel(parent)
    , d(new Private)
{
    d->store.reset(columns);
    d->isOpen = true;
}

Dataset::~Dataset() = default;

// --- reading ---

void Dataset::open(const QString &sql, const Values &values)
{
    open(Query{ sql, values }, d->database->run(sql, values));
}

// For an answer that has already been fetched. The query is kept for reopen(), and the empty place
// makes the first row current.
void Dataset::open(const Query &query, const Rows &answer)
{
    d->sql = query.sql;
    d->values = query.values;
    take(answer, {});
}

void Dataset::open(const Rows &rows)
{
    // Taken before the old rows go. With the query cleared, reopen() does nothing afterwards.
    const Place place = this->place();
    d->sql.clear();
    take(rows, { place.key, place.row, true });
}

// Reads the same query again and returns to the same row by its key. An open row and buffered
// changes are dropped by take(); refresh() settles the open row first.
void Dataset::reopen()
{
    if (d->sql.isEmpty())
        return;
    const Place place = this->place();
    take(d->database->run(d->sql, d->values), place);
}

void Dataset::reopen(const Values &values)
{
    d->values = values;
    reopen();
}

void Dataset::refresh()
{
    settle();
    reopen();
}

// Reads one row again without resetting the model. Returns false, and leaves the list as it was,
// when the query no longer yields that row.
bool Dataset::refreshRow(const Values &key)
{
    settle();
    QStringList which;
    Values values = d->values;
    for (const Values::Value &part : key) {
        // The underscore keeps these names apart from the query's own values: a key column `id`
        // becomes `id = :_id`, even if the query already has an `:id`.
        which += u"%1 = :_%2"_s.arg(quotedName(part.name), part.name);
        values.set(u'_' + part.name, part.value);
    }
    const Rows now = d->database->run(u"select * from (%1) now where %2"_s.arg(d->sql, which.join(u" and ")), values);
    if (now.isEmpty())
        return false;
    const Cells cells = RowsOf(now, columns()).cells(0);
    int at = rowLike(key, qMax(0, d->current));
    if (at < 0) {
        at = count();
        beginInsertRows({}, at, at);
        d->all += d->store.append(cells);
        d->shown += d->all.last();
        endInsertRows();
    } else {
        d->store.replace(d->shown.at(at), cells);
        emit dataChanged(index(at, 0), index(at, columnCount() - 1));
    }
    d->current = at;
    d->atEnd = false;
    for (TextFilter &text : d->texts)
        text.forget();
    // Arranging is skipped when the new cells leave choice and order as they were, so views aren't
    // disturbed for nothing.
    if (d->shown != d->arranged())
        arrange();
    announceRow();
    return true;
}

Dataset::Place Dataset::place() const
{
    Place place{ {}, d->current };
    if (d->current < 0)
        return place;
    for (const QString &name : std::as_const(d->key))
        place.key.set(name, text(name));
    // Without a key the first column has to serve for finding the row again.
    if (d->key.isEmpty() && !columns().isEmpty())
        place.key.set(columns().first().name, textAt(d->current, 0));
    return place;
}

void Dataset::take(const Rows &rows, const Place &place)
{
    beginResetModel();
    d->forgetChanges();
    d->store.reset(rows);
    d->places.clear();
    d->all.resize(rows.count());
    // Row numbers start again at 0 in the order of the answer, so numbers kept from before mean
    // nothing now.
    std::iota(d->all.begin(), d->all.end(), 0);
    d->shown = d->arranged();
    // An empty key has to be caught here, since rowLike() would take the first row it tries as a
    // match.
    const int same = place.key.isEmpty() ? -1 : rowLike(place.key, place.row);
    // If the row is gone, the position is kept as far as it goes: from 7, with five rows left, to
    // 4. With `elseFirst` it is 0, and with no rows -1.
    d->current = same >= 0 ? same : qMin(place.elseFirst ? 0 : qMax(0, place.row), count() - 1);
    d->atEnd = false;
    d->isOpen = true;
    endResetModel();
    announceRow();
    emit opened();
    if (afterOpen)
        afterOpen();
}

// Brings the rows to a new answer step by step instead of resetting the model. Rows are matched by
// their place in the server's order, not by key: surplus ones go from the end, differing ones are
// replaced, further ones are appended.
void Dataset::follow(const Rows &now)
{
    cancel();
    const RowsOf rows(now, columns());
    while (d->all.size() > now.count()) {
        const int row = d->all.takeLast(), at = int(d->shown.indexOf(row));
        if (at >= 0) {
            beginRemoveRows({}, at, at);
            d->shown.removeAt(at);
            endRemoveRows();
        }
        d->store.remove(row);
    }
    // An empty range that each replaced row widens. If `last` stays -1, nothing visible has
    // changed and no signal is sent.
    int first = count(), last = -1; // that look otherwise now
    for (int i = 0; i < d->all.size(); ++i) {
        const int row = d->all.at(i), at = int(d->shown.indexOf(row));
        if (rows.isSame(i, d->store.cells(row)))
            continue;
        d->store.replace(row, rows.cells(i));
        if (at >= 0)
            first = std::min(first, at), last = std::max(last, at);
    }
    if (last >= 0)
        emit dataChanged(index(first, 0), index(last, columnCount() - 1));
    while (d->all.size() < now.count()) {
        beginInsertRows({}, count(), count());
        d->all += d->store.append(rows.cells(int(d->all.size())));
        d->shown += d->all.last();
        endInsertRows();
    }
    d->forgetChanges();
    // With no rows both bounds are -1. With rows, a current of -1 becomes 0.
    d->current = qBound(qMin(0, count() - 1), d->current, count() - 1);
    if (d->shown != d->arranged())
        arrange();
    announceRow();
    emit opened();
}

// Drops rows, columns and unwritten changes. Filters and sort keys stay and apply to the next
// answer.
void Dataset::close()
{
    beginResetModel();
    d->forgetChanges();
    d->store.reset(QList<Column>());
    d->places.clear();
    d->all.clear();
    d->shown.clear();
    d->current = -1;
    d->atEnd = true;
    d->isOpen = false;
    endResetModel();
    announceRow();
}

bool Dataset::isOpen() const { return d->isOpen; }

// A copy of the shown rows, in the same order and with the same current row, but without a
// database: changes to it reach neither the table nor this dataset. Rows hidden by a filter are
// left out.
Dataset *Dataset::detached(QObject *parent) const
{
    auto *copy = new Dataset(d->store.columns(), parent);
    copy->d->store = d->store;
    copy->d->all = copy->d->shown = d->shown;
    copy->d->current = d->current;
    copy->d->atEnd = d->shown.isEmpty();
    return copy;
}

// --- where changes go ---

void Dataset::setTarget(const QString &table, const QStringList &key)
{
    d->table = table;
    d->key = key;
    // The old writer was made for the old table and key; target() makes another when it is needed.
    d->writer.reset();
}

void Dataset::setBuffered(bool buffered) { d->buffered = buffered; }

bool Dataset::hasChanges() const
{
    return d->touched || !d->stored.isEmpty() || !d->added.isEmpty() || !d->removed.isEmpty();
}

// Writes the buffer in one transaction, the removals listed first. In a change, empty cells before
// mean a new row and empty cells after mean a removed one.
void Dataset::applyChanges()
{
    settle();
    if (!d->writes() || !hasChanges())
        return;
    const auto keepsKey = [this](int row) {
        return std::all_of(d->key.cbegin(), d->key.cend(), [&](const QString &name) {
            return d->stored.value(row).value(column(name)) == d->store.cells(row).value(column(name));
        });
    };
    QList<int> rows = d->all; // those that get another key come last: they may meet others
    std::stable_partition(rows.begin(), rows.end(), [&](int row) { return !d->stored.contains(row) || keepsKey(row); });
    QList<TableWriter::Change> changes;
    for (const Cells &gone : std::as_const(d->removed))
        changes += { gone, {} };
    rows.removeIf([this](int row) { return !d->added.contains(row) && !d->stored.contains(row); });
    for (const int row : std::as_const(rows))
        changes += { d->stored.value(row), d->store.cells(row) };
    QList<Cells> written;
    qsizetype at = 0;
    try {
        d->database->transaction([&] { written = d->target().write(changes, at); });
    } catch (const RowChanged &) {
        const int row = rows.at(at - d->removed.size());
        if (const int shown = int(d->shown.indexOf(row)); shown >= 0)
            moveTo(shown);
        // `given` tells of the open row alone, so for a buffered row the user's own columns are
        // found by comparing it with its first state.
        const Cells typed = d->store.cells(row), before = d->stored.value(row);
        const auto isOwn = [&](int i) { return !isSame(columns().at(i).kind, typed.at(i), before.at(i)); };
        if (d->takeChangesOfOthers(row, d->stored[row], isOwn))
            throw changedByOthers({}); // in whichever row
        // The others' values are merged and nothing collides: the whole buffer is put together
        // again and tried once more.
        return applyChanges();
    }
    // `written` follows the order of `changes`, so the results of the removals at its head are
    // skipped.
    for (qsizetype i = 0; i < rows.size(); ++i)
        d->store.replace(rows.at(i), written.at(d->removed.size() + i));
    d->stored.clear();
    d->added.clear();
    d->removed.clear();
    if (!isEmpty())
        emit dataChanged(index(0, 0), index(count() - 1, columnCount() - 1));
}

void Dataset::setReadOnly(bool readOnly) { d->readOnly = readOnly; }

bool Dataset::isReadOnly() const { return d->readOnly; }

// --- the current row ---

Dataset::Quiet::Quiet(Dataset &dataset)
    : m_dataset(dataset)
{
    ++m_dataset.d->quiet;
}

Dataset::Quiet::~Quiet()
{
    // However many announcements were held back, one is sent, when the outermost Quiet ends. As a
    // destructor this also runs when an exception passes.
    if (--m_dataset.d->quiet == 0 && std::exchange(m_dataset.d->announcementWaits, false))
        m_dataset.announceRow();
}

void Dataset::announceRow()
{
    if (d->quiet > 0)
        d->announcementWaits = true;
    else
        emit currentRowChanged(d->current);
}

int Dataset::count() const { return int(d->shown.size()); }

int Dataset::currentRow() const { return d->current; }

bool Dataset::atEnd() const { return d->atEnd || isEmpty(); }

void Dataset::first() { moveTo(0); }

void Dataset::last() { moveTo(count() - 1); }

// On the last row the position stays and atEnd() becomes true, which ends a loop that calls next()
// until then.
void Dataset::next()
{
    if (d->current + 1 < count()) {
        moveTo(d->current + 1);
    } else {
        settle();
        d->atEnd = true;
    }
}

void Dataset::previous()
{
    if (d->current > 0)
        moveTo(d->current - 1);
}

// A position outside the list is ignored. Going to the current row clears the end mark but doesn't
// settle the row.
void Dataset::moveTo(int row)
{
    if (row < 0 || row >= count())
        return;
    d->atEnd = false;
    if (row == d->current)
        return;
    // The row number is noted because settling may shift positions or run hooks that do.
    const int wanted = d->shown.at(row);
    settle();
    // An untouched new row has gone meanwhile, perhaps the wanted one.
    const int now = d->shown.value(row, -1) == wanted ? row : int(d->shown.indexOf(wanted));
    if (now < 0 || now == d->current)
        return;
    d->current = now;
    announceRow();
}

// Of several, the nearest.
int Dataset::rowLike(const Values &wanted, int from) const
{
    struct Part
    {
        int column;
        QString text;
    };
    QList<Part> parts;
    // A column that doesn't exist gets -1 and lets no row match.
    for (const Values::Value &each : wanted)
        parts.append({ column(each.name), QString::fromUtf8(serverText(each.value)).trimmed() });
    const auto matches = [&](int row) {
        return row >= 0 && row < count() && std::all_of(parts.cbegin(), parts.cend(), [&](const Part &part) {
            return part.column >= 0 && textAt(row, part.column).compare(part.text, Qt::CaseInsensitive) == 0;
        });
    };
    // From 3 it tries 3, 4, 2, 5, 1 and so on; at equal distance the later row wins. Positions
    // outside the list don't match.
    for (int distance = 0; distance < count(); ++distance)
        for (const int row : { from + distance, from - distance })
            if (matches(row))
                return row;
    return -1;
}

// Searches from the top, so the first match wins. Without one the current row stays, and an open
// row isn't settled.
bool Dataset::locate(const Values &wanted)
{
    const int row = rowLike(wanted, 0);
    if (row >= 0)
        moveTo(row);
    return row >= 0;
}

// Runs the work with each shown row as the current one, settles what it changed, and then goes
// back. The list of row numbers is fixed at the start, so rows added by the work aren't visited.
void Dataset::eachRow(const std::function<void()> &work)
{
    settle();
    const Quiet quiet(*this);
    const int kept = d->row(), edits = d->edits;
    const QList<int> rows = d->shown;
    try {
        for (const int row : rows) {
            // The next row is mostly the wanted one; looking there first saves a search through
            // the list for each row.
            const bool isNext = d->shown.value(d->current + 1, -1) == row;
            const int at = isNext ? d->current + 1 : int(d->shown.indexOf(row)); // the work may remove rows
            if (at < 0)
                continue;
            d->current = at;
            work();
            settle();
        }
    } catch (...) {
        // Quiet is still in force, so this merely marks the announcement; it is sent when the
        // exception leaves the function.
        announceRow(); // the refused row stays open
        throw;
    }
    // If the first row of the call has been removed, indexOf() gives -1 and this becomes 0, or -1
    // in an empty list.
    d->current = qMax(int(d->shown.indexOf(kept)), qMin(0, count() - 1));
    if (d->edits != edits)
        announceRow(); // fields have followed the changes
}

// --- its values ---

const QList<Dataset::Column> &Dataset::columns() const { return d->store.columns(); }

int Dataset::column(QStringView name) const
{
    // The lookup borrows the characters of the name, which saves a copy in loops. A new entry
    // needs its own copy, as the borrowed ones may not outlive the call.
    const auto known = d->places.constFind(QString::fromRawData(name.data(), name.size()));
    return known != d->places.cend() ? *known : *d->places.insert(name.toString(), d->store.column(name));
}

// An unknown column or no current row gives an empty value here, whereas set() throws for an
// unknown name.
QVariant Dataset::value(QStringView name) const { return valueAt(d->current, column(name)); }

QString Dataset::text(QStringView name) const { return textAt(d->current, column(name)); }

double Dataset::number(QStringView name) const { return value(name).toDouble(); }

bool Dataset::isYes(QStringView name) const { return text(name) == u"是"_s; }

Values Dataset::values() const
{
    Values all;
    // When several columns share a name, the first one counts.
    for (int i = 0; i < columnCount(); ++i)
        if (!all.contains(columns().at(i).name))
            all.set(columns().at(i).name, valueAt(d->current, i));
    return all;
}

QVariant Dataset::valueAt(int row, int column) const
{
    return row < 0 || row >= count() || column < 0 ? QVariant() : d->store.value(d->shown.at(row), column);
}

QString Dataset::textAt(int row, int column) const
{
    return row < 0 || row >= count() || column < 0 ? QString() : d->store.text(d->shown.at(row), column);
}

void Dataset::set(QStringView name, const QVariant &value)
{
    const int at = column(name);
    if (at < 0)
        throw DatabaseFault(u"资料中没有这一列："_s + name.toString(), name.toString());
    setCell(at, cellText(columns().at(at).kind, value));
}

// Unlike the set() for one column, this passes over names that aren't columns here, so a wider set
// of values can be handed in.
void Dataset::set(const Values &values)
{
    const std::optional<QPair<int, int>> outer = d->changed; // a hook sets some, while others are being set
    d->changed = { columnCount(), -1 };
    // Runs also when a value is refused halfway, as the cells set by then must still be shown.
    // Setting columns 2 and 5 gives one signal for 2 to 5.
    const auto done = qScopeGuard([&] {
        const auto [first, last] = *std::exchange(d->changed, outer);
        if (last >= 0 && d->current >= 0)
            emit dataChanged(index(d->current, first), index(d->current, last));
    });
    for (const Values::Value &each : values)
        if (const int at = column(each.name); at >= 0)
            setCell(at, cellText(columns().at(at).kind, each.value));
}

void Dataset::copyRow(const Dataset &from, const QStringList &except)
{
    if (from.d->current < 0)
        return;
    const Cells cells = from.d->store.cells(from.d->row());
    for (int i = 0; i < columnCount(); ++i) {
        const QString &name = columns().at(i).name;
        const int source = from.column(name);
        // The second of two columns with the same name is skipped, since a name leads to the
        // first.
        if (source < 0 || column(name) != i || except.contains(name, Qt::CaseInsensitive))
            continue;
        // Cells of the same kind are taken over byte for byte; others go through their text and
        // are checked as if typed.
        if (from.columns().at(source).kind == columns().at(i).kind)
            setCell(i, cells.at(source));
        else
            set(name, from.textAt(from.d->current, source));
    }
}

void Dataset::setCell(int column, const QByteArray &text)
{
    if (d->state == State::Browse)
        edit();
    // Noted before the comparison: a value set again unchanged is still this user's, and a
    // different one from others then collides with it.
    d->given.insert(column);
    const int row = d->row();
    if (isSame(columns().at(column).kind, d->store.raw(row, column), text))
        return;
    d->store.setCell(row, column, text);
    if (!d->givingDefaults)
        d->touched = true;
    if (d->changed)
        d->changed = { std::min(d->changed->first, column), std::max(d->changed->second, column) };
    else
        emit dataChanged(index(d->current, column), index(d->current, column));
}

// --- editing ---

Dataset::State Dataset::state() const { return d->state; }

bool Dataset::isTouched() const { return d->touched; }

QList<Dataset::Change> Dataset::changes() const
{
    QList<Change> changes;
    // Empty for a new row, which has no earlier values to compare with.
    for (int i = 0; d->state == State::Edit && i < d->before.size(); ++i)
        if (const Change change{
                columns().at(i).name, serverWords(columns().at(i).kind, d->before.at(i)), d->store.text(d->row(), i) };
            change.before != change.now)
            changes += change;
    return changes;
}

void Dataset::allowChanges() const
{
    if (d->readOnly)
        throw Refused(u"这里的资料只能查看，不能修改。"_s);
}

void Dataset::append()
{
    allowChanges();
    settle();
    d->cameFrom = d->row();
    const int at = count();
    beginInsertRows({}, at, at);
    // The row starts with null in each column; onNewRow fills in the defaults.
    const int row = d->store.append(Cells(columnCount()));
    d->all.append(row);
    d->shown.append(row);
    endInsertRows();
    d->current = at;
    d->atEnd = false;
    d->state = State::Insert;
    ++d->edits;
    d->touched = false;
    try {
        // While this is set, the hook's values don't touch the row, post() returns at once and
        // settle() throws.
        d->givingDefaults = true;
        const auto given = qScopeGuard([&] { d->givingDefaults = false; });
        if (onNewRow)
            onNewRow();
    } catch (...) {
        cancel();
        throw;
    }
    if (d->state == State::Browse)
        return; // the hook has cancelled it
    // Sent after the hook, so that listeners find the defaults already filled in.
    emit stateChanged();
    announceRow();
}

void Dataset::edit()
{
    if (d->state != State::Browse)
        return;
    if (isEmpty())
        return append();
    allowChanges();
    // Runs before anything is changed: if it throws, the row simply isn't opened.
    if (beforeEdit)
        beforeEdit();
    d->before = d->store.cells(d->row());
    d->given.clear();
    d->entered.clear();
    d->state = State::Edit;
    ++d->edits;
    d->touched = false;
    emit stateChanged();
}

// Writes the open row, with `also` in the same transaction if it is given. If anything throws, the
// row stays open with what was typed.
void Dataset::post(const std::function<void()> &also)
{
    if (d->posting || d->givingDefaults)
        return;
    // Listeners may hand over pending input here, which can open the row, so the state is looked
    // at afterwards.
    emit collect();
    if (d->state == State::Browse)
        return;
    {
        d->posting = true;
        const QSet<int> given = d->given; // what the hook sets follows from it
        const auto done = qScopeGuard([&] {
            d->posting = false;
            d->given = given;
        });
        std::optional<Cells> typed; // once it is written
        const auto work = [&] {
            // When others have changed different columns, store() merges them and returns false.
            // beforePost then runs again, because what it works out may rest on the merged values.
            while (!typed) {
                if (beforePost)
                    beforePost();
                if (d->state == State::Browse)
                    return; // the hook has cancelled it
                const Cells now = d->store.cells(d->row());
                if (store(given))
                    typed = now;
            }
            if (also)
                also();
        };
        try {
            also ? d->database->transaction(work) : work();
        } catch (...) {
            // store() has put the written cells in place, but the transaction has failed, so the
            // row goes back to what it was just before the write.
            if (typed) // all is taken back
                d->store.replace(d->row(), *typed);
            throw;
        }
    }
    if (d->state == State::Browse)
        return;
    d->state = State::Browse;
    d->touched = false;
    // Searches have to look at the new cells next time. The list isn't arranged here: a posted row
    // keeps its place even if it no longer fits the filter.
    for (TextFilter &text : d->texts)
        text.forget();
    emit dataChanged(index(d->current, 0), index(d->current, columnCount() - 1));
    emit stateChanged();
    if (afterPost)
        afterPost();
}

// False when others have changed the row, but nothing that is `given` here: it is up to date now, and not yet stored.
bool Dataset::store(const QSet<int> &given)
{
    const int row = d->row();
    const bool isNew = d->state == State::Insert;
    const Cells now = d->store.cells(row);
    // Without a target the store is the row's one home, and it already holds the new cells.
    if (!d->writes())
        return true;
    if (d->buffered) {
        if (isNew)
            d->added.insert(row);
        else if (!d->added.contains(row) && !d->stored.contains(row))
            d->stored.insert(row, d->before);
        return true;
    }
    try {
        d->store.replace(row, d->target().write({ isNew ? Cells() : d->before, now }));
        return true;
    } catch (const RowChanged &) {
        const auto overwrites
            = d->takeChangesOfOthers(row, d->before, [&given](int column) { return given.contains(column); });
        // The cells that the others changed were replaced in the store without a signal.
        emit dataChanged(index(d->current, 0), index(d->current, columnCount() - 1));
        if (overwrites)
            throw *overwrites;
        return false;
    }
}

// Ends the open row before the current row or the order changes: a touched one is posted, which
// may throw and so stop the caller, and an untouched one is cancelled.
void Dataset::settle()
{
    if (d->posting || d->givingDefaults)
        throw std::logic_error("a hook of the open row leaves it; other rows are read with valueAt()");
    emit collect();
    if (d->state == State::Browse)
        return;
    if (d->touched)
        post();
    else
        cancel();
}

void Dataset::cancel()
{
    if (d->state == State::Browse)
        return;
    const bool isNew = d->state == State::Insert;
    d->state = State::Browse;
    d->touched = false;
    if (isNew) {
        takeOut();
        // Back to the row from before append(), or to the first if it is no longer shown.
        d->current = qMax(int(d->shown.indexOf(d->cameFrom)), qMin(0, count() - 1));
        announceRow();
    } else {
        // After a refused save `before` holds the others' values, so cancelling shows those and
        // not the ones first read.
        d->store.replace(d->row(), d->before);
        emit dataChanged(index(d->current, 0), index(d->current, columnCount() - 1));
    }
    emit stateChanged();
}

void Dataset::remove()
{
    if (isEmpty())
        return;
    allowChanges();
    const bool isNew = d->state == State::Insert;
    cancel();
    // Cancelling has already taken the new row out. There is nothing in the table to delete, so
    // the remove hooks don't run.
    if (isNew)
        return;
    if (beforeRemove)
        beforeRemove();
    const int row = d->row();
    // Written before the row leaves the list: if the write throws, the row is still there.
    if (d->writes() && !d->buffered)
        d->target().write({ d->store.cells(row), {} });
    else if (d->writes() && !d->added.remove(row))
        d->removed.append(d->stored.contains(row) ? d->stored.take(row) : d->store.cells(row));
    takeOut();
    // The position stays, so the following row becomes current, or the new last one if the last
    // was removed.
    d->current = qMin(d->current, count() - 1);
    announceRow();
    if (afterRemove)
        afterRemove();
}

// The current row leaves the list; who calls says which one is current then.
void Dataset::takeOut()
{
    const int at = d->current, row = d->row();
    beginRemoveRows({}, at, at);
    d->shown.removeAt(at);
    d->all.removeOne(row);
    endRemoveRows();
    d->store.remove(row);
}

// Takes input from the user, as against set(), which takes the program's. A number is checked for
// a scanned code, then read, then judged by the writer; onTyped may replace or drop it before
// set() stores it.
void Dataset::enter(QStringView name, const QVariant &typed)
{
    allowChanges();
    const int at = column(name);
    const Rows::Kind kind = at < 0 ? Rows::Kind::Text : columns().at(at).kind;
    const bool isNumber = kind == Rows::Kind::Number || kind == Rows::Kind::Integer;
    if (const QString code = typed.toString(); isNumber && isScannedCode(code)) {
        if (onScanned)
            return onScanned(code);
        throw Refused(u"这里要填写数字，刚才扫入的是条码 %1，请重新填写！"_s.arg(code));
    }
    std::optional<QVariant> taken = typed;
    if (isNumber && !onScanned) {
        const QString number = QString::fromLatin1(cellText(kind, typed));
        if (!typed.isNull())
            taken = number; // hooks reckon with it
        // An unchanged number isn't judged, so a field can be left again with a value that would
        // be refused today.
        if (!number.isEmpty() && d->writes()
            && !isSame(kind, number.toLatin1(), text(name).toUtf8())) // what is there may stay
            d->target().judge(at, number);
    }
    if (onTyped)
        taken = onTyped(name.toString(), *taken);
    if (taken && serverText(*taken) != text(name).toUtf8()) // an empty field stays null
        set(name, *taken);
    // Must come after set(): the first change opens the row, and edit() empties this list.
    d->entered.insert(at);
}

// --- order and choice of the rows ---

void Dataset::sortBy(const QList<SortKey> &keys)
{
    settle();
    d->sortKeys = keys;
    arrange();
}

const QList<Dataset::SortKey> &Dataset::sortKeys() const { return d->sortKeys; }

void Dataset::setFilter(const std::function<bool(int)> &keeps)
{
    settle();
    if (!keeps && !d->keeps)
        return;
    d->keeps = keeps;
    arrange();
}

// Each list of columns has its own filter text, and a row must pass every one of them. Blank text
// removes the filter for its columns.
void Dataset::setFilterText(const QString &text, const QStringList &columns)
{
    settle();
    const auto known = std::find_if(
        d->texts.begin(), d->texts.end(), [&](const TextFilter &filter) { return filter.columns() == columns; });
    if (text.trimmed().isEmpty()) {
        if (known == d->texts.end())
            return;
        d->texts.erase(known);
    } else if (known == d->texts.end()) {
        d->texts.append(TextFilter(text, columns));
    } else {
        known->setText(text);
    }
    arrange();
}

QString Dataset::filterText(const QStringList &columns) const
{
    for (const TextFilter &filter : std::as_const(d->texts))
        if (filter.columns() == columns)
            return filter.text();
    return {};
}

// Takes a row number, not a position, so a filter function can read rows that aren't shown.
QVariant Dataset::sourceValue(int sourceRow, int column) const
{
    return column < 0 ? QVariant() : d->store.value(sourceRow, column);
}

QString Dataset::sourceText(int sourceRow, int column) const
{
    return column < 0 ? QString() : d->store.text(sourceRow, column);
}

const QList<int> &Dataset::sourceRows() const { return d->all; }

// Applies filters and sorting anew while the current row and the views' marks stay with their
// rows.
void Dataset::arrange()
{
    d->atEnd = false;
    emit layoutAboutToBeChanged();
    const int row = d->row();
    const QList<int> before = d->shown;
    d->shown = d->arranged();

    // Read after layoutAboutToBeChanged(), because views may create persistent indexes in answer
    // to it.
    const QModelIndexList marked = persistentIndexList();
    if (!marked.isEmpty()) {
        QHash<int, int> places;
        for (int i = 0; i < count(); ++i)
            places.insert(d->shown.at(i), i);
        QModelIndexList moved;
        for (const QModelIndex &each : marked) {
            // If rows 4, 7, 9 were shown and now 9, 4 are, a mark at position 2 belongs to row 9
            // and moves to 0, while the mark on row 7 becomes invalid.
            const int place = places.value(before.at(each.row()), -1);
            moved += place < 0 ? QModelIndex() : index(place, each.column());
        }
        changePersistentIndexList(marked, moved);
    }
    d->current = qMax(int(d->shown.indexOf(row)), qMin(0, count() - 1));
    emit layoutChanged();
    // A row that merely changed its position isn't announced, as its fields still show the right
    // values.
    if (d->row() != row)
        announceRow();
}

// --- Qt's table model ---

int Dataset::rowCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : count(); }

int Dataset::columnCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : int(columns().size()); }

QVariant Dataset::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return textAt(index.row(), index.column());
    case Qt::EditRole:
        return valueAt(index.row(), index.column());
    case Qt::TextAlignmentRole: {
        const Rows::Kind kind = columns().at(index.column()).kind;
        const bool isNumber = kind == Rows::Kind::Number || kind == Rows::Kind::Integer;
        return QVariant::fromValue((isNumber ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    }
    default:
        return {};
    }
}

QVariant Dataset::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole)
        return {};
    return orientation == Qt::Horizontal ? QVariant(columns().at(section).name) : QVariant(section + 1);
}

Qt::ItemFlags Dataset::flags(const QModelIndex &index) const
{
    // Without the editable flag, Qt's standard views open no editor of their own on a cell.
    return index.isValid() ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::NoItemFlags;
}
