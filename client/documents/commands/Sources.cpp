// Other documents brought into the open one: by a stored scheme, by the type before it, with batches chosen by the
// database, or from a store's request.

#include "client/chooser/Filters.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/LineRules.h"
#include "client/documents/Pull.h"
#include "client/documents/SavedDocuments.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

// Stored statements also know the document: :djbs :djlx :dwbh, and :hz.box or :hz.switch. Who has written a wrong one
// sees which.
RowReader rowsFor(OpenDocument &document, const QString &statement)
{
    return [&document, statement](const Values &known) {
        try {
            return StatementValues(document.session())
                .withFields(u"hz"_s,
                    [&](const QString &box) {
                        return document.head().has(box) ? document.text(box) : document.definition().switchValue(box);
                    })
                .with([&](const QString &name) {
                    return known.contains(name) ? std::optional(known.value(name).toString().trimmed()) : std::nullopt;
                })
                .with(u"djbs"_s, document.definition().prefix())
                .with(u"djlx"_s, document.definition().type())
                .with(u"dwbh"_s, document.text(u"dwbh"))
                .run(statement);
        } catch (const ConnectionLost &) {
            throw;
        } catch (const DatabaseFault &fault) {
            throw fault.saying(u"提取单据时语句有误:"_s + statement);
        }
    };
}

// Nothing when somebody has deleted it since the list was read.
Values headIn(const Rows &rows) { return rows.isEmpty() ? Values() : rows.first().values(); }

struct SourceScheme
{
    SourceScheme(OpenDocument &document, const QString &code, const QString &missing = u"没有单子可以选择！"_s)
        : rows(document.session().database().run(
            u"select * from djselefa where fangabh = :code"_s, { { u"code"_s, code } }))
    {
        if (rows.isEmpty())
            throw Refused(missing);
        if (text(u"sql_text").isEmpty())
            throw Refused(u"检索方案内容为空没有找到！请定义检索方案"_s + code);
    }
    QString text(QStringView column) const { return rows.first().text(column); }

    Rows rows;
};

// It is listed to be taken: only who could also have entered it may delete it.
ChooserKind::Removal removalOfSource(Session &session)
{
    ChooserKind::Removal removal = removalOfSaved(session);
    removal.check = [&session](const Values &head) {
        checkInMenu(session, SavedDocuments::typeOf(session, head.value(u"djbh").toString()));
    };
    return removal;
}

// For a shop that wants the one in charge to approve orders before anybody goes on from them.
bool takesOnlyReviewed(const Definition &definition) { return definition.switchValue(u"TIQSHKPD") == u"是"; }

QString noneToTake(const Definition &definition)
{
    return takesOnlyReviewed(definition) ? u"没有单子可以选择！没有审核的订单要先审核。"_s : u"没有单子可以选择！"_s;
}

ChooserKind listOf(OpenDocument &document, const SourceScheme &scheme, const QString &code)
{
    static const QString deletion = u"delete_sql"_s;
    ChooserKind kind{ .name = u"Tdj_tiqu_frm"_s,
        .title = scheme.text(u"fangamch"),
        .heads = rowsFor(document, scheme.text(u"sql_text")),
        .headLayout = { KeptLayout::OwnColumns, u"dj_tiqu_hz_"_s + code, {}, { u"dwbh"_s, u"hw"_s, deletion } },
        .none = noneToTake(document.definition()) };
    if (scheme.text(deletion).isEmpty() && !scheme.text(u"sql_text").contains(deletion))
        return kind;
    kind.removal = removalOfSource(document.session());
    kind.removal.statements.clear();
    kind.removal.also = [&document, usual = scheme.text(deletion)](const Values &head) {
        const QString own = head.value(deletion).toString(); // a list may say it for each of its documents
        const QStringList statements = (own.isEmpty() ? usual : own).split(u"->>"_s, Qt::SkipEmptyParts);
        if (statements.isEmpty())
            throw Refused(u"删除sql语句不能为空!"_s);
        for (const QString &statement : statements)
            rowsFor(document, statement)(head);
    };
    return kind;
}

