/*
 * Pairs goods sold as whole packs with the goods sold as their units, and keeps the pairs in
 * chlspdymx. Text typed into one of the two forms goes to choose(), which fills that form along
 * with its spid; addPair() reads both ids and the count, inserts the pair and lists anew. The grid
 * edits the count of existing pairs in place, so an open edit is settled before the rows are read
 * again or a pack is opened. Failures are thrown as Refused out of the work that buttons and keys
 * start.
 */
#include "client/basedata/SplitPackSettings.h"

#include "client/basedata/GoodsPicker.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "platform/data/Format.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Scans.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

// applyLayout and storeLayout both go by this one name; with different names the stored widths
// wouldn't come back.
const KeptLayout pairColumns{ KeptLayout::OwnColumns, u"Info_shpchlsz_chldymx"_s };

void onEnter(QLineEdit *field, const std::function<void()> &work)
{
    // Qt tells the main Return key from Enter on the number pad, so each gets a shortcut. The
    // widget context confines them to the time when the field has the focus, and the field owns
    // them.
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Enter })
        QObject::connect(new QShortcut(key, field, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, field,
            [field, work] { guarded(field, work, field); });
}

QPushButton *makeButton(const QString &caption, QWidget *at, const std::function<void()> &work)
{
    auto *const button = new QPushButton(caption);
    // In a Qt dialog a push button is otherwise an automatic default, and Enter typed in a field
    // could press it. Here Enter searches or moves on.
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, at, [at, work] { commanded(at, work); });
    return button;
}

} // namespace

TInfo_shpchlsz::TInfo_shpchlsz(QWidget *at, Session &session)
    : Dialog(at, u"商品拆零设置"_s)
    , m_session(session)
    , m_pairs(session.database())
    , m_unitsInPack(new QLineEdit(u"5"_s))
    , m_wanted(new QLineEdit)
    , m_grid(new Grid)
    , m_menu(m_grid)
{
    setWindowState(Qt::WindowMaximized);
    setEdges(0);
    content()->setSpacing(0);
    auto *const automatic = new QCheckBox(u"启用自动拆零"_s);
    automatic->setChecked(session.isOn(u"零售控制"_s, u"启用商品自动拆零"_s));
    // clicked comes from the user's own click, not from setChecked, so showing the stored state
    // never writes it back.
    connect(automatic, &QCheckBox::clicked, this, [this](bool isOn) { commanded(this, [&] { setAutomatic(isOn); }); });
    auto *const top = new QHBoxLayout;
    top->setContentsMargins(look::windowEdge, look::windowEdge, look::windowEdge, 0);
    top->addWidget(automatic);
    content()->addLayout(top);
    content()->addWidget(makeGoods(u"请选择整盒商品"_s, u"(整)："_s, m_pack));
    content()->addWidget(makeGoods(u"请选择零散商品"_s, u"(零)："_s, m_unit));
    content()->addWidget(makePair());
    fillGrid();
    content()->addWidget(m_grid, 1);
    content()->addWidget(makeBottom());
    addCancel(u"退出(&X)"_s);
    // m_pack is null until makeGoods has set it through its reference parameter, so this has to
    // come after the parts are made.
    m_pack->fields().focusFirst();
}

// --- its parts ---

