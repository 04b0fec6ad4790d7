#include "client/gsp/TraceCodes.h"

#include "client/chooser/HeadsAndLines.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

namespace {

const QString columns = u"spid, sptm, spbh, spmch, suming, shengccj, shpgg, dw, shpchd, jixing, pizhwh, lshj, hshjj, "
                        "pkg_spec_crit, prepn_spec, physic_type_desc, msfx_IsNo_HintTraceCode, msfx_ProductCode, "
                        "drug_ent_base_info_id"_s;
const QString approved = u"pizhwh <> ''"_s, unmatched = u"pizhwh <> '' and msfx_ProductCode = ''"_s,
              found = u"(:typed in (sptm, spbh) or strpos(spmch, :typed) > 0 or strpos(lower(zjm), lower(:typed)) > 0 "
                      "or strpos(pizhwh, :typed) > 0 or strpos(suming, :typed) > 0)"_s;

// Which goods are listed.
struct Shown
{
    QString condition = approved;
    QString typed = {};
};

} // namespace

QWidget *traceCodeCheck(Session &session, const QString &)
{
    const auto shown = std::make_shared<Shown>();
    const auto show = [shown](HeadsAndLines &window, const Shown &which) {
        const Shown before = std::exchange(*shown, which);
        window.read();
        if (window.heads().dataset()->isEmpty() && !which.typed.isEmpty()) {
            *shown = before;
            window.read();
            throw Refused(u"此商品不存在,请重新扫码"_s);
        }
    };
    return new HeadsAndLines(session,
        { .name = u"TTraceCodeCheckFrm"_s,
            .title = u"追溯码对码核验"_s,
            .key = u"spid"_s,
            .heads =
                [&session, shown](const Values &) {
                    return session.database().run(
                        u"select %1 from spkfk g join managed_goods using (spid) where beactive = '是' "
                        "and exists (select from hwsp s where s.spid = g.spid) and %2 order by spbh"_s.arg(
                            columns, shown->condition),
                        { { u"typed"_s, shown->typed } });
                },
            .headLayout = { KeptLayout::Lists, u"TraceCodeCheck"_s, u"追溯码对码核验"_s },
            .headBoxes = { { u"查找信息(&F): "_s,
                [show](HeadsAndLines &window, const QString &typed) {
                    show(window, typed.isEmpty() ? Shown() : Shown{ found, typed });
                } } },
            .commands = [show](HeadsAndLines &window) -> QList<Command> {
                return { { .caption = u"未对码商品(&U)"_s, .work = [&window, show] { show(window, { unmatched }); } },
                    { .caption = u"刷新(&R)"_s, .name = u"refresh"_s, .work = [&window, show] { show(window, {}); } },
                    { .caption = u"设置网格宽度"_s, .name = u"layout"_s, .startsGroup = true },
                    { .caption = u"退出(&Q)"_s, .name = u"close"_s } };
            } });
}