void offerLines(ChooserKind &kind, OpenDocument &document, const RowReader &lines, const QString &layout)
{
    kind.lines = lines;
    kind.lineLayout = { KeptLayout::OwnColumns, layout };
    kind.lineColumns = document.definition().columns();
    kind.ticks = ChooserKind::Ticks::AllLines;
    kind.tickKey = u"dj_sn"_s;
    kind.nothing = u"没有选择明细!"_s;
}

// What is open of a stored document, in the columns of the open one.
Rows openLines(const OpenDocument &document, const SavedDocuments &source, const QString &number)
{
    return source.openLines(number, document.definition().rule().text(u"shlfld"), document.text(u"hw"));
}

// A part of a line costs a part. All of its codes went with the first one: nobody has said which piece is in which.
QList<Values> asTaken(const QList<Values> &lines, const Definition &definition)
{
    const LineKind kind(definition.rule().values());
    const QString quantity = definition.rule().text(u"shlfld");
    QList<Values> all = lines;
    for (Values &line : all) {
        const double taken = line.value(quantity).toDouble();
        if (!line.contains(u"whole") || taken == line.value(u"whole").toDouble())
            continue;
        line.set(followingFrom(
            kind, quantity, taken, [&line](const QString &column) { return line.value(column).toDouble(); }));
        line.set(withoutCodes());
    }
    return all;
}

// All that the head of a stored document says; the box keeps which one it was. Nothing when somebody has deleted it.
Values headOf(const OpenDocument &document, const SavedDocuments &source, const QString &number, const QString &box)
{
    Values head = source.head(number);
    if (head.isEmpty())
        return head;
    head.set(box, number);
    if (document.definition().rule().text(u"movement") != u"none")
        head.set(u"piaohao"_s, QString()); // an invoice's there, and that of the papers with the goods before
    return head;
}

// What its head says, for a document of the same partner: where that is nothing, what was typed stays. A further source
// only adds to what was typed, and to what those before it have said.
Values saidBy(const Values &source, const OpenDocument &document, bool isFurther)
{
    const QString partner = document.text(u"dwbh");
    if (!partner.isEmpty() && partner != source.value(u"dwbh").toString())
        return source;
    Values said;
    for (const Values::Value &each : source) {
        const bool isTyped = document.typedInto.contains(each.name.toLower());
        const bool saysNothing = each.value.toString().trimmed().isEmpty();
        const bool stays = isFurther ? isTyped || saysNothing : isTyped && saysNothing;
        if (!stays)
            said.set(each.name, each.value);
    }
    return said;
}

void askOnceMore(Clerk &clerk)
{
    if (clerk.ask(u"此单据已经提取,是否确定重复提取?"_s, { .buttons = Question::OkCancel }) != true)
        throw Refused();
}

void takeIn(OpenDocument &document, Clerk &clerk, const QString &number, const Values &head, const QList<Values> &lines,
    PullRules rules = {})
{
    rules.source = number;
    const bool isFurther = !rules.replaces && document.reversed.isEmpty() && !document.lacksLines();
    const auto isThere = [&document](const Values &line) {
        Values source{ { u"xgdjbh"_s, line.value(u"xgdjbh") } };
        if (line.contains(u"recnum"))
            source.set(u"recnum"_s, line.value(u"recnum"));
        return document.lines().locate(source);
    };
    if (isFurther && std::ranges::any_of(lines, isThere))
        askOnceMore(clerk);
    pullInto(document, clerk, saidBy(head, document, isFurther), lines, rules);
}

