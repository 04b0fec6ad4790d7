#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/GridColumn.h"

#include <QPointer>
#include <QSet>

// The rows of a dataset in the columns of a grid. Before those of the data may stand a box to tick, kept by the key of
// its row, and the row's number.
class GridModel : public QAbstractTableModel
{
public:
    explicit GridModel(QObject *parent)
        : QAbstractTableModel(parent)
    {
    }

    void setDataset(Dataset *dataset);
    Dataset *dataset() const { return m_dataset; }

    void setColumns(const QList<GridColumn> &columns);
    const QList<GridColumn> &columns() const { return m_columns; }
    const GridColumn &column(int at) const { return m_columns.at(at); }
    GridColumn &column(int at) { return m_columns[at]; }
    int columnOf(QStringView field) const; // -1 when there is none

    static bool isTick(const GridColumn &column) { return column.field == tickField; }
    static bool isRowNumber(const GridColumn &column) { return column.field == rowNumberField; }
    static bool isOfData(const GridColumn &column) { return !isTick(column) && !isRowNumber(column); }
    inline static const QString tickField = QStringLiteral("*");
    inline static const QString rowNumberField = QStringLiteral("#");

    QString text(int row, int column) const; // as shown
    QString formatOf(int column) const; // with as many decimals as the numbers in it need
    QString longestNumber(int column) const; // as shown
    QString typedText(int row, int column) const; // as the editor begins
    std::optional<double> number(int row, int column) const; // nothing: an empty cell
    QColor rowColour(int row) const; // from the column _bcolor
    bool isNumber(int column) const;
    bool isTypedInto(int column) const; // whatever the row
    void setReadOnly(bool readOnly) { m_readOnly = readOnly; }
    bool isReadOnly() const { return m_readOnly; }
    Qt::Alignment alignmentOf(int column) const;
    std::optional<Qt::SortOrder> sortOrder(int column) const;
    std::optional<bool> isTicked(int row, int column) const; // nothing: no box

    // --- ticks ---
    void setTickKey(const QString &field) { m_tickKey = field; }
    QString tickKey() const { return m_tickKey; }
    const QSet<QString> &ticks() const { return m_ticks; }
    void setTicks(const QSet<QString> &keys);
    void tick(int row, bool ticked);
    QList<int> tickedRows() const;

    std::function<bool(int row, int column)> mayEdit;
    std::function<bool(int row, int column, const QVariant &typed)> enter; // false: refused

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QStringList mimeTypes() const override { return { rowsMime }; }
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    inline static const QString rowsMime = QStringLiteral("application/x-grid-rows");

private:
    void follow();
    void findFields();
    // What is known of the numbers in a column: a long list isn't gone through twice.
    struct Numbers
    {
        QString format;
        double least = 0, most = 0;
        QString longest = {}; // as shown, when it was asked for
    };
    Numbers numbersIn(int column, int first, int last) const;
    Numbers &numbersOf(int column) const;
    QPair<int, QString> numbersKey(int column) const { return { fieldOf(column), m_columns.at(column).format }; }
    void makeRoomFor(int first, int last); // for the decimals of these rows
    bool isSerial(int column) const;
    int fieldOf(int column) const { return m_fields.value(column, -1); }

    QPointer<Dataset> m_dataset;
    QList<GridColumn> m_columns;
    QList<int> m_fields; // where each column stands in the dataset
    mutable QHash<QPair<int, QString>, Numbers> m_numbers; // by field and format, when they were asked for
    int m_colourField = -1;
    bool m_readOnly = false;
    QString m_tickKey;
    QSet<QString> m_ticks;
    QList<QPersistentModelIndex> m_keptRows; // while the dataset is being sorted
    QModelIndexList m_keptIndexes;
};
