/*
 * Turns report templates into text and back. A table for each kind of line pairs the name of an
 * attribute with a function that writes it and one that takes it, and saving, reading and the
 * access by name all go through these tables, so the three can't drift apart. The overloads of
 * write() and take() do the conversion and are chosen by the type of the member. Reading decodes
 * the bytes, lets Reader build the template line by line and checks the order of the bands at the
 * end; errors are thrown as Refused with the line number.
 */
#include "platform/reports/Template.h"

#include "platform/data/Errors.h"

#include <QStringDecoder>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

// --- values as they stand in the text; take() is false when the text makes no sense ---

constexpr int longest = 1'000'000; // ten metres

// Two decimals are exact for hundredths; then zeros and a bare point go. 1250 becomes 12.50 and
// then 12.5; 600 becomes 6.00, then 6. and 6. The point stops the loop, so 10000 keeps the zeros
// of 100.
QString write(int length)
{
    QString text = QString::number(length / 100.0, 'f', 2);
    while (text.endsWith(u'0'))
        text.chop(1);
    return text.endsWith(u'.') ? text.chopped(1) : text;
}

bool take(const QString &text, int &length)
{
    bool isNumber = false;
    const double millimetres = text.toDouble(&isNumber);
    // Written as a negated comparison so that NaN is refused too. The range is checked before
    // rounding, which keeps the result within int.
    if (!isNumber || !(qAbs(millimetres) * 100 <= longest))
        return false;
    length = qRound(millimetres * 100);
    return true;
}

QString write(const QList<int> &lengths)
{
    QStringList parts;
    for (int length : lengths)
        parts.append(write(length));
    return parts.join(u',');
}

// The size of `lengths` on entry says how many numbers must come. When one of them fails, those
// before it are already stored, so callers pass a list of their own and copy from it on success.
bool take(const QString &text, QList<int> &lengths)
{
    const QStringList parts = text.split(u',');
    bool good = parts.size() == lengths.size();
    for (qsizetype i = 0; good && i < parts.size(); ++i)
        good = take(parts.at(i), lengths[i]);
    return good;
}

QString write(const QRect &box) { return write(QList{ box.x(), box.y(), box.width(), box.height() }); }

bool take(const QString &text, QRect &box)
{
    QList<int> parts(4);
    // The place may be negative, the size may not.
    if (!take(text, parts) || parts[2] < 0 || parts[3] < 0)
        return false;
    box = QRect(parts[0], parts[1], parts[2], parts[3]);
    return true;
}

QString write(const QMargins &margins)
{
    return write(QList{ margins.left(), margins.top(), margins.right(), margins.bottom() });
}

bool take(const QString &text, QMargins &margins)
{
    QList<int> parts(4);
    // The order is left, top, right, bottom, and none may be negative.
    if (!take(text, parts) || *std::ranges::min_element(parts) < 0)
        return false;
    margins = QMargins(parts[0], parts[1], parts[2], parts[3]);
    return true;
}

QString write(const QSize &paper)
{
    return write(paper.width()) + u'x' + (paper.height() == 0 ? u"roll"_s : write(paper.height()));
}

// 241x140 gives 24100 by 14000, and 80xroll gives 8000 by 0, the height that marks a roll. A
// height of 0 written as a number is refused, as each side needs at least 10 mm.
bool take(const QString &text, QSize &paper)
{
    const QStringList parts = text.split(u'x');
    int width = 0, height = 0;
    if (parts.size() != 2 || !take(parts[0], width) || (parts[1] != u"roll" && !take(parts[1], height)))
        return false;
    if (width < 1000 || (parts[1] != u"roll" && height < 1000))
        return false;
    paper = QSize(width, height);
    return true;
}

// With this pair, texts fit into member() like all other types.
QString write(const QString &text) { return text; }

bool take(const QString &text, QString &value)
{
    value = text;
    return true;
}

QString write(bool value) { return value ? u"yes"_s : u"no"_s; }

bool take(const QString &text, bool &value)
{
    value = text == u"yes";
    // Anything but the two words is refused, and `value` is false then.
    return value || text == u"no";
}

QString write(double points) { return QString::number(points); }

bool take(const QString &text, double &points)
{
    bool isNumber = false;
    points = text.toDouble(&isNumber);
    // NaN fails both comparisons and is refused like a number out of range.
    return isNumber && points >= 0 && points <= 500;
}