// An order, a receipt ...: all that is open of it takes the place of the lines. A delivery note collects several. What
// the scheme has no statement for comes as it was stored.
void pullDocument(OpenDocument &document, Clerk &clerk, const QString &code)
{
    const SourceScheme scheme(document, code);
    const auto stored = [&session = document.session()](const Values &head) {
        return SavedDocuments(session,
            session.database()
                .run(u"select djlx from rule_of( :djbh )"_s, { { u"djbh"_s, head.value(u"djbh") } })
                .first()
                .text(u"djlx"));
    };
    const RowReader open
        = [&](const Values &head) { return openLines(document, stored(head), head.value(u"djbh").toString()); };
    const QString heads = scheme.text(u"m_sql"), lines = scheme.text(u"d_sql");
    ChooserKind kind = listOf(document, scheme, code);
    offerLines(kind, document, lines.isEmpty() ? open : rowsFor(document, lines), u"dj_tiqu_mx"_s + code);
    const bool collects = document.definition().rule().value(u"collects").toBool();
    kind.take = [&](const Chosen &chosen) {
        const QString number = chosen.head.value(u"djbh").toString();
        PullRules rules{ .copy = { .keptBoxes = { u"bm"_s } }, .replaces = !collects };
        if (collects && !document.text(u"dwbh").isEmpty())
            rules.copy.keptBoxes += { u"danwbh"_s, u"dwmch"_s, u"dwbh"_s };
        const Values head = heads.isEmpty() ? headOf(document, stored(chosen.head), number, u"kaipiaodjbh"_s)
                                            : headIn(rowsFor(document, heads)(chosen.head));
        takeIn(document, clerk, number, head, asTaken(chosen.lines, document.definition()), rules);
    };
    clerk.choose(kind);
}

// An earlier stage of an approval: it is one head, and the posting marks it as taken. What is decided only now has no
// text there yet.
void takeStage(OpenDocument &document, Clerk &clerk, const Values &head, const QString &number)
{
    Values known;
    for (const Values::Value &each : inBoxes(head))
        if (!each.value.toString().trimmed().isEmpty()
            || document.definition().head(each.name).text(u"canedit") != u"Y")
            known.set(each.name, each.value);
    pullInto(document, clerk, known, {});
    document.source = number;
}

// Lines of a posted document of some weeks, added to those that are there.
void pullLines(OpenDocument &document, Clerk &clerk, const QString &code)
{
    const SourceScheme scheme(document, code);
    ChooserKind kind = listOf(document, scheme, code);
    const RowReader head = rowsFor(document, scheme.text(u"m_sql"));
    kind.none.clear(); // she may look further back
    askForDocument(kind, document.session());
    if (!document.definition().hasLines()) {
        kind.name = u"Tdjgsp_dj_select"_s;
        kind.heads = rowsFor(document,
            uR"(
            select s.* from (%1) s
            where concat_ws(' ', to_jsonb(s) ->> 'spmch', to_jsonb(s) ->> 'dwmch') ilike '%' || :mch || '%')"_s.arg(
                scheme.text(u"sql_text")));
        kind.fields += { .name = u"mch"_s, .caption = u"名称"_s, .width = 5 };
        const QString drug = document.text(u"spmch");
        kind.initial.set(u"mch"_s, drug.isEmpty() ? document.text(u"dwmch") : drug);
        kind.take = [&document, &clerk, head](const Chosen &chosen) {
            takeStage(document, clerk, headIn(head(chosen.head)), chosen.head.value(u"djbh").toString());
        };
    } else {
        kind.name = u"Tdj_select_frm"_s;
        offerLines(kind, document, rowsFor(document, scheme.text(u"d_sql")), u"dj_tiqu_mx"_s + code);
        kind.ticks = ChooserKind::Ticks::Lines;
        askForPartner(kind, document.session(), document.head().values());
        kind.take = [&document, &clerk, head](const Chosen &chosen) {
            takeIn(document, clerk, chosen.head.value(u"djbh").toString(), headIn(head(chosen.head)), chosen.lines,
                { .replaces = false });
        };
    }
    clerk.choose(kind);
}

// Batches are chosen by the database, those that expire first. Of the same source they are chosen anew.
void pullBatches(OpenDocument &document, Clerk &clerk, const QString &code)
{
    const SourceScheme scheme(document, code, u"没有找到检索方案！"_s);
    ChooserKind kind = listOf(document, scheme, code);
    kind.name = u"Tfrmdj_apportion_pihao"_s;
    kind.take = [&document, &clerk](const Chosen &chosen) {
        const LineKind kind(document.definition().rule().values());
        const bool collects = kind.collects || kind.isInternal();
        if (collects && document.lines().locate({ { u"xgdjbh"_s, chosen.head.value(u"djbh") } }))
            askOnceMore(clerk);
        Values values = document.session().context();
        values.set({ { u"djbh_tiqu"_s, chosen.head.value(u"djbh") }, { u"gzid"_s, document.id() },
            { u"djlx"_s, document.definition().type() }, { u"djbs"_s, document.definition().prefix() } });
        takeIn(document, clerk, chosen.head.value(u"djbh").toString(), chosen.head, {},
            { .replaces = !collects,
                .also = [&] { document.session().database().callDeclared(u"SPBill_AutoApportion_pihao"_s, values); } });
    };
    clerk.choose(kind);
}

