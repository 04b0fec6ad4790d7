#pragma once

#include <cmath>
#include <cstdint>

// Half away from zero, as people count: 1.005 becomes 1.01 although its double lies a little below. Exact for amounts
// up to 100 million.
inline double rounded(double value, int decimals = 2)
{
    const double scale = std::pow(10.0, decimals), scaled = value * scale * (1 + 1e-15);
    return std::abs(scaled) < 9e15 ? std::round(scaled) / scale : value; // beyond, a double has no decimals left
}

// Adds up amounts as people do on paper: 0.1 ten times is 1. Keeps six decimals.
class DecimalSum
{
public:
    void add(double number)
    {
        const double whole = std::trunc(number);
        m_whole += whole;
        m_millionths += std::llround((number - whole) * 1e6);
    }
    double value() const
    {
        const std::int64_t more = m_millionths / 1'000'000;
        return m_whole + double(more) + double(m_millionths % 1'000'000) / 1e6;
    }

private:
    double m_whole = 0; // exact up to 15 digits
    std::int64_t m_millionths = 0;
};
