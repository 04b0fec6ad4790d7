// A purchase receipt of 500 lines, in a shop of 50,000 goods: opened, keyed into, saved.

#include "bench/BenchClient.h"
#include "bench/GoodsShop.h"
#include "client/documents/DocumentForm.h"
#include "client/documents/SaveRoute.h"
#include "platform/widgets/Grid.h"

#include <QAbstractItemView>
#include <QTest>

namespace {

class Yes : public Clerk
{
    void tell(const QString &, Sign, const QString &) override { }
    std::optional<bool> ask(const QString &, const Question &) override { return true; }
    QList<Values> choose(const PickList &, const Rows &) override { return {}; }
    bool choose(const ChooserKind &) override { return false; }
    std::optional<QString> write(
        const QString &, const QString &, const QString &, const std::function<void(const QString &)> &) override
    {
        return {};
    }
    QString sign() override { return {}; }
    QWidget *window() override { return nullptr; }
    void showHead(const QString &) override { }
    void showColumn(const QString &) override { }
};

} // namespace

int main(int argc, char **argv)
{
    const BenchApplication application(argc, argv);
    const GoodsShop shop;
    User buyer;
    buyer.name = u"陆子安"_s;
    buyer.department = u"采购部"_s;
    BenchClient client(shop.connection(), buyer);
    Database &database = client.database;
    const auto bare = [&](const QString &sql) { return measured([&](int) { database.run(sql); }); };

    database.run(u"update spkfk set is_gsp = '否', businessscope = '化学药', spid = spid"_s);
    database.run(uR"(
        insert into tmp_dj_JHA120 (gzid, dj_sn, dj_sort, clientid, RowGuid, spid, spbh, spmch, shl, hshj, hsje, je, dj, pihao, baozhiqi, sxrq, hw, huowname)
        select 'old', i, i, '%1', 'r' || i, g.spid, g.spbh, g.spmch, 2, 8, 16, 16, 8, 'P', '2026-01-01', '2039-12', 'HWI00000002', '常温库'
        from (select *, row_number() over (order by spid) as i from spkfk where spid like 'B%') g where i <= 500)"_s
                     .arg(client.session.clientId()));

    std::unique_ptr<Tdj_design_frm> form;
    const double opened = measured([&](int) {
        form = std::make_unique<Tdj_design_frm>(client.session, u"120"_s);
        form->resize(1170, 626);
        form->show();
        form->repaint();
    });
    report(u"open the window, with 500 lines"_s, opened,
        bare(u"select * from tmp_dj_JHA120 where gzid = '%1' order by gzid, dj_sn"_s.arg(form->document().id())));

    OpenDocument &document = form->document();
    const Rows partner = database.run(u"select * from mchk where danwbh = '01010001'"_s);
    document.head().set(partner.first().values());
    document.head().set({ { u"hw"_s, u"HWI00000002"_s }, { u"huowname"_s, u"常温库"_s } });
    auto *const grid = form->findChild<QWidget *>(u"DBGridEh1"_s);
    auto *const cells = static_cast<Grid *>(grid)->view();
    form->activateWindow();
    cells->setFocus();
    const auto key = [&](const QString &text) {
        for (const QChar letter : text)
            QTest::sendKeyEvent(QTest::Click, form->windowHandle(), Qt::Key_unknown, QString(letter), Qt::NoModifier);
        QTest::keyClick(form->windowHandle(), Qt::Key_Return);
        QTest::qWait(0); // paints
    };
    const double quantity = measured([&](int round) {
        document.lines().moveTo(200 + round);
        static_cast<Grid *>(grid)->setCurrentField(u"shl"_s);
        key(u"3"_s);
    });
    report(u"type a quantity"_s, quantity,
        bare(
            u"select * from SPBill_Verify_BillField(djlxbs => '120', fieldname => 'shl', dzyid => '', gzid => '%1', shl => 3)"_s
                .arg(document.id())));
    const double price = measured([&](int) {
        static_cast<Grid *>(grid)->setCurrentField(u"hshj"_s);
        key(QString::number(8 + document.lines().currentRow() / 1000.0)); // on to the next line, so this one is stored
    });
    report(u"type a price, store the line"_s, price,
        bare(u"update tmp_dj_JHA120 set shl = shl + 1 where gzid = '%1' and dj_sn = 7"_s.arg(document.id())));

    Yes clerk;
    const double saved = timed([&] { SaveRoute(document, clerk).save(); });
    QTextStream(stdout) << u"save 500 lines"_s.leftJustified(44) << QString::number(saved, 'f', 0).rightJustified(8)
                        << " ms\n";
    return 0;
}
