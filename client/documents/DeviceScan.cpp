#include "client/documents/DeviceScan.h"

#include "client/documents/Pull.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Session.h"
#include "client/shell/text/DeviceCode.h"
#include "platform/widgets/Scans.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int productLength = 14;

LineKind kindOf(const OpenDocument &document) { return LineKind(document.definition().rule().values()); }
// What arrives is compared with what was ordered, and then comes into stock.
bool isArrival(const LineKind &kind) { return kind.comesIn && kind.movement == u"none"; }

// As the lines have them: some types keep serial numbers by themselves.
Values batchOf(const Dataset &lines, const DeviceCode &device)
{
    Values batch{ { u"baozhiqi"_s, device.made }, { u"sxrq"_s, device.expires } };
    if (lines.has(u"pcxlh"))
        batch.set({ { u"pihao"_s, device.batch }, { u"pcxlh"_s, device.serial } });
    else
        batch.set(u"pihao"_s, device.batchAndSerial());
    return batch;
}

// Serial number (21)1 isn't (21)12.
bool isOnPiece(const QString &label, const QString &code)
{
    const qsizetype found = label.indexOf(code, 0, Qt::CaseInsensitive);
    const QString rest = label.mid(found + code.size());
    return found >= 0 && (rest.isEmpty() || rest.startsWith(u'('));
}

// Where the first such piece stands among those of a line, or -1.
qsizetype pieceWith(const QString &code, const Dataset &line, qsizetype from = 0)
{
    const QStringList labels = line.text(u"spbsm").split(u',', Qt::SkipEmptyParts);
    for (qsizetype at = from; at < labels.size(); ++at)
        if (isOnPiece(labels.at(at), code))
            return at;
    return -1;
}

} // namespace

qsizetype awaitedCode(const Dataset &line, const QString &code)
{
    return pieceWith(code, line, line.integer(u"Scan_shl"));
}

bool isCounted(const Dataset &line, const QString &code)
{
    const qsizetype found = pieceWith(code, line);
    return found >= 0 && found < line.integer(u"Scan_shl");
}

void countPiece(Dataset &line, const QString &code)
{
    QStringList codes = line.text(u"spbsm").split(u',', Qt::SkipEmptyParts);
    const qsizetype awaited = awaitedCode(line, code);
    const int counted = line.integer(u"Scan_shl");
    const QString found = awaited < 0 ? code : codes.takeAt(awaited);
    codes.insert(std::min<qsizetype>(counted, codes.size()), found);
    line.set({ { u"Scan_shl"_s, counted + 1 }, { u"spbsm"_s, codes.join(u',') } });
}

DeviceScan::DeviceScan(OpenDocument &document, LineEntry &lines, Clerk &clerk)
    : m_document(document)
    , m_lines(document.lines())
    , m_entry(lines)
    , m_clerk(clerk)
{
}

bool DeviceScan::isUsed(const OpenDocument &document)
{
    return document.session().isOn(u"器械UDI"_s, u"启用器械UDI"_s)
        && !document.definition().line(u"spbsm"_s).text(u"fieldname").isEmpty();
}

bool DeviceScan::makesLines(const OpenDocument &document)
{
    return !document.definition().line(u"spbsm").text(u"fieldname").isEmpty() && document.definition().mayAppend()
        && !kindOf(document).rejects();
}

bool DeviceScan::knows(const QString &code) const
{
    const QString product = deviceCode(code).identifier;
    if (product == code)
        return false;
    return code.startsWith(u'(') || isBarcode(product)
        || !m_document.session()
                .database()
                .run(u"select from spkfk where cpbs = :product limit 1"_s, { { u"product"_s, product } })
                .isEmpty();
}