QWidget *TInfo_shpchlsz::makeGoods(const QString &title, const QString &suffix, FieldForm *&form)
{
    // Just the name can be typed into; choose() fills the others. The spid has no width because it
    // is there for addPair() to read, not for the user.
    const auto field = [&](const QString &name, const QString &caption, int width) -> FieldSpec {
        return { .name = name, .caption = caption + suffix, .width = width, .readOnly = name != u"spmch" };
    };
    // The caller's pointer is set here, before the lambdas below copy it. Made earlier, they would
    // hold a null pointer.
    form = new FieldForm(
        { field(u"spmch"_s, u"商品名称"_s, 4), field(u"spbh"_s, u"商品编号"_s, 3), field(u"shpgg"_s, u"商品规格"_s, 3),
            field(u"shpchd"_s, u"产地"_s, 2), field(u"dw"_s, u"单位"_s, 4), field(u"hshjj"_s, u"含税进价"_s, 3),
            field(u"lshj"_s, u"零售价"_s, 3), field(u"spid"_s, {}, 0) },
        FieldForm::Head);
    form->fields().onKey = [this, form](Field &name, QKeyEvent &key) {
        // A search starts on Return or Enter in a name that has been changed. For any other key or
        // field the handler gives false and does nothing.
        if (name.name() != u"spmch" || !name.isModified()
            || (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter))
            return false;
        choose(*form);
        return true;
    };
    form->field(u"spmch")->onEdited = [form] { // what was chosen before isn't what is typed now
        // This empties the spid too. Whoever picks a good and then types over its name is refused
        // by addPair() until a good is picked again, instead of pairing the earlier one.
        for (Field *const each : form->fields().fields())
            if (each->name() != u"spmch")
                each->setText({});
    };
    acceptScans(form->field(u"spmch")->widget());
    auto *const box = new QWidget;
    auto *const rows = new QVBoxLayout(box);
    rows->setContentsMargins(0, look::windowEdge, 0, 0);
    rows->setSpacing(0);
    QLabel *const heading = look::makeLabel(title + u"（输入助记码、编号或条码，按回车查找）"_s);
    heading->setContentsMargins(look::windowEdge, 0, 0, 0);
    rows->addWidget(heading);
    rows->addWidget(form);
    return box;
}

QWidget *TInfo_shpchlsz::makePair()
{
    m_unitsInPack->setFixedWidth(80);
    QLabel *const label = look::makeLabel(u"换算单位："_s);
    auto *const line = new QWidget;
    auto *const row = new QHBoxLayout(line);
    row->setContentsMargins(look::windowEdge, look::labelGap, look::windowEdge, look::windowEdge);
    row->setSpacing(look::labelGap);
    row->addWidget(label);
    row->addWidget(m_unitsInPack);
    row->addWidget(look::makeLabel(u"一个整盒里的零散商品数量"_s, look::Text::Note));
    row->addSpacing(look::fieldGap);
    QPushButton *const add = makeButton(u"添加保存"_s, this, [this] { addPair(); });
    row->addWidget(add);
    row->addStretch();
    // Enter moves on to the button but stores nothing; adding the pair stays a step of its own.
    onEnter(m_unitsInPack, [add] { add->setFocus(); });
    return line;
}

QWidget *TInfo_shpchlsz::makeBottom()
{
    m_wanted->setFixedWidth(180);
    onEnter(m_wanted, [this] { list(m_wanted->text().trimmed()); });
    auto *const line = new QWidget;
    auto *const row = new QHBoxLayout(line);
    row->setContentsMargins(look::windowEdge, 7, look::windowEdge, 7);
    row->setSpacing(look::labelGap);
    row->addWidget(look::makeLabel(u"输入助记码/条码查找："_s));
    row->addWidget(m_wanted);
    row->addWidget(makeButton(u"设置网格宽度"_s, this, [this] { storeLayout(*m_grid, m_session, pairColumns); }));
    row->addWidget(makeButton(u"手动拆零"_s, this, [this] { openPack(); }));
    row->addSpacing(look::fieldGap);
    QLabel *const note = look::makeLabel(
        u"说明：手动拆零就是当零散商品库存小于等于零时，手动拆一盒整的，零散商品库存增加"_s, look::Text::Note);
    note->setWordWrap(true);
    row->addWidget(note, 1);
    return line;
}

