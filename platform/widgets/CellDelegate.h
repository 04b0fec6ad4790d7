#pragma once

#include <QCache>
#include <QColor>
#include <QStaticText>
#include <QStyledItemDelegate>
#include <optional>

class QAbstractItemView;

// Paints every grid, list and tree. What a cell shows comes from the model's roles; a view with formats and colours of
// its own overrides cell().
//
// The current row is marked over its whole width, also while a cell is being edited. A cell that can be typed into has
// a frame when it is current.
class CellDelegate : public QStyledItemDelegate
{
public:
    struct Cell
    {
        QString text = {};
        Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignVCenter;
        QColor columnColour = {}; // these three as they stand in the data; invalid: none
        QColor rowColour = {};
        QColor textColour = {};
        bool editable = false;
        std::optional<Qt::CheckState> check = {}; // in the middle when there is no text

        bool operator==(const Cell &) const = default;
    };
    // All that a cell is painted from, besides its place.
    struct Look
    {
        Cell cell = {};
        bool isSelected = false, isInCurrentRow = false;
        bool hasFocus = false; // the view
        bool isMarked = false; // in the colour of the row with the focus
        bool isFramed = false;

        bool operator==(const Look &) const = default;
    };

    explicit CellDelegate(QObject *parent = nullptr)
        : QStyledItemDelegate(parent)
    {
    }

    // For a list whose current row is edited by fields elsewhere: the mark stays when the focus is there.
    void setAlwaysMarked(bool always) { m_alwaysMarked = always; }

    virtual Cell cell(const QAbstractItemView *view, const QModelIndex &index) const;
    Look look(const QAbstractItemView *view, const QModelIndex &index, bool isSelected) const;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    // Shows the whole text of a cell that is cut.
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
        const QModelIndex &index) override;
    bool editorEvent(QEvent *event, QAbstractItemModel *model, const QStyleOptionViewItem &option,
        const QModelIndex &index) override;

protected:
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index, const Look &look) const;

private:
    QStaticText laidOut(const QString &text, const QFont &font) const;

    bool m_alwaysMarked = false;
    mutable QFont m_font; // of what has been laid out: that takes longer than to paint it
    mutable QCache<QString, QStaticText> m_texts{ 1000 };
};

// The focus is in the view or in an editor that it has opened.
bool hasFocusInside(const QWidget *view);
