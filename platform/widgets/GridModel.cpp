#include "platform/widgets/GridModel.h"

#include "platform/data/Format.h"
#include "platform/data/Marks.h"
#include "platform/widgets/Look.h"

#include <QMimeData>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr int narrowColumn = 48;
constexpr qsizetype longestText = 300; // what a cell can show; more would only be measured
constexpr int shortList = 100; // rows

// The pattern that gives all these numbers the same decimals: as many as one of them needs, of those that `pattern`
// leaves open. With "0.00##", 9.95 and 8.805 are 9.950 and 8.805.
QString patternFor(const QList<double> &numbers, const QString &pattern)
{
    static const QRegularExpression places(u"^([#,0]*0)(?:\\.(0*)(#*))?$"_s);
    const QRegularExpressionMatch match = places.match(pattern.isEmpty() ? u"0.######"_s : pattern);
    if (!match.hasMatch() || match.capturedLength(3) == 0)
        return pattern;
    const int least = int(match.capturedLength(2)), most = least + int(match.capturedLength(3));
    int decimals = least;
    double scale = std::pow(10, decimals);
    for (const double number : numbers)
        for (; decimals < most && std::abs(std::round(number * scale) / scale - number) > 1e-9; scale *= 10)
            ++decimals;
    if (pattern.isEmpty() && decimals == most) // the endless digits of a division
        decimals = 4;
    return match.captured(1) + (decimals == 0 ? QString() : u'.' + QString(decimals, u'0'));
}

} // namespace

void GridModel::setDataset(Dataset *dataset)
{
    beginResetModel();
    if (m_dataset)
        disconnect(m_dataset, nullptr, this, nullptr);
    m_dataset = dataset;
    m_ticks.clear();
    m_numbers.clear();
    findFields();
    if (m_dataset)
        follow();
    endResetModel();
}

void GridModel::follow()
{
    connect(m_dataset, &QObject::destroyed, this, [this] { setDataset(nullptr); });
    connect(m_dataset, &Dataset::modelAboutToBeReset, this, [this] { beginResetModel(); });
    connect(m_dataset, &Dataset::modelReset, this, [this] {
        m_numbers.clear();
        findFields();
        endResetModel();
    });
    connect(m_dataset, &Dataset::rowsAboutToBeInserted, this,
        [this](const QModelIndex &, int first, int last) { beginInsertRows({}, first, last); });
    connect(m_dataset, &Dataset::rowsInserted, this, [this](const QModelIndex &, int first, int last) {
        makeRoomFor(first, last);
        endInsertRows();
    });
    connect(m_dataset, &Dataset::rowsAboutToBeRemoved, this,
        [this](const QModelIndex &, int first, int last) { beginRemoveRows({}, first, last); });
    connect(m_dataset, &Dataset::rowsRemoved, this, [this] {
        endRemoveRows();
        makeRoomFor(0, -1);
    });
    connect(m_dataset, &Dataset::dataChanged, this, [this](const QModelIndex &from, const QModelIndex &to) {
        makeRoomFor(from.row(), to.row());
        if (!m_columns.isEmpty())
            emit dataChanged(index(from.row(), 0), index(to.row(), columnCount() - 1));
    });
    connect(m_dataset, &Dataset::layoutAboutToBeChanged, this, [this] {
        emit layoutAboutToBeChanged({}, VerticalSortHint);
        m_keptIndexes = persistentIndexList();
        for (const QModelIndex &each : std::as_const(m_keptIndexes))
            m_keptRows.append(m_dataset->index(each.row(), 0));
    });
    connect(m_dataset, &Dataset::layoutChanged, this, [this] {
        QModelIndexList moved;
        for (qsizetype i = 0; i < m_keptIndexes.size(); ++i) {
            const QPersistentModelIndex &row = m_keptRows.at(i);
            moved += row.isValid() ? index(row.row(), m_keptIndexes.at(i).column()) : QModelIndex();
        }
        changePersistentIndexList(m_keptIndexes, moved);
        m_keptRows.clear();
        m_keptIndexes.clear();
        emit layoutChanged({}, VerticalSortHint);
    });
}

void GridModel::setColumns(const QList<GridColumn> &columns)
{
    beginResetModel();
    m_columns = columns;
    findFields();
    endResetModel();
}

