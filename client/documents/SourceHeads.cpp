#include "client/documents/SourceHeads.h"

using namespace Qt::StringLiterals;

namespace {

const QString comma = u"、"_s;

bool isOf(const QString &box, const QStringList &boxes) { return boxes.contains(box, Qt::CaseInsensitive); }

bool holdsNumbers(const QString &box)
{
    static const QStringList boxes{ u"kaipiaodjbh"_s, u"dingdandjbh"_s, u"bhdjbh"_s };
    return isOf(box, boxes);
}

bool holdsNotes(const QString &box)
{
    static const QStringList boxes{ u"beizhu"_s, u"Remark"_s };
    return isOf(box, boxes);
}

} // namespace

void SourceHeads::hear(Dataset &head, const QString &number, const Values &said)
{
    if (m_sources.isEmpty() && m_stated.isEmpty())
        m_own = head.values();
    m_sources += { number, {} };
    for (const Values::Value &each : said) {
        if (!holdsNumbers(each.name)) {
            m_sources.last().said.set(each.name, each.value);
            continue;
        }
        QStringList numbers = head.text(each.name).split(comma, Qt::SkipEmptyParts);
        numbers.removeIf([&](const QString &other) { return !m_here.contains(other) || other == number; });
        head.set(each.name, (numbers << each.value.toString().trimmed()).join(comma));
    }
    state(head, true);
}

void SourceHeads::follow(Dataset &head, const Dataset &lines, bool hasLines)
{
    QSet<QString> here;
    for (int row = 0, column = lines.column(u"xgdjbh"); column >= 0 && row < lines.count(); ++row)
        here += lines.textAt(row, column);
    const QSet<QString> gone = std::exchange(m_here, here) - here;
    if (gone.isEmpty())
        return;
    for (const Dataset::Column &box : head.columns())
        if (holdsNumbers(box.name)) {
            QStringList numbers = head.text(box.name).split(comma, Qt::SkipEmptyParts);
            if (numbers.removeIf([&](const QString &number) { return gone.contains(number); }) > 0)
                head.set(box.name, numbers.join(comma));
        }
    if (!hasLines)
        return leave(head);
    m_sources.removeIf([&](const Source &source) { return gone.contains(source.number); });
    state(head, true);
}

void SourceHeads::leave(Dataset &head)
{
    m_sources.clear();
    state(head, false);
    *this = {};
}

// Lines that were typed besides are for the same partner: the last source leaves the head to them.
void SourceHeads::state(Dataset &head, bool hasLines)
{
    Values boxes = m_stated;
    for (const Source &source : std::as_const(m_sources))
        boxes.set(source.said);
    for (const Values::Value &box : std::as_const(boxes)) {
        const QString now = head.text(box.name);
        if (m_stated.contains(box.name) && m_stated.value(box.name).toString() != now)
            continue; // typed since
        const bool isLeft = m_sources.isEmpty() && hasLines;
        const QString own = isLeft ? now : m_own.value(box.name).toString(), text = heard(box.name).value_or(own);
        if (text != now)
            head.set(box.name, text);
        m_stated.set(box.name, text);
    }
}

std::optional<QString> SourceHeads::heard(const QString &box) const
{
    QStringList said;
    bool isHeard = false;
    for (const Source &source : m_sources) {
        isHeard |= source.said.contains(box);
        const QString text = source.said.value(box).toString().trimmed();
        if (!text.isEmpty() && !said.contains(text))
            said += text;
    }
    if (!isHeard)
        return {};
    return holdsNotes(box) ? said.join(comma) : said.value(0);
}
