#include "client/retail/monitor/Reconciliation.h"

#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "client/shell/text/ReceiptTemplates.h"
#include "client/shell/text/TextReceipt.h"
#include "platform/data/CodePage.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

const QString folderName = u"pos_set/duizhangdan"_s;
const QString headFile = u"对账单小票头.txt"_s, tendersFile = u"对账单付款方式分类汇总.txt"_s,
              footFile = u"对账单小票尾.txt"_s;

const QString firstHead = uR"(formatS('%s',[shop])
'          收款对账单'
'单号：'+formatS('%-10s',[xlh])+'收款员：'+formatS('%s',[shky])
'收款台：'+formatS('%s',[sktid])
'开始：'+formatS('%s',[start_rq])+' '+formatS('%s',[start_time])
'结束：'+formatS('%s',[end_rq])+' '+formatS('%s',[end_time])
'--------------------------------'
)"_s;
const QString firstTenders
    = u"formatS('%-10s',[shky])+' '+formatS('%-10s',[jsfsmch])+' '+formatN('%10.2f',[sshje])\n"_s;
const QString firstFoot = uR"('--------------------------------'
'合计'+formatN('%28.2f',[sshje])
'签名：'


)"_s;

// The folder of the receipt's templates; the first run makes them.
QString folderOfTemplates()
{
    const QString folder = dataFolder() + u'/' + folderName;
    provideTemplates(folder, { { headFile, firstHead }, { tendersFile, firstTenders }, { footFile, firstFoot } }, {});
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

// Begins where the one before ended, whoever printed it.
Values nextRun(Session &session)
{
    return session.database()
        .run(uR"(
            select coalesce(l.xlh, 0) + 1 as xlh, :shky as shky, coalesce(l.end_rq, '') as start_rq,
                   coalesce(l.end_time, '') as start_time, day_in(0) as end_rq,
                   to_char(now.time, 'hh24:mi:ss') as end_time, coalesce(l.taking, -1) as last,
                   takings_until() as taking
            from localtimestamp now(time)
            left join (select * from ls_pos_jkdysj order by xlh desc limit 1) l on true)"_s,
            { { u"shky"_s, session.user().name } })
        .first()
        .values();
}

// The one before, once more; empty when there is none.
Values lastRun(Session &session)
{
    const Rows last = session.database().run(uR"(
        select r.*, coalesce((select max(b.taking) from ls_pos_jkdysj b where b.xlh < r.xlh), -1) as last
        from ls_pos_jkdysj r order by r.xlh desc limit 1)"_s);
    return last.isEmpty() ? Values() : last.first().values();
}

void checkIsNext(Session &session, const Values &run)
{
    if (nextRun(session).value(u"xlh") != run.value(u"xlh"))
        throw Refused(u"另一台电脑刚才也打印了对账单，请以那一张为准，再重新打印这一张"_s);
}

void record(Session &session, const Values &run)
{
    session.database().run(u"insert into ls_pos_jkdysj (xlh, shky, start_rq, start_time, end_rq, end_time, taking) "
                           "values (:xlh, :shky, :start_rq, :start_time, :end_rq, :end_time, :taking)"_s,
        run);
}

void oneAfterTheOther(Session &session, const std::function<void()> &work)
{
    session.database().transaction([&] {
        session.database().run(u"lock table ls_pos_jkdysj in share row exclusive mode"_s);
        work();
    });
}

Report reportOf(Session &session, const Grid &tenders)
{
    Report report(session, ReportFolder{ folderName, u"xse810duizhang"_s });
    report.addRows(u"tenders"_s, tenders, u"收款对账单"_s);
    return report;
}

// The run, whose money it tells of, and from which tills.
RowSource headOf(Values run, const IniFile &settings, const Dataset &tenders)
{
    QSet<QString> tills;
    double sum = 0;
    for (int row = 0; row < tenders.count(); ++row) {
        for (const QString &till : tenders.textAt(row, u"sktid").split(u' '))
            tills += till;
        sum += tenders.valueAt(row, u"sshje").toDouble();
    }
    QStringList names = tills.values();
    names.sort();
    run.set({ { u"shop"_s, settings.value(u"系统控制", u"客户名称") }, { u"sktid"_s, names.join(u' ') },
        { u"sshje"_s, rounded(sum) } });
    return RowSource::of(QList<Values>{ run });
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
        text += toCodePage(day.key()) + "\r\n" + receiptBand(templateFile, Band::EachLine, RowSource::of(day.value()));
    return text;
}

} // namespace

void printReconciliation(QWidget *at, Session &session, const TakingsOf &takings)
{
    const Values next = nextRun(session), last = lastRun(session);
    const auto words = [&next](const QString &column) { return next.value(column).toString(); };
    const bool isAgain = takings(next).dataset()->isEmpty();
    if (isAgain && last.isEmpty())
        throw Refused(u"还没有收款，不用打印对账单"_s);
    if (isAgain
        && !ask(at,
            u"%1 %2 对账以后没有新的收款，要重新打印上一张对账单吗？"_s.arg(
                words(u"start_rq"_s), words(u"start_time"_s))))
        return;
    if (!isAgain)
        tell(at,
            u"开始打印收款对账单"_s
                + (last.isEmpty() ? u"。这是第一张，以前的收款都在内"_s
                                  : u"，从上次对账 %1 %2 起"_s.arg(words(u"start_rq"_s), words(u"start_time"_s))),
            Sign::Info);
    const QString folder = folderOfTemplates();
    const IniFile settings = tillSettings();
    if (settings.value(u"业务控制", u"使用万能打印", u"否"_s) == u"是") {
        if (isAgain)
            return void(reportOf(session, takings(last)).preview(at));
        const Values run = nextRun(session);
        if (reportOf(session, takings(run)).preview(at))
            oneAfterTheOther(session, [&] {
                checkIsNext(session, run);
                record(session, run);
            });
        return;
    }
    oneAfterTheOther(session, [&] { // what doesn't come onto paper comes onto the next one
        if (!isAgain)
            checkIsNext(session, next);
        const Values run = isAgain ? last : nextRun(session);
        const Dataset &tenders = *takings(run).dataset();
        const RowSource head = headOf(run, settings, tenders);
        const QString receipt = folder + u"/对账单最后一张小票.txt"_s;
        const QByteArray text = receiptBand(folder + u'/' + headFile, Band::Once, head)
            + byDay(folder + u'/' + tendersFile, tenders) + receiptBand(folder + u'/' + footFile, Band::Once, head);
        saveFile(receipt, text);
        CopyTextFile(receipt, settings.value(u"打印机"_s, u"端口"_s, u"Lpt1"_s));
        if (!isAgain)
            record(session, run);
    });
}

void designReconciliation(QWidget *at, Session &session, const TakingsOf &takings)
{
    folderOfTemplates();
    reportOf(session, takings(nextRun(session))).design(at);
}
