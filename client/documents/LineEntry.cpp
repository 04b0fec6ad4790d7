#include "client/documents/LineEntry.h"

#include "client/definitions/LineDates.h"
#include "client/documents/Pull.h"
#include "client/documents/Verdict.h"
#include "client/shell/LowestRate.h"
#include "client/shell/ManyPoints.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/data/IniFile.h"
#include "platform/data/Rounding.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

const QStringList quantities{ u"shl"_s, u"diaorsl"_s, u"diaocsl"_s, u"baosshl"_s, u"baoyshl"_s, u"shpshl"_s };

double numberIn(const QString &typed)
{
    const QString number = typedNumber(typed);
    if (number.isNull())
        throw Refused(u"“%1”不是数字，请重新输入。"_s.arg(typed));
    return number.toDouble();
}

bool isSame(const QVariant &one, const QString &other)
{
    return one.toString().trimmed().compare(other.trimmed(), Qt::CaseInsensitive) == 0;
}

// By which a line is known to come from a row of a list: its batch, and the purchase that goes back.
Values keysOf(const Values &row)
{
    Values keys{ { u"GuidPiCi"_s, row.value(u"GuidPiCi") } };
    if (row.contains(u"xgRowGuid"))
        keys.set(u"xgRowGuid"_s, row.value(u"xgRowGuid"));
    return keys;
}

} // namespace

LineEntry::LineEntry(OpenDocument &document, Clerk &clerk)
    : m_document(document)
    , m_lines(document.lines())
    , m_clerk(clerk)
    , m_kind(document.definition().rule().values())
    , m_goods(document, clerk)
{
    m_lines.onNewRow = [this] { beginLine(); };
    m_lines.onTyped = [this](const QString &column, const QVariant &typed) { return judgeTyped(column, typed); };
    m_lines.beforePost = [this] { checkLine(); };
    m_lines.afterPost = [this] {
        m_document.typedInto.insert(m_lines.text(u"RowGuid"));
        if (m_isAdding)
            return;
        showBookStock();
        m_document.sumUp();
    };
    m_lines.afterRemove = [this] {
        followRemoval();
        m_document.sumUp();
    };
}

Database &LineEntry::database() const { return m_document.session().database(); }

void LineEntry::refuseAt(const QString &column, const QString &text) const
{
    m_clerk.showColumn(column);
    throw Refused(text);
}

LineNumbers LineEntry::numbers() const
{
    return [this](const QString &column) { return m_lines.number(column); };
}

// What is taken back stays as it was posted.
void LineEntry::refuseReversed() const
{
    if (!m_document.reversed.isEmpty())
        throw Refused(u"冲红单据的明细和原单据相同，不能增加或修改，只能删除不冲红的行"_s);
}

// --- a new line ---

void LineEntry::beginLine()
{
    refuseReversed();
    int number = 1;
    for (const int row : m_lines.sourceRows())
        number = std::max(number, m_lines.sourceValue(row, u"dj_sn").toInt() + 1);
    if (m_kind.movement == u"move") {
        takePlace(u"dchwname"_s, u"dchw"_s);
        takePlace(u"drhwname"_s, u"drhw"_s);
        if (m_document.text(u"dchw") == m_document.text(u"drhw"))
            throw Refused::titled(u"货位填写错误提示！"_s, u"调入调出货位不能相同，请重新确定货位名称"_s);
    }
    if (m_document.head().has(u"huowname"))
        takePlace(u"huowname"_s, u"hw"_s);
    if (m_document.head().has(u"jwh"))
        takeShelf();
    if (m_document.head().has(u"cardcode"))
        takeCard();
    m_lines.set({ { u"gzid"_s, m_document.id() }, { u"clientid"_s, m_document.session().clientId() },
        { u"dj_sn"_s, number }, { u"dj_sort"_s, m_lines.count() },
        { u"RowGuid"_s, QUuid::createUuid().toString(QUuid::WithoutBraces) }, { u"shl"_s, 0 } });
    if (m_kind.type == u"323")
        m_lines.set({ { u"xlh"_s, number } });
}

