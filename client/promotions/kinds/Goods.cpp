/*
 * Finds goods for promotions and checks offers before they are stored. Numbers that can't be right
 * are refused; doubtful ones are judged by a function of the database and put to the user. An
 * offer reaches that function as a JSON row made by filled().
 */
#include "client/promotions/kinds/Goods.h"

#include "client/promotions/kinds/Tariff.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/Json.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/TypedDate.h"

using namespace Qt::StringLiterals;

RowReader promotedGoods(Session &session, const GoodsSearch &search)
{
    const QString matches = search.anywhere
        ? uR"((g.zjm ilike '%' || :part || '%' or g.spbh ilike '%' || :part || '%' or g.spmch ilike '%' || :part || '%'
               or g.sptm ilike '%' || :part || '%' or g.shpchd ilike '%' || :part || '%'))"_s
        : u"is_found(g, :typed)"_s;
    const QString special = search.alsoSpecial ? QString() : u"and g.is_tjsp = '否'"_s;
    const QString also = search.also.isEmpty() ? QString() : u", "_s + search.also;
    const RowReader rows = rowsOf(session, uR"(
        select g.spbh, g.spmch, g.shpgg, g.shengccj, g.shpchd, g.dw, k.kcshl, g.hshjj, g.lshj, g.huiytj, g.koul, g.spid,
               g.is_tjsp, g.zjm %1
        from spkfk g join spkfjc k on k.spid = g.spid
        where g.beactive = '是' %2 and %3 order by g.spmch)"_s.arg(also, special, matches));
    // The pattern is made anew at each search from what is typed; the whole text stays beside it
    // for is_found.
    return [rows](Values known) {
        known.set(u"part"_s, likePart(known.value(u"typed").toString()));
        return rows(known);
    };
}

// jsonb_populate_record looks for the columns under their lower-case names, so FangAnCode goes as
// fangancode. What is left out here becomes null, where an empty text could not be turned into a
// number.
QString filled(const Values &values)
{
    QJsonObject row;
    for (const Values::Value &each : values)
        if (const QString text = each.value.toString(); !text.isEmpty())
            row.insert(each.name.toLower(), text);
    return asText(row);
}

static QString doubtOf(Session &session, const Values &offer)
{
    return session.database()
        .run(u"select doubtful_offer(jsonb_populate_record(null::cuxfamx, cast(:offer as jsonb))) as doubt"_s,
            { { u"offer"_s, filled(offer) } })
        .first()
        .text(u"doubt");
}

static bool hadDoubt(Session &session, const Values &offer, const QString &doubt)
{
    try {
        return doubtOf(session, offer) == doubt;
    } catch (const Refused &) { // it can't be meant any more
        return false;
    }
}

// Asks only about a doubt that the offer didn't raise before, so changing something else doesn't
// bring the same question again. A no ends the caller's work with Refused, without a message.
void confirmOffer(QWidget *at, Session &session, const Values &offer, const Values &before)
{
    const QString doubt = doubtOf(session, offer);
    if (!doubt.isEmpty() && !hadDoubt(session, before, doubt)
        && !ask(at, doubt + u"，确定吗？"_s, { .sign = Sign::Warning }))
        throw Refused();
}

// A member's price has no promotion, so it is judged as if it were a time-limited one. Other
// columns pass unasked.
void confirmPrice(WorkSheet &sheet, const QString &column)
{
    if (column == u"cxjg")
        confirmOffer(&sheet, sheet.session(),
            { { u"youxj"_s, TimeLimited }, { u"spid"_s, sheet.lines().value(u"spid") },
                { u"cxjg"_s, sheet.lines().value(u"cxjg") } });
}

void checkOffer(Dataset &line)
{
    if (line.number(u"cxjg") < 0)
        throw Refused(u"促销价不能为负数,请重新填写！"_s);
    // The days must have their common form before checkPeriod, which compares them as text.
    for (const QString &column : { u"cxksrq"_s, u"cxjsrq"_s })
        line.set(column, checkedDate(line.text(column)));
    checkPeriod(line.values());
}

// Day and time are joined and compared as text, so on the same day the time decides: 08:00:00 is
// before 23:59:59. Equal moments pass, and so does an offer without an end.
void checkPeriod(const Values &offer)
{
    const auto moment = [&](const QString &day, const QString &time) {
        return offer.value(day).toString() + offer.value(time).toString();
    };
    const QString until = moment(u"cxjsrq"_s, u"cxjssj"_s);
    if (!until.isEmpty() && until < moment(u"cxksrq"_s, u"cxkssj"_s))
        throw Refused(u"结束时间不能早于开始时间,请重新填写！"_s);
}
