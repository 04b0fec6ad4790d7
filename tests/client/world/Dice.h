#pragma once

#include <QRandomGenerator>

// What a step leaves to chance. The same number brings the same again.
class Dice
{
public:
    explicit Dice(quint32 luck)
        : m_numbers(luck)
    {
    }

    int upTo(int most) { return most < 1 ? 0 : int(m_numbers.bounded(1, most + 1)); }
    bool oneIn(int times) { return m_numbers.bounded(times) == 0; }
    // Of a list or the like, which isn't empty.
    template <class List> auto &oneOf(List &list)
    {
        return *std::next(list.begin(), m_numbers.bounded(int(list.size())));
    }
    template <class List> typename List::value_type oneOf(const List &&list) { return oneOf(list); }

private:
    QRandomGenerator m_numbers;
};
