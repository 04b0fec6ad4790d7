#pragma once

#include <cmath>

// Half away from zero, as people count: 1.005 becomes 1.01 although its double lies a little below. Exact for amounts
// up to 100 million.
inline double rounded(double value, int decimals = 2)
{
    const double scale = std::pow(10.0, decimals), scaled = value * scale * (1 + 1e-15);
    return std::abs(scaled) < 9e15 ? std::round(scaled) / scale : value; // beyond, a double has no decimals left
}