// No colour is written as an empty text. The name has the form #rrggbb, without transparency, and
// gets quotes in the file because of its #.
QString write(const QColor &colour) { return colour.isValid() ? colour.name() : QString(); }

bool take(const QString &text, QColor &colour)
{
    colour = QColor(text);
    return colour.isValid();
}

template <class Value> struct Word
{
    QStringView text;
    Value value;
};

constexpr Word<Qt::AlignmentFlag> places[]
    = { { u"left", Qt::AlignLeft }, { u"center", Qt::AlignHCenter }, { u"right", Qt::AlignRight },
          { u"top", Qt::AlignTop }, { u"middle", Qt::AlignVCenter }, { u"bottom", Qt::AlignBottom } };

// The alignment must be exactly one of the flags in `places`, since the entry found is used
// without a check.
QString write(Qt::Alignment alignment)
{
    return std::ranges::find(places, alignment, [](const auto &place) {
        return Qt::Alignment(place.value);
    })->text.toString();
}

bool take(const QString &text, Qt::Alignment &alignment)
{
    const auto *place = std::ranges::find(places, text, &Word<Qt::AlignmentFlag>::text);
    if (place == std::end(places))
        return false;
    alignment = place->value;
    return true;
}

constexpr Word<Qt::Edge> sides[] = { { u"left", Qt::LeftEdge }, { u"top", Qt::TopEdge }, { u"right", Qt::RightEdge },
    { u"bottom", Qt::BottomEdge } };

// Words come in the order of `sides`, whatever order they were read in: top,left is written again
// as left,top. No edges give an empty text.
QString write(Qt::Edges edges)
{
    if (edges == allSides)
        return u"all"_s;
    QStringList words;
    for (const auto &side : sides)
        if (edges & side.value)
            words.append(side.text.toString());
    return words.join(u',');
}

bool take(const QString &text, Qt::Edges &edges)
{
    // The word `all` counts only when it stands alone; it isn't in `sides`, so left,all is
    // refused.
    edges = text == u"all" ? allSides : Qt::Edges();
    for (const QString &word : text.split(u',')) {
        const auto *side = std::ranges::find(sides, word, &Word<Qt::Edge>::text);
        if (side != std::end(sides))
            edges |= side->value;
        else if (text != u"all")
            return false;
    }
    return true;
}

// --- the attributes of each kind of line ---

template <class Owner> struct Attribute
{
    QStringView name;
    std::function<QString(const Owner &)> written;
    std::function<bool(Owner &, const QString &)> taken;
};

template <class Owner, class Value> Attribute<Owner> member(QStringView name, Value Owner::*member)
{
    return { name, [=](const Owner &owner) { return write(owner.*member); },
        [=](Owner &owner, const QString &text) {
            // The default is set first, so that an empty text brings it back. It also means that
            // the former value is gone when take() refuses.
            owner.*member = Owner().*member;
            return text.isEmpty() || take(text, owner.*member);
        } };
}

template <class Owner> Attribute<Owner> length(QStringView name, int Owner::*member)
{
    // The parameter hides the function of the same name, hence the `::`. The check for negative
    // lengths comes after the value has been stored.
    const Attribute<Owner> any = ::member(name, member);
    return { name, any.written,
        [=](Owner &owner, const QString &text) { return any.taken(owner, text) && owner.*member >= 0; } };
}

// The names are part of the file format, and the order here is the order in the written line.
// Bands are missing on purpose of the format: they have lines of their own.
const QList<Attribute<ReportTemplate>> &reportAttributes()
{
    using Report = ReportTemplate;
    static const QList<Attribute<Report>> attributes{
        member(u"title", &Report::title),
        member(u"paper", &Report::paper),
        member(u"margins", &Report::margins),
        member(u"font", &Report::font),
        member(u"size", &Report::size),
        member(u"printer", &Report::printer),
    };
    return attributes;
}

// A member of the band that has no entry here would be lost on saving. The kind needs none, as it
// is the first word of the line.
const QList<Attribute<ReportBand>> &bandAttributes()
{
    using Band = ReportBand;
    static const QList<Attribute<Band>> attributes{
        length(u"height", &Band::height),
        member(u"rows", &Band::rows),
        member(u"within", &Band::within),
        member(u"link", &Band::link),
        member(u"by", &Band::by),
        member(u"if", &Band::condition),
        { u"across", [](const Band &band) { return QString::number(band.across); },
            [](Band &band, const QString &text) {
                band.across = text.toInt();
                return band.across >= 1 && band.across <= 100;
            } },
        member(u"newpage", &Band::newPage),
    };
    return attributes;
}