void LineEntry::takePlace(const QString &box, const QString &id)
{
    const QString kind = box == u"dchwname" ? u"调出"_s : box == u"drhwname" ? u"调入"_s : QString();
    if (m_document.text(box).isEmpty() || m_document.text(id).isEmpty()) {
        m_clerk.showHead(box);
        throw Refused::titled(u"货位填写错误提示！"_s, u"请先确定%1货位，然后再填写商品"_s.arg(kind));
    }
    if (!m_lines.has(id))
        throw Refused::titled(u"明细项缺少字段提示！"_s, u"请在明细项中增加货位内码(hw)字段"_s);
    m_lines.set(id, m_document.text(id));
    if (id == u"hw")
        m_lines.set(database()
                        .recall(u"select hwbh, huowname from huoweizl where hw = :place"_s,
                            { { u"place"_s, m_document.text(id) } })
                        .first()
                        .values());
}

void LineEntry::takeShelf()
{
    const QString shelf = m_document.text(u"jwh");
    if (shelf.isEmpty()) {
        m_clerk.showHead(u"jwh"_s);
        throw Refused::titled(u"架位号填写错误提示！"_s, u"请先确定架位号，然后再填写商品"_s);
    }
    const Rows last
        = database().run(u"select coalesce(max(xlh), 0) + 1 as next from hwjwsp where hw = :place and jwh = :shelf"_s,
            { { u"place"_s, m_document.text(u"hw") }, { u"shelf"_s, shelf } });
    m_lines.set({ { u"jwh"_s, shelf }, { u"xlh"_s, last.first().integer(u"next") } });
}

void LineEntry::takeCard()
{
    const QString code = m_document.text(u"cardcode");
    if (code.isEmpty())
        return;
    const QString id = m_document.text(u"cardid"); // the number may have changed since
    const Rows cards = database().run(u"select from Base_Info_Card where beactive = '是' and "_s
            + (id.isEmpty() ? u"CardCode = upper(:code)"_s : u"CardID = :id"_s),
        { { u"code"_s, code }, { u"id"_s, id } });
    if (cards.isEmpty()) {
        m_clerk.showHead(u"cardcode"_s);
        throw Refused(u"会员卡号经检测是无效的，请重新确定会员卡号"_s);
    }
}

// --- a typed cell ---

std::optional<QVariant> LineEntry::judgeTyped(const QString &column, const QVariant &typed)
{
    refuseReversed();
    if (lacksPartner())
        return {};
    const QString text = formatted(typed).trimmed();
    if (column == u"dj" && m_kind.isInternal() && !m_lines.text(u"xgdjbh").isEmpty())
        throw Refused(u"单价以发货单为准，不能修改!"_s);
    const Rows::Row definition = m_document.definition().line(column);
    const bool isComputed = isComputedFrom(m_kind, column);
    if (isComputed && text.isEmpty())
        throw Refused::titled(u"错误提示！"_s, definition.text(u"fieldtitle") + u"输入值不能为空，请重新填写"_s);
    const double number = isComputed ? numberIn(text) : 0;

    if (definition.text(u"canmodify") == u"Y" && !judgeCell(column, isComputed ? QVariant(number) : text))
        return typed;
    if (isComputed)
        follow(column, number);
    if (column == u"pihao" && m_lines.text(u"spid").isEmpty())
        return typed;

    const QString hook = definition.text(u"onexitfunc");
    const bool isTypedOver = (column == u"pihao" && hook.isEmpty()) || column == u"sxrq";
    if (isTypedOver && (m_kind.isInternal() || m_kind.comesIn) && text != m_lines.text(column))
        m_lines.set({ { u"GuidPiCi"_s, QString() } }); // another batch than the one that was sent, or lies there
    if (hook.isEmpty() || hook == u"check_crksl")
        return typed;
    if (hook.startsWith(u"get"))
        return tidyDate(hook, text);
    if (!chooseRow(hook, column, text, List::WhenNeeded))
        throw Refused(); // nor does what wanted the line finished go on
    return {};
}