void TInfo_shpchlsz::fillGrid()
{
    list();
    // The rows come from a join, so the table that takes the edits has to be named, with the two
    // columns that identify its row. Both columns must stay in the select of list().
    m_pairs.setTarget(u"chlspdymx"_s, { u"zhhsp_spid"_s, u"chlsp_spid"_s });
    m_pairs.beforePost = [this] {
        // The second test catches fractions: 2.5 is not below 2 but differs from its whole number,
        // so it is refused as 1 is; 3 passes both.
        if (m_pairs.number(u"chlxs") < 2 || m_pairs.number(u"chlxs") != m_pairs.integer(u"chlxs"))
            throw Refused(u"拆零系数不能小于2,请重新填写!"_s);
    };
    m_grid->setDataset(&m_pairs);
    applyLayout(*m_grid, m_session, pairColumns);
    // The count is the one column opened for editing here; to pair other goods, the pair is
    // removed and added again.
    m_grid->changeColumn(u"chlxs", [](GridColumn &column) {
        column.editable = true;
        column.colour = Qt::yellow;
    });
    m_menu.add({ { .caption = u"删除商品"_s, .work = [this] { removePair(); } },
        { .caption = u"导出数据到Execel"_s,
            .work = [this] { exportGrid(m_session, *m_grid, u"整零商品对应明细表"_s); } } });
}

void TInfo_shpchlsz::list(const QString &typed)
{
    m_pairs.settle(); // what is being typed stays
    // spkfk is joined twice, as p for the pack and as u for the unit, whose columns get the prefix
    // chl_. The search looks at the pack alone, so typing a unit's code doesn't find its pack by
    // that. A pair is left out if either good is missing, since both joins are inner ones.
    m_pairs.open(uR"(
        select p.spbh, p.spmch, p.shpgg, p.dw, p.shpchd, p.lshj, c.chlxs, u.spbh as chl_spbh, u.spmch as chl_spmch,
               u.dw as chl_dw, u.shpgg as chl_shpgg, u.shpchd as chl_shpchd, u.lshj as chl_lshj, c.chlsp_spid, c.zhhsp_spid
        from chlspdymx c join spkfk p on p.spid = c.zhhsp_spid join spkfk u on u.spid = c.chlsp_spid
        where is_found(p, :typed) order by p.spmch)"_s,
        { { u"typed"_s, typed } });
}

// --- what is done ---

void TInfo_shpchlsz::choose(FieldForm &form)
{
    // Searches the active goods for the typed text, lets the user pick one and copies it into the
    // form the text came from.
    const QString typed = form.fields().text(u"spmch");
    Dataset found(m_session.database());
    found.open(uR"(
        select spbh, spmch, shpgg, shpchd, dw, hshjj, lshj, sptm, spid from spkfk g
        where beactive = '是' and is_found(g, :typed) order by spbh)"_s,
        { { u"typed"_s, typed } });
    // Without a pick the form keeps the typed name and an empty spid. The lines below read the
    // current row of found, which is the picked one.
    if (!Ttongy_sp(this, m_session, found, u"Info_shpchlsz_spmx"_s).pick())
        return;
    form.fields().setValues(found.values());
    const QStringList withheld = withheldPrices(m_session);
    // This must follow setValues, which has just put both prices in as they are stored: a price
    // withheld from this user is blanked again, the other is written with two to four decimals,
    // 12.5 as 12.50.
    for (const QString &price : { u"hshjj"_s, u"lshj"_s })
        form.fields().setText(price, withheld.contains(price) ? QString() : formatted(found.value(price), u"0.00##"_s));
    // The address of the form tells which of the two was filled. From the pack the way leads to
    // the unit, from the unit to the count, which follows the order on the screen.
    if (&form == m_pack)
        m_unit->fields().focusFirst();
    else
        m_unitsInPack->setFocus();
}

