/*
 * Breaks a text into lines for a box in pixels and finds the letter size at which they fit.
 * fitText() tries the cheap answers first: one line at the full size, judged by the number of
 * letters and then by the measured width. After that the text either keeps its size and grows
 * downwards, or shrunk() tries smaller sizes and cuts at the smallest. Sizes start from
 * pixelSize(), so the font must be set in pixels, not in points.
 */
#include "platform/reports/TextFit.h"

#include <QFontMetricsF>
#include <QTextLayout>

using namespace Qt::StringLiterals;

namespace {

// Below this part of its size a text can't be read; what then still doesn't fit is cut, with dots.
constexpr double smallest = 0.55;

// Full-width letters are the widest.
bool surelyFits(const QString &text, int size, int width)
{
    return text.size() * size <= width && !text.contains(u'\n');
}

QString withoutEnd(QString line)
{
    while (line.endsWith(u' '))
        line.chop(1);
    // The marks from withBreaks() go again, also inside the line.
    return line.remove(u'\u200B');
}

// "0.25g*24粒*400盒" may part after each "*".
QString withBreaks(QString text) { return text.replace(u'*', u"*\u200B"_s); }

QStringList linesOf(const QString &text, const QFont &font, int width)
{
    QStringList lines;
    for (const QString &paragraph : withBreaks(text).split(u'\n')) {
        QTextLayout layout(paragraph, font);
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(option);
        layout.setCacheEnabled(true);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width);
            lines.append(withoutEnd(paragraph.mid(line.textStart(), line.textLength())));
        }
        layout.endLayout();
        if (paragraph.isEmpty())
            lines.append(QString());
    }
    return lines;
}

// A number or code torn in two reads as two others.
bool mayBreak(const QString &text)
{
    // From U+2E80 on come the CJK letters, between which a line may end; "AB-1234" has none and is
    // made smaller first.
    return std::ranges::any_of(text, [](QChar each) { return each.isSpace() || each.unicode() >= 0x2E80; });
}

FittedText fitted(const QStringList &lines, int size)
{
    return { lines.join(u'\n'), size, int(lines.size()) * lineHeight(size) };
}

FittedText shrunk(const QString &whole, QFont font, const QSize &box)
{
    const int full = font.pixelSize();
    const int least = int(full * smallest);
    // No more letters than could stand there in the smallest size, thin as they may be.
    const qsizetype most = 6 * (qsizetype(box.width()) / least + 1) * (box.height() / least + 1);
    // A box of 110 by 55 with a least size of 11 gives 6 * 11 * 6 = 396 letters; more would only
    // slow each layout below.
    const QString text = whole.first(std::min(most, whole.size()));

    for (int size = full; size >= least; size -= std::max(full / 20, 1)) {
        font.setPixelSize(size);
        const int room = std::max(1, box.height() / lineHeight(size));
        if (!text.contains(u'\n') && (room == 1 || !mayBreak(text))) {
            if (QFontMetricsF(font).horizontalAdvance(text) <= box.width())
                return fitted({ text }, size);
        } else if (const QStringList lines = linesOf(text, font, box.width()); lines.size() <= room) {
            return fitted(lines, size);
        }
    }
    // From 50 the loop goes down by 2 and ends at 28, above the least size of 27, so the lines may
    // still fit here uncut.
    font.setPixelSize(least);
    const int room = std::max(1, box.height() / lineHeight(least));
    QStringList lines = linesOf(text, font, box.width());
    if (lines.size() > room) {
        lines = lines.first(room);
        // The dots are added before measuring: a last line that is short enough by itself would
        // otherwise hide that more followed.
        lines.last() = QFontMetricsF(font).elidedText(lines.last() + u'…', Qt::ElideRight, box.width());
    }
    return fitted(lines, least);
}

} // namespace

FittedText fitText(const QString &text, const QFont &font, const QSize &box, Fit fit)
{
    const int size = font.pixelSize();
    if (surelyFits(text, size, box.width()) || text.isEmpty())
        return { text, size, lineHeight(size) };
    if (!text.contains(u'\n') && QFontMetricsF(font).horizontalAdvance(text) <= box.width())
        return { text, size, lineHeight(size) };
    // Only the width counts here; the height may pass that of the box.
    if (fit == Fit::Grow && mayBreak(text))
        return fitted(linesOf(text, font, box.width()), size);
    return shrunk(text, font, box);
}