bool LineEntry::lacksPartner() const
{
    const QString box = m_document.head().has(u"danwbh") ? u"danwbh"_s : u"to_fdmch"_s;
    if (!m_document.head().has(box) || !m_document.text(box).isEmpty())
        return false;
    m_clerk.showHead(box);
    m_clerk.tell(m_kind.buys() ? u"请先选择进货单位,再选择商品!"_s
            : m_kind.sells()   ? u"请先选择购货单位,再填写商品!"_s
                               : u"请先选择门店,再选择商品!"_s);
    return true;
}

bool LineEntry::lacksBatch() const
{
    const Rows::Row batch = m_document.definition().line(u"pihao"_s);
    return m_lines.has(u"pihao") && !m_lines.text(u"spid").isEmpty() && m_lines.text(u"pihao").isEmpty()
        && batch.text(u"canedit") == u"Y" && !batch.text(u"onexitfunc").isEmpty() && m_document.reversed.isEmpty()
        && m_document.session().ini().value(u"界面控制", u"是否拦截批号"_s, u"是"_s) == u"是"; // see SaveRoute
}

bool LineEntry::lacksReason() const
{
    return m_lines.has(u"jshyy") && m_lines.text(u"jshyy").isEmpty()
        && m_document.definition().line(u"jshyy"_s).text(u"canedit") == u"Y" && m_document.reversed.isEmpty()
        && (m_lines.number(u"jshshl") > 0 || m_lines.text(u"gsp_check") == u"不合格");
}

// False when it couldn't be judged.
bool LineEntry::judgeCell(const QString &column, const QVariant &typed)
{
    Values values = knownValues(m_lines.values());
    values.set({ { u"djlxbs"_s, m_kind.type }, { u"fieldname"_s, column },
        { u"dzyid"_s, m_document.session().user().id }, { column, typed } });
    Rows answer;
    try {
        answer = database().callDeclared(u"SPBill_Verify_BillField"_s, values);
    } catch (const ConnectionLost &) {
        throw;
    } catch (const DatabaseFault &) {
        m_clerk.tell(u"启动字段校验时单据明细字段缺乏，请增加,有chbdj,hw,shlv,pihao,shl,hshj,spid,xgdjbh,请核对"_s,
            Sign::Warning, u"提示"_s);
        return false;
    }
    if (answer.isEmpty())
        return true;
    const QString text = answer.value(0, 0).toString() + answer.value(0, 1).toString().trimmed();
    const QString code = answer.value(0, 2).toString();
    if (code == u"1")
        throw Refused::titled(u"提示"_s, text);
    m_goods.warn(column, {}, code == u"0" ? text : QString(), Sign::Warning, u"提示"_s);
    return true;
}

void LineEntry::follow(const QString &column, double typed)
{
    if (column == u"shpshl")
        takeBookStock();
    const QString title = m_document.definition().line(column).text(u"fieldtitle");
    if (column == u"jifenzj")
        m_goods.warn(u"points"_s, formatted(typed), doubtOfPoints(m_document.session(), title, typed), Sign::Warning,
            u"错误提示！"_s);
    if (column == u"shl")
        m_goods.warn(u"decimals"_s, {}, typed == std::trunc(typed) ? QString() : title + u"输入值含有小数"_s,
            Sign::Info, u"输入小数提示！"_s);
    m_lines.set(followingFrom(m_kind, column, typed, numbers()));
}

QString LineEntry::tidyDate(const QString &hook, const QString &typed) const
{
    if (typed.isEmpty())
        return typed;
    const QDate today = m_document.session().now().date();
    if (hook == u"getbaozhiqi") {
        const LineDate made = lineDate(typed, DateForm::Day, u"生产日期"_s);
        if (expiryOf(made.first, today, 0, 0) == Expiry::Good)
            throw Refused(u"填写生产日期不大于今天,请注意!"_s);
        return made.text;
    }
    if (hook == u"getmxdate")
        return lineDate(typed, DateForm::Day).text;
    const LineDate ends = lineDate(typed, DateForm::Month);
    if (m_kind.isPurchase() && !m_kind.isReturn) {
        const Expiry expiry = expiryOf(ends.first, today, 0, 179);
        if (expiry == Expiry::Over)
            throw Refused(u"填写日期已经失效,请注意!"_s);
        m_goods.warn(u"sxrq"_s, ends.text, expiry == Expiry::Soon ? u"填写有效期至已经小于180天,请注意!"_s : QString());
    }
    return ends.text;
}

