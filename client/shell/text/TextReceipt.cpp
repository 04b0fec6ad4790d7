/*
 * Prints receipts as plain text from templates in a till's folder. The settings name the bands in
 * order; bandText() picks the rows for each, receiptBand() repeats the template lines over them,
 * and lineText() joins the segments of a line. Text is put together as bytes of the code page,
 * because widths count a Chinese character as two. The result is saved to a file, which
 * CopyTextFile() can send again, and goes to the port if there is one.
 */
#include "client/shell/text/TextReceipt.h"

#include "client/shell/text/CapitalAmount.h"
#include "platform/data/CodePage.h"
#include "platform/data/Errors.h"
#include "platform/data/Files.h"
#include "platform/data/Format.h"
#include "platform/data/IniFile.h"
#include "platform/data/Rounding.h"
#include "platform/devices/Port.h"

#include <QDir>
#include <QLocale>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr int paperWidth = 32;

// Files come from other programs in GBK, and from people's editors in UTF-8.
QStringList linesOf(const QByteArray &bytes)
{
    QString text = QByteArrayView(bytes).isValidUtf8() ? QString::fromUtf8(bytes) : fromCodePage(bytes);
    text.remove(u'\r');
    if (text.startsWith(QChar::ByteOrderMark))
        text.remove(0, 1);
    if (text.isEmpty())
        return {};
    // One line end only, so that blank lines at the end of a template are still printed.
    if (text.endsWith(u'\n'))
        text.chop(1);
    return text.split(u'\n');
}

QStringList templateLines(const QString &file)
{
    const std::optional<QByteArray> bytes = readFile(file);
    if (!bytes)
        throw Refused(u"缺少文件"_s + QDir::toNativeSeparators(file) + u"不能完成打印，请重新创建!"_s);
    return linesOf(*bytes);
}

// The texts around the first placeholder of a format, and what it says.
struct Format
{
    QString before = {}, after = {};
    bool left = false;
    int width = 0;
    // -1 when the format gives none; a type of 0 means there is no placeholder at all.
    int precision = -1;
    char16_t type = 0;
};

Format formatOf(const QString &text)
{
    // Pairs of %% are skipped, since they stand for a percent sign: in '%%%4g' the placeholder is
    // %4g. From '%-14s' come left, width 14, no precision and type s.
    static const QRegularExpression placeholder(u"(?<!%)(?:%%)*\\K%(-?)(\\d{0,3})(?:\\.(\\d{1,2}))?([a-zA-Z])"_s);
    const auto plain = [](QString around) { return around.replace(u"%%"_s, u"%"_s); };
    const QRegularExpressionMatch match = placeholder.match(text);
    if (!match.hasMatch())
        return { .before = plain(text) };
    return { .before = plain(text.first(match.capturedStart())),
        .after = plain(text.sliced(match.capturedEnd())),
        .left = !match.captured(1).isEmpty(),
        .width = match.captured(2).toInt(),
        .precision = match.captured(3).isEmpty() ? -1 : match.captured(3).toInt(),
        .type = match.captured(4).at(0).toLower().unicode() };
}

QByteArray filled(const Format &format, const QByteArray &value)
{
    // Pads but never cuts: a value wider than the field pushes the rest of the line to the right.
    const QByteArray placed = format.left ? value.leftJustified(format.width) : value.rightJustified(format.width);
    return toCodePage(format.before) + (format.type == 0 ? QByteArray() : placed) + toCodePage(format.after);
}

[[noreturn]] void refuseFormat(const QString &format) { throw Refused(u"小票模板中的格式不对: "_s + format); }

QByteArray textIn(const QString &text, const QString &value)
{
    const Format format = formatOf(text);
    if (format.type != 0 && format.type != u's')
        refuseFormat(text);
    QByteArray bytes = toCodePage(value);
    if (format.precision >= 0 && bytes.size() > format.precision)
        bytes = toCodePage(fromCodePage(bytes.first(format.precision))); // half a character is dropped
    return filled(format, bytes);
}

QByteArray numberIn(const QString &text, double value)
{
    static const QLocale withCommas(QLocale::English, QLocale::UnitedStates);
    const Format format = formatOf(text);
    const int decimals = format.precision < 0 ? 2 : format.precision;
    // f, n and m round to the given decimals, 2 without any, and n and m add commas: 1,234.50. g
    // drops needless zeros, so that '%4g' writes 2 as three spaces and a 2.
    switch (format.type) {
    case 0:
        return filled(format, {});
    case u'f':
        return filled(format, QByteArray::number(rounded(value, decimals), 'f', decimals));
    case u'n':
    case u'm':
        return filled(format, withCommas.toString(rounded(value, decimals), 'f', decimals).toLatin1());
    case u'g':
        return filled(format, QByteArray::number(value, 'g', format.precision < 0 ? 15 : format.precision));
    default:
        refuseFormat(text);
    }
}