// What an inspection has kept back of a document, as people say it; empty when it was all good, or when somebody has
// read it already, with the first lines that were taken.
QString failedIn(Session &session, const QString &number)
{
    return session.database()
        .run(uR"(
            select string_agg(concat_ws(' ', g.spmch, g.shpgg, l.pihao, trim_scale(l.failed) || g.dw), '、' order by l.dj_sn) as failed
            from (select *, jshshl + case gsp_check when '不合格' then abs(shl) else 0 end as failed from jxdjmx) l
            join spkfk g on g.spid = l.spid where l.djbh = :number and (rule_of(l.djbh)).failed = 'rejected' and l.failed > 0
              and not exists (select from taken_from(:number)))"_s,
            { { u"number"_s, number } })
        .first()
        .text(u"failed");
}

// Which type a document goes on from, and the box that keeps its number.
struct Upstream
{
    QString table, prefix, box;
};
const Upstream before{ u"djbh_duiying"_s, u"kpdjbh"_s, u"kaipiaodjbh"_s };
const Upstream order{ u"djbh_duiying_dingdan"_s, u"dddjbh"_s, u"dingdandjbh"_s };

void pullUpstream(const Upstream &upstream, OpenDocument &document, Clerk &clerk)
{
    Session &session = document.session();
    const Definition &definition = document.definition();
    const Rows source = session.database().run(uR"(
        select b.djlx from %1 d join S_BillPosting b on b.djbs = d.%2 where d.djlx = :type order by b.djlx)"_s.arg(
                                                   upstream.table, upstream.prefix),
        { { u"type"_s, definition.type() } });
    if (source.isEmpty())
        throw Refused::titled(
            u"错误提示！"_s, definition.type() + u"在开票和执行单对应编号表：djbh_duiying里没有单据类型对应！"_s);
    const SavedDocuments sources(session, source.first().text(u"djlx"));
    const bool onlyReviewed = takesOnlyReviewed(definition)
        && !session.database()
                .run(u"select from dj_shgl where shmbtb = :heads"_s, // others are never reviewed
                    { { u"heads"_s, sources.definition().rule().text(u"headtb") } })
                .isEmpty();
    ChooserKind kind{ .name = u"Tdj_ttgetkpdjbh_frm"_s,
        .title = u"提取"_s + sources.definition().title(),
        .heads =
            [&](const Values &known) {
                return sources.list(
                    u"h.djbs = '%1' and h.is_zx = '否' and exists (select from %3 l where l.djbh = h.djbh and "
                    u"coalesce(l.is_zx, '否') <> '是') "
                    "and h.zydengji like :zydengji || '%' "
                    "and (%2 or to_jsonb(h) ->> 'shenhe' = '是') and h.djbh ilike '%' || :number || '%' "
                    "and concat_ws(' ', h.djbh, (select concat_ws(' ', m.zjm, m.danwbh, m.dwmch) from mchk m "
                    "where m.dwbh = to_jsonb(h) ->> 'dwbh')) ilike '%' || :partner || '%'"_s.arg(
                        sources.definition().prefix(), onlyReviewed ? u"false"_s : u"true"_s,
                        sources.definition().rule().text(u"linetb")),
                    known);
            },
        .headLayout = { KeptLayout::OwnColumns, u"Tdj_ttgetkpdjbh_frm"_s + sources.definition().type() },
        .fields = { { .name = u"partner"_s, .caption = u"助记码"_s, .width = 4 },
            { .name = u"number"_s, .caption = u"单据编号"_s, .width = 4 } },
        .initial = { { u"partner"_s, QString() }, { u"number"_s, QString() } },
        .none = noneToTake(definition),
        .take =
            [&](const Chosen &chosen) {
                const QString number = chosen.head.value(u"djbh").toString();
                takeIn(document, clerk, number, headOf(document, sources, number, upstream.box),
                    asTaken(chosen.lines, definition));
                if (const QString failed = failedIn(session, number); !failed.isEmpty())
                    clerk.tell(u"检验不合格的没有提取："_s + failed);
            } };
    kind.removal = removalOfSource(session);
    offerLines(
        kind, document,
        [&](const Values &head) { return openLines(document, sources, head.value(u"djbh").toString()); },
        u"Tdj_ttgetkpdjbh_frm_mx"_s + definition.type());
    kind.nothing = u"没有选择明细，或者已提取完、检验不合格!"_s;
    clerk.choose(kind);
}