Found LineEntry::find(const QString &hook, const QString &typed, const TextOf &line) const
{
    const Found found = lookUp(m_document.session(),
        { .hook = hook,
            .typed = typed + u'%',
            .head = textOf(m_document.head()),
            .line = line,
            .missing = u"检索方案内容为空没有找到！请定义检索方案"_s,
            .faulty = u"单据选择商品时sql语句出错，请检查:"_s });
    if (found.rows.isEmpty())
        throw Refused::titled(u"商品选择提示"_s, u"没有商品可供选择，记录数为零"_s);
    return found;
}

bool LineEntry::chooseRow(const QString &hook, const QString &column, const QString &typed, List list)
{
    const auto [scheme, rows] = find(hook, typed, textOf(m_lines));
    if (list == List::Several)
        return m_goods.choose(scheme, rows, column, true);
    const bool isChosen
        = (list == List::WhenNeeded && m_goods.takeExact(rows, column, typed)) || m_goods.choose(scheme, rows, column);
    if (isChosen) {
        if (m_lines.has(u"shpshl"))
            takeBookStock();
        priceAgain();
    }
    return isChosen;
}

bool LineEntry::beginScanned(const QString &goods, const QString &batch)
{
    const auto isScanned = [&](const QVariant &code, const QVariant &number) {
        return isSame(code, goods) && (batch.isEmpty() || isSame(number, batch));
    };
    const auto goToBrought = [&](const std::function<bool(int row)> &suits) { // by another paper
        for (int row = 0; row < m_lines.count(); ++row)
            if (!m_lines.textAt(row, u"xgdjbh").isEmpty() && suits(row)
                && isScanned(m_lines.textAt(row, u"spbh"), m_lines.textAt(row, u"pihao"))) {
                m_lines.moveTo(row);
                return true;
            }
        return false;
    };
    if (goToBrought([this](int row) {
            return m_lines.valueAt(row, u"Scan_shl").toDouble() < m_lines.valueAt(row, u"shl").toDouble();
        }))
        return true;
    const auto [scheme, rows] = find(m_document.definition().line(u"spbh"_s).text(u"onexitfunc"), goods, noText);
    QStringList purchases{ QString() };
    for (const Rows::Row row : rows)
        purchases += row.text(u"xgRowGuid");
    if (goToBrought([&](int row) { return !purchases.contains(m_lines.textAt(row, u"xgRowGuid")); }))
        return true; // that one says how many there are
    const auto isMeant = [&](const Values &row) {
        return isScanned(row.value(u"spbh"), row.value(u"pihao"))
            && row.value(row.contains(u"yshl") ? u"yshl" : u"kcshl").toDouble() > taken(keysOf(row));
    };
    QList<Values> left;
    for (const Rows::Row row : rows)
        if (const Values values = row.values(); isMeant(values))
            left += values;
    for (const Values &row : std::as_const(left))
        if (m_lines.locate(keysOf(row)))
            return true;
    if (left.isEmpty())
        return false;
    m_lines.append();
    if (left.size() == 1 || !m_kind.isReturn)
        m_goods.takeOne(left.first(), u"spbh"_s);
    else if (!m_goods.choose(scheme, rows, u"spbh"_s, false, isMeant)) // only she knows which purchase goes back
        throw Refused();
    return true;
}

// How many pieces the lines with these keys have.
double LineEntry::taken(const Values &keys) const
{
    double pieces = 0;
    for (int row = 0; row < m_lines.count(); ++row)
        if (std::all_of(keys.begin(), keys.end(),
                [&](const Values::Value &key) { return isSame(m_lines.textAt(row, key.name), key.value.toString()); }))
            pieces += m_lines.valueAt(row, u"shl").toDouble();
    return pieces;
}

