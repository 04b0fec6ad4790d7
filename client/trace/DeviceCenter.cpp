#include "client/definitions/Scheme.h"
#include "client/query/QueryWindow.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/DeviceCode.h"
#include "client/trace/DeviceCodesDialog.h"
#include "client/trace/Windows.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QGridLayout>
#include <QLabel>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

// Where codes are kept, and which lists show them.
struct Place
{
    QString title, scheme, atOpening;
    QString layoutTitle, quantity;
    QString table;
    QStringList key;
};

const QList<Place> places{ { u"采购入库"_s, u"UDICode_JH"_s, u"UDICode_JH0"_s, u"采购单UDI编码"_s, u"dhshl"_s,
                               u"ywmxk"_s, { u"spid"_s, u"djbh"_s, u"dj_sn"_s } },
    { u"销售出库"_s, u"UDICode_XS"_s, u"UDICode_XS0"_s, u"销售单UDI编码"_s, u"shl"_s, u"ywmxk"_s,
        { u"spid"_s, u"djbh"_s, u"dj_sn"_s } },
    { u"商品库存"_s, u"UDICode_KC"_s, u"UDICode_KC"_s, u"库存信息UDI编码"_s, u"shl"_s, u"Store_pihao_pici"_s,
        { u"spid"_s, u"GuidPiCi"_s } } };

// What is known of a device, beside the lists.
class DevicePanel : public QWidget
{
public:
    DevicePanel()
    {
        static const QList<std::pair<QString, QString>> labels{ { u"产品名称:"_s, u"spmch"_s },
            { u"商品名称:"_s, u"suming"_s }, { u"规格型号:"_s, u"shpgg"_s }, { u"注册证号:"_s, u"zhuc"_s },
            { u"注册人\\备案人:"_s, u"ylqxzcrbarmc"_s }, { u"产品类型:"_s, u"leibie"_s }, { u"灭菌方式:"_s, u"mjfs"_s },
            { u"耗材或设备:"_s, u"hchzsb"_s }, { u"使用前灭菌:"_s, u"syqsfxyjxmj"_s },
            { u"统一社会信用代码:"_s, u"tyshxydm"_s }, { u"产品描述:"_s, u"cpms"_s },
            { u"磁共振(MR)安全:"_s, u"cgzmraqxgxx"_s }, { u"医保编码:"_s, u"ybbm"_s }, { u"生产日期:"_s, u"made"_s },
            { u"失效日期:"_s, u"expires"_s }, { u"批号\\序列号:"_s, u"batch"_s }, { u"商品编号:"_s, u"spbh"_s },
            { u"当前库存数量:"_s, u"kcshl"_s } };
        auto *const rows = new QGridLayout(this);
        rows->setContentsMargins(look::windowEdge, look::labelGap, look::windowEdge, look::labelGap);
        rows->setHorizontalSpacing(look::labelGap);
        rows->setVerticalSpacing(7);
        rows->setColumnStretch(1, 1);
        rows->addWidget(look::makeLabel(u"UDI基本信息"_s, look::Text::Heading), 0, 0, 1, 2);
        for (const auto &[caption, name] : labels) {
            const int row = rows->rowCount();
            rows->addWidget(look::makeLabel(caption), row, 0, Qt::AlignRight);
            QLabel *const value = look::makeLabel({}, look::Text::Value);
            value->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // long ones show whole in their hint
            value->setTextInteractionFlags(Qt::TextSelectableByMouse);
            rows->addWidget(value, row, 1);
            m_values.insert(name, value);
        }
        rows->setRowStretch(rows->rowCount(), 1);
        setFixedWidth(330);
    }

    void clear()
    {
        for (QLabel *const value : std::as_const(m_values))
            value->clear();
    }
    void show(const QString &name, const QString &text)
    {
        if (QLabel *const value = m_values.value(name)) {
            value->setText(text);
            value->setToolTip(text);
        }
    }

private:
    QHash<QString, QLabel *> m_values;
};

class DeviceCenter : public Page
{
public:
    explicit DeviceCenter(Session &session);

private:
    QueryKind kind();
    void showDevice();
    void showCodes();
    void enterCodes();

    Session &m_session;
    DevicePanel *m_panel;
    MemoField *m_codes; // of the row that she stands on
    QueryWindow *m_lists;
};

