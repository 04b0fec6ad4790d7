#include "client/documents/TotalsPanel.h"

#include "client/definitions/Definition.h"
#include "platform/data/Format.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// A sum looks like the column that it adds up.
QString formatOf(const Definition &definition, const QString &expression)
{
    static const QRegularExpression summed(u"sum\\((\\w+)\\)"_s);
    return definition.line(summed.match(expression).captured(1)).text(u"dispformat");
}

} // namespace

TotalsPanel::TotalsPanel(const Definition &definition)
{
    auto *const all = new QHBoxLayout(this);
    all->setContentsMargins(look::dialogEdge, 6, look::dialogEdge, 6);
    all->setSpacing(38);
    int words = 0;
    for (const Rows::Row field : definition.heads()) {
        const bool isWords = field.text(u"lx") == u"P";
        if ((!isWords && field.text(u"lx") != u"S") || field.text(u"expcontent").isEmpty()
            || field.integer(u"fieldwidth") <= 0)
            continue;
        auto *const caption = new QLabel(field.text(u"fieldtitle"));
        auto *const value = new QLabel;
        value->setObjectName(field.text(u"fieldname"));
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        value->setFocusPolicy(Qt::NoFocus);
        look::setText(caption, look::Text::Label);
        look::setText(value, isWords ? look::Text::Message : look::Text::Total);
        const Qt::Alignment side = isWords ? Qt::AlignLeft : Qt::AlignRight;
        auto *const column = new QVBoxLayout;
        column->setSpacing(0);
        column->addWidget(caption, 0, side);
        column->addWidget(value, 1, side | Qt::AlignVCenter);
        isWords ? all->insertLayout(words++, column) : all->addLayout(column);
        m_labels.insert(
            field.text(u"fieldname"), { value, isWords ? QString() : formatOf(definition, field.text(u"expcontent")) });
    }
    all->insertStretch(words);
    setFixedHeight(64);
}

void TotalsPanel::show(const Values &totals)
{
    for (auto each = m_labels.cbegin(); each != m_labels.cend(); ++each)
        each->label->setText(formatted(totals.value(each.key()), each->format));
}
