/*
 * Turns a pack into a second good that is sold by the unit, and stores the pair of them.
 * addSplitPack() reads the pack, refuses one that can't be split, finds the class for units and
 * asks for unit, specification, count and price. It then has enterRecord make the new good:
 * describeUnits() fills the row from the pack and the dialog, and alsoStore adds the pair under
 * the new id. The pack and the dialog stay alive on the stack all the while, because those
 * callbacks read them by reference.
 */
#include "client/basedata/SplitPacks.h"

#include "client/basedata/GoodsEntry.h"
#include "client/basedata/MasterList.h"
#include "client/shell/Session.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Message.h"

using namespace Qt::StringLiterals;

namespace {

void refuseSplit(Database &database, const Dataset &pack)
{
    // describeUnits() sets this mark on the goods it fills, so units can't be split once more.
    if (pack.isYes(u"isno_chail"))
        throw Refused(u"此商品是拆零商品,不能再拆零!"_s);
    if (!database
             .run(u"select from chlspdymx where zhhsp_spid = :spid limit 1"_s, { { u"spid"_s, pack.text(u"spid") } })
             .isEmpty())
        throw Refused(u"此商品已经拆零，请检查:商品拆零设置!"_s);
}

// Units have a class of their own at the top, the only one whose code begins with 9.
MasterClass classOfUnits(TPublicInfo &goods)
{
    // The first class that sits directly under RootNode and has a code beginning with 9 is taken;
    // the search ends there.
    for (const Rows classes = goods.table().classes(); const Rows::Row row : classes)
        if (row.text(u"PID") == u"RootNode" && row.text(u"FlCode").startsWith(u'9'))
            return { row.text(u"ID"), row.text(u"FlCode"), row.text(u"FlName"), row.text(u"caption") };
    // This doesn't stop the entry. The user is told, and it goes on with the code 99 and without a
    // class id or name.
    tell(&goods, u"商品分类里没有拆零专柜，请增加一个以9开头的分类!"_s);
    return { {}, u"99"_s, {} };
}

void describeUnits(Session &session, Dataset &row, const Dataset &pack, const Tls_pos_chail &units)
{
    // These columns are the same for pack and unit. The text is split at blanks, so the blank that
    // ends the first literal is needed: without it yp_zhucang and isno_pchfxs would run together
    // into one name.
    for (const QString &same :
        u"shpchd shengccj zhucr zhuc suming jixing businessscope chflx gsp_yshshx gsp_zhdyhyhzhd shlv yp_zhucang "
        "isno_pchfxs leibie jingd koul jfbs IsNo_Card_zhksp"_s.split(u' '))
        row.set(same, pack.value(same));
    // The dialog lets no count below 2 through, so the divisions below never meet a zero.
    const double perPack = units.number(u"chlxs");
    // Purchase prices are divided: a pack bought at 12.00 with 5 strips gives 2.40 a strip. The
    // retail price is the one typed in the dialog, since units needn't cost an even share of the
    // pack. The marks before name, zjm and pizhwh set the unit apart from its pack.
    row.set({ { u"spmch"_s, u"零)"_s + pack.text(u"spmch") }, { u"zjm"_s, u'L' + pack.text(u"zjm") },
        { u"pizhwh"_s, u'*' + pack.text(u"pizhwh") }, { u"isno_chail"_s, u"是"_s },
        { u"shpgg"_s, units.text(u"chlgg") }, { u"dw"_s, units.text(u"chldw") }, { u"lshj"_s, units.text(u"chljg") },
        { u"hshjj"_s, priceText(pack.number(u"hshjj") / perPack) },
        { u"jj"_s, priceText(pack.number(u"jj") / perPack) }, { u"yp_yhfs"_s, u"重点养护"_s },
        { u"gsp_zhdyhqdshj"_s, session.today() }, { u"gsp_zhdyhqdly"_s, u"拆零药品"_s } });
}

} // namespace

