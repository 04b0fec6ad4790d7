/*
 * Encodes a value with zint and paints the result. The encoder's bitmap becomes a list of dark
 * runs measured in modules, which doesn't depend on the size or the device; paint() fits it into a
 * box and lines it up with the dots of whatever the painter draws on.
 */
#include "platform/reports/Barcode.h"

#include <QPainter>
#include <memory>
#include <zint.h>

namespace {

Barcode encoded(const QByteArray &value, int symbology)
{
    const std::unique_ptr<zint_symbol, void (*)(zint_symbol *)> symbol(ZBarcode_Create(), ZBarcode_Delete);
    if (!symbol || value.isEmpty())
        return {};
    symbol->symbology = symbology;
    symbol->input_mode = UNICODE_MODE;
    const auto *text = reinterpret_cast<const unsigned char *>(value.constData());
    // Warnings lie below ZINT_ERROR and still give a barcode. An error returns an empty one, whose
    // width of 0 makes it invalid.
    if (ZBarcode_Encode(symbol.get(), text, int(value.size())) >= ZINT_ERROR)
        return {};

    Barcode barcode{ symbol->width, symbol->rows, {} };
    // Eight modules to a byte, the lowest bit first: module 10 is bit 2 of byte 1.
    const auto isDark = [&](int row, int x) { return symbol->encoded_data[row][x / 8] >> (x % 8) & 1; };
    for (int row = 0; row < symbol->rows; ++row)
        for (int x = 0; x < symbol->width; ++x) {
            // Dark neighbours become one rectangle, so no seam can show between them: modules 3 to
            // 5 give x 3, width 3. The loop's own step then skips the light module that ended the
            // run.
            const int begin = x;
            while (x < symbol->width && isDark(row, x))
                ++x;
            if (x > begin)
                barcode.dark.append(QRect(begin, row, x - begin, 1));
        }
    return barcode;
}

bool looksLikeEan(const QString &value)
{
    return (value.size() == 13 || value.size() == 8)
        && std::ranges::all_of(value, [](QChar each) { return each >= u'0' && each <= u'9'; });
}

} // namespace

Barcode Barcode::of(const QString &value, const QString &symbology)
{
    const QByteArray text = value.trimmed().toUtf8();
    if (symbology == u"qr")
        return encoded(text, BARCODE_QRCODE);
    if (symbology == u"datamatrix")
        return encoded(text, BARCODE_DATAMATRIX);
    if (symbology == u"code39")
        return encoded(text, BARCODE_CODE39);
    // 13 or 8 characters include the check digit, which is then verified; for other lengths it is
    // worked out.
    if (symbology == u"ean")
        return encoded(text, text.size() == 13 || text.size() == 8 ? BARCODE_EANX_CHK : BARCODE_EANX);
    // Digits with a wrong check digit aren't an EAN, and go on to Code 128.
    if (symbology.isEmpty() && looksLikeEan(value.trimmed()))
        if (const Barcode ean = encoded(text, BARCODE_EANX_CHK); ean.isValid())
            return ean;
    return encoded(text, BARCODE_CODE128);
}

void Barcode::paint(QPainter &painter, const QRectF &box) const
{
    const bool isMatrix = rows > 1;
    const int quiet = isMatrix ? 4 : 10; // modules left white at each side
    const double dots = painter.combinedTransform().m11(); // of the device, in one unit of ours
    double module = box.width() / (width + 2 * quiet);
    if (isMatrix)
        module = std::min(module, box.height() / (rows + 2 * quiet));
    // Rounded down to whole dots: 26.09 units at 0.08 dots each are 2.09 dots, so 2 dots or 25
    // units. A module smaller than a dot can't be rounded and is smoothed instead.
    if (module * dots >= 1)
        module = std::floor(module * dots) / dots;
    const double high = isMatrix ? module : box.height();

    painter.save();
    painter.translate(box.center());
    // The corner is rounded on the device and mapped back, else whole modules would still begin
    // between two dots.
    const QPointF corner = painter.combinedTransform().map(QPointF(-width * module / 2, -high * rows / 2));
    const QPointF whole(std::round(corner.x()), std::round(corner.y()));
    painter.translate(painter.combinedTransform().inverted().map(whole));
    painter.setRenderHint(QPainter::Antialiasing, module * dots < 1);
    for (const QRect &each : dark)
        painter.fillRect(QRectF(each.x() * module, each.y() * high, each.width() * module, high), Qt::black);
    painter.restore();
}
