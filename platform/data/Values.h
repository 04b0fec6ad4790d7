#pragma once

#include <QList>
#include <QString>
#include <QVariant>

// Names of columns and values match in any letter case.
inline bool isSameName(QStringView one, QStringView other)
{
    const auto isSame = [](QChar a, QChar b) { return a == b || a.toCaseFolded() == b.toCaseFolded(); };
    return one.size() == other.size() && std::equal(one.begin(), one.end(), other.begin(), isSame);
}

// Named values in the order in which they were given.
class Values
{
public:
    struct Value
    {
        QString name;
        QVariant value;
        bool operator==(const Value &) const = default;
    };

    Values() = default;
    Values(std::initializer_list<Value> values)
    {
        for (const Value &each : values)
            set(each.name, each.value);
    }

    bool contains(QStringView name) const { return indexOf(name) >= 0; }

    // Of a name that isn't there: an invalid value, which reads as empty text and 0.
    QVariant value(QStringView name) const
    {
        const qsizetype at = indexOf(name);
        return at < 0 ? QVariant() : m_values.at(at).value;
    }

    void set(const QString &name, const QVariant &value)
    {
        const qsizetype at = indexOf(name);
        if (at < 0)
            m_values.append({ name, value });
        else
            m_values[at].value = value;
    }

    // The other's values win.
    void set(const Values &others)
    {
        for (const Value &each : others)
            set(each.name, each.value);
    }

    bool operator==(const Values &) const = default;
    bool isEmpty() const { return m_values.isEmpty(); }
    qsizetype size() const { return m_values.size(); }
    QList<Value>::const_iterator begin() const { return m_values.cbegin(); }
    QList<Value>::const_iterator end() const { return m_values.cend(); }

private:
    qsizetype indexOf(QStringView name) const
    {
        for (qsizetype i = 0; i < m_values.size(); ++i)
            if (isSameName(m_values.at(i).name, name))
                return i;
        return -1;
    }

    QList<Value> m_values;
};