// Other goods or another batch have other prices, and the quantity may be there already.
void LineEntry::priceAgain()
{
    for (const QString &quantity : quantities)
        if (m_lines.has(quantity) && (m_lines.number(quantity) != 0 || m_lines.isYes(u"pdbz")))
            m_lines.set(followingFrom(m_kind, quantity, m_lines.number(quantity), numbers()));
}

// What a count is compared with, as it is now: kcshl. Of several lines with one batch number the first one shows it.
// The save looks at all of this again.
void LineEntry::takeBookStock()
{
    Values line = m_lines.values();
    line.set(u"gzid"_s, m_document.id());
    m_lines.set(database()
                    .run(uR"(
        select b.zhmshl as kcshl, b.chbdj, b.after_plh, b.counted_at,
               case when p.isPart then 0 else b.zhmshl end as zhmshl, case when p.isPart then 0 else b.zhmje end as zhmje
        from batch_number( :GuidPiCi , :pihao ) number cross join lateral book_stock( :spid , :hw , number) b
        cross join lateral (select exists (
            select from %1 l where l.gzid = :gzid and l.dj_sn < cast(:dj_sn as integer)
              and (l.spid, l.hw, batch_number(l.GuidPiCi, l.pihao)) = (:spid, :hw, number)) as isPart) p)"_s.arg(
                             m_document.definition().workTable()),
                        line)
                    .first()
                    .values());
}

// The first line of a batch number has gone, or means another batch now: the next one shows what the books said.
void LineEntry::showBookStock()
{
    if (!m_lines.has(u"zhmshl"))
        return;
    const int moved = database()
                          .run(uR"(
        with shown as (
            select l.dj_sn, case when row_number() over (partition by l.spid, l.hw, batch_number(l.GuidPiCi, l.pihao) order by l.dj_sn) = 1
                                 then l.kcshl else 0 end as shl
            from %1 l where l.gzid = :gzid and l.after_plh <> ''),
        changed as (
            update %1 l set zhmshl = s.shl, zhmje = round(s.shl * l.chbdj, 2), psshl = s.shl - l.shpshl,
                            psje = round(s.shl * l.chbdj, 2) - l.shpje
            from shown s where l.gzid = :gzid and l.dj_sn = s.dj_sn and l.zhmshl <> s.shl returning 1)
        select count(*) as moved from changed)"_s.arg(m_document.definition().workTable()),
                              { { u"gzid"_s, m_document.id() } })
                          .first()
                          .integer(u"moved");
    if (moved > 0)
        m_lines.refresh();
}

bool LineEntry::chooseAgain(const QString &column)
{
    const QString hook = m_document.definition().line(column).text(u"ondblfunc");
    if (hook.isEmpty() || hook == u"check_crksl" || lacksPartner())
        return !hook.isEmpty();
    const QString text = m_lines.text(column);
    if (hook == u"getsxrq" || hook == u"getmxdate") {
        if (!text.isEmpty())
            m_lines.set(column, hook == u"getsxrq" ? looseMonth(text) : lineDate(text, DateForm::Day).text);
        return true;
    }
    const QString wanted = column == u"pihao" ? QString() : text; // another batch than the one that is there
    const bool isOther = column == u"pihao" && m_lines.number(u"shl") == 0; // its quantity comes next
    if (m_kind.collects && !isOther)
        chooseSeveral(hook, column, wanted);
    else if (chooseRow(hook, column, wanted, List::Always) && m_lines.number(u"shl") != 0)
        m_lines.post();
    return true;
}

// They are written together: the server may be far away. The save looks at their quality.
void LineEntry::chooseSeveral(const QString &hook, const QString &column, const QString &typed)
{
    const QScopedValueRollback adding(m_isAdding, true);
    m_lines.setBuffered(true);
    try {
        chooseRow(hook, column, typed, List::Several);
        m_lines.applyChanges();
        m_lines.setBuffered(false);
    } catch (...) {
        m_lines.setBuffered(false);
        m_document.readLines();
        throw;
    }
    m_document.sumUp();
}

