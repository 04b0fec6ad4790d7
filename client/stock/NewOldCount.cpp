#include "client/chooser/WindowClerk.h"
#include "client/definitions/Definition.h"
#include "client/definitions/LookUp.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Period.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/Pieces.h"
#include "client/stock/OldCountSheets.h"
#include "platform/data/Json.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Tree.h"

#include <QComboBox>
#include <QLabel>
#include <QSplitter>

using namespace Qt::StringLiterals;

namespace {

QList<Dataset::Column> columnsFor(const QList<FieldSpec> &boxes)
{
    QList<Dataset::Column> columns{ { .name = u"hw"_s } };
    for (const FieldSpec &box : boxes)
        columns += { .name = box.name };
    return columns;
}

class NewOldCount : public Page
{
public:
    NewOldCount(Session &session, const QString &type);

private:
    QWidget *makeChoices();
    Tree *makeClasses();
    Values wanted() const;
    void showStock();
    void save();
    Report report() const;

    Session &m_session;
    const Definition m_definition;
    QString m_day; // on which it was begun
    Dataset m_head, m_stock;
    FieldGroup *m_boxes;
    WindowClerk m_clerk;
    HeadLookUp m_lookUp;
    QComboBox *m_quantity;
    QLabel *m_count;
    Tree *m_classes;
    Grid *m_grid;
    QString m_call; // the same until its answer has come
};

NewOldCount::NewOldCount(Session &session, const QString &type)
    : m_session(session)
    , m_definition(session, type)
    , m_day(session.today())
    , m_head(columnsFor(m_definition.fields(u"BCL")))
    , m_stock(session.database())
    , m_clerk(*this, session, &m_definition)
    , m_lookUp(session, m_definition, m_head, m_clerk)
    , m_call(NewGuid())
{
    setObjectName(u"Tpd_create_frm"_s);
    setCommands({ { .caption = u"保存盘点数据(&S)"_s, .work = [this] { save(); }, .isMain = true },
        { .caption = u"打印(&P)"_s, .work = [this] { report().preview(this); }, .startsGroup = true },
        { .caption = u"打印设置"_s, .work = [this] { report().design(this); } },
        { .caption = u"关闭(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });

    m_head.append();
    for (const Rows::Row box : m_definition.heads())
        if (m_head.has(box.text(u"fieldname")))
            m_head.set(box.text(u"fieldname"), m_definition.initialValue(box));
    m_head.set({ { u"rq"_s, m_day }, { u"djbh"_s, m_definition.prefix() + u'草' } });
    m_boxes = &addFields(m_definition.fields(u"BCL"));
    m_boxes->bind(m_head);
    m_boxes->onLeave = [this](Field &box, bool changed) {
        if (!changed)
            return;
        m_lookUp.typed(box.name());
        showStock();
    };
    m_boxes->onDoubleClick = [this](Field &box) {
        m_lookUp.wanted(box.name());
        showStock();
    };

    auto *const right = new QWidget;
    auto *const rows = new QVBoxLayout(right);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(makeChoices());
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(m_grid = new Grid, 1);
    m_boxes->onEnd = [this] { m_grid->setFocus(); };
    auto *const both = new QSplitter;
    both->setChildrenCollapsible(false);
    both->addWidget(m_classes = makeClasses());
    both->addWidget(right);
    both->setStretchFactor(1, 1);
    both->setSizes({ 220, 10000 });
    setContent(both);

    showStock();
    m_grid->setReadOnly(true);
    m_grid->setFooter(true);
    using Footer = GridColumn::Footer;
    m_grid->setColumns({ { u"jwh"_s, u"架位号"_s, 90 }, { u"xlh"_s, u"序列号"_s, 56 }, { u"spbh"_s, u"编号"_s, 84 },
        { u"spmch"_s, u"商品名称"_s, 150 }, { u"shpgg"_s, u"规格"_s, 90 }, { u"dw"_s, u"单位"_s, 44 },
        { u"pihao"_s, u"批号"_s, 80 }, { u"sxrq"_s, u"有效期至"_s, 92 },
        { .field = u"zhmshl"_s, .title = u"帐面数量"_s, .width = 76, .footer = Footer::Sum },
        { .field = u"zhmje"_s, .title = u"帐面金额"_s, .width = 84, .format = u"0.00"_s, .footer = Footer::Sum },
        { u"shpchd"_s, u"产地"_s, 80 }, { u"lshj"_s, u"零售价"_s, 70, u"0.00##"_s },
        { .field = u"lshje"_s, .title = u"零售金额"_s, .width = 84, .format = u"0.00"_s, .footer = Footer::Sum },
        { u"hshsj"_s, u"含税售价"_s, 70, u"0.00"_s },
        { .field = u"hsje"_s, .title = u"含税金额"_s, .width = 84, .format = u"0.00"_s, .footer = Footer::Sum } });
    m_grid->setDataset(&m_stock);
    applyLayout(*m_grid, session, { KeptLayout::OwnColumns, u"pd_create"_s });
    setFocusProxy(m_boxes->fields().first()->widget());
}

QWidget *NewOldCount::makeChoices()
{
    auto *const strip = new QWidget;
    auto *const row = new QHBoxLayout(strip);
    row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
    m_quantity = new QComboBox;
    m_quantity->addItems(
        { u"所有商品"_s, u"库房数量大于零"_s, u"库房数量等于零"_s, u"库房数量小于零"_s, u"库房数量不等于零"_s });
    connect(m_quantity, &QComboBox::activated, this, [this] { guarded(this, [this] { showStock(); }); });
    row->addWidget(m_quantity);
    row->addStretch();
    row->addWidget(m_count = look::makeLabel({}));
    return strip;
}

Tree *NewOldCount::makeClasses()
{
    auto *const tree = new Tree(look::classTreeRow);
    tree->fill(treeRows(m_session.database().run(uR"(
        select 'ALL' as ID, 'RootNode' as PID, '全部商品' as caption, -1 as place
        union all select ID, PID, FlCode || ':' || FlName, NodeAbsoluteIndex from S_Info_Flfamx
        where FlfaCode = 'spkfk' order by place)"_s),
        u"ID", u"PID", u"caption"));
    tree->select(u"ALL"_s);
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] {
        guarded(this, [this] {
            if (m_head.text(u"huowname").isEmpty())
                throw Refused(u"货位不允许为空,请重新选择！"_s);
            showStock();
        });
    });
    return tree;
}

Values NewOldCount::wanted() const
{
    Values values = m_session.context();
    values.set(m_head.values());
    values.set(u"quantity"_s, m_quantity->currentText());
    values.set(u"class"_s, m_classes->currentId());
    return values;
}

void NewOldCount::showStock()
{
    if (m_head.text(u"rq") == std::exchange(m_day, m_session.today())) // it has been open overnight
        m_head.set(u"rq", m_day);
    m_stock.open(u"select * from stock_by_batch(:huowname, :jwh, :filterbs, :quantity, :class)"_s, wanted());
    m_count->setText(u"盘点商品记录数：%1"_s.arg(m_stock.count()));
    m_grid->setEmptyText(
        m_head.text(u"huowname").isEmpty() ? u"请选择盘点货位"_s : u"这个货位没有符合上面条件的商品"_s);
}

void NewOldCount::save()
{
    m_boxes->collect();
    for (const Rows::Row box : m_definition.heads())
        if (box.text(u"lx") == u"B" && box.text(u"isnull") == u"Y" && m_head.text(box.text(u"fieldname")).isEmpty()) {
            m_boxes->focus(*m_boxes->field(box.text(u"fieldname")));
            throw Refused(box.text(u"fieldtitle") + u"不能为空"_s);
        }
    checkDay(this, m_session, *m_boxes, u"rq"_s);
    showStock();
    if (m_stock.isEmpty())
        throw Refused::titled(u"存盘提示！"_s, u"没有盘点数据！"_s);
    QJsonObject boxes;
    for (const Values::Value &each : m_head.values())
        boxes.insert(each.name.toLower(), each.value.toString().trimmed());
    Values values = wanted();
    values.set({ { u"djlx"_s, m_definition.type() }, { u"call_id"_s, m_call }, { u"head"_s, asText(boxes) } });
    m_session.database().callDeclared(u"save_old_count"_s, values);
    tell(this, u"盘点数据保存完成！"_s, Sign::Info);
    leave();
}

Report NewOldCount::report() const
{
    Report report(m_session, ReportFolder{ u"print_report/PanDian_Report"_s, u"PanDian_ZHunBei"_s });
    QStringList note;
    for (const FieldSpec &box : m_definition.fields(u"BCL"))
        if (const QString text = m_head.text(box.name); !text.isEmpty())
            note += box.caption + u'：' + text;
    report.addRows(u"mx"_s, *m_grid, m_definition.title(), note.join(u"　"_s));
    RowSource &rows = report.data.sources.last().rows; // with room to write
    rows.value = [value = rows.value, counted = int(rows.columns.size())](
                     int row, int column) { return column == counted ? QVariant() : value(row, column); };
    rows.columns += { .name = u"shpshl"_s, .title = u"实盘数量"_s, .width = 80 };
    for (const Values::Value &each : m_head.values())
        report.data.setVariable(u"单据变量"_s, each.name + u'#' + each.name, each.value.toString().trimmed());
    return report;
}

} // namespace

QWidget *newOldCount(Session &session, const QString &type) { return new NewOldCount(session, type); }
