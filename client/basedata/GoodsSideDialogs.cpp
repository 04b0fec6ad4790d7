#include "client/basedata/GoodsSideDialogs.h"

#include "client/shell/ChangeNote.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Passwords.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Soon.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

// --- prices of the branches ---

TFrmChain_ShangPin_PriceManage::TFrmChain_ShangPin_PriceManage(QWidget *at, Session &session, const Dataset &goods)
    : Dialog(at, u"分店商品价格管理"_s)
    , m_session(session)
    , m_article(goods.text(u"spbh") + u' ' + goods.text(u"spmch"))
    , m_prices(session.database())
{
    resize(760, 460);
    setEdges(0);
    const auto field = [](const QString &name, const QString &caption) -> FieldSpec {
        return { .name = name, .caption = caption, .width = 6, .readOnly = true };
    };
    auto *const article = new FieldForm({ field(u"spbh"_s, u"商品编号"_s), field(u"spmch"_s, u"商品名称"_s),
                                            field(u"shpgg"_s, u"商品规格"_s), field(u"shengccj"_s, u"生产厂家"_s) },
        FieldForm::Head);
    article->fields().setValues(goods.values());
    content()->addWidget(article);

    list(goods.text(u"spid"));
    auto *const grid = new Grid;
    grid->setDataset(&m_prices);
    applyLayout(*grid, session, { KeptLayout::Lists, u"ShangPin_PriceList"_s, this->windowTitle() });
    QList<GridColumn> columns = grid->columns();
    for (GridColumn &column : columns) {
        column.editable = column.field == u"hshjj" || column.field == u"lshj";
        column.visible = column.visible && column.field != u"spid";
        if (column.editable)
            column.format = u"0.00##"_s;
    }
    grid->setColumns(columns);
    grid->setFooterNote(u"零售价为零的分店，按商品资料里的零售价出售"_s);
    content()->addWidget(grid, 1);
    keepTyped([this] {
        emit m_prices.collect();
        return m_prices.isTouched();
    });
    addConfirm(u"保  存"_s, [this] { m_prices.settle(); });
    addCancel(u"取  消"_s);
    grid->setFocus();
    grid->setCurrentField(u"lshj"_s);
}

void TFrmChain_ShangPin_PriceManage::list(const QString &article)
{
    const Branch &own = m_session.branch();
    const Values values{ { u"spid"_s, article }, { u"own"_s, own.id }, { u"all"_s, own.isHeadOffice } };
    m_session.database().run(uR"(
        insert into Chain_ShangPin_PriceList (fdbs, spid, fdmch)
        select fdbs, :spid, fdmch from Chain_Info_FenDian
        where beactive = '是' and fdbs <> '' and (cast(:all as boolean) or fdbs = :own)
        on conflict do nothing)"_s,
        values);
    m_prices.open(uR"(
        select * from Chain_ShangPin_PriceList
        where spid = :spid and (cast(:all as boolean) or fdbs = :own) order by fdmch)"_s,
        values);
    m_prices.setTarget(u"Chain_ShangPin_PriceList"_s);
    m_prices.beforePost = [this] {
        if (m_prices.number(u"hshjj") < 0 || m_prices.number(u"lshj") < 0)
            throw Refused(u"价格不能小于零!"_s);
        m_change = changeNote(m_session, u"Chain_ShangPin_PriceList"_s, m_prices.changes());
        m_prices.set({ { u"LastModifyDateTime"_s, m_session.now() }, { u"yishj"_s, u"否"_s } });
    };
    m_prices.afterPost = [this] {
        if (!m_change.isEmpty())
            m_session.log(windowTitle(), u"修改: %1 %2 %3"_s.arg(m_article, m_prices.text(u"fdmch"), m_change));
    };
}

// --- what was paid ---

TInfo_BaseShPZL_getlastjj::TInfo_BaseShPZL_getlastjj(QWidget *at, Session &session, Dataset &history)
    : Dialog(at, u"商品历史进价查询"_s)
{
    checkMaySeeCost(session);
    resize(860, 460);
    setEdges(0);
    auto *const grid = new Grid;
    grid->setReadOnly(true);
    grid->setEmptyText(u"没有历史进价"_s);
    grid->setDataset(&history);
    ApplyFldListCaptions(*grid, session);
    content()->addWidget(grid, 1);
    addCancel(u"返回(&X)"_s);
    grid->setFocus();
}

