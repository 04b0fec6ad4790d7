/*
 * Turns one band of a report template into items that stand at their places, with text that is
 * fitted, pictures that are loaded and barcodes that are encoded. The constructor reads the band's
 * expressions once; print() evaluates them for the scope of one row, leaves out items whose
 * condition fails, and then lets makeRoom() push the rest apart where a text has grown.
 * sourcesOfBands() and scopeOfBand() come before that: they settle which rows the fields of a band
 * are read from.
 */
#include "platform/reports/BandPrinter.h"

#include "platform/data/Files.h"
#include "platform/reports/Picture.h"
#include "platform/reports/TextFit.h"

using namespace Qt::StringLiterals;

// Keeps references to the band, the data and the list of problems, and each part points into
// band.items. All of them must outlive the printer, and the items mustn't be moved or replaced
// meanwhile.
BandPrinter::BandPrinter(const ReportTemplate &design, const ReportBand &band, const ReportData &data,
    const ReportScope &scope, QStringList &problems)
    : m_band(band)
    , m_data(data)
    , m_problems(problems)
{
    // Gathered apart first, so that each problem can be given the name of its band.
    QStringList found;
    m_condition = Expression(band.condition, data, scope, found);
    m_by = Expression(band.by, data, scope, found);
    for (const ReportItem &item : band.items)
        m_parts.append({ &item, TextTemplate(item.text, item.format, data, scope, found),
            Expression(item.condition, data, scope, found), fontOf(design, item) });
    // makeRoom() goes through the items once and needs those above an item to be done before it. A
    // stable sort keeps the template's order among items of the same height.
    std::ranges::stable_sort(m_parts, {}, [](const Part &part) { return part.look->box.y(); });
    for (const QString &problem : found)
        problems.append(bandName(band.kind) + u' ' + problem);
}

bool BandPrinter::showsPageCount() const
{
    return m_condition.needsPageCount() || std::ranges::any_of(m_parts, [](const Part &part) {
        return part.text.needsPageCount() || part.condition.needsPageCount();
    });
}

BandPrinter::Printed BandPrinter::print(const ReportScope &scope)
{
    Printed printed{ {}, m_band.height };
    printed.items.reserve(m_parts.size());
    for (const Part &part : m_parts)
        if (part.condition.holds(scope))
            printed.items.append(this->printed(part, scope));
    // Only after all items are fitted, since how far one moves depends on the growth of those
    // above it.
    makeRoom(printed.items, printed.height);
    return printed;
}

PrintedItem BandPrinter::printed(const Part &part, const ReportScope &scope)
{
    const ReportItem &look = *part.look;
    PrintedItem item{ .look = &look, .box = look.box };
    switch (look.kind) {
    case ReportItem::Kind::Line:
        break;
    case ReportItem::Kind::Picture:
        item.picture = picture(part, scope);
        break;
    case ReportItem::Kind::Barcode:
        item.text = part.text.text(scope);
        item.size = part.font.pixelSize();
        item.barcode = Barcode::of(item.text, look.symbology);
        // A field without a value gives no barcode either, but that is no problem worth telling.
        if (!item.barcode.isValid() && !item.text.isEmpty())
            m_problems.append(u"“%1”不能印成条码"_s.arg(item.text));
        break;
    case ReportItem::Kind::Text: {
        // The margin comes off the width only. The height is left whole here, and a text that
        // grows gets its two margins added below.
        const QSize room = look.box.size() - QSize(2 * textMargin, 0);
        const FittedText fitted = fitText(part.text.text(scope), part.font, room, look.grows ? Fit::Grow : Fit::Shrink);
        item.text = fitted.text;
        item.size = fitted.size;
        if (look.grows)
            item.box.setHeight(std::max(look.box.height(), fitted.height + 2 * textMargin));
    }
    }
    return item;
}

// A picture set in the data under the item's name goes first. Otherwise the value decides: bytes
// are the picture itself, anything else is taken as the name of a file.
QImage BandPrinter::picture(const Part &part, const ReportScope &scope)
{
    if (const QImage set = m_data.pictures.value(part.look->name); !set.isNull())
        return set;
    const QVariant value = part.text.value(scope);
    if (value.typeId() == QMetaType::QByteArray)
        return pictureIn(value.toByteArray());
    const QString file = value.toString().trimmed();
    if (file.isEmpty())
        return {};
    auto kept = m_files.find(file);
    if (kept == m_files.end()) {
        // A file that can't be read is kept too, as a null picture, so that it is tried and
        // reported once and not again for each row.
        kept = m_files.insert(file, pictureIn(readFile(file).value_or(QByteArray())));
        if (kept->isNull())
            m_problems.append(u"图片“%1”打不开"_s.arg(file));
    }
    return *kept;
}