// --- a finished line ---

void LineEntry::checkLine()
{
    if (m_lines.has(u"spid") && m_lines.text(u"spid").isEmpty())
        refuseAt(u"spbh"_s, u"请先选择商品"_s);
    if (m_lines.has(u"pdbz") && !m_lines.isYes(u"pdbz"))
        refuseAt(u"shpshl"_s, u"请填写实盘数量，没有货时填 0"_s);
    const bool isRejected = m_lines.has(u"jshshl") && !isZero(u"jshshl");
    if (isZero(u"shl") && !isRejected)
        refuseAt(u"shl"_s, u"数量不能为零"_s);
    if (isZero(u"jifenzj"))
        refuseAt(u"jifenzj"_s, u"增减积分不能为零"_s);
    if (m_lines.number(u"shl") < 0 && !m_kind.goesBothWays)
        refuseAt(u"shl"_s, u"数量不能小于零"_s);
    const bool isFree = isZero(m_lines.has(u"hshj") ? u"hshj" : u"dj");
    const bool isDifference = m_kind.movement == u"price";
    if (isFree && isDifference)
        return;
    if (m_lines.number(u"hshj") < 0 && !isDifference)
        refuseAt(u"hshj"_s, u"含税价不能小于零，请重新输入"_s);
    if (isFree && m_kind.movement != u"cost" && !isGift())
        refuseAt(m_lines.has(u"hshj") ? u"hshj"_s : u"dj"_s,
            m_lines.has(u"hshj") ? u"含税价不能为零，请重新输入"_s : u"不含税价不能为零，请重新输入"_s);

    if (m_kind.movement == u"move" && isZero(u"dbje"))
        throw Refused(u"调拨金额不能为零"_s);
    if (m_kind.movement == u"move" && isZero(u"dbdj"))
        throw Refused(u"调拨单价不能为零"_s);
    if (!isFree && m_kind.guardsCost)
        checkCost();
    m_lines.set(finishedAmounts(m_kind, numbers()));
    if ((m_kind.trades() || m_kind.delivers()) && !m_isAdding)
        checkQuality();
}

bool LineEntry::isGift()
{
    const QString matter = u"赠品"_s;
    if (!isSettled(matter) && m_clerk.ask(u"请确定该商品是否赠品"_s, { .title = u"赠品确定提示"_s }) == true)
        settle(matter);
    return isSettled(matter);
}

void LineEntry::checkCost()
{
    const double cost = taxedCost(numbers()), pieces = m_lines.number(u"shl");
    const QString matter = u"成本%1/%2"_s.arg(cost).arg(m_lines.number(u"hshj"));
    if (rounded(cost * pieces) <= rounded(m_lines.number(u"hshj") * pieces) || isSettled(matter))
        return;
    const std::optional<bool> stops = m_clerk.ask(u"当前售价已经低于成本价，请选择 是/否 拦截"_s,
        { .yesIsDefault = true, .sign = Sign::Warning, .title = u"成本拦截提示"_s });
    if (!stops)
        refuseAt(u"hshj"_s, u"对不起，低于成本价，你不能销售此商品"_s);
    const QString told = maySeeCost(m_document.session()) ? u",成本价为："_s + formatted(cost, u"0.00##"_s) : QString();
    if (*stops)
        refuseAt(u"hshj"_s, u"当前售价已经低于成本价,不能销售"_s + told);
    settle(matter);
    m_clerk.tell(u"当前售价已经低于成本价,但可以销售"_s + told, Sign::Info, u"系统拦截提示！"_s);
}

void LineEntry::checkQuality()
{
    Values values = knownValues(m_lines.values());
    values.set(m_document.session().context());
    values.set(
        { { u"djlxbs"_s, m_kind.type }, { u"gzid"_s, m_document.id() }, { u"dwbh"_s, m_document.text(u"dwbh") } });
    m_goods.warn(u"goods"_s, {}, judgement(database(), u"SPBill_Verify_GSP_ShangPin"_s, values));
}

