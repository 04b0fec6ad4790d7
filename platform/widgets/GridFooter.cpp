#include "platform/widgets/GridFooter.h"

#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/GridModel.h"
#include "platform/widgets/GridTitles.h"
#include "platform/widgets/Look.h"

#include <QPainter>

#include <numeric>

using namespace Qt::StringLiterals;

GridFooter::GridFooter(GridModel &model, GridTitles &titles, QWidget *parent)
    : QWidget(parent)
    , m_model(model)
    , m_titles(titles)
{
    setFixedHeight(look::footerRow);
    look::setText(this, look::Text::Label);
    connect(&model, &QAbstractItemModel::modelReset, this, [this] { forget(); });
    connect(&model, &QAbstractItemModel::dataChanged, this, [this](const QModelIndex &from, const QModelIndex &to) {
        for (int column = from.column(); column <= to.column(); ++column) // a long list takes long to add up
            if (m_model.column(column).footer != GridColumn::Footer::None)
                return forget();
    });
    connect(&model, &QAbstractItemModel::rowsInserted, this, [this] { forget(); });
    connect(&model, &QAbstractItemModel::rowsRemoved, this, [this] { forget(); });
    connect(&model, &QAbstractItemModel::layoutChanged, this, [this] { forget(); });
    connect(&titles, &QHeaderView::sectionResized, this, [this] { update(); });
    connect(&titles, &QHeaderView::sectionMoved, this, [this] { update(); });
}

void GridFooter::setNote(const QString &note)
{
    m_note = note;
    update();
}

void GridFooter::setCounts(const std::function<bool(int row)> &counts)
{
    m_counts = counts;
    forget();
}

QSize GridFooter::sizeHint() const { return { 100, look::footerRow }; }

void GridFooter::forget()
{
    m_texts.clear();
    update();
}

QList<int> GridFooter::counted() const
{
    QList<int> rows(m_model.rowCount());
    std::iota(rows.begin(), rows.end(), 0);
    if (m_counts)
        rows.removeIf([this](int row) { return !m_counts(row); });
    return rows;
}

QString GridFooter::textOf(int column) const
{
    using enum GridColumn::Footer;
    const GridColumn &shown = m_model.column(column);
    if (shown.footer == None)
        return {};
    const QList<int> rows = counted();
    if (shown.footer == Count)
        return QString::number(rows.size());
    DecimalSum sum;
    double least = 0, most = 0;
    int counted = 0;
    for (const int row : rows) {
        const std::optional<double> number = m_model.number(row, column);
        if (!number)
            continue;
        sum.add(*number);
        least = counted == 0 ? *number : qMin(least, *number);
        most = counted == 0 ? *number : qMax(most, *number);
        ++counted;
    }
    const double result = shown.footer == Sum ? sum.value()
        : shown.footer == Min                 ? least
        : shown.footer == Max                 ? most
        : counted > 0                         ? sum.value() / counted
                                              : 0;
    return formatted(result, shown.footer == Average && shown.format.isEmpty() ? u"0.##"_s : m_model.formatOf(column));
}

void GridFooter::paintEvent(QPaintEvent *)
{
    if (m_texts.isEmpty())
        for (int column = 0; column < m_model.columnCount(); ++column)
            m_texts += textOf(column);

    QPainter painter(this);
    painter.setPen(look::line);
    painter.drawLine(0, 0, width(), 0);
    painter.setPen(look::ink);
    const QFontMetrics metrics = fontMetrics();
    const auto draw = [&](const QString &text, int left, int right, Qt::Alignment side) {
        const QRect room(left, 1, right - left, height() - 1);
        painter.drawText(room, Qt::AlignVCenter | side, metrics.elidedText(text, Qt::ElideRight, room.width()));
    };
    const QString count = u"合计:%1条"_s.arg(m_counts ? counted().size() : m_model.rowCount());
    const int countEnd = 8 + metrics.horizontalAdvance(count) + 2;
    draw(count, 8, countEnd, Qt::AlignLeft);

    // A sum takes the room it needs to the left, as far as the text before it. Digits are never cut off unseen.
    int taken = countEnd, firstSum = width();
    for (int visual = 0; visual < m_titles.count(); ++visual) {
        const int column = m_titles.logicalIndex(visual);
        const QString &sum = m_texts.at(column);
        const int right
            = m_titles.sectionViewportPosition(column) + m_titles.sectionSize(column) - look::cellPadding - 1;
        const int left = qMax(taken + look::cellPadding, right - metrics.horizontalAdvance(sum) - 2);
        const int seen = qMin(right, m_titles.viewport()->width() - look::cellPadding / 2);
        if (sum.isEmpty() || m_titles.isSectionHidden(column) || left >= seen)
            continue;
        draw(sum, left, seen, Qt::AlignRight);
        taken = right;
        firstSum = qMin(firstSum, left);
    }
    painter.setPen(look::inkSoft);
    const int noteEnd = firstSum - look::fieldGap / 2;
    if (const int noteStart = countEnd + look::fieldGap; noteStart < noteEnd)
        draw(m_note, noteStart, noteEnd, firstSum < width() ? Qt::AlignLeft : Qt::AlignRight);
}