DeviceCenter::DeviceCenter(Session &session)
    : m_session(session)
    , m_panel(new DevicePanel)
    , m_codes(new MemoField(u"codes"_s))
    , m_lists(new QueryWindow(session, kind()))
{
    setObjectName(u"TFrmUDI_TraceCenter"_s);
    setWindowTitle(u"UDI码追溯中心"_s);
    auto *const work = new QWidget;
    auto *const all = new QGridLayout(work);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(m_lists, 1, 0);
    all->addWidget(look::makeLine(Qt::Vertical), 1, 1, 3, 1);
    all->addWidget(m_panel, 1, 2, 3, 1);
    QLabel *const label = look::makeLabel(u"医疗器械UDI码"_s);
    label->setContentsMargins(look::windowEdge, look::labelGap, 0, look::labelGap);
    all->addWidget(label, 2, 0);
    all->addWidget(m_codes, 3, 0);
    m_codes->setReadOnly(true);
    m_codes->setFocusPolicy(Qt::ClickFocus);
    m_codes->setFixedHeight(3 * look::gridRow);
    for (const Dataset *const rows : m_lists->findChildren<Dataset *>()) {
        connect(rows, &Dataset::currentRowChanged, this, [this] { showCodes(); });
        connect(rows, &Dataset::opened, this, [this] { showCodes(); });
    }
    connect(m_lists->findChild<QTabWidget *>(), &QTabWidget::currentChanged, this, [this] { showCodes(); });
    all->setRowStretch(1, 1);
    all->setColumnStretch(0, 1);
    setContent(work);
    QWidget *const code = m_lists->fields()->field(u"spbsm")->widget();
    code->setAttribute(Qt::WA_InputMethodEnabled, false);
    keepSeparators(qobject_cast<QLineEdit *>(code));
    setFocusProxy(code);
    if (session.isOn(u"器械UDI"_s, u"启用器械UDI"_s)) {
        m_lists->refresh();
    } else {
        m_lists->commands().setUsable(u"query", false);
        for (QWidget *const each : m_lists->findChildren<QWidget *>())
            if (auto *const grid = dynamic_cast<Grid *>(each))
                grid->setEmptyText({}); // nothing can be asked for
        QLabel *const note = look::makeLabel(u"器械UDI没有启用,请在“UDI编码规则设置”里启用."_s, look::Text::Wrong);
        note->setMargin(look::windowEdge);
        all->addWidget(note, 0, 0, 1, 3);
    }
}

QueryKind DeviceCenter::kind()
{
    const auto statement = [this](const QString &code) {
        const QString text = schemeOf(m_session.database(), code).statement;
        if (text.isEmpty())
            throw Refused(u"检索方案没有找到！请定义检索方案:"_s + code);
        return text;
    };
    QueryKind kind{ .title = u"UDI码追溯中心"_s,
        .boxes = { { .field = { .name = u"spbsm"_s, .caption = u"扫描UDI码:"_s, .width = 6 }, .entered = u"query"_s },
            { .field = { .name = u"start_rq"_s, .caption = u"开始日期:"_s, .kind = FieldSpec::Date, .width = 3 },
                .start = m_session.today() },
            { .field = { .name = u"end_rq"_s, .caption = u"结束日期:"_s, .kind = FieldSpec::Date, .width = 3 },
                .start = m_session.today() } },
        .pages = {},
        .commands = { { .caption = u"查询(&Z)"_s, .name = u"query"_s, .isMain = true },
            { .caption = u"补录UDI码(&U)"_s, .name = u"codes"_s },
            { .caption = u"单据再现(F4)"_s, .name = u"document"_s, .startsGroup = true },
            { .caption = u"数据导出"_s, .name = u"export"_s }, { .caption = u"设置网格宽度"_s, .name = u"columns"_s },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s, .startsGroup = true } },
        .beforeRun = [this](QueryWindow &) { guarded(this, [this] { showDevice(); }); }, // the lists come all the same
        .onCommand = [this](QueryWindow &, const QString &) { enterCodes(); } };
    for (const Place &place : places)
        kind.pages += { .title = place.title,
            .lists = { { .statement = statement(place.scheme),
                .atOpening = statement(place.atOpening),
                .layout = { KeptLayout::Lists, place.scheme, place.layoutTitle },
                .taken = u"codes"_s,
                .key = place.key,
                .failure = u"选择货位方案号时sql语句出错"_s } } };
    return kind;
}