void LineEntry::followRemoval()
{
    database().run(uR"(
        update %1 l set dj_sort = n.place
        from (select dj_sn, row_number() over (order by dj_sn) as place from %1 where gzid = :gzid) n
        where l.gzid = :gzid and l.dj_sn = n.dj_sn and l.dj_sort <> n.place)"_s.arg(
                       m_document.definition().workTable()),
        { { u"gzid"_s, m_document.id() } });
    m_lines.refresh();
    showBookStock();
}

// --- commands for lines ---

// False on the empty line that waits for goods. It goes, and the one above isn't meant.
bool LineEntry::settleCurrent()
{
    const bool isEmpty = m_lines.state() == Dataset::State::Insert && !m_lines.isTouched();
    m_lines.settle();
    return !isEmpty && !m_lines.isEmpty();
}

void LineEntry::mark(const QString &verdict, bool all)
{
    const bool isLine = settleCurrent();
    // The verdict and the rejected pieces say the same. Of those of which a part was rejected only the rest can pass.
    const auto marked = [&](int row) {
        Values line{ { u"gsp_check"_s, verdict } };
        const double good = m_lines.valueAt(row, u"shl").toDouble(),
                     failed = m_lines.valueAt(row, u"jshshl").toDouble();
        const bool fails = verdict == u"不合格";
        if (!m_kind.rejects() || (fails ? good : failed) == 0)
            return line;
        if (!fails && good != 0)
            return verdict == u"合格" ? Values{ { u"gsp_check"_s, u"部分不合格"_s } } : line;
        const Values pieces{ { u"shl"_s, fails ? 0 : failed }, { u"jshshl"_s, fails ? good + failed : 0 } };
        line.set(followingFrom(m_kind, u"shl"_s, pieces.value(u"shl").toDouble(), [&](const QString &column) {
            return pieces.contains(column) ? pieces.value(column).toDouble() : m_lines.valueAt(row, column).toDouble();
        }));
        line.set(pieces);
        return line;
    };
    if (!all) {
        if (!isLine)
            return;
        m_lines.set(marked(m_lines.currentRow()));
        return m_lines.post();
    }
    const auto isFailed = [&](int row) { return m_lines.textAt(row, u"gsp_check") == u"不合格"; };
    QStringList failed;
    for (int row = 0; row < m_lines.count(); ++row)
        if (isFailed(row))
            failed += m_lines.textAt(row, u"spmch") + u' ' + m_lines.textAt(row, u"pihao");
    const bool spares = verdict == u"合格" && !failed.isEmpty()
        && m_clerk.ask(u"有 %1 行是不合格的，也改为合格吗？选“否”时这些行不变。\n%2%3"_s.arg(failed.size())
                           .arg(failed.mid(0, 5).join(u'\n'), failed.size() > 5 ? u"\n…"_s : QString()),
               { .sign = Sign::Warning })
            != true;
    QList<Query> changes;
    for (int row = 0; row < m_lines.count(); ++row)
        if (!spares || !isFailed(row))
            changes += m_document.changeOf(row, marked(row));
    if (changes.isEmpty())
        return;
    database().runTogether(changes);
    m_document.readLines();
}

void LineEntry::setPlace(const Values &place)
{
    refuseReversed();
    m_lines.settle();
    QStringList changes;
    for (const QString &column : { u"hw"_s, u"hwbh"_s, u"huowname"_s })
        if (m_lines.has(column))
            changes += column + u" = :"_s + column;
    Values values = place;
    values.set(u"gzid"_s, m_document.id());
    database().run(
        u"update %1 set %2 where gzid = :gzid"_s.arg(m_document.definition().workTable(), changes.join(u", ")), values);
    m_lines.refresh();
}

