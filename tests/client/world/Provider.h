#pragma once

#include "tests/client/world/Dice.h"
#include "tests/support/WebStandIn.h"

#include <QMap>

// Takes money for the shop by phone. What it holds is the truth; what it says may come late or get lost.
class Provider
{
public:
    // Slow: the customer confirms when he is asked again; Forgotten: he never does. Mute: the answer gets lost; Deaf:
    // the question.
    enum Mood { Ready, Refusing, Slow, Forgotten, Mute, Deaf };

    Provider();
    Provider(const Provider &) = delete;
    Provider &operator=(const Provider &) = delete;

    QString address() const { return m_web.address(); }
    qint64 held() const;

    Mood mood = Ready;
    void changeMood(Dice &dice) { mood = dice.oneIn(2) ? Ready : Mood(dice.upTo(Deaf)); }

private:
    struct Transfer
    {
        QString payment; // whose money it is
        qint64 money = 0; // below 0: back to the customer
        Mood mood = Ready;
    };
    std::optional<QByteArray> answer(const QString &function, const QJsonObject &question);
    qint64 left(const QString &payment) const;

    QMap<QString, Transfer> m_transfers; // by number
    WebStandIn m_web;
};
