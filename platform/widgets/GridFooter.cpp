#include "platform/widgets/GridFooter.h"

#include "platform/data/Format.h"
#include "platform/widgets/GridModel.h"
#include "platform/widgets/GridTitles.h"
#include "platform/widgets/Look.h"

#include <QPainter>

using namespace Qt::StringLiterals;

GridFooter::GridFooter(GridModel &model, GridTitles &titles, QWidget *parent)
    : QWidget(parent)
    , m_model(model)
    , m_titles(titles)
{
    setFixedHeight(look::footerRow);
    look::setText(this, look::Text::Label);
    for (const auto signal : { &QAbstractItemModel::modelReset })
        connect(&model, signal, this, [this] { forget(); });
    connect(&model, &QAbstractItemModel::dataChanged, this, [this] { forget(); });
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

QSize GridFooter::sizeHint() const { return { 100, look::footerRow }; }

void GridFooter::forget()
{
    m_texts.clear();
    update();
}

QString GridFooter::textOf(int column) const
{
    using enum GridColumn::Footer;
    const GridColumn &shown = m_model.column(column);
    const int rows = m_model.rowCount();
    if (shown.footer == None)
        return {};
    if (shown.footer == Count)
        return QString::number(rows);
    double sum = 0, least = 0, most = 0;
    int counted = 0;
    for (int row = 0; row < rows; ++row) {
        const std::optional<double> number = m_model.number(row, column);
        if (!number)
            continue;
        sum += *number;
        least = counted == 0 ? *number : qMin(least, *number);
        most = counted == 0 ? *number : qMax(most, *number);
        ++counted;
    }
    const double result = shown.footer == Sum ? sum
        : shown.footer == Min                 ? least
        : shown.footer == Max                 ? most
        : counted > 0                         ? sum / counted
                                              : 0;
    return formatted(result, shown.format.isEmpty() && shown.footer == Average ? u"0.##"_s : shown.format);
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
    const QString count = u"合计:%1条"_s.arg(m_model.rowCount());
    painter.drawText(rect().adjusted(8, 1, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, count);
    const int countEnd = 8 + fontMetrics().horizontalAdvance(count) + look::cellPadding;

    for (int column = 0; column < m_texts.size(); ++column) {
        const QString &text = m_texts.at(column);
        if (text.isEmpty() || m_titles.isSectionHidden(column))
            continue;
        // A sum may be wider than its column; it grows to the left, where its neighbours are empty.
        const int right
            = m_titles.sectionViewportPosition(column) + m_titles.sectionSize(column) - look::cellPadding - 1;
        const int left = qMax(countEnd, right - fontMetrics().horizontalAdvance(text) - 2);
        if (right > left)
            painter.drawText(QRect(left, 1, right - left, height()), Qt::AlignVCenter | Qt::AlignRight, text);
    }
    painter.setPen(look::inkSoft);
    painter.drawText(rect().adjusted(0, 1, -8, 0), Qt::AlignVCenter | Qt::AlignRight, m_note);
}