// Some names differ from the members: `align` sets `across` and `valign` sets `down`. The text
// comes last, so that the short attributes stand before it.
const QList<Attribute<ReportItem>> &itemAttributes()
{
    using Item = ReportItem;
    static const QList<Attribute<Item>> attributes{
        member(u"box", &Item::box),
        member(u"name", &Item::name),
        member(u"font", &Item::font),
        member(u"size", &Item::size),
        member(u"bold", &Item::bold),
        member(u"italic", &Item::italic),
        member(u"underline", &Item::underline),
        member(u"color", &Item::ink),
        member(u"fill", &Item::fill),
        member(u"align", &Item::across),
        member(u"valign", &Item::down),
        member(u"frame", &Item::frame),
        length(u"line", &Item::lineWidth),
        member(u"grow", &Item::grows),
        member(u"format", &Item::format),
        member(u"code", &Item::symbology),
        member(u"value", &Item::showsValue),
        member(u"if", &Item::condition),
        member(u"text", &Item::text),
    };
    return attributes;
}

struct BandWord
{
    ReportBand::Kind kind;
    QStringView word;
    QStringView name;
};

// Every kind needs an entry, because text() and bandName() use what they find here without a
// check.
constexpr BandWord bandWords[] = {
    { ReportBand::Kind::Head, u"head", u"报表头" },
    { ReportBand::Kind::PageHead, u"pagehead", u"页头" },
    { ReportBand::Kind::Titles, u"titles", u"列标题" },
    { ReportBand::Kind::Group, u"group", u"分组头" },
    { ReportBand::Kind::Data, u"data", u"数据行" },
    { ReportBand::Kind::GroupEnd, u"groupend", u"分组尾" },
    { ReportBand::Kind::Totals, u"totals", u"合计行" },
    { ReportBand::Kind::Foot, u"foot", u"报表尾" },
    { ReportBand::Kind::PageFoot, u"pagefoot", u"页脚" },
};

constexpr Word<ReportItem::Kind> itemWords[]
    = { { u"text", ReportItem::Kind::Text }, { u"line", ReportItem::Kind::Line },
          { u"picture", ReportItem::Kind::Picture }, { u"barcode", ReportItem::Kind::Barcode } };

// --- writing ---

QString quoted(QString value)
{
    static constexpr QStringView special = u"\"\\#";
    const auto isSpecial = [](QChar each) { return each.isSpace() || special.contains(each); };
    if (!value.isEmpty() && std::ranges::none_of(value, isSpecial))
        return value;
    // Backslashes go first, or those added for quotes and line breaks would be doubled. A line
    // break must become \n, since Reader cuts the text into lines before it looks at quotes.
    value.replace(u'\\', u"\\\\"_s).replace(u'"', u"\\\""_s).replace(u'\n', u"\\n"_s);
    return u'"' + value + u'"';
}

// What differs from a new one.
template <class Owner> QString line(QStringView word, const Owner &owner, const QList<Attribute<Owner>> &attributes)
{
    // Compares the written forms, so a band with the default height of 600 is just its word. As
    // defaults are left out of the file, changing one in the struct changes the templates already
    // saved.
    static const Owner fresh;
    QString text = word.toString();
    for (const Attribute<Owner> &each : attributes) {
        const QString value = each.written(owner);
        if (value != each.written(fresh))
            text += u' ' + each.name.toString() + u'=' + quoted(value);
    }
    return text + u'\n';
}

// --- reading ---

