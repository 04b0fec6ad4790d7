#pragma once

#include <QString>
#include <atomic>
#include <functional>
#include <mutex>

// Shows a text to the user. The client puts its message box here; without one the text is only logged.
extern std::function<void(const QString &text, const QString &caption)> showMiddlewareMessage;

bool sameText(QStringView held, QStringView next);
bool sameName(QStringView held, QStringView next); // in any letter case
bool sameTrimmedName(QStringView held, QStringView next);
bool sameTrimmedText(QStringView held, QStringView next);

// A text that only another one replaces; Same tells which is another. Any thread may read it meanwhile.
template <bool (*Same)(QStringView held, QStringView next)> class Text
{
public:
    Text(const QString &value = {})
        : m_value(value)
    {
    }

    Text &operator=(const QString &value)
    {
        const std::lock_guard lock(m_lock);
        if (!Same(m_value, value))
            m_value = value;
        return *this;
    }

    Text &operator=(const Text &other) { return *this = other(); }

    QString operator()() const
    {
        const std::lock_guard lock(m_lock);
        return m_value;
    }
    operator QString() const { return (*this)(); }

private:
    mutable std::mutex m_lock;
    QString m_value;
};

// A number that refuses others than those from least to most, and says so if it has a text for it.
class LimitedNumber
{
public:
    LimitedNumber(int value, int least, int most, const QString &refusal = {})
        : m_value(value)
        , m_least(least)
        , m_most(most)
        , m_refusal(refusal)
    {
    }

    LimitedNumber &operator=(int value);
    operator int() const { return m_value; }

private:
    std::atomic<int> m_value;
    int m_least;
    int m_most;
    QString m_refusal;
};

// How long a task may take, in seconds.
LimitedNumber taskTimeout();

// What went wrong last, for the one who asks first.
class LastFault
{
public:
    void set(const QString &code, const QString &text);
    void setText(const QString &text);
    QString text();
    void take(QString &code, QString &text);
    QString take(); // code-text

private:
    std::mutex m_lock;
    QString m_code;
    QString m_text;
};