// Stores ask the one that ships for goods. What it has sent in part stays, with what is still open. A store with a
// database of its own doesn't know whose work that is there.
void pullRequisition(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    ChooserKind kind{ .name = u"Tbh_tiqudj_frm"_s,
        .title = u"报货提取单据"_s,
        .heads = rowsOf(session, uR"(
            select a.djbh, a.rq, a.ontime, a.khbhdj, coalesce(m.danwbh, f.fdbs) as danwbh, f.fdmch as dwmch, m.lxr as zblxr, m.lxrdh as zblxrdh
            from rec_ftphhz a left join mchk m on m.dwbh = a.dwbh left join Chain_Info_FenDian f on f.fdbs = a.fdbs
            where (a.khbhdj = :zydengji or a.khbhdj = '' and a.to_fdbs = own_branch()) and a.is_zx = '否'
              and coalesce(m.lxr, '') ilike '%' || :zblxr || '%'
              and concat_ws(' ', f.fdmch, f.zjm, m.dwmch, m.zjm) ilike '%' || :dwmch || '%'
              and a.djbh ilike '%' || :number || '%'
            order by a.rq desc, a.djbh desc)"_s),
        .headLayout = { KeptLayout::OwnColumns, u"Tbh_tiqudj_frm"_s },
        .fields = { { .name = u"zblxr"_s, .caption = u"总部联系人(&A)"_s, .width = 4 },
            { .name = u"dwmch"_s, .caption = u"单位名称(&S)"_s, .width = 4 },
            { .name = u"number"_s, .caption = u"单据编号(&D)"_s, .width = 4 } },
        .find = u"查询单据(&F)"_s,
        .none = u"没有单子可以选择！"_s,
        .take = [&](const Chosen &chosen) {
            const Values key{ { u"djbh"_s, chosen.head.value(u"djbh") } };
            const Rows head = session.database().run(uR"(
                select a.djbh as bhdjbh, coalesce(m.danwbh, f.fdbs) as danwbh, f.fdmch as dwmch, m.dwbh, m.businessscope,
                       a.fdbs as to_fdbs, f.fdmch as to_fdmch
                from rec_ftphhz a left join mchk m on m.dwbh = a.dwbh left join Chain_Info_FenDian f on f.fdbs = a.fdbs
                where a.djbh = :djbh)"_s,
                key);
            takeIn(document, clerk, chosen.head.value(u"djbh").toString(), headIn(head), chosen.lines,
                { .replaces = false });
        } };
    offerLines(kind, document, rowsOf(session, uR"(
        select b.dj_sn as dj_sort, g.spbh, g.spmch, g.shpgg, g.dw, coalesce(o.quantity, b.shl) as shl,
            b.djbh as xgdjbh, b.dj_sn as recnum, b.RowGuid as xgRowGuid, h.hw, h.hwbh, h.huowname,
            c.cost as dj, round(coalesce(o.quantity, b.shl) * c.cost, 2) as je,
            round(coalesce(o.quantity, b.shl) * coalesce(g.lshj, 0), 2) as lshje, b.*, g.*
        from rec_ftphmx b join spkfk g on g.spid = b.spid
        left join open_lines( :djbh ) o on o.line = b.RowGuid
        left join huoweizl h on h.hw = coalesce(nullif(b.hw, ''), usual_place(b.spid))
        cross join lateral (select unit_cost(b.spid, h.hw) as cost) c
        where b.djbh = :djbh and coalesce(o.quantity, b.shl) > 0 order by b.dj_sn)"_s),
        u"Tbh_tiqudj_frm_mx"_s);
    clerk.choose(kind);
}