// For a further line of its own: only the first one tells what was ordered and rejected, and has the codes.
Values LineEntry::partOf(Values line, double quantity) const
{
    const LineNumbers numbers = [&line](const QString &column) { return line.value(column).toDouble(); };
    line.set(withoutCodes());
    line.set({ { u"ddshl"_s, 0 }, { u"jshshl"_s, 0 } });
    if (const QString verdict = line.value(u"gsp_check"_s).toString(); m_kind.rejects() && verdict.endsWith(u"不合格"))
        line.set(u"gsp_check"_s, verdict == u"不合格" ? u"未检"_s : u"合格"_s);
    line.set(followingFrom(m_kind, u"shl"_s, quantity, numbers));
    line.set({ { u"shl"_s, quantity }, { u"dhshl"_s, quantity } });
    line.set(finishedAmounts(m_kind, numbers));
    return line;
}

void LineEntry::resize(double quantity)
{
    m_lines.set(followingFrom(m_kind, u"shl"_s, quantity, numbers()));
    m_lines.set({ { u"shl"_s, quantity }, { u"dhshl"_s, quantity + m_lines.number(u"jshshl") } });
    m_lines.post();
}

void LineEntry::copyCurrent()
{
    if (!settleCurrent())
        return;
    const Values copied = partOf(m_lines.values(), 1);
    m_lines.append();
    copyLine(m_lines, copied);
    m_lines.post();
}

// How much of the price is left, in percent.
std::optional<double> LineEntry::askRate(Goods goods)
{
    const bool all = goods == Goods::All;
    if (all)
        m_clerk.tell(u"整单打折，请注意,如其中有特价商品将不参加打折！"_s);
    const std::optional<QString> typed = m_clerk.write(all ? u"单据整单折扣"_s : u"单品折扣"_s,
        u"例如：打八折 填写：80   ；打八五折   填写：85   \n请填写折扣率："_s, u"80"_s, [](const QString &text) {
            const double rate = numberIn(text);
            if (rate <= 0 || rate > 100)
                throw Refused(u"折扣率要大于 0，不大于 100：打八折填 80"_s);
            confirmRate(QApplication::activeWindow(), rate);
        });
    return typed ? std::optional(numberIn(*typed)) : std::nullopt;
}

// All lines of the current goods, or of all but those that have a special price already. A gift stays one.
void LineEntry::discount(Goods goods)
{
    refuseReversed();
    const bool isLine = settleCurrent(), all = goods == Goods::All;
    const QString article = m_lines.text(u"spid");
    if (!all && (!isLine || article.isEmpty()))
        throw Refused(u"商品编号不能为空，无法单品打折！"_s);
    if (!all && m_lines.number(u"hshj") <= 0)
        throw Refused(u"单价小于等于零无法单品打折"_s);
    const std::optional<double> rate = askRate(goods);
    if (!rate)
        return;

    QSet<QString> special;
    for (const Rows rows = database().run(u"select spid from spkfk where is_tjsp = '是'"_s); const Rows::Row row : rows)
        special.insert(row.text(u"spid"));
    QMap<int, double> prices;
    for (int row = 0; row < m_lines.count(); ++row)
        if (const QString each = m_lines.textAt(row, u"spid"); all ? !special.contains(each) : each == article)
            prices[row] = rounded(m_lines.valueAt(row, u"hshj").toDouble() * *rate / 100, 4);
    m_goods.changePrices(prices, u"打折后有 %1 行低于成本价，确定要打折吗？"_s);
}

// A whole number of lines with one piece each; the last one takes what is left over.
void LineEntry::splitCurrent()
{
    if (!settleCurrent())
        return;
    const double quantity = m_lines.number(u"shl");
    const int parts = int(std::lrint(quantity));
    if (parts <= 1)
        return;
    if (parts > 100 && m_clerk.ask(u"这一行将拆分成 %1 行，确定要继续吗？"_s.arg(parts), {}) != true)
        return;
    QList<Values> others;
    for (int part = 2; part <= parts; ++part)
        others += partOf(m_lines.values(), part < parts ? 1 : quantity - parts + 1);
    resize(1);
    addLines(m_document, others);
    m_document.readLines();
}