void addSplitPack(TPublicInfo &goods)
{
    if (goods.rows().isEmpty())
        return;
    Session &session = goods.session();
    Dataset pack(session.database());
    // The pack is read by its id into a dataset of its own, so the tests and the copied columns
    // rest on that record and not on the row in the list.
    goods.table().openOne(pack, goods.rows().text(u"spid"));
    // Refuses before the dialog opens, so nobody fills it in for nothing.
    refuseSplit(session.database(), pack);
    const MasterClass to = classOfUnits(goods);
    Tls_pos_chail units(&goods);
    if (units.exec() != QDialog::Accepted)
        return;
    // An empty id means that no good was entered; then there is nothing to refresh or to report.
    const QString id = enterRecord(&goods, session, goods.table(),
        { .to = to,
            .fill = [&](Dataset &row) { describeUnits(session, row, pack, units); },
            .alsoStore =
                [&](const QString &unit) {
                    // Time passes between the first test and the storing while the user types, so
                    // the same test runs again right before the insert.
                    refuseSplit(session.database(), pack); // by somebody else meanwhile
                    session.database().run(uR"(
                        insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs, fdbs) values (:pack, :unit, :units, :fdbs))"_s,
                        { { u"pack"_s, pack.text(u"spid") }, { u"unit"_s, unit }, { u"units"_s, units.text(u"chlxs") },
                            { u"fdbs"_s, session.branch().id } });
                } });
    if (id.isEmpty())
        return;
    goods.rows().refresh();
    tell(&goods, u"此商品的整零包装换算已经插入<商品拆零设置>里!"_s, Sign::Info);
}

Tls_pos_chail::Tls_pos_chail(QWidget *at)
    : Dialog(at, u"商品拆零设置"_s)
    , m_form(new FieldForm(
          { { .name = u"chldw"_s, .caption = u"拆零单位："_s, .width = 12 },
              { .name = u"chlgg"_s, .caption = u"拆零规格："_s, .width = 12 },
              { .name = u"chlxs"_s, .caption = u"拆零系数："_s, .kind = FieldSpec::Number, .width = 12 },
              { .name = u"chljg"_s, .caption = u"拆后零售价："_s, .kind = FieldSpec::Number, .width = 12 } },
          FieldForm::Head))
{
    content()->addWidget(m_form);
    resize(380, 0);
    FieldGroup &fields = m_form->fields();
    // These are proposals. The price of 0.00 is one that checkPrice refuses, so the dialog can't
    // be confirmed before a real price is typed.
    fields.setValues(
        { { u"chldw"_s, u"板"_s }, { u"chlgg"_s, u"5片/板"_s }, { u"chlxs"_s, u"5"_s }, { u"chljg"_s, u"0.00"_s } });
    keepTyped(fields);
    const auto checkUnits = [this](const QString &refusal) { check(*m_form->field(u"chlxs"), refusal); };
    const auto checkPrice = [this] { check(*m_form->field(u"chljg"), u"拆零价格要大于0"_s); };
    // Only a changed field is checked on leaving, so one can pass through the proposed 0.00 and
    // come back to it later. Confirming checks both fields, changed or not.
    fields.onLeave = [checkUnits, checkPrice](Field &field, bool changed) {
        if (changed && field.name() == u"chlxs")
            checkUnits(u"拆零系数要大于1"_s);
        if (changed && field.name() == u"chljg")
            checkPrice();
    };
    addConfirm(u"确定(&S)"_s, [this, checkUnits, checkPrice] {
        // Takes over what is still being typed; the checks below read the fields afterwards.
        m_form->fields().collect();
        checkUnits(u"拆零系填写要大于1"_s);
        checkPrice();
    });
    addCancel();
    fields.focusFirst();
}

QString Tls_pos_chail::text(QStringView field) const { return m_form->fields().text(field); }

// A pack holds two units or more, and only whole ones.
void Tls_pos_chail::check(Field &field, const QString &refusal) const
{
    const double value = field.text().toDouble();
    const bool isCount = field.name() == u"chlxs";
    // The count needs both conditions, the price just the last one. For the count 2 passes, while
    // 1 and 2.5 are refused; for the price 0.01 passes and 0 doesn't. Text that isn't a number is
    // read as 0 and fails either way.
    if (isCount ? value >= 2 && value == std::floor(value) : value > 0)
        return;
    m_form->fields().focus(field);
    field.setRefused(true);
    throw Refused(refusal);
}
