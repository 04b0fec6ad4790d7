#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipStation.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Grid.h"
#include "tests/client/retail/FarTill.h"

namespace {

const QString article = u"01020001"_s;

// What a person would count: goods, money, cards, debts, papers.
const QString counted = uR"(
    select 'stock of ' || spbh as what, kcshl as number from spkfjc join spkfk using (spid)
    union all select 'book ' || jsfsmch, bqye from zhbuzl where kind in ('cash', 'card', 'points', 'credit')
    union all select 'money on ' || CardCode, ye from Base_Info_Card
    union all select 'points on ' || CardCode, jifen from Base_Info_Card
    union all select 'debts', sum(qianzhje) from qianzhz
    union all select 'bills', count(*) from sold_bills
    union all select 'money taken', sum(sshje) from sold_bills
    union all select 'bills that know their offers', count(cuxiao) from sold_bills
    union all select 'money of slips', sum(sshje) from tmp_pos_mast_hj
    union all select 'bills put aside', count(*) from gz_pos_mast
    union all select 'prescriptions filled', count(*) from GSP_ChuFang_hz where is_zx = '是')"_s;

} // namespace

// Wherever the server goes, and whether it has heard the last question or not: who goes on as people do has in the end
// what he would have had otherwise.
class LostServerTest : public QObject, OpenTill
{
    Q_OBJECT

    using Counts = QMap<QString, double>;

    std::unique_ptr<FarTill> far;
    std::vector<std::unique_ptr<QWidget>> windows;
    QStringList ways; // to pay
    QStringList said;

    Counts count()
    {
        Counts counts;
        for (const Rows rows = shop.database().run(counted); const Rows::Row row : rows)
            counts[row.text(u"what")] = row.number(u"number");
        return counts;
    }

    static QWidget *dialog() { return QApplication::activeModalWidget(); }

    // Keys are for the box that she sees.
    static void pressIn(const QWidget *box, const QString &keys)
    {
        for (const QString &key : keys.split(u", "_s))
            if (dialog() == box)
                press(key);
    }

    // The server is back when she has read that it is away.
    void answer()
    {
        const QWidget *const box = dialog();
        const QString text = box->accessibleDescription().isEmpty() ? box->windowTitle() : box->accessibleDescription();
        said += text;
        far->line->mend();
        if (text == u"收款结帐") {
            for (const QString &way : std::as_const(ways)) {
                pressIn(box, u"F6"_s);
                if (dialog() == box)
                    type(way);
                pressIn(box, u"Return, Return"_s);
            }
            pressIn(box, u"Return, Return"_s); // once more, when she was told something
        } else if (text == u"零售退货选择") {
            pressIn(box, u"Space"_s);
        } else if (text == u"储值卡管理" || text == u"积分兑现管理") {
            type(text == u"储值卡管理" ? u"7WWW00002"_s : u"6WWW00002"_s);
            pressIn(box, u"Return"_s);
        }
        pressIn(box, u"Return, Return, Esc, Esc"_s);
    }

