// At which prices the goods of the current line were bought from the document's partner, or sold to it, and what others
// paid.

#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

static void showPrices(OpenDocument &document, Clerk &clerk, const QString &name, const QString &title,
    const QString &side, const QString &others)
{
    if (document.lines().text(u"spid").isEmpty())
        throw Refused(u"请先选择商品"_s);
    bool ofAll = false;
    QStringList whose{ document.text(u"dwmch"), document.lines().text(u"spmch"), document.lines().text(u"shpgg") };
    whose.removeAll(QString());
    ChooserKind kind{ .name = name,
        .title = title + u" - "_s + whose.join(u' '),
        .heads =
            [&](const Values &) {
                return document.session().database().run(uR"(
                    select l.rq, p.price as hshj, l.djbh, p.quantity as shl, l.dwmch, l.dw, net_of_tax(p.price, l.shlv, 4) as dj, l.jlgg, l.pihao
                    from (select a.rq, a.djbh, b.dj_sn, b.shlv, m.dwmch, g.dw, b.jlgg, b.pihao
                          from ywmxk b join cwk a on a.djbh = b.djbh join mchk m on m.dwbh = a.dwbh join spkfk g on g.spid = b.spid
                          where b.spid = :spid and left(b.djbh, 3) in (select djbs from S_BillPosting where owed = :side and movement <> 'price')
                            and (:partner = '' or a.dwbh = :partner)
                          order by a.rq desc, a.djbh desc limit 500) l
                    cross join lateral agreed_prices(l.djbh, l.dj_sn) p order by l.rq desc, l.djbh desc, l.dj_sn)"_s,
                    { { u"spid"_s, document.lines().text(u"spid") }, { u"side"_s, side },
                        { u"partner"_s, ofAll ? QString() : document.text(u"dwbh") } });
            },
        .headLayout = { KeptLayout::OwnColumns, name },
        .commands = [&](HeadsAndLines &window) -> QList<Command> {
            return { { .caption = others + u"(&A)"_s, .work = [&] {
                          ofAll = true;
                          window.read();
                      } } };
        },
        .onOpened =
            [](HeadsAndLines &window) {
                for (const auto &[column, colour] : { std::pair(u"rq"_s, Qt::cyan), std::pair(u"shl"_s, Qt::magenta),
                         std::pair(u"hshj"_s, Qt::yellow) })
                    window.heads().changeColumn(column, [colour](GridColumn &each) { each.colour = colour; });
            },
        .confirm = {},
        .cancel = u"返回(&X)"_s };
    if (document.text(u"dwbh").isEmpty())
        ofAll = true;
    clerk.choose(kind);
}

void addPriceHistory()
{
    addDocumentCommand(u"getlastjj"_s, [](OpenDocument &document, Clerk &clerk, const QString &) {
        checkMaySeeCost(document.session());
        showPrices(document, clerk, u"Tdj_getlastjj_frm"_s, u"历史进价查询"_s, u"yfye"_s, u"查询全部单位进价"_s);
    });
    addDocumentCommand(u"getlastsj"_s, [](OpenDocument &document, Clerk &clerk, const QString &) {
        showPrices(document, clerk, u"Tdj_getlastsj_frm"_s, u"历史售价查询"_s, u"yshye"_s, u"查询全部单位售价"_s);
    });
}