QString DeviceScan::take(const QString &typed)
{
    if (typed.isEmpty())
        throw Refused(u"UDI码不能为空"_s);
    const DeviceCode scanned = deviceCode(typed);
    if (scanned.identifier.size() != productLength)
        throw Refused(u"UDI码不完整，请重新扫码"_s);
    if (scanned.text == u"(01)"_s + scanned.identifier && !typed.endsWith(separatorOfParts))
        return u"请接着扫描批号等内容，没有时再按回车"_s; // a label may have them in a code of their own
    const TParcel known = askDeviceDatabase(m_clerk.window(), m_document.session(), scanned.identifier);
    if (known.text(u"msg_code") == u"300")
        throw Refused(u"无数据,请检查UDI码是否正确"_s);
    DeviceCode device = read(typed, known);
    // Which parts a code has depends on the product. Where nobody knows, it is as the code says.
    const struct
    {
        QString whether, name;
        QString &part;
    } parts[] = { { u"scbssfbhscrq"_s, u"生产日期"_s, device.made }, { u"scbssfbhsxrq"_s, u"有效期"_s, device.expires },
        { u"scbssfbhph"_s, u"批号"_s, device.batch }, { u"scbssfbhxlh"_s, u"序列号"_s, device.serial } };
    for (const auto &each : parts) {
        if (known.text(each.whether) == u"否")
            each.part.clear();
        else if (known.text(each.whether) == u"是" && each.part.isEmpty())
            return u"UDI码中缺少%1，请接着扫描其余部分"_s.arg(each.name);
    }
    if (m_entry.lacksPartner())
        throw Refused();

    m_lines.settle();
    if (findAgain(device.text))
        return {};
    const bool isSerial = !device.serial.isEmpty();
    const LineKind kind = kindOf(m_document);
    if (kind.movement == u"receipt" && !kind.isReturn)
        receive(device.text, device, isSerial);
    else if (isArrival(kind))
        check(device.text, device, isSerial);
    else
        issue(device.text, device, isSerial);
    return {};
}

DeviceCode DeviceScan::read(const QString &typed, const TParcel &known)
{
    const DeviceCode device = deviceCode(typed);
    if (device.unseparated.isEmpty())
        return device;
    const QString said = known.text(u"scbssfbhxlh");
    return deviceCode(typed, said.isEmpty() ? hasSerial(device) : said == u"是");
}

// What the shop has had of this product tells it, or else the clerk, who sees the box.
bool DeviceScan::hasSerial(const DeviceCode &device)
{
    const Rows batches = m_document.session().database().run(uR"(
        select p.pihao = :unseparated as is_whole from Store_pihao_pici p join spkfk g using (spid)
        where g.cpbs = :product and p.pihao in (:unseparated, :batch, :both) limit 1)"_s,
        { { u"product"_s, device.identifier }, { u"unseparated"_s, device.unseparated }, { u"batch"_s, device.batch },
            { u"both"_s, device.batchAndSerial() } });
    if (!batches.isEmpty())
        return !batches.first().value(u"is_whole").toBool();
    if (!m_hasSerial.contains(device.identifier)) {
        const std::optional<bool> answer
            = m_clerk.ask(u"条码里没有分隔符：批号是“%1”，序列号是“%2”吗？\n选“否”，批号就是“%3”。"_s.arg(
                              device.batch, device.serial, device.unseparated),
                { .yesIsDefault = true });
        if (!answer)
            throw Refused();
        m_hasSerial.insert(device.identifier, *answer);
    }
    return m_hasSerial.value(device.identifier);
}

// --- the three ways ---

void DeviceScan::issue(const QString &scanned, const DeviceCode &device, bool isSerial)
{
    // Only customers and shops don't get what is held or set aside.
    const bool takesGoodOnly = kindOf(m_document).takesGoodOnly();
    const Rows known = find(takesGoodOnly ? u"Select_UDICode"_s : u"Select_UDICode_All"_s, scanned).rows;
    const Refused isNotThere = Refused::titled(u"商品选择提示"_s, u"UDI码不正确或者此UDI码无库存,请重新扫码"_s);
    if (known.isEmpty())
        throw isNotThere;
    const QString goods = known.first().text(u"spbh");
    askAboutRepetition(scanned, isSerial, false);
    count(scanned, [&] {
        if (m_entry.beginScanned(goods, device.batchAndSerial()))
            return;
        // Who has typed the batch on receipt has left out the serial numbers.
        const bool isTyped = !device.batch.isEmpty() && !device.serial.isEmpty();
        if (!isTyped || !m_entry.beginScanned(goods, device.batch))
            throw isNotThere;
    });
}

void DeviceScan::receive(const QString &scanned, const DeviceCode &device, bool isSerial)
{
    const Values goods = product(device), batch = batchOf(m_lines, device);
    askAboutRepetition(scanned, isSerial, true);
    Values same = batch;
    same.set(u"spid"_s, goods.value(u"spid"));
    count(scanned, [&] {
        if (m_lines.locate(same))
            return;
        m_lines.append();
        m_lines.enter(u"spbh"_s, goods.value(u"spbh"));
        enterBatch(batch);
    });
}