// --- hiding ---

struct TInfo_BaseShpzl_gaoji::Kind
{
    QString caption, table;
    QString hideQuestion, hidden;
    QString restoreQuestion, restored;
};

TInfo_BaseShpzl_gaoji::TInfo_BaseShpzl_gaoji(QWidget *at, Session &session)
    : Dialog(at, u"高级设置"_s)
    , m_session(session)
    , m_code(new QLineEdit)
    , m_kinds(new QWidget)
{
    resize(440, 0);
    m_code->setEchoMode(QLineEdit::Password);
    auto *const line = new QHBoxLayout;
    line->setSpacing(look::labelGap);
    line->addWidget(look::makeLabel(u"请输入授权口令："_s));
    line->addWidget(m_code, 1);
    content()->addLayout(line);
    content()->addWidget(m_kinds);
    auto *const rows = new QVBoxLayout(m_kinds);
    rows->setContentsMargins(0, look::windowEdge, 0, 0);
    addKind({ u"商品资料隐藏\\恢复："_s, u"spkfk"_s, u"确定是/否隐藏商品！"_s, u"商品已经隐藏！"_s,
        u"确定是/否恢复商品！"_s, u"商品已经恢复！"_s });
    addKind({ u"客商资料隐藏\\恢复："_s, u"mchk"_s, u"确定是/否隐藏客商资料！"_s, u"客商单位已经隐藏！"_s,
        u"确定是/否恢复客商资料！"_s, u"客商资料已经恢复！"_s });
    addKind({ u"货位资料隐藏\\恢复："_s, u"huoweizl"_s, u"确定是/否隐藏货位！"_s, u"货位已经隐藏！"_s,
        u"确定是/否恢复货位！"_s, u"货位已经恢复！"_s });
    m_kinds->hide();
    addButton(u"确定(&Z)"_s, [this] { checkCode(); })->setDefault(true);
    addButton(u"退出"_s, [this] {
        reject();
        soon(parentWidget(), [client = parentWidget()] { client->close(); }); // its windows show what is hidden now
    });
}

void TInfo_BaseShpzl_gaoji::addKind(const Kind &kind)
{
    auto *const line = new QHBoxLayout;
    line->setSpacing(look::buttonGap);
    line->addWidget(look::makeLabel(kind.caption), 1);
    for (const bool hides : { true, false }) {
        auto *const button = new QPushButton(hides ? u"隐藏"_s : u"恢复"_s);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this,
            [this, kind, hides] { commanded(this, [&] { change(kind, hides); }); });
        line->addWidget(button);
    }
    static_cast<QVBoxLayout *>(m_kinds->layout())->addLayout(line);
}

void TInfo_BaseShpzl_gaoji::checkCode()
{
    const QString code = m_session.setting(u"系统信息"_s, u"资料隐藏授权口令"_s);
    if (!passwordFits(m_session, { windowTitle(), u"资料隐藏授权口令"_s }, code, m_code->text())) {
        m_code->selectAll();
        throw Refused(code.isEmpty() ? u"口令错误：还没有设置口令，请先在系统设置里填写“资料隐藏授权口令”"_s
                                     : u"口令错误,请重新输入"_s);
    }
    tell(this, u"口令正确,欢迎光临！"_s, Sign::Info);
    m_kinds->show();
}

// Stock and documents know the rows by their keys, so these stay.
void TInfo_BaseShpzl_gaoji::change(const Kind &kind, bool hides)
{
    if (!ask(this, hides ? kind.hideQuestion : kind.restoreQuestion))
        return;
    m_session.database().run(hides
            ? u"update %1 set beactive = '隐' where beactive = '是' and is_gsp = '否'"_s.arg(kind.table)
            : u"update %1 set beactive = '是' where beactive = '隐'"_s.arg(kind.table));
    m_session.log(windowTitle(), hides ? kind.hidden : kind.restored);
    tell(this, hides ? kind.hidden : kind.restored, Sign::Info);
}