void TInfo_shpchlsz::addPair()
{
    // The ids decide, not the names: a name that was typed without picking a good has no spid and
    // is refused as empty.
    const QString pack = m_pack->fields().text(u"spid"), unit = m_unit->fields().text(u"spid");
    if (pack.isEmpty())
        throw Refused(u"整盒商品为空，请重新填写!"_s);
    if (unit.isEmpty())
        throw Refused(u"零散商品为空，请重新填写!"_s);
    if (unit == pack)
        throw Refused(u"整盒商品和零散商品不能相同，请重新填写!"_s);
    // toInt gives 0 for an empty field, for letters and for 2.5, so the test against 2 refuses
    // these as well.
    const int units = m_unitsInPack->text().trimmed().toInt();
    if (units < 2)
        throw Refused(u"拆零系数不能小于2,请重新填写!"_s);
    // The test and the insert are one statement. If the pack already has a pair, nothing is
    // inserted and the affected count of 0 leads to the refusal below. The unit isn't looked at
    // here, so a pack has one unit, while a unit may turn up with several packs.
    const Rows added = m_session.database().run(uR"(
        insert into chlspdymx (zhhsp_spid, chlsp_spid, chlxs)
        select :pack, :unit, :units where not exists (select from chlspdymx where zhhsp_spid = :pack))"_s,
        { { u"pack"_s, pack }, { u"unit"_s, unit }, { u"units"_s, units } });
    if (added.affected() == 0)
        throw Refused(u"此商品已经拆零，请检查:商品拆零设置!"_s);
    // Lists without the text of the search field, under which the new pair might be missing, and
    // then goes to it by its pack.
    list();
    m_pairs.locate({ { u"zhhsp_spid"_s, pack } });
    tell(this, u"整零商品对应设置成功!"_s, Sign::Info);
}

void TInfo_shpchlsz::removePair()
{
    // Emptiness is tested first, so nobody is asked about a row that isn't there.
    if (m_pairs.isEmpty() || !ask(this, m_grid->naming(u"你确定删除此商品对应关系吗？"_s)))
        return;
    // The pack alone identifies the pair, because addPair() admits one pair for each pack.
    m_session.database().run(
        u"delete from chlspdymx where zhhsp_spid = :pack"_s, { { u"pack"_s, m_pairs.text(u"zhhsp_spid") } });
    m_pairs.reopen();
    tell(this, u"删除商品成功!"_s, Sign::Info);
}

void TInfo_shpchlsz::reject()
{
    // Escape and the window's close button end in reject() too in a Qt dialog, so an open edit in
    // the grid is settled whichever way the user leaves. If mayClose gives false, the dialog
    // stays.
    if (mayClose(this, [this] { m_pairs.settle(); }))
        Dialog::reject();
}

void TInfo_shpchlsz::openPack()
{
    if (m_pairs.isEmpty())
        return;
    // The procedure gets the pack's id but not its count, so a count just typed has to be stored
    // before the call.
    m_pairs.settle();
    // Each press sends a new GUID as call_id, so two openings of the same pack carry different
    // ids.
    const Rows answer = m_session.database().call(u"SBP_ls_ChaiLing"_s,
        { { u"zhhsp_spid"_s, m_pairs.text(u"zhhsp_spid") }, { u"fdbs"_s, m_session.branch().id },
            { u"mkbh"_s, Session::moduleCode() }, { u"call_id"_s, NewGuid() } });
    // The procedure reports a refusal in its answer, not as a database error: 666 in return makes
    // strresult the message, and other values count as success.
    if (answer.first().text(u"return") == u"666")
        throw Refused(answer.first().text(u"strresult"));
    tell(this, u"拆零成功！"_s, Sign::Info);
}

void TInfo_shpchlsz::setAutomatic(bool isOn)
{
    // The first switch inserts the setting and later ones update it. The conflict clause needs a
    // unique key over shezdm and shezmc, and both texts must match those that the constructor
    // passes to isOn, or the box would show another setting than it stores.
    m_session.database().run(uR"(
        insert into gsetup (shezdm, shezmc, shurz) values ('零售控制', '启用商品自动拆零', :value)
        on conflict (shezdm, shezmc) do update set shurz = excluded.shurz)"_s,
        { { u"value"_s, isOn ? u"是"_s : u"否"_s } });
}
