#include "client/retail/bill/FirstTemplates.h"

#include "client/shell/text/ReceiptTemplates.h"
#include "platform/data/Files.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

const QString head = uR"(report title=零售小票 paper=58xroll margins=3,3,3,6 size=8.5

head height=6 if="[marks] <> ''"
text box=0,0,52,6 size=11 align=center grow=yes text="[marks]"

head height=21.5
text box=0,0,52,7 size=12 align=center text="{shop}"
text box=0,8,52,4.5 text="小票号：[xiaoph]"
text box=0,12.5,52,4.5 text="时间：[rq] [ontime]"
text box=0,17,52,4.5 text="收款员：[shky]　会员：[cardname]"

head height=4.5 if="frDBDataSet_mast.cardcode <> ''"
text box=0,0,52,4.5 text="[member]"

head height=4.5
line box=0,2,52,0
)"_s;

const QString goods = uR"(
data height=13.5{which}
text box=0,0,52,4.5 grow=yes text="[spmch] [shpgg]"
text box=0,4.5,52,4.5 grow=yes text="[shengccj] 批号[pihao]"
text box=0,9,18,4.5 align=right text="[shl][dw] x"
text box=18,9,15,4.5 align=right format=0.00## text=[dj]
text box=33,9,19,4.5 align=right format=0.00 text=[sshje]
)"_s;

const QString doses = uR"(
data height=6 rows=frDBDataSet_mast if="[herbs] <> 0"
text box=0,0,33,4.5 text="中草药　[copys] 份"
text box=33,0,19,4.5 align=right format=0.00 text=[herbs]
)"_s;

const QString foot = uR"(
data height=4.5 rows=frDBDataSet_mast if="[yhje] <> 0"
text box=0,0,26,4.5 text="[if(yhje < 0, '扣回优惠', if(sshje < 0, '补退优惠', '整单优惠'))]"
text box=26,0,26,4.5 align=right format=0.00 text="[0 - yhje]"

data height=4.5 rows=frDBDataSet_mast if="[moling] <> 0"
text box=0,0,26,4.5 text=抹零
text box=26,0,26,4.5 align=right format=0.00 text="[0 - moling]"

data height=4.5 rows=frDBDataSet_jels
text box=0,0,26,4.5 text=[jsfsmch]
text box=26,0,26,4.5 align=right format=0.00 text=[sshje]

foot height=40
line box=0,1,52,0
text box=0,2,16,6 text="[if(frDBDataSet_mast.sshje < 0, '退款', '实收')]"
text box=16,2,36,6 size=13 align=right format=0.00 text=[frDBDataSet_mast.sshje]
text box=0,8.5,52,4.5 align=right text="[cap_sshje]"
text box=0,13,26,4.5 format=0.00 if="frDBDataSet_mast.sshje >= 0" text="收款 [shkje]"
text box=26,13,26,4.5 align=right format=0.00 if="frDBDataSet_mast.sshje >= 0" text="找零 [zhaol]"
barcode box=4,19,44,11 size=7 text=[xiaoph]
text box=0,32,52,4.5 size=7.5 align=center if="frDBDataSet_mast.sshje >= 0" text="药品离柜，非质量问题概不退换"
text box=0,36,52,4.5 size=7.5 align=center text="谢谢惠顾，祝您健康！"
)"_s;

const QString slipFoot = uR"(
foot height=32
line box=0,1,52,0
text box=0,2,16,6 text=应付
text box=16,2,36,6 size=13 align=right format=0.00 text=[frDBDataSet_mast.sshje]
text box=0,8.5,52,4.5 align=right text="[cap_sshje]"
barcode box=4,14,44,11 size=7 text=[xiaoph]
text box=0,27,52,4.5 align=center text="请凭小票号到收款台付款"
)"_s;

const QString mast = u"frDBDataSet_mast"_s;

// [yhje] <> 0 is about yhje.
QString subjectOf(const ReportBand &band) { return band.condition.section(u'[', 1).section(u']', 0, 0); }

} // namespace

QByteArray firstReport(bool isSlip, bool inBatch, QString shopName)
{
    QString text = head + goods + (inBatch ? doses : QString()) + (isSlip ? slipFoot : foot);
    text.replace(u"{which}"_s, inBatch ? u" if=\"[gsp_yshshx] <> '中药'\""_s : QString());
    if (isSlip)
        text.replace(u"零售小票"_s, u"划价单"_s);
    return text.replace(u"{shop}"_s, shopName.remove(u'"').replace(u'[', u"[["_s)).toUtf8();
}

ReportTemplate withItsDuties(ReportTemplate design, const QByteArray &first)
{
    using Kind = ReportBand::Kind;
    const QString said = QString::fromUtf8(design.text());
    for (const ReportBand &band : ReportTemplate::parse(first).bands) {
        const QString subject = subjectOf(band);
        if (subject.isEmpty() || said.contains(subject))
            continue;
        if (band.kind == Kind::Head) {
            design.bands.prepend(band);
        } else if (band.rows == mast) {
            const auto last = std::find_if(design.bands.rbegin(), design.bands.rend(), [](const ReportBand &each) {
                return each.kind == Kind::Data || each.kind == Kind::GroupEnd || each.kind == Kind::Totals;
            });
            design.bands.insert(last.base() - design.bands.begin(), band);
        }
    }
    return design;
}

void dropUntouchedReports(const QString &folder, const QString &shopName)
{
    for (const QFileInfo &file : QDir(folder).entryInfoList({ u"*.frf"_s }, QDir::Files))
        if (isUntouched(readFile(file.filePath()).value_or(QByteArray()), shopName))
            QFile::remove(file.filePath());
}
