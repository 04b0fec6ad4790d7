// Lines of a posted document, taken back by the open one.

#include "client/chooser/Filters.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/SavedDocuments.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

// What another shop may have received is taken back only when it says that it hasn't.
void askReceiver(Session &session, const Chosen &chosen)
{
    QStringList lines;
    for (const Values &line : chosen.lines)
        lines += line.value(u"RowGuid").toString();
    const Values asked
        = session.database()
              .run(u"select ask_back(:number, string_to_array(:lines, ',')) as letter, shop_label(to_fdbs) as shop "
                   "from cwk where djbh = :number"_s,
                  { { u"number"_s, chosen.head.value(u"djbh") }, { u"lines"_s, lines.join(u',') } })
              .first()
              .values();
    if (asked.value(u"letter").toString().isEmpty())
        return;
    const Rows answer
        = session.database().call(u"answer_to"_s, { { u"letter"_s, asked.value(u"letter") }, { u"seconds"_s, 10 } });
    if (answer.isNull(0, 0))
        throw Refused(
            u"已问%1有没有收货，它还没有答复，暂时不能冲红，请稍后再冲红一次"_s.arg(asked.value(u"shop").toString()));
    if (const QString received = answer.first().text(u"answer_to"); !received.isEmpty())
        throw Refused(received);
}

void askAboutInvoice(Session &session, Clerk &clerk, const QString &number)
{
    const Rows known = session.database().run(
        u"select string_agg(distinct invoice, '、') as invoices from invoices_of(array[cast(:number as text)])"_s,
        { { u"number"_s, number } });
    const QString invoices = known.first().text(u"invoices");
    if (!invoices.isEmpty()
        && clerk.ask(
               u"单据 %1 已经开过发票 %2。\n冲红以后，请删除这张发票重开，或者再开一张负数发票。\n要继续冲红吗？"_s.arg(
                   number, invoices),
               {})
            != true)
        throw Refused();
}

void takeBack(OpenDocument &document, Clerk &clerk, const Chosen &chosen)
{
    const QString number = chosen.head.value(u"djbh").toString();
    const bool isReturn = document.definition().rule().value(u"isreturn").toBool();
    pullInto(document, clerk, SavedDocuments(document.session(), document.definition().type()).head(number),
        chosen.lines,
        { .copy = { .renamed = { { u"RowGuid"_s, u"chonghRowGuid"_s } } },
            .turned = isReturn ? QStringList{ u"ml"_s } : u"shl hsje je she lshje ml"_s.split(u' '),
            .replaces = true, // it takes back one document
            .reverses = number,
            .also = [&] {
                document.session().database().run(
                    u"update tmp_dj_mast set fieldvalue = case fieldname when 'dj_chonghong' then '是' "
                    "else :number end where gzid = :gzid and fieldname in ('dj_chonghong', 'chonghdjbh')"_s,
                    { { u"number"_s, number }, { u"gzid"_s, document.id() } });
            } });
    document.head().set(u"djbh", number); // its further lines
    document.head().set({ { u"sjsz"_s, QString() } }); // the posting finds out what was paid for these
}

void reverse(OpenDocument &document, Clerk &clerk, const QString &)
{
    if (!document.lines().has(u"chonghRowGuid"))
        throw Refused(u"%1不能冲红，有差错时请另做一张更正"_s.arg(document.definition().title()));
    Session &session = document.session();
    ChooserKind kind{ .name = u"Tdj_jxdjchongh_frm"_s,
        .title = u"请选择冲红单据"_s,
        .heads = rowsOf(session, uR"(
            select a.rq, a.djbh, coalesce(m.danwbh, f.fdbs) as danwbh, coalesce(m.dwmch, f.fdmch) as dwmch, a.zhy, a.je,
                   a.she, a.hsje, a.bm, a.ywy
            from cwk a left join mchk m on m.dwbh = a.dwbh
            left join Chain_Info_FenDian f on f.fdbs in (a.from_fdbs, a.to_fdbs) and f.fdbs <> :fdbs
            where a.djlx = :djlx and is_searched(a.djbh, a.rq, :number , :start_rq , :end_rq )
              and a.zydengji like :zydengji || '%' and ( :dwbh = '' or a.dwbh = :dwbh ) and a.dj_chonghong = '否'
              and a.fdbs in ('', :fdbs )
            order by a.djbh desc)"_s),
        .lines = rowsOf(session, uR"(
            select b.*, g.*, h.hwbh, h.huowname
            from ywmxk b join spkfk g on g.spid = b.spid left join huoweizl h on h.hw = b.hw
            where b.djbh = :djbh and coalesce(b.is_chonghong, '否') <> '是' order by b.dj_sort)"_s),
        .headLayout = { KeptLayout::OwnColumns, u"dj_chonghong_hz"_s },
        .lineLayout = { KeptLayout::OwnColumns, u"dj_chonghong_mx"_s },
        .lineColumns = document.definition().columns(),
        .ticks = ChooserKind::Ticks::Lines,
        .tickKey = u"dj_sn"_s,
        .fields = { { .name = u"djlx"_s, .width = 0 } },
        .initial = { { u"djlx"_s, document.definition().type() } },
        .nothing = u"没有选择冲红明细,请重新选择！"_s,
        .take = [&](const Chosen &chosen) {
            askAboutInvoice(session, clerk, chosen.head.value(u"djbh").toString());
            if (document.definition().rule().text(u"partner") == u"store")
                askReceiver(session, chosen);
            takeBack(document, clerk, chosen);
        } };
    askForDocument(kind, session);
    askForPartner(kind, session, document.head().values());
    clerk.choose(kind);
}

} // namespace

void addReversal() { addDocumentCommand(u"jxdjchongh"_s, reverse); }
