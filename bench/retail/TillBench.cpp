// The till in a shop with a year of business behind it: an article scanned, a bill of ten lines paid until the next one
// can begin.
//   TillBench SERVER DATABASE    a copy of the starter shop that bench/shop.sql has filled

#include "bench/BenchClient.h"
#include "bench/Measure.h"
#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/till/TillWindow.h"
#include "client/shell/Modules.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTimer>

namespace {

constexpr int linesOfABill = 10;
constexpr int bills = 25;

QString article()
{
    static int last = int(QRandomGenerator::global()->bounded(50000)); // each run sells others, or they run out
    last += 997;
    return u"88"_s + QString::number(1 + last % 50000).rightJustified(6, u'0');
}

// What a scan needs of the server, and nothing around it.
void scanBare(Database &database, const QString &serial, int line)
{
    const Values code{ { u"code"_s, article() } };
    const Rows goods = database.run(u"select * from SPRetail_SelectInfo('spbh', :code, fdbs => 'WWW')"_s, code);
    Values found{ { u"lshh"_s, serial }, { u"plh"_s, line } };
    found.set(goods.first().values());
    const Rows batch = database.run(
        u"select GuidPiCi, hw, pihao, sxrq from SPRetail_SelectInfo('pihao', '', :spid, fdbs => 'WWW')"_s, found);
    found.set(batch.first().values());
    database.run(u"select * from SBP_ls_dj_field_verify(:lshh, '810', 'XSL', 'LSA', 'WWW', 'A', 'shl', :spid, "
                 u":GuidPiCi, cast(:plh as integer), 1, "
                 "cast(:lshj as numeric), cast(:lshj as numeric), :hw, :pihao, '')"_s,
        found);
    found.set(u"chbdj"_s,
        database
            .run(u"select h.chbdj from Store_pihao_pici b join hwsp h using (spid, hw) where b.GuidPiCi = :GuidPiCi"_s,
                found)
            .first()
            .number(u"chbdj"));
    database.run(
        u"insert into tmp_pos_mxls (lshh, plh, spid, spbh, spmch, shl, dj, lshj, sshje, ysje, shlv, hw, GuidPiCi, "
        u"pihao, chbdj) "
        "values (:lshh, :plh, :spid, :spbh, :spmch, 1, :lshj, :lshj, :lshj, :lshj, :shlv, :hw, :GuidPiCi, :pihao, :chbdj)"_s,
        found);
}

// With the keys that a cashier presses, from F12 on.
void payCash(BillScreen &till)
{
    QTimer::singleShot(0, &till, [] {
        QWidget *const checkout = QApplication::activeModalWidget();
        for (const int key : { Qt::Key_1, Qt::Key_Return, Qt::Key_Return, Qt::Key_Return }) {
            QKeyEvent press(QEvent::KeyPress, key, {}, key == Qt::Key_1 ? u"1"_s : QString());
            QApplication::sendEvent(checkout->focusWidget(), &press);
            QApplication::processEvents();
        }
    });
    till.finish();
    QApplication::processEvents();
}

} // namespace

int main(int argc, char **argv)
{
    const QTemporaryDir folder;
    qputenv("XDG_DATA_HOME", folder.path().toUtf8());
    const BenchApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 3)
        qFatal("TillBench SERVER DATABASE");
    User cashier;
    cashier.id = u"ZYI00000009"_s;
    cashier.name = u"尹小满"_s;
    cashier.team = u"早班"_s;
    BenchClient client(shopAt(arguments.at(1), arguments.at(2)), cashier);
    Database &database = client.database;
    Session &session = client.session;

    IniFile devices(readTillSettings(session, {}).folder + u"/POSdevice.INI"_s);
    devices.set(u"业务控制"_s, u"打印小票"_s, u"否"_s);
    devices.save();
    TLs_Pos_Frm till(session, ModuleCall{ .function = u"Ls_Pos"_s, .caption = {}, .parameter = u"810"_s });
    till.resize(1366, 603);
    till.show();
    QApplication::processEvents();
    auto *const field = till.findChild<QLineEdit *>(u"spbh"_s);
    field->setFocus(); // where a cashier has the cursor
    QApplication::processEvents();
    const auto scan = [&] {
        field->setText(article());
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QApplication::sendEvent(field, &enter);
        QApplication::processEvents(); // paints
    };
    const auto newBill = [&] {
        return database.run(u"select lshh_new from SBP_ls_rq_LoginInitializeBill('810', 'XSL', 'LSB', 'WWW')"_s)
            .first()
            .text(u"lshh_new");
    };

    // Ours and the bare statements take turns, so that other work on the machine counts for both.
    BillHead &head = till.head();
    const auto trips = [&](const std::function<void()> &work) {
        const int before = database.roundTrips();
        work();
        return database.roundTrips() - before;
    };
    QList<double> scans, bareScans, payments, barePayments;
    int tripsOfAScan = 0; // at most
    scan();
    QString next = newBill();
    for (int round = 0; round < bills; ++round) {
        const Values bill{ { u"lshh"_s, next } };
        for (int line = 1; line <= linesOfABill; ++line) {
            if (till.lines().totals().count < linesOfABill)
                scans += timed([&] { tripsOfAScan = std::max(tripsOfAScan, trips(scan)); });
            bareScans += timed([&] { scanBare(database, bill.value(u"lshh").toString(), line); });
        }
        till.lines().dropUnfinished();
        payments += timed([&] {
            head.store();
            PayableBill bill(database, head.serial());
            Tenders cash(bill.tenders, till.lines().totals().listed, till.lines().totals().paid);
            cash.choose(u"现金"_s);
            cash.settle();
            BillPosting(session, bill).post(cash);
            till.lines().open(head.next().last());
        });
        barePayments += timed([&] {
            database.run(
                u"update tmp_pos_mast m set sshje = s.sum from (select sum(sshje) from tmp_pos_mxls where lshh = :lshh) s where lshh = :lshh"_s,
                bill);
            database.run(
                u"update tmp_pos_jels j set sshje = m.sshje, shkje = m.sshje from tmp_pos_mast m where m.lshh = j.lshh and j.lshh = :lshh and RowID = 1"_s,
                bill);
            database.transaction([&] {
                database.run(u"select SBP_ls_rq_check(:lshh, 'LSB', '810')"_s, bill);
                database.run(u"select SBP_ls_rq_submit(:lshh, 'LSB', '', '810', '', 'WWW')"_s, bill);
                database.run(u"select SBP_ls_rq_cjkc_new('810', :lshh, 'LSB', 'WWW')"_s, bill);
            });
            next = newBill();
        });
    }
    report(u"scan an article until its line shows"_s, middle(scans), middle(bareScans));
    report(u"pay a bill of ten lines until the next one is open"_s, middle(payments), middle(barePayments));
    reportTrips(u"scan an article"_s, tripsOfAScan);
    for (int line = 0; line < linesOfABill; ++line)
        scan();
    reportTrips(u"pay ten lines, from F12 to the next bill"_s, trips([&] { payCash(till); }));
    return 0;
}