// The goods are on the document already. Their first batch goes into the line that has none yet, each further one into
// a line of its own.
void DeviceScan::check(const QString &scanned, const DeviceCode &device, bool isSerial)
{
    const Values goods = product(device), batch = batchOf(m_lines, device);
    askAboutRepetition(scanned, isSerial, true);
    const Values ofGoods{ { u"spid"_s, goods.value(u"spid") } };
    if (!m_lines.locate(ofGoods))
        throw Refused(u"商品--<%1>-->不在单据中,不能扫码,请核对！"_s.arg(goods.value(u"spmch").toString().trimmed()));
    const double ordered = m_lines.number(u"ddshl");
    Values empty = ofGoods, same = ofGoods;
    for (const QString &column : { u"pihao"_s, u"pcxlh"_s }) {
        if (!batch.contains(column))
            continue;
        empty.set(column, QString());
        same.set(column, batch.value(column));
    }
    const bool isFirst = m_lines.locate(empty);
    count(scanned, [&] {
        if (!isFirst && !m_lines.locate(same)) {
            const Values further = m_entry.partOf(m_lines.values(), 1);
            m_lines.append();
            copyLine(m_lines, further);
        }
        enterBatch(batch);
    });

    double counted = 0;
    m_lines.eachRow([&] {
        if (m_lines.text(u"spid") == goods.value(u"spid").toString())
            counted += m_lines.number(u"Scan_shl");
    });
    if (counted == ordered)
        m_clerk.tell(
            isFirst ? u"此商品已完成UDI码扫描,请更换其它品种"_s : u"此商品完成数量核对,请更换品种"_s, Sign::Info);
}

// --- what they share ---

Found DeviceScan::find(const QString &list, const QString &typed) const
{
    return lookUp(m_document.session(),
        { .hook = list,
            .typed = typed,
            .head = textOf(m_document.head()),
            .missing = u"检索方案内容为空没有找到！请定义检索方案"_s,
            .faulty = u"单据选择商品时sql语句出错，请检查:"_s });
}

Values DeviceScan::product(const DeviceCode &device) const
{
    const Rows goods = find(u"Select_UDICode_Buy"_s, device.identifier).rows;
    if (goods.count() != 1)
        throw Refused::titled(u"商品选择提示"_s, u"UDI码不正确或者商品信息中没有此标识码,请维护商品信息后重新扫码"_s);
    return goods.first().values();
}

bool DeviceScan::findAgain(const QString &scanned)
{
    int found = -1;
    m_lines.eachRow([&] {
        if (found < 0 && awaitedCode(m_lines, scanned) >= 0)
            found = m_lines.currentRow();
    });
    if (found < 0)
        return false;
    m_lines.moveTo(found);
    countPiece(m_lines, scanned);
    m_lines.post();
    return true;
}

void DeviceScan::askAboutRepetition(const QString &scanned, bool isSerial, bool yesIsDefault)
{
    bool isThere = false;
    m_lines.eachRow([&] { isThere = isThere || pieceWith(scanned, m_lines) >= 0; });
    if (isSerial && isThere
        && m_clerk.ask(
               u"此UDI码已扫描,确定要重复扫描吗？"_s, { .buttons = Question::OkCancel, .yesIsDefault = yesIsDefault })
            != true)
        throw Refused();
}

// Judged as if it were typed. Only a label may name the month of production without its day.
void DeviceScan::enterBatch(const Values &batch)
{
    for (const Values::Value &each : batch)
        if (const QString text = each.value.toString();
            text.isEmpty() || (each.name == u"baozhiqi" && text.size() == u"2026-01"_s.size()))
            m_lines.set(each.name, text);
        else if (text != m_lines.text(each.name))
            m_lines.enter(each.name, text);
}

// One more of the line that `goToLine` finds or begins; what another paper has brought is there already. The quantity
// is judged as if it were typed, and the amounts follow from it.
void DeviceScan::count(const QString &scanned, const std::function<void()> &goToLine)
{
    const bool checks = isArrival(kindOf(m_document));
    try {
        goToLine();
        countPiece(m_lines, scanned);
        const double counted = m_lines.number(u"Scan_shl"), quantity = m_lines.number(u"shl");
        const bool isThere = !checks && !m_lines.text(u"xgdjbh").isEmpty() && counted <= quantity;
        if (!isThere)
            m_lines.enter(u"shl"_s, QString::number(checks ? counted : quantity + 1));
        m_lines.post();
    } catch (...) {
        m_lines.cancel(); // a refused piece leaves no trace
        throw;
    }
}
