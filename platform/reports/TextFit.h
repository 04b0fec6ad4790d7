#pragma once

#include <QFont>
#include <QSize>
#include <QString>

// A text broken into lines for a box. Breaks and sizes are found once, free of any device, so that screen, paper and
// PDF show the same.
struct FittedText
{
    QString text; // lines end with \n
    int size = 0; // of the letters; smaller than asked for when the text wouldn't fit otherwise
    int height = 0; // of all lines
};

enum class Fit { Shrink, Grow };

FittedText fitText(const QString &text, const QFont &font, const QSize &box, Fit fit);

constexpr int lineHeight(int size) { return size * 5 / 4; }
