#include "client/retail/monitor/Reconciliation.h"

#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/TextReceipt.h"
#include "platform/data/CodePage.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

const QString folderName = u"pos_set/duizhangdan"_s;
const QString headFile = u"对账单小票头.txt"_s, tendersFile = u"对账单付款方式分类汇总.txt"_s,
              footFile = u"对账单小票尾.txt"_s;

const QString firstHead = uR"('          收款对账单'
'单号：'+formatS('%-10s',[xlh])+'收款员：'+formatS('%s',[shky])
'开始：'+formatS('%s',[start_rq])+' '+formatS('%s',[start_time])
'结束：'+formatS('%s',[end_rq])+' '+formatS('%s',[end_time])
'--------------------------------'
)"_s;
const QString firstTenders
    = u"formatS('%-10s',[shky])+' '+formatS('%-10s',[jsfsmch])+' '+formatN('%10.2f',[sshje])\n"_s;
const QString firstFoot = uR"('--------------------------------'
'签名：'


)"_s;

void provide(const QString &file, QString text)
{
    if (!QFile::exists(file) && !writeFile(file, toCodePage(text.replace(u"\n"_s, u"\r\n"_s))))
        throw Refused(u"无法写入文件: "_s + QDir::toNativeSeparators(file));
}

// The folder of the receipt's templates; the first run makes them.
QString folderOfTemplates()
{
    const QString folder = dataFolder() + u'/' + folderName;
    QDir().mkpath(folder);
    provide(folder + u'/' + headFile, firstHead);
    provide(folder + u'/' + tendersFile, firstTenders);
    provide(folder + u'/' + footFile, firstFoot);
    return folder;
}

IniFile tillSettings()
{
    const QString file = dataFolder() + u"/pos_set/POSdevice.INI"_s;
    if (!QFile::exists(file))
        throw Refused(u"缺少文件"_s + QDir::toNativeSeparators(file)
            + u"\n请在收款台上打印，或先在这台电脑上打开一次“零售POS收款”。"_s);
    return IniFile(file);
}

// Begins where the one before ended, whoever printed it. One that `print` fails to put on paper hasn't been.
void recordRun(
    Session &session, const std::function<void(const Rows &run)> &print = [](const Rows &) {})
{
    session.database().transaction([&] {
        session.database().run(u"lock table ls_pos_jkdysj in share row exclusive mode"_s);
        print(session.database().run(uR"(
            insert into ls_pos_jkdysj (xlh, shky, start_rq, start_time, end_rq, end_time)
            select coalesce(l.xlh, 0) + 1, :shky, coalesce(l.end_rq, ''), coalesce(l.end_time, ''), :rq, :time
            from (select 1) one left join (select * from ls_pos_jkdysj order by xlh desc limit 1) l on true
            returning *)"_s,
            { { u"shky"_s, session.user().name }, { u"rq"_s, session.today() }, { u"time"_s, session.time() } }));
    });
}

Report reportOf(Session &session, const Grid &tenders)
{
    Report report(session, ReportFolder{ folderName, u"xse810duizhang"_s });
    report.addRows(u"tenders"_s, tenders, u"收款对账单"_s);
    return report;
}

// Below the day that they are from: others wait for their closing, too.
QByteArray byDay(const QString &templateFile, const Dataset &tenders)
{
    QMap<QString, QList<Values>> days;
    for (int row = 0; row < tenders.count(); ++row) {
        Values tender;
        for (const Dataset::Column &column : tenders.columns())
            tender.set(column.name, tenders.valueAt(row, column.name));
        days[tenders.textAt(row, u"rq")] += tender;
    }
    QByteArray text;
    for (auto day = days.cbegin(); day != days.cend(); ++day)
        text += day.key().toLatin1() + "\r\n" + receiptBand(templateFile, Band::EachLine, RowSource::of(day.value()));
    return text;
}

} // namespace

void printReconciliation(QWidget *at, Session &session, const Grid &tenders)
{
    tell(at, u"开始打印收款对账单"_s, Sign::Info);
    const QString folder = folderOfTemplates();
    const IniFile settings = tillSettings();
    if (settings.value(u"业务控制", u"使用万能打印", u"否"_s) == u"是") {
        if (reportOf(session, tenders).preview(at))
            recordRun(session);
        return;
    }
    recordRun(session, [&](const Rows &recorded) {
        const RowSource run = RowSource::of(recorded);
        const QString receipt = folder + u"/对账单最后一张小票.txt"_s;
        const QByteArray text = receiptBand(folder + u'/' + headFile, Band::Once, run)
            + byDay(folder + u'/' + tendersFile, *tenders.dataset())
            + receiptBand(folder + u'/' + footFile, Band::Once, run);
        if (!writeFile(receipt, text))
            throw Refused(u"无法写入文件: "_s + QDir::toNativeSeparators(receipt));
        CopyTextFile(receipt, settings.value(u"打印机"_s, u"端口"_s, u"Lpt1"_s));
    });
}

void designReconciliation(QWidget *at, Session &session, const Grid &tenders)
{
    folderOfTemplates();
    recordRun(session);
    reportOf(session, tenders).design(at);
}
