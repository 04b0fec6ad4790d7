#include "client/basedata/GoodsEntry.h"

#include "client/basedata/RecordDialog.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/text/DeviceCode.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Dataset.h"
#include "platform/data/Tax.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

constexpr int identifierLength = 14, barcodeLength = 13;

bool othersHave(TPublicInfoGridAdd &dialog, const QString &column)
{
    const Dataset &row = dialog.row();
    return !dialog.session()
                .database()
                .run(u"select from spkfk where beactive = '是' and %1 = :number and spid <> :own limit 1"_s.arg(column),
                    { { u"number"_s, row.text(column) }, { u"own"_s, row.text(u"spid") } })
                .isEmpty();
}

void warnOfBarcode(TPublicInfoGridAdd &dialog)
{
    if (dialog.row().text(u"sptm").size() != barcodeLength)
        tell(&dialog, u"请注意条码位数不是13位,请检查,只提示不拦截！"_s);
    if (othersHave(dialog, u"sptm"_s))
        tell(&dialog, u"此商品条码已经存在，有可能此商品重复录入，请检查,只提示不拦截!"_s, Sign::Warning, u"警告"_s);
}

void checkIdentifier(TPublicInfoGridAdd &dialog)
{
    const QString identifier = deviceCode(dialog.row().text(u"cpbs")).identifier;
    if (identifier.size() != identifierLength)
        throw Refused(u"产品标识码位数不是14位,请重新输入"_s);
    dialog.row().set(u"cpbs", identifier);
    if (othersHave(dialog, u"cpbs"_s))
        throw Refused(u"此商品标识码已经存在,请重新输入!"_s);
}

void fillFromDevice(TPublicInfoGridAdd &dialog, const QString &scanned)
{
    const QString identifier = deviceCode(scanned).identifier;
    if (identifier.size() != identifierLength)
        throw Refused(u"UDI编码错误,请重新扫码"_s);
    const TParcel reply = askDeviceDatabase(&dialog, dialog.session(), identifier);
    if (reply.text(u"msg_code") == u"300")
        throw Refused(u"无数据,请检查UDI编码是否正确"_s);
    refuseSimulated(u"PartnerGate"_s);
    const QString holder = reply.text(u"ylqxzcrbarmc");
    dialog.row().set({ { u"spmch"_s, reply.text(u"spmch") }, { u"shpgg"_s, reply.text(u"shpgg") },
        { u"zjm"_s, GetPinyinInitials(reply.text(u"spmch")) }, { u"shengccj"_s, holder }, { u"zhucr"_s, holder },
        { u"zhuc"_s, reply.text(u"zhuc") }, { u"gsp_yshshx"_s, reply.text(u"leibie") },
        { u"cpbs"_s, reply.text(u"zxxsdycpbs") }, { u"ybbm"_s, reply.text(u"ybbm") } });
}

void addDeviceSearch(TPublicInfoGridAdd &dialog)
{
    auto *const code = new QLineEdit;
    code->setObjectName(u"edt_UDICode"_s);
    code->setAttribute(Qt::WA_InputMethodEnabled, false);
    code->setFixedWidth(300);
    QLabel *const label = look::makeLabel(u"扫描UDI码快速建档："_s);
    auto *const search = new QPushButton(u"查询"_s);
    search->setAutoDefault(false);

    const auto work = [&dialog, code] {
        if (!guarded(
                &dialog, [&] { fillFromDevice(dialog, code->text().trimmed()); }, code))
            code->clear();
    };
    QObject::connect(search, &QPushButton::clicked, &dialog, work);
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Enter }) // which would press 保存
        QObject::connect(
            new QShortcut(key, code, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, &dialog, work);

    auto *const line = new QHBoxLayout;
    line->setContentsMargins(look::dialogEdge, 0, look::dialogEdge, look::windowEdge);
    line->setSpacing(look::labelGap);
    line->addWidget(label);
    line->addWidget(code);
    line->addWidget(search);
    line->addWidget(look::makeLabel(u"注意:需在英文输入法下扫描"_s, look::Text::Note));
    line->addStretch();
    dialog.content()->addLayout(line);
}

void warnOfMemberPrice(TPublicInfoGridAdd &dialog)
{
    const double listPrice = dialog.row().number(u"lshj");
    for (const QString &column : { u"huiytj"_s, u"huiytj2"_s, u"huiytj3"_s })
        if (listPrice > 0 && dialog.row().number(column) > listPrice)
            return tell(&dialog, u"会员价高于零售价，请检查！"_s);
}

} // namespace

QString priceText(double price) { return QString::number(price, 'g', 15); }

void matchPrice(Dataset &row, const QString &changed)
{
    const double rate = row.number(u"shlv");
    const auto set = [&](QStringView name, double price) { row.set(name, priceText(price)); };
    if (changed == u"hshjj")
        set(u"jj", netOfTax(row.number(u"hshjj"), rate));
    else if (changed == u"jj")
        set(u"hshjj", withTax(row.number(u"jj"), rate));
    else if (changed == u"hshsj")
        set(u"shj", netOfTax(row.number(u"hshsj"), rate));
    else if (changed == u"shj")
        set(u"hshsj", withTax(row.number(u"shj"), rate));
}

// A price that nobody has filled in stands as 0 in an approval, in the article that is copied, or in this one.
static void emptyUnfilled(TPublicInfoGridAdd &dialog)
{
    for (const Field *const field : dialog.form().required())
        if (dynamic_cast<const NumberField *>(field) && dialog.row().number(field->name()) == 0)
            dialog.row().set(field->name(), QVariant());
}

void prepareGoodsEntry(TPublicInfoGridAdd &dialog)
{
    emptyUnfilled(dialog);
    FieldGroup &fields = dialog.form().fields();
    Field *const name = fields.field(u"spmch"), *const commonName = fields.field(u"suming");
    if (name && commonName)
        name->onEdited = commonName->onEdited = [&dialog, name, commonName] {
            dialog.row().set(u"zjm", GetPinyinInitials(name->text() + commonName->text()));
        };
    if (dialog.isNew() && dialog.session().isOn(u"器械UDI"_s, u"启用器械UDI"_s))
        addDeviceSearch(dialog);
}

void afterGoodsField(TPublicInfoGridAdd &dialog, const QString &field)
{
    Dataset &row = dialog.row();
    const QString column = field.toLower();
    if (column == u"shlv") { // the prices with tax are those that people know
        matchPrice(row, u"hshjj"_s);
        matchPrice(row, u"hshsj"_s);
    }
    matchPrice(row, column);
    if (column.startsWith(u"huiytj")) // the till asks this before it looks at them
        row.set(u"is_hysp",
            row.number(u"huiytj") > 0 || row.number(u"huiytj2") > 0 || row.number(u"huiytj3") > 0 ? u"是"_s : u"否"_s);
    if (column == u"lshj" || column.startsWith(u"huiytj"))
        warnOfMemberPrice(dialog);
    if (row.text(column).isEmpty())
        return;
    if (column == u"sptm")
        warnOfBarcode(dialog);
    else if (column == u"cpbs")
        checkIdentifier(dialog);
    else if (column == u"pizhwh" && othersHave(dialog, column))
        tell(&dialog, u"此批准文号已经存在，有可能此商品重复录入，请检查,只提示不拦截!"_s, Sign::Warning, u"警告"_s);
}