// One row of a bill, by names in any letter case.
class Record
{
public:
    Record(const RowSource &rows, int row)
        : m_rows(rows)
        , m_row(row)
    {
    }

    QVariant value(QStringView name) const
    {
        // A name without a column, or a row past the end, gives an empty value, which reads as ""
        // or 0. So Record(rows, 0) works even when there are no rows.
        const int column = m_rows.column(name);
        return column < 0 || m_row >= m_rows.count() ? QVariant() : m_rows.value(m_row, column);
    }
    QString text(QStringView name) const { return value(name).toString().trimmed(); }
    double number(QStringView name) const { return value(name).toDouble(); }

private:
    const RowSource &m_rows;
    int m_row;
};

QString between(const QString &text, QChar from, QChar to)
{
    const qsizetype start = text.indexOf(from) + 1;
    const qsizetype end = start > 0 ? text.indexOf(to, start) : -1;
    return end < 0 ? QString() : text.sliced(start, end - start);
}

QString centred(const QString &text)
{
    return QString(std::max<qsizetype>(0, paperWidth - toCodePage(text).size()) / 2, u' ') + text;
}

QString textOf(const QString &field, const Record &record)
{
    // Not read as a column but worked out from sshje. The names here are compared in small
    // letters, though Record takes any case.
    if (field == u"cap_sshje")
        return MoneyToChineseCapital(record.number(u"sshje"));
    if (field == u"dj")
        return formatted(record.number(field), u"0.00##"_s);
    return field == u"shop" ? centred(record.text(field)) : record.text(field);
}

QByteArray segmentText(const QString &segment, const Record &record)
{
    const QString field = between(segment, u'[', u']');
    if (segment.contains(u"formatS"_s))
        return textIn(between(segment, u'\'', u'\''), textOf(field.trimmed(), record));
    if (segment.contains(u"formatN"_s))
        return numberIn(between(segment, u'\'', u'\''), record.number(field));
    return segment.size() < 2 ? QByteArray() : toCodePage(segment.sliced(1).chopped(1)); // without its quotes
}

QByteArray lineText(const QString &line, const Record &record)
{
    QByteArray text;
    // Splits at every plus sign, even one within quotes, so template texts can't contain any. An
    // empty line ends up as a bare line end.
    for (const QString &segment : line.split(u'+'))
        text += segmentText(segment.trimmed(), record);
    return text + "\r\n";
}

QByteArray amountText(const QString &name, double amount)
{
    const QByteArray words = toCodePage(name);
    // The amount fills what the name leaves of 32 bytes: 抹零 takes 4, so -0.50 is set to the right
    // in 28.
    return words + QByteArray::number(amount, 'f', 2).rightJustified(paperWidth - words.size()) + "\r\n";
}

QByteArray deduction(const QString &name, double amount)
{
    // The sign is turned: 5 taken off is printed as -5.00, and a negative deduction comes out
    // positive.
    return amount == 0 ? QByteArray() : amountText(name, -amount);
}

bool isRefund(const Record &head) { return head.number(u"sshje") < 0; }

QByteArray rebateText(const Record &head)
{
    const double rebate = head.number(u"yhje");
    return deduction(rebate < 0 ? u"扣回优惠"_s : isRefund(head) ? u"补退优惠"_s : u"整单优惠"_s, rebate);
}

// Fills a template once from the bill's head and puts lines of its own around the amount received.
// With ysje 100, sshje 90, yhje 5 and moling 0.5, goods is 95.5: before the amount come 商品优惠
// -4.50, 整单优惠 -5.00 and 抹零 -0.50, which lead from 100 to 90, and behind it the 10.00 saved.
QByteArray onceText(const QStringList &lines, const Record &record)
{
    const double saved = isRefund(record) ? 0 : rounded(record.number(u"ysje") - record.number(u"sshje"));
    const double goods = record.number(u"sshje") + record.number(u"yhje") + record.number(u"moling");
    bool isListed = false;
    QByteArray text;
    for (const QString &line : lines) {
        QString said = fromCodePage(lineText(line, record));
        if (line.contains(u"[member]"_s) && said.trimmed().isEmpty()) // nobody's card
            continue;
        const bool isReceived = said.contains(u"实收金额"_s) || said.contains(u"应付金额"_s);
        // Needs the full price on an earlier line, from which it is subtracted; that is why
        // isListed is set only after this test.
        if (isReceived && isListed) // what the lines come to less than the price without any offer
            text += deduction(u"商品优惠"_s, rounded(record.number(u"ysje") - goods));
        isListed |= line.contains(u"[ysje]"_s);
        if (isReceived) // and less than that
            text += rebateText(record) + deduction(u"抹零"_s, record.number(u"moling"));
        // After the search for 实收金额 above, which this replaces. The new words are as long as the
        // old ones, so the amounts stay in their column.
        if (isRefund(record))
            said.replace(u"实收金额"_s, u"退款金额"_s).replace(u"顾客付款"_s, u"退还顾客"_s);
        text += toCodePage(said);
        if (saved > 0 && isReceived)
            text += toCodePage(u"本次为您节省："_s + formatted(saved, u"0.00"_s) + u"元"_s) + "\r\n";
    }
    return text;
}