void DeviceCenter::showDevice()
{
    m_panel->clear();
    const QString scanned = m_lists->fields()->text(u"spbsm");
    if (scanned.isEmpty())
        throw Refused(u"UDI码不能为空"_s);
    const DeviceCode code = deviceCode(scanned);
    if (code.identifier.size() != 14) {
        m_lists->fields()->setText(u"spbsm", {});
        throw Refused(u"UDI码不正确,请重新扫码"_s);
    }
    m_lists->fields()->setText(u"spbsm", code.text); // as the lines have it
    const Rows goods = m_session.database().run(
        u"select g.spbh, coalesce(s.kcshl, 0) as kcshl from spkfk g left join spkfjc s using (spid) "
        "where g.cpbs = :identifier and g.beactive = '是' limit 1"_s,
        { { u"identifier"_s, code.identifier } });
    m_panel->show(u"spbh"_s, goods.first().text(u"spbh"));
    m_panel->show(u"kcshl"_s, goods.first().text(u"kcshl"));
    const TParcel device = askDeviceDatabase(this, m_session, code.identifier);
    if (device.text(u"msg_code") == u"300")
        throw Refused(u"无数据,请检查UDI码是否正确"_s);
    for (const Goods &field : device)
        m_panel->show(field.name.toLower(), field.value().toString());
    const auto has = [&device](QStringView part) { return device.text(part) != u"否"; };
    m_panel->show(u"made"_s, has(u"scbssfbhscrq") ? code.made : QString());
    m_panel->show(u"expires"_s, has(u"scbssfbhsxrq") ? code.expires : QString());
    m_panel->show(u"batch"_s,
        DeviceCode{ .identifier = {},
            .batch = has(u"scbssfbhph") ? code.batch : QString(),
            .serial = has(u"scbssfbhxlh") ? code.serial : QString() }
            .batchAndSerial());
}

void DeviceCenter::showCodes()
{
    const Dataset &rows = m_lists->rows(0);
    m_codes->Field::setText(rows.isEmpty() ? QString() : rows.text(u"spbsm"));
}

void DeviceCenter::enterCodes()
{
    const Place &place = places.at(m_lists->findChild<QTabWidget *>()->currentIndex());
    const Dataset &rows = m_lists->rows(0);
    if (rows.isEmpty())
        throw Refused(u"请先选择需要扫码的品种!"_s);
    const Values row = rows.values(); // the lists may be read anew meanwhile
    const Rows article = m_session.database().run(u"select cpbs from spkfk where spid = :spid"_s, row);
    TRInputUDICodefrm dialog(this, m_session,
        { row.value(u"spmch").toString(), row.value(u"shpgg").toString(), rows.integer(place.quantity),
            row.value(u"spbsm").toString(), article.first().text(u"cpbs"), row.value(u"pihao").toString().trimmed() });
    if (dialog.exec() != QDialog::Accepted)
        return;
    Values values{ { u"codes"_s, dialog.EnteredCodes() }, { u"before"_s, row.value(u"spbsm").toString() } };
    QStringList same;
    for (const QString &column : place.key) {
        values.set(column, row.value(column));
        same += u"%1 = :%1"_s.arg(column);
    }
    const Rows stored
        = m_session.database().run(u"update %1 set spbsm = :codes where %2 and coalesce(spbsm, '') = :before"_s.arg(
                                       place.table, same.join(u" and "_s)),
            values);
    if (stored.affected() == 0)
        throw Refused(u"这一行的UDI码刚被别人修改过，请重新查询后再录入"_s);
    m_session.log(windowTitle(),
        u"%1 %2 批号 %3 的UDI码改为“%4”"_s
            .arg(row.value(u"djbh").toString(), row.value(u"spmch").toString(), row.value(u"pihao").toString(),
                dialog.EnteredCodes())
            .trimmed());
    tell(this, u"UDI编码录入成功"_s, Sign::Info);
    if (m_lists->fields()->text(u"spbsm").isEmpty())
        m_lists->refresh();
    else
        m_lists->run(); // what she asked for stays listed
}

} // namespace

QWidget *deviceCenter(Session &session) { return new DeviceCenter(session); }