    template <class Window> Window *show(Window *window)
    {
        windows.emplace_back(window);
        window->resize(1366, 603);
        turnTo(*window);
        return window;
    }
    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        QTest::qWait(0);
        window.setFocus();
    }

    // She does it again as long as she sees that it isn't done.
    void until(const std::function<bool()> &isDone, const std::function<void()> &work)
    {
        for (int i = 0; i < 4 && !isDone(); ++i) {
            work();
            QTest::qWait(10);
            far->line->mend();
        }
    }

    static int shown(BillScreen &screen) // also an article that couldn't be stored
    {
        const Dataset &rows = screen.lines().rows();
        int count = 0;
        for (int row = 0; row < rows.count(); ++row)
            count += !rows.textAt(row, u"spid").isEmpty();
        return count;
    }
    void sellAt(BillScreen &screen)
    {
        turnTo(screen);
        until([&] { return shown(screen) > 0; }, [this] { scan(article); });
        until([&] { return shown(screen) == 0; }, [] { press(u"F12"_s); });
    }

    const Dataset &list(QWidget &window, QStringView column)
    {
        for (QWidget *const each : window.findChildren<QWidget *>())
            if (const auto *const grid = dynamic_cast<Grid *>(each))
                for (const auto &known : grid->dataset()->columns())
                    if (known.name.compare(column, Qt::CaseInsensitive) == 0)
                        return *grid->dataset();
        qFatal("no such list");
    }

    // --- what people do ---

    std::function<void()> atTheTill()
    {
        far->cashier->open();
        return [this] { sellAt(*far->cashier->till); };
    }

    // What the doctor wants is put aside and taken up again.
    std::function<void()> withPrescriptions()
    {
        far->cashier->open();
        return [this] {
            BillScreen &till = *far->cashier->till;
            const QString number = value(u"select 'CFD' || 1000 + count(*) from GSP_ChuFang_hz"_s);
            shop.database().run(u"insert into GSP_ChuFang_hz (djbh, rq) values ('%1', '2026-12-31')"_s.arg(number));
            shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                                "select '%1', 1, spid, 2, lshj from spkfk where spbh = '01010001'"_s.arg(number));
            const auto hasGoods = [&] { return shown(till) > 0; };
            const auto isEmpty = [&] { return shown(till) == 0; };
            turnTo(till);
            until(hasGoods, [] { press(u"Ctrl+L"_s); });
            until(isEmpty, [] { press(u"F10"_s); });
            until(hasGoods, [] { press(u"F10"_s); });
            until(isEmpty, [] { press(u"F12"_s); });
        };
    }

    std::function<void()> withSlips()
    {
        auto *const station = show(new TLs_pos_huajia(far->cashier->session,
            ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s }));
        auto *const payment = show(new TLs_huajia_jiesuan(far->cashier->session));
        return [=, this] {
            sellAt(*station);
            const QString slip = value(u"select max(xiaoph) from tmp_pos_mast_hj"_s);
            const Dataset &slips = list(*payment, u"is_zx");
            turnTo(*payment);
            press(u"Alt+R"_s);
            const auto isPaid = [&] {
                for (int row = 0; row < slips.count(); ++row)
                    if (slips.textAt(row, u"xiaoph") == slip)
                        return false;
                return true;
            };
            until([&] { return !isPaid(); }, [] { press(u"Alt+R"_s); });
            until(isPaid, [&] {
                payment->setFocus();
                press(u"Ctrl+A"_s);
                type(slip.right(4));
                press(u"Return, Return"_s);
            });
        };
    }

    // One piece of many comes back.
    std::function<void()> withRefunds()
    {
        const QString sale = value(u"select right(xiaoph, 4) from retmast where sshje > 1000"_s);
        auto *const window = show(new TFrmLs_pos_refund(far->cashier->session));
        return [=, this] {
            const Dataset &lines = list(*window, u"yshl");
            until([&] { return !lines.isEmpty(); },
                [&] {
                    window->setFocus();
                    press(u"Ctrl+A"_s);
                    type(sale);
                    press(u"Return"_s);
                    QTest::qWait(10);
                    press(u"Return"_s);
                });
            until([&] { return lines.isEmpty(); },
                [] {
                    press(u"F2, 1, Return"_s);
                    press(u"Alt+R"_s);
                });
        };
    }

    using Story = std::function<void()> (LostServerTest::*)();

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        mayReturn();
        open();
        scan(article);
        {
            const Answer few(u"库存不足"_s);
            press(u"Up, 8, 0, Return"_s);
            QTest::qWait(20);
        }
        payCash();
        till.reset();
        setUp(u"启用商品促销"_s, u"是"_s);
        shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxksrq, cxjsrq) "
            "select 'CX1', 1, spid, 1, 16, '2000-01-01', '2099-12-31' from spkfk where spbh = '01020001'"_s);
        setUp(u"启用满一定金额优惠促销"_s, u"是"_s);
        shop.database().run(u"insert into Retail_Promotion_MeetMoney (youxj, PromotionName, MeetMoney, SubtractMoney) "
                            "values (1, '满10减1', 10, 1)"_s);
        shop.database().run(
            u"select move_card_money('X', '7WWW00002', 0, 10000, '', '', 'WWW'), "
            "move_card(CardID, 'X', '积分', jifen => 1000000) from Base_Info_Card where CardCode = '6WWW00002'"_s);
    }

    void everywhere_data()
    {
        QTest::addColumn<Story>("story");
        QTest::addColumn<QStringList>("ways");
        const QString cash = u"现金"_s, card = u"储值卡"_s, points = u"积分兑现"_s;
        QTest::newRow("sale") << &LostServerTest::atTheTill << QStringList{ cash };
        QTest::newRow("sale by card, rather than with points")
            << &LostServerTest::atTheTill << QStringList{ points, card };
        QTest::newRow("prescription") << &LostServerTest::withPrescriptions << QStringList{ cash };
        QTest::newRow("slip") << &LostServerTest::withSlips << QStringList{ cash };
        QTest::newRow("refund") << &LostServerTest::withRefunds << QStringList{ cash };
    }
    void everywhere()
    {
        QFETCH(Story, story);
        QFETCH(QStringList, ways);
        this->ways = ways;
        windows.clear();
        till.reset();
        far.reset();
        far = std::make_unique<FarTill>(shop.connection(), folder.path(), false);
        Answer all({}, [this] { answer(); });
        all.isForAll = true;
        all.mustBeAsked = false;
        const std::function<void()> play = (this->*story)();
        const auto result = [&] {
            said.clear();
            const Counts before = count();
            play();
            far->line->mend();
            QString changes;
            const Counts after = count();
            for (auto each = after.cbegin(); each != after.cend(); ++each)
                if (const double change = rounded(*each - before.value(each.key())); change != 0)
                    changes += u"%1: %2\n"_s.arg(each.key()).arg(change);
            return changes + faults();
        };
        const QString right = result();
        QVERIFY(!right.isEmpty());
        for (int question = 1; question < 100; ++question)
            for (const bool isAnswered : { false, true }) {
                far->line->cutAt(question, isAnswered, isAnswered); // once it is back at once
                const QString is = result();
                if (!far->line->hasBeenCut())
                    return;
                QVERIFY2(is == right,
                    qPrintable(u"%1question %2:\n%3%4"_s.arg(isAnswered ? u"answered "_s : QString())
                                   .arg(question)
                                   .arg(is, said.join(u'\n'))));
            }
    }
};

QTEST_MAIN(LostServerTest)
#include "LostServerTest.moc"