QByteArray herbsText(const ReceiptRows &rows)
{
    const QString doses = Record(rows.head, 0).text(u"copys");
    return rows.herbs ? amountText(u"中草药 %1份"_s.arg(doses.isEmpty() ? u"1"_s : doses), *rows.herbs) : QByteArray();
}

QByteArray bandText(const QString &folder, const QString &source, const ReceiptRows &rows)
{
    const QString file = folder + u'/' + source + u".txt"_s;
    if (source == u"商品明细"_s)
        return receiptBand(file, Band::EachRow, rows.lines) + herbsText(rows);
    if (source == u"付款方式分类汇总"_s)
        return receiptBand(file, Band::EachLineWithMoney, rows.tenders);
    if (source == u"商品分类汇总"_s && !rows.herbs)
        return receiptBand(file, Band::EachLineWithMoney, rows.classes);
    return receiptBand(file, Band::Once, rows.head);
}

} // namespace

// EachRow prints all template lines for one row before the next: A1 B1 A2 B2 for lines A, B and
// rows 1, 2. The kinds below it repeat each line over the rows, A1 A2 B1 B2, and EachLineWithMoney
// leaves out rows whose sshje is 0.
QByteArray receiptBand(const QString &templateFile, Band band, const RowSource &rows)
{
    const QStringList lines = templateLines(templateFile);
    if (band == Band::Once)
        return onceText(lines, Record(rows, 0));
    QByteArray text;
    if (band == Band::EachRow) {
        for (int row = 0; row < rows.count(); ++row)
            for (const QString &line : lines)
                text += lineText(line, Record(rows, row));
        return text;
    }
    for (const QString &line : lines)
        for (int row = 0; row < rows.count(); ++row)
            if (const Record record(rows, row); band == Band::EachLine || record.number(u"sshje") != 0)
                text += lineText(line, record);
    return text;
}

static void sendText(const QString &port, QByteArray text)
{
    // First down to bare line feeds, then up again, so that existing pairs don't get a second
    // carriage return.
    text.replace("\r\n", "\n").replace('\n', "\r\n");
    if (!text.isEmpty() && !text.endsWith("\r\n"))
        text += "\r\n";
    sendTo(port, text);
}

void PrintPosReceipt(const QString &folder, const QString &file, const ReceiptRows &rows, const QString &port)
{
    const QString shownFolder = QDir::toNativeSeparators(folder), settingsFile = folder + u"/POSdevice.INI"_s;
    if (!QDir(folder).exists())
        throw Refused(u"缺少文件"_s + shownFolder + u" 不能完成打印请重新设置目录"_s);
    if (!QFile::exists(settingsFile))
        throw Refused(
            u"缺少文件"_s + QDir::toNativeSeparators(settingsFile) + u"不能完成打印，请重新创建POSdevice.INI"_s);

    const IniFile settings(settingsFile);
    const QString receipt = u"打印小票"_s;
    QByteArray text;
    for (const QString &mark : rows.marks)
        text += toCodePage(centred(mark)) + "\r\n";
    bool isNumber = false;
    const int bands = settings.value(receipt, u"打印段数", u"1"_s).trimmed().toInt(&isNumber);
    if (!isNumber)
        throw Refused(u"POSdevice.INI中的打印段数不是数字"_s);
    for (int i = 0; i < bands; ++i) {
        // Two steps: 打印段0 names a section, and 数据源 in that section names the source, which is also
        // the template's file name.
        const QString section = settings.value(receipt, u"打印段"_s + QString::number(i)).trimmed();
        try {
            text += bandText(folder, settings.value(section, u"数据源").trimmed(), rows);
        } catch (...) {
            // What was done before the failed band is kept in the file; nothing goes to the port.
            saveFile(folder + u'/' + file, text);
            throw;
        }
    }
    try {
        saveFile(folder + u'/' + file, text);
    } catch (const Refused &) {
        // With a port the receipt can still be printed; without one the file is all there is, so
        // the failure is passed on.
        if (port.isEmpty())
            throw;
    }
    if (!port.isEmpty())
        sendText(port, text);
}

void CopyTextFile(const QString &file, const QString &port)
{
    // The saved text is sent again; bill and templates aren't read, so later changes to them don't
    // show.
    const std::optional<QByteArray> bytes = readFile(file);
    if (!bytes)
        throw Refused(u"还没有打印过小票，没有可以重复打印的。"_s);
    sendText(port, *bytes);
}