// Where a text has grown, what stands below it moves down, and the frames beside it get as high: rows stay rows.
void BandPrinter::makeRoom(QList<PrintedItem> &items, int &height)
{
    const auto growth = [](const PrintedItem &item) { return item.box.height() - item.look->box.height(); };
    if (std::ranges::none_of(items, [&](const PrintedItem &item) { return growth(item) > 0; }))
        return;

    // The first pass notes each item as it was designed, because the boxes themselves change on
    // the way.
    struct Room
    {
        int top, bottom; // as designed
        int extra; // below `top`
        int shift; // of what is below `bottom`
    };
    QList<Room> rooms;
    int lowest = 0;
    for (PrintedItem &item : items) {
        const QRect design = item.look->box;
        const int top = design.y(), bottom = top + design.height();
        int shift = 0;
        // The largest shift among the items that end above this one counts. If one at 0 to 500
        // grows by 400, an item at 500 moves to 900; if that grows by 100 itself, what is below it
        // moves by 500.
        for (const Room &above : rooms)
            if (above.bottom <= top)
                shift = std::max(shift, above.shift);
        item.box.moveTop(top + shift);
        rooms.append({ top, bottom, growth(item), shift + growth(item) });
        lowest = std::max(lowest, rooms.last().shift);
    }
    for (PrintedItem &item : items) {
        const ReportItem &look = *item.look;
        const int top = look.box.y(), bottom = top + look.box.height();
        const bool isUpright = look.kind == ReportItem::Kind::Line && look.box.width() == 0;
        // What has no frame, no fill and isn't an upright line would look no different if it were
        // higher.
        if (!look.frame && !look.fill.isValid() && !isUpright)
            continue;
        int extra = growth(item);
        // Compares designed places and the growth from the first pass, so a frame that was
        // stretched here doesn't stretch the next one in turn.
        for (const Room &beside : rooms)
            if (beside.top < bottom && beside.bottom > top)
                extra = std::max(extra, beside.extra);
        item.box.setHeight(look.box.height() + extra);
    }
    height += lowest;
}

QList<int> sourcesOfBands(const ReportTemplate &design, const ReportData &data)
{
    using Kind = ReportBand::Kind;
    QList<int> sources(design.bands.size(), 0);
    int source = 0;
    // From behind, so that titles and groups find the data band that follows them. The second pass
    // goes forwards, for what closes the rows before it: titles, data a, totals, titles, data b
    // become a, a, a, b, b.
    for (qsizetype i = design.bands.size() - 1; i >= 0; --i) {
        const ReportBand &band = design.bands.at(i);
        if (band.kind == Kind::Data)
            source = data.source(band.rows);
        if (band.kind == Kind::Titles || band.kind == Kind::Group || band.kind == Kind::Data)
            sources[i] = source;
    }
    for (qsizetype i = 0; i < design.bands.size(); ++i) {
        const ReportBand &band = design.bands.at(i);
        if (band.kind == Kind::Data)
            source = sources.at(i);
        if (band.kind == Kind::GroupEnd || band.kind == Kind::Totals)
            sources[i] = source;
    }
    return sources;
}

ReportScope scopeOfBand(ReportScope scope, const ReportBand &band, int source)
{
    using Kind = ReportBand::Kind;
    scope.inRow = band.kind != Kind::PageHead && band.kind != Kind::Head && band.kind != Kind::Foot
        && band.kind != Kind::PageFoot;
    // Without rows of its own (-1) a band reads from the first source.
    scope.nearest = std::max(source, 0);
    return scope;
}

QFont fontOf(const ReportTemplate &design, const ReportItem &item)
{
    QStringList families{ u"Microsoft YaHei"_s, u"Noto Sans CJK SC"_s, u"WenQuanYi Micro Hei"_s };
    // Each name goes in front of the earlier ones: the item's font is tried first, then that of
    // the design, then the fixed ones.
    for (const QString &wanted : { design.font, item.font })
        if (!wanted.isEmpty())
            families.prepend(wanted);
    const double points = item.size > 0 ? item.size : design.size > 0 ? design.size : 10;

    QFont font;
    font.setFamilies(families);
    // Pages are measured in hundredths of a millimetre, and a font pixel is one of them: 10 points
    // are 10 * 2540 / 72, rounded to 353.
    font.setPixelSize(std::max(1, qRound(points * 2540 / 72)));
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::PreferNoShaping); // shaped digits have glyphs that a PDF can't be searched for
    font.setBold(item.bold);
    font.setItalic(item.italic);
    font.setUnderline(item.underline);
    return font;
}