// What has to be ordered, by the supplier that the list names. The order that is stored takes it off the list.
void takeQuoted(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    static const QStringList prices{ u"hshj"_s, u"hsje"_s, u"dj"_s, u"je"_s, u"she"_s };
    const bool seesPrices = maySeeCost(session); // of the last purchase; else who orders types them
    ChooserKind kind{ .name = u"quotedGoods"_s,
        .title = u"提取报货商品"_s,
        .key = u"dwmch"_s,
        .heads = rowsOf(session, uR"(
            select m.danwbh, coalesce(nullif(q.dwmch, ''), '没有往来单位') as dwmch, count(*) as recordcount,
                   q.dwmch as listed, m.dwbh, m.businessscope
            from SmartQuoteGoodsSumList q left join mchk m on m.dwmch = q.dwmch and m.beactive = '是'
            where q.OrderGoodsState = '1未订货' group by q.dwmch, m.dwbh order by m.danwbh)"_s),
        .headLayout = { KeptLayout::OwnColumns, u"quotedGoods"_s },
        .headColumns = { { u"danwbh"_s, u"单位编号"_s, 110 }, { u"dwmch"_s, u"单位名称"_s, 260 },
            { u"recordcount"_s, u"商品种数"_s, 80 } },
        .none = u"报货清单里没有未订货的商品！"_s,
        .take = [&](const Chosen &chosen) {
            const bool isKnown = !chosen.head.value(u"dwbh").toString().isEmpty(); // else the order has its own
            QList<Values> lines = chosen.lines;
            for (Values &line : lines)
                for (const QString &price : seesPrices ? QStringList() : prices)
                    line.set(price, 0);
            pullInto(document, clerk, chosen.head, lines,
                { .copy
                    = { .keptBoxes = isKnown ? QStringList() : u"danwbh dwmch dwbh businessscope"_s.split(u' ') } });
        } };
    offerLines(kind, document, rowsOf(session, uR"(
        select row_number() over (order by q.spmch, q.RowID) as dj_sn, 'quoted ' || q.RowID as origin, q.bhshl as shl, p.hshj, t.hsje, net_of_tax(p.hshj, g.shlv, 5) as dj,
               n.je, t.hsje - n.je as she, round(q.bhshl * g.lshj, 2) as lshje, k.kcshl, q.beizhu, g.*
        from SmartQuoteGoodsSumList q join usable_goods using (spid) join spkfk g using (spid) left join spkfjc k using (spid)
        cross join lateral (select coalesce(nullif(k.zhjj, 0), g.hshjj) as hshj) p
        cross join lateral (select round(q.bhshl * p.hshj, 2) as hsje) t
        cross join lateral (select net_of_tax(t.hsje, g.shlv) as je) n
        where q.OrderGoodsState = '1未订货' and q.dwmch = :listed and q.bhshl > 0 order by 1)"_s),
        u"quotedGoods_mx"_s);
    if (!seesPrices)
        kind.lineLayout.withheld = prices;
    clerk.choose(kind);
}

} // namespace

void addSources()
{
    addDocumentCommand(u"dj_tiqu_"_s, pullDocument);
    addDocumentCommand(u"dj_select_"_s, pullLines);
    addDocumentCommand(u"getydjth_"_s, pullLines);
    addDocumentCommand(u"ftph_"_s, pullBatches);
    const auto takes = [](const Upstream &upstream) {
        return [&upstream](
                   OpenDocument &document, Clerk &clerk, const QString &) { pullUpstream(upstream, document, clerk); };
    };
    addDocumentCommand(u"kpdanjuget"_s, takes(before));
    addDocumentCommand(u"dddanjuget"_s, takes(before));
    addDocumentCommand(u"ttgetkpdjbh"_s, takes(before)); // as a head box asks for it
    addDocumentCommand(u"ttgetdddjbh"_s, takes(order));
    addDocumentCommand(u"bh_tiqudj"_s, pullRequisition);
    addDocumentCommand(u"quoted_goods"_s, takeQuoted);
}
