#pragma once

#include "platform/data/Database.h"
#include "platform/data/RowOrder.h"

#include <QAbstractTableModel>
#include <functional>
#include <memory>
#include <optional>

// An editable set of rows with one current row. It is a table model, so every Qt view works on it; grids and fields
// follow its current row. Rows come from a statement, or live in memory only.
//
// Leaving a changed row stores it, leaving an untouched new one drops it. A hook that throws Refused keeps the row open
// with what was typed; Refused without a text ends the user's action silently.
//
// What others have changed in the row meanwhile stays. Where both have changed the same, post() throws RowChanged; once
// more, and it overwrites them. beforePost runs again when it has to look at news.
class Dataset : public QAbstractTableModel
{
    Q_OBJECT

public:
    enum class State { Browse, Edit, Insert };
    using Hook = std::function<void()>;

    using Column = RowStore::Column;
    using SortKey = ::SortKey;

    explicit Dataset(Database &database, QObject *parent = nullptr);
    explicit Dataset(const QList<Column> &columns, QObject *parent = nullptr); // in memory
    ~Dataset() override;

    // --- reading ---
    void open(const QString &sql, const Values &values = {});
    void open(const Query &query, const Rows &answer); // that has come together with others
    // The answer of a database function, say. When the current row is among them it stays current, else it is the
    // first.
    void open(const Rows &rows);
    // The last statement again; the same row stays current, or the one in its place. An unstored one is dropped.
    void reopen();
    void reopen(const Values &values); // for other values
    void refresh(); // stores what is pending first
    // One row as it is by now becomes the current one; a new one stands last. False when it isn't among those asked
    // for.
    bool refreshRow(const Values &key);
    // The same rows as they are by now, in the same order: views stay where they are.
    void follow(const Rows &now);
    void close();
    bool isOpen() const;
    // A copy without a database: structure and rows.
    Dataset *detached(QObject *parent = nullptr) const;

    // --- where changes go: `table`, found by `key`, or else by its primary key. Columns of other tables in the
    // statement are left alone. Without a target all changes stay in memory. ---
    void setTarget(const QString &table, const QStringList &key = {});
    // Keeps changes in memory until applyChanges() writes them in one transaction.
    void setBuffered(bool buffered);
    void applyChanges();
    bool hasChanges() const;
    void setReadOnly(bool readOnly);
    bool isReadOnly() const;

    // --- the current row ---
    int count() const;
    bool isEmpty() const { return count() == 0; }
    int currentRow() const; // -1 without rows
    bool atEnd() const; // after next() past the last row, and without rows
    void first();
    void last();
    void next();
    void previous();
    void moveTo(int row); // stores the row that is left; throws when that is refused
    bool locate(const Values &wanted); // by text, in any letter case; false leaves the current row
    // While one lives, currentRowChanged waits; it comes once at the end if there was a reason.
    class Quiet
    {
    public:
        explicit Quiet(Dataset &dataset);
        ~Quiet();

    private:
        Dataset &m_dataset;
    };
    // Makes each row current in turn, for the work only: views stay where they are.
    void eachRow(const std::function<void()> &work);

    // --- its values; null reads as empty text and 0 ---
    const QList<Column> &columns() const;
    int column(QStringView name) const; // -1 when there is none
    bool has(QStringView name) const { return column(name) >= 0; }
    QVariant value(QStringView name) const;
    QString text(QStringView name) const; // trimmed
    double number(QStringView name) const;
    int integer(QStringView name) const { return qRound(number(name)); }
    bool isYes(QStringView name) const; // 是
    Values values() const;
    QVariant valueAt(int row, int column) const;
    QVariant valueAt(int row, QStringView name) const { return valueAt(row, column(name)); }
    QString textAt(int row, int column) const;
    QString textAt(int row, QStringView name) const { return textAt(row, column(name)); }

    void set(QStringView name, const QVariant &value); // opens the row for editing when it isn't
    void set(const Values &values); // those whose names are columns here
    // The other's current row, by equal names, with all digits.
    void copyRow(const Dataset &from, const QStringList &except = {});

    // --- editing ---
    State state() const;
    bool isEditing() const { return state() != State::Browse; }
    bool isTouched() const; // changed since it was opened; defaults of a new row don't count
    // What post() would change of a row that is stored already, as people read it.
    struct Change
    {
        QString column, before, now;
    };
    QList<Change> changes() const;
    void append(); // stores what is pending first; leaves no row when onNewRow refuses
    void edit();
    // Asks everybody who shows the row for what is typed, then stores it. `also` does more in the same transaction:
    // when that fails, the row stays open, too.
    void post(const std::function<void()> &also = {});
    void settle(); // what leaving the row does: post() if it was touched, else cancel()
    void cancel();
    void remove();
    // What the user typed into a cell or field: goes through onTyped, then set().
    void enter(QStringView name, const QVariant &typed);

    // --- hooks; each may throw Refused. Those of a new row and of a post stay on their row: they read others by
    // valueAt. ---
    Hook onNewRow; // give defaults
    Hook beforeEdit;
    Hook beforePost; // may change values, and may cancel(): the post then ends quietly
    Hook afterPost;
    Hook beforeRemove;
    Hook afterRemove;
    Hook afterOpen;
    // A typed value before it is taken, a number in plain digits: return it, changed or not, or nothing when the hook
    // has stored it itself.
    std::function<std::optional<QVariant>(const QString &column, const QVariant &typed)> onTyped;
    // What becomes of a code that is scanned over a number, which stays as it was. Without this it is refused. Whoever
    // sets it judges the numbers, too.
    std::function<void(const QString &code)> onScanned;

    // --- order and choice of the rows already read; both stay when they are read again ---
    void sortBy(const QList<SortKey> &keys);
    const QList<SortKey> &sortKeys() const;
    void setFilter(const std::function<bool(int sourceRow)> &keeps); // empty: all
    // Rows that contain the text in one of the columns. Each list of columns has a text of its own, all must be met.
    void setFilterText(const QString &text, const QStringList &columns);
    QString filterText(const QStringList &columns) const;
    QVariant sourceValue(int sourceRow, int column) const;
    QVariant sourceValue(int sourceRow, QStringView name) const { return sourceValue(sourceRow, column(name)); }
    QString sourceText(int sourceRow, int column) const;
    QString sourceText(int sourceRow, QStringView name) const { return sourceText(sourceRow, column(name)); }
    const QList<int> &sourceRows() const; // all, also those that a filter hides

    // --- Qt's table model ---
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

signals:
    void currentRowChanged(int row);
    void stateChanged();
    void collect(); // hand over what is typed, or throw: the only signal whose receivers may
    void opened();

private:
    struct Place;
    Place place() const;
    void take(const Rows &rows, const Place &place);
    void announceRow();
    int rowLike(const Values &wanted, int from) const;
    void allowChanges() const;
    void setCell(int column, const QByteArray &text);
    bool store(const QSet<int> &given);
    void takeOut();
    void arrange();

    struct Private;
    std::unique_ptr<Private> d;
};

// A barcode or an article's own number, typed where a number belongs. No quantity or amount is as long, or begins like
// that.
bool isScannedCode(const QString &typed);