class Reader
{
public:
    ReportTemplate read(const QString &text)
    {
        for (const QStringView each : QStringView(text).split(u'\n')) {
            // Blank lines and comments count too, so the number in a message matches the editor.
            // trimmed() also takes off the carriage return of Windows line ends.
            ++m_line;
            m_rest = each.trimmed();
            if (!m_rest.isEmpty() && !m_rest.startsWith(u'#'))
                readLine();
        }
        checkOrder();
        return m_report;
    }

private:
    void readLine()
    {
        const QString word = nextWord();
        // Checked for each line until the report line has come, so a foreign text fails at its
        // first line with content.
        if (!m_begun && word != u"report")
            fail(u"这不是报表模板"_s);
        if (word == u"report") {
            m_begun = true;
            return readAttributes(m_report, reportAttributes());
        }
        const auto *band = std::ranges::find(bandWords, word, &BandWord::word);
        if (band != std::end(bandWords)) {
            m_report.bands.append({ .kind = band->kind });
            // Keeps `m_lines` in step with the bands; checkOrder() reads both with the same index.
            m_lines.append(m_line);
            return readAttributes(m_report.bands.last(), bandAttributes());
        }
        const auto *item = std::ranges::find(itemWords, word, &Word<ReportItem::Kind>::text);
        if (item == std::end(itemWords))
            fail(u"不认识“%1”"_s.arg(word));
        if (m_report.bands.isEmpty())
            fail(u"“%1”前面没有版面段"_s.arg(word));
        // An item belongs to the last band begun above it.
        QList<ReportItem> &items = m_report.bands.last().items;
        items.append({ .kind = item->value });
        readAttributes(items.last(), itemAttributes());
    }

    template <class Owner> void readAttributes(Owner &owner, const QList<Attribute<Owner>> &attributes)
    {
        // Ends for any input: each round uses up at least a name, and an empty name, as before a
        // stray `=`, is refused as unknown. If a name comes twice, the last value stays.
        while (!m_rest.isEmpty()) {
            const QString name = nextWord();
            const auto attribute
                = std::ranges::find_if(attributes, [&](const auto &each) { return each.name == name; });
            if (attribute == attributes.end())
                fail(u"不认识“%1”"_s.arg(name));
            if (!m_rest.startsWith(u'='))
                fail(u"“%1”后面缺少“=”"_s.arg(name));
            // Blanks before the `=` are gone by now, but the value must follow it directly: after
            // `size= 10` the value is empty and 10 is taken for the next name.
            m_rest = m_rest.mid(1);
            const QString value = nextValue();
            if (!attribute->taken(owner, value))
                fail(u"“%1”的值“%2”不对"_s.arg(name, value));
        }
    }

    QString nextWord()
    {
        // From `size=16 align=center` it takes `size` and leaves `=16 align=center`.
        qsizetype end = 0;
        while (end < m_rest.size() && m_rest[end] != u'=' && !m_rest[end].isSpace())
            ++end;
        const QString word = m_rest.first(end).toString();
        m_rest = m_rest.mid(end).trimmed();
        return word;
    }

    QString nextValue()
    {
        // Without quotes a backslash is an ordinary character; escapes count only inside quotes.
        if (!m_rest.startsWith(u'"')) {
            qsizetype end = 0;
            while (end < m_rest.size() && m_rest[end] != u' ' && m_rest[end] != u'\t') // wide blanks belong to it
                ++end;
            const QString value = m_rest.first(end).toString();
            m_rest = m_rest.mid(end).trimmed();
            return value;
        }
        QString value;
        for (qsizetype i = 1; i < m_rest.size(); ++i) {
            if (m_rest[i] == u'"') {
                m_rest = m_rest.mid(i + 1).trimmed();
                return value;
            }
            // Stepping over the backslash keeps an escaped quote from ending the value: "a\"b"
            // gives a"b. Only n has a meaning of its own, any other character stands for itself. A
            // backslash at the very end of the line escapes nothing.
            const bool escaped = m_rest[i] == u'\\' && i + 1 < m_rest.size();
            if (escaped)
                ++i;
            value += escaped && m_rest[i] == u'n' ? QChar(u'\n') : m_rest[i];
        }
        fail(u"引号没有结束"_s);
    }

    // Bands that belong to a data band need one; groups end only where one begins.
    void checkOrder()
    {
        using Kind = ReportBand::Kind;
        QStringList groups;
        // `groups` holds what the current section groups by, `afterData` tells that its data band
        // has come, and `waiting` that titles or a group still need one.
        bool afterData = false, waiting = false;
        for (qsizetype i = 0; i < m_report.bands.size(); ++i) {
            const ReportBand &band = m_report.bands.at(i);
            // fail() reports `m_line`, so it is set back to the line of the band being checked.
            m_line = m_lines.at(i);
            if (band.kind == Kind::Titles || band.kind == Kind::Group || band.kind == Kind::Data) {
                // Titles, a group or data after a data band begin a new section, where the earlier
                // groups can't be ended any more. This must come before the new group is added
                // below.
                if (afterData)
                    groups.clear();
                afterData = band.kind == Kind::Data;
                waiting = !afterData;
            }
            if (band.kind == Kind::Group)
                groups.append(band.by);
            if ((band.kind == Kind::Group || band.kind == Kind::GroupEnd) && band.by.isEmpty())
                fail(u"%1没有写明按什么分组"_s.arg(bandName(band.kind)));
            if ((band.kind == Kind::GroupEnd || band.kind == Kind::Totals) && !afterData)
                fail(u"%1前面没有数据行"_s.arg(bandName(band.kind)));
            if (band.kind == Kind::GroupEnd && !groups.contains(band.by))
                fail(u"没有对应“%1”的分组头"_s.arg(band.by));
        }
        if (waiting)
            fail(u"后面没有数据行"_s);
    }