void GridModel::findFields()
{
    m_fields.clear();
    for (const GridColumn &column : std::as_const(m_columns))
        m_fields += m_dataset ? m_dataset->column(column.field) : -1;
    m_colourField = m_dataset ? qMax(m_dataset->column(u"_bcolor"), m_dataset->column(u"__bcolor")) : -1;
}

int GridModel::columnOf(QStringView field) const
{
    for (int i = 0; i < m_columns.size(); ++i)
        if (isSameName(m_columns.at(i).field, field))
            return i;
    return -1;
}

bool GridModel::isNumber(int column) const
{
    const int field = fieldOf(column);
    if (field < 0)
        return false;
    const Rows::Kind kind = m_dataset->columns().at(field).kind;
    return kind == Rows::Kind::Number || kind == Rows::Kind::Integer;
}

std::optional<double> GridModel::number(int row, int column) const
{
    const QVariant value = m_dataset->valueAt(row, fieldOf(column));
    return value.isValid() ? std::optional(value.toDouble()) : std::nullopt;
}

QColor GridModel::rowColour(int row) const
{
    const QString number = m_colourField < 0 ? QString() : m_dataset->textAt(row, m_colourField);
    return number.isEmpty() ? QColor() : look::colourOf(number.toLongLong());
}

// Line numbers, and the like.
bool GridModel::isSerial(int column) const
{
    const int field = fieldOf(column);
    return field >= 0 && m_columns.at(column).width <= narrowColumn
        && m_dataset->columns().at(field).kind == Rows::Kind::Integer;
}

// Numbers to the right; what is as narrow as a unit or a row number, in the middle.
Qt::Alignment GridModel::alignmentOf(int column) const
{
    const GridColumn &shown = m_columns.at(column);
    const bool willBeNumber = fieldOf(column) < 0 // nothing has been asked for yet
        && (shown.title.endsWith(u"数量") || !moneyPattern(shown.field, shown.title).isEmpty());
    const bool isFigure = isNumber(column) || willBeNumber || shown.format.contains(u'0');
    const Qt::Alignment across = !isOfData(shown) || !shown.ticked.isEmpty() ? Qt::AlignHCenter
        : isFigure && !isSerial(column)                                      ? Qt::AlignRight
        : shown.width <= narrowColumn                                        ? Qt::AlignHCenter
                                                                             : Qt::AlignLeft;
    return across | Qt::AlignVCenter;
}

std::optional<Qt::SortOrder> GridModel::sortOrder(int column) const
{
    if (m_dataset)
        for (const SortKey &key : m_dataset->sortKeys())
            if (isSameName(key.column, m_columns.at(column).field))
                return key.order;
    return {};
}

bool GridModel::isTypedInto(int column) const
{
    return !m_readOnly && m_dataset && !m_dataset->isReadOnly() && m_columns.at(column).editable
        && fieldOf(column) >= 0;
}

QString GridModel::text(int row, int column) const
{
    const GridColumn &shown = m_columns.at(column);
    if (isRowNumber(shown))
        return QString::number(row + 1);
    const int field = fieldOf(column);
    if (field < 0 || !shown.ticked.isEmpty())
        return {};
    if (const QString format = formatOf(column); !format.isEmpty()) {
        const QVariant value = m_dataset->valueAt(row, field);
        return value.isValid() ? formatted(value, format) : QString();
    }
    QString text = m_dataset->textAt(row, field);
    text.truncate(longestText);
    if (text.contains(u'@'))
        text = withoutMarks(text);
    return text.replace(u'\n', u' ');
}

// Numbers of a column stand point under point.
QString GridModel::formatOf(int column) const
{
    return isNumber(column) ? numbersOf(column).format : m_columns.at(column).format;
}

QString GridModel::longestNumber(int column) const
{
    Numbers &numbers = numbersOf(column);
    if (numbers.longest.isNull()) {
        const QString least = formatted(numbers.least, numbers.format), most = formatted(numbers.most, numbers.format);
        numbers.longest = least.size() > most.size() ? least : most;
    }
    return numbers.longest;
}

GridModel::Numbers &GridModel::numbersOf(int column) const
{
    const QPair<int, QString> key = numbersKey(column);
    const auto known = m_numbers.find(key);
    return known != m_numbers.end() ? *known : *m_numbers.insert(key, numbersIn(column, 0, rowCount() - 1));
}

