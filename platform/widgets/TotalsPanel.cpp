/*
 * Builds a strip of captioned labels once from a list of totals, then refills them by name
 * whenever show() gets new values.
 */
#include "platform/widgets/TotalsPanel.h"

#include "platform/data/Format.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>

TotalsPanel::TotalsPanel(const QList<Total> &totals, QWidget *parent)
    : QWidget(parent)
{
    auto *const all = new QHBoxLayout(this);
    all->setContentsMargins(look::dialogEdge, 6, look::dialogEdge, 6);
    all->setSpacing(38);
    int texts = 0;
    for (const Total &total : totals) {
        auto *const value = look::makeLabel({}, total.isText ? look::Text::Message : look::Text::Total);
        value->setObjectName(total.name);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        value->setFocusPolicy(Qt::NoFocus);
        const Qt::Alignment side = total.isText ? Qt::AlignLeft : Qt::AlignRight;
        auto *const column = new QVBoxLayout;
        column->setSpacing(0);
        column->addWidget(look::makeLabel(total.caption), 0, side);
        column->addWidget(value, 1, side | Qt::AlignVCenter);
        // Texts go in at the front, in the order given, and totals at the end, so the two kinds
        // may come mixed. Text A, total B, text C gives A, C, B, and the stretch then goes in at
        // 2, between C and B.
        total.isText ? all->insertLayout(texts++, column) : all->addLayout(column);
        m_labels.insert(total.name, { value, total.isText ? QString() : total.format });
    }
    all->insertStretch(texts);
    setFixedHeight(64);
}

void TotalsPanel::show(const Values &values)
{
    // Goes by the labels, not the values: a value without a label is ignored.
    for (auto each = m_labels.cbegin(); each != m_labels.cend(); ++each)
        each->label->setText(formatted(values.value(each.key()), each->format));
}