    [[noreturn]] void fail(const QString &what) const
    {
        // `what` goes in last, so a %1 or %2 in the user's own text is not taken for a place to
        // fill.
        throw Refused(u"报表模板第 %1 行有错误：%2。"_s.arg(m_line).arg(what));
    }

    ReportTemplate m_report;
    QList<int> m_lines; // where each band begins
    QStringView m_rest;
    int m_line = 0;
    bool m_begun = false;
};

// Templates may have been through an editor that knows only the code page of the system.
QString decoded(const QByteArray &text)
{
    QStringDecoder utf8(QStringDecoder::Utf8);
    // The conversion happens on assignment to QString, so hasError() has its answer only after
    // this. UTF-8 is tried first because it is strict: Chinese text in GB18030 hardly ever passes
    // for it, while the reverse check would tell little.
    const QString result = utf8(text);
    return utf8.hasError() ? QString(QStringDecoder("GB18030")(text)) : result;
}

bool isBinary(const QByteArray &text)
{
    // Text has no bytes below the tab, binary files usually do early on. Without uchar, the bytes
    // of Chinese characters would be negative where char is signed, and count as binary.
    return std::ranges::any_of(text.first(qMin(text.size(), 4000)), [](char each) { return uchar(each) < '\t'; });
}

} // namespace

ReportTemplate ReportTemplate::parse(const QByteArray &text)
{
    // Comes before decoding, so that the user learns what kind of file it is instead of getting an
    // error about some line.
    if (isBinary(text))
        throw Refused(u"这是旧版软件的报表文件，本系统无法读取。请在打印设计里重新设计这张报表。"_s);
    return Reader().read(decoded(text));
}

QByteArray ReportTemplate::text() const
{
    QString text = line(u"report", *this, reportAttributes());
    for (const ReportBand &band : bands) {
        // The empty line before each band is for the human reader; Reader skips it. Items follow
        // their band directly, which is all that ties them to it.
        text += u'\n' + line(std::ranges::find(bandWords, band.kind, &BandWord::kind)->word, band, bandAttributes());
        for (const ReportItem &item : band.items)
            text += line(
                std::ranges::find(itemWords, item.kind, &Word<ReportItem::Kind>::value)->text, item, itemAttributes());
    }
    return text.toUtf8();
}

// The name must be in the table, which only debug builds check. The reference stays valid, since
// the tables are static.
template <class Owner> const Attribute<Owner> &named(const QList<Attribute<Owner>> &attributes, QStringView name)
{
    const auto found = std::ranges::find(attributes, name, &Attribute<Owner>::name);
    Q_ASSERT(found != attributes.end());
    return *found;
}

// Returns the form of the file without quotes, also for defaults: the height of a new band gives
// 6.
QString attribute(const ReportItem &item, QStringView name) { return named(itemAttributes(), name).written(item); }
QString attribute(const ReportBand &band, QStringView name) { return named(bandAttributes(), name).written(band); }
QString attribute(const ReportTemplate &report, QStringView name)
{
    return named(reportAttributes(), name).written(report);
}

// Applies the same checks as reading a file does, but not those of checkOrder(), which need the
// whole report.
bool setAttribute(ReportItem &item, QStringView name, const QString &value)
{
    return named(itemAttributes(), name).taken(item, value);
}

bool setAttribute(ReportBand &band, QStringView name, const QString &value)
{
    return named(bandAttributes(), name).taken(band, value);
}

bool setAttribute(ReportTemplate &report, QStringView name, const QString &value)
{
    return named(reportAttributes(), name).taken(report, value);
}

QString bandName(ReportBand::Kind kind) { return std::ranges::find(bandWords, kind, &BandWord::kind)->name.toString(); }