GridModel::Numbers GridModel::numbersIn(int column, int first, int last) const
{
    Numbers found;
    QList<double> numbers;
    for (int row = first; row <= last; ++row)
        if (const std::optional<double> each = number(row, column)) {
            numbers += *each;
            found.least = qMin(found.least, *each);
            found.most = qMax(found.most, *each);
        }
    found.format = patternFor(numbers, m_columns.at(column).format);
    return found;
}

// A long list isn't gone through again for each key: decimals that no row needs any more stay until it is read anew.
void GridModel::makeRoomFor(int first, int last)
{
    for (int column = 0; column < m_columns.size(); ++column) {
        const auto known = m_numbers.find(numbersKey(column));
        if (known == m_numbers.end())
            continue;
        if (rowCount() <= shortList) {
            const QString before = known->format;
            *known = numbersIn(column, 0, rowCount() - 1);
            if (known->format != before)
                emit headerDataChanged(Qt::Horizontal, column, column);
            continue;
        }
        const Numbers changed = numbersIn(column, first, last);
        if (changed.least < known->least || changed.most > known->most || changed.format.size() > known->format.size())
            known->longest.clear();
        known->least = qMin(known->least, changed.least);
        known->most = qMax(known->most, changed.most);
        if (changed.format.size() > known->format.size()) {
            known->format = changed.format;
            emit headerDataChanged(Qt::Horizontal, column, column); // it may need more room
        }
    }
}

QString GridModel::typedText(int row, int column) const
{
    const QString text = m_dataset->textAt(row, fieldOf(column));
    return m_columns.at(column).format.startsWith(u"0.00") ? withCents(text) : text;
}

std::optional<bool> GridModel::isTicked(int row, int column) const
{
    const GridColumn &shown = m_columns.at(column);
    if (isTick(shown))
        return m_ticks.contains(m_dataset->textAt(row, m_tickKey));
    if (shown.ticked.isEmpty() || fieldOf(column) < 0)
        return {};
    return m_dataset->textAt(row, fieldOf(column)) == shown.ticked;
}

void GridModel::setTicks(const QSet<QString> &keys)
{
    m_ticks = keys;
    const int column = columnOf(tickField);
    if (rowCount() > 0 && column >= 0)
        emit dataChanged(index(0, column), index(rowCount() - 1, column));
}

void GridModel::tick(int row, bool ticked)
{
    const QString key = m_dataset->textAt(row, m_tickKey);
    if (ticked)
        m_ticks.insert(key);
    else
        m_ticks.remove(key);
    const int column = columnOf(tickField);
    emit dataChanged(index(0, column), index(rowCount() - 1, column)); // others may have the same key
}

QList<int> GridModel::tickedRows() const
{
    QList<int> rows;
    if (!m_ticks.isEmpty())
        for (int row = 0; row < rowCount(); ++row)
            if (m_ticks.contains(m_dataset->textAt(row, m_tickKey)))
                rows += row;
    return rows;
}

int GridModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() || !m_dataset ? 0 : m_dataset->count();
}

int GridModel::columnCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : int(m_columns.size()); }

QVariant GridModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    if (role == Qt::DisplayRole)
        return text(index.row(), index.column());
    if (role == Qt::EditRole)
        return typedText(index.row(), index.column());
    if (role == Qt::CheckStateRole)
        if (const std::optional<bool> ticked = isTicked(index.row(), index.column()))
            return *ticked ? Qt::Checked : Qt::Unchecked;
    return {};
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    const bool isTitle = orientation == Qt::Horizontal && role == Qt::DisplayRole && section < columnCount();
    return isTitle ? m_columns.at(section).title : QVariant();
}

bool GridModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    const GridColumn &shown = m_columns.at(index.column());
    const bool ticked = value.toInt() == Qt::Checked;
    const QVariant typed = isTick(shown) ? QVariant(ticked) : QVariant(ticked ? shown.ticked : shown.unticked);
    return role == Qt::CheckStateRole && enter(index.row(), index.column(), typed);
}

Qt::ItemFlags GridModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled;
    const GridColumn &shown = m_columns.at(index.column());
    if (isTick(shown))
        return flags | Qt::ItemIsUserCheckable;
    if (mayEdit(index.row(), index.column()))
        flags |= shown.ticked.isEmpty() ? Qt::ItemIsEditable : Qt::ItemIsUserCheckable;
    return flags;
}

QMimeData *GridModel::mimeData(const QModelIndexList &) const
{
    auto *rows = new QMimeData;
    rows->setData(rowsMime, {});
    return rows;
}
