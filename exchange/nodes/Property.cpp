#include "exchange/nodes/Property.h"

#include "platform/data/CodePage.h"

#include <QDebug>

using namespace Qt::StringLiterals;

std::function<void(const QString &text, const QString &caption)> showMiddlewareMessage
    = [](const QString &text, const QString &) { qWarning().noquote() << text; };

bool sameText(QStringView held, QStringView next) { return held == next; }

bool sameName(QStringView held, QStringView next) { return held.compare(next, Qt::CaseInsensitive) == 0; }

bool sameTrimmedName(QStringView held, QStringView next) { return sameName(held, trimmedName(next)); }

bool sameTrimmedText(QStringView held, QStringView next) { return held == trimmedName(next); }

LimitedNumber &LimitedNumber::operator=(int value)
{
    if (value >= m_least && value <= m_most)
        m_value = value;
    else if (!m_refusal.isEmpty())
        showMiddlewareMessage(m_refusal, u"Invalid"_s);
    return *this;
}

LimitedNumber taskTimeout() { return { 30, 1, 900, u"Invalid value! (Must be 1-900 seconds)"_s }; }

void LastFault::set(const QString &code, const QString &text)
{
    const std::lock_guard lock(m_lock);
    m_code = code;
    m_text = text;
}

void LastFault::setText(const QString &text)
{
    const std::lock_guard lock(m_lock);
    m_text = text;
}

QString LastFault::text()
{
    const std::lock_guard lock(m_lock);
    return m_text;
}

void LastFault::take(QString &code, QString &text)
{
    const std::lock_guard lock(m_lock);
    code = std::exchange(m_code, {});
    text = std::exchange(m_text, {});
}

QString LastFault::take()
{
    QString code;
    QString text;
    take(code, text);
    return code + u'-' + text;
}
