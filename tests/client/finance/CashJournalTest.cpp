/*
 * Enters money by keys and clicks in the window of the cash accounts and compares the result with
 * the database. The steps build on each other: 100.46 comes in, 40 goes to the bank, a transfer
 * that would overdraw the bank is given up, and 70 is paid although the cash doesn't suffice.
 * Changing one amount therefore changes the warnings and balances expected after it. In the end an
 * account is deleted, and its entries must still name it.
 */
#include "client/finance/CashJournal.h"
#include "client/finance/Finance.h"
#include "client/query/QueryWindow.h"
#include "platform/widgets/Grid.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>

// Money comes in, goes on to another account and out again; the balances are the sums of their entries.
class CashJournalTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets shop{ registerFinance };

private slots:
    void entries()
    {
        TCW_LiuShuiZhang_Frm window(shop.session);
        window.resize(1170, 603);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        // Presses the first button whose text contains the caption. QFAIL leaves only this lambda:
        // the test is marked as failed, but its caller goes on.
        const auto click = [](QWidget *in, const QString &caption) {
            for (QPushButton *const button : in->findChildren<QPushButton *>())
                if (button->text().contains(caption))
                    return button->click();
            QFAIL(qPrintable(caption));
        };
        // All of this runs while the click on 现金 further down waits for the account's dialog, so
        // the entries are complete when that click returns.
        const Answer account(u"帐户录入"_s, [&] {
            QWidget *const dialog = QApplication::activeModalWidget();
            // Fills in the form that is open: the first value goes where the cursor stands, the
            // amount to the field with that object name. Selecting its text first makes the typed
            // amount replace what is there. Alt+Z saves, and the wait gives the form time to
            // close.
            const auto fill = [](const QString &first, const QString &amount) {
                type(first);
                press(u"Return"_s);
                QWidget *const form = QApplication::activeModalWidget();
                for (QLineEdit *const line : form->findChildren<QLineEdit *>())
                    if (line->objectName() == u"amount") {
                        line->setFocus();
                        line->selectAll();
                    }
                type(amount);
                picture(form, u"cash-entry"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            };
            {
                // The amount has three decimals on purpose: 100.455 is kept as 100.46, and the
                // later balances count on that. The form comes first and the message after it, but
                // both must be expected before the click.
                const Answer stored(u"存盘完成！"_s),
                    income(u"财务收入单(新增)"_s, [&] { fill(u"房东"_s, u"100.455"_s); });
                click(dialog, u"收入"_s);
            }
            {
                // Cash falls from 100.46 to 60.46 and the bank rises from 0 to 40.00. One transfer
                // makes two entries, one in each account.
                const Answer stored(u"存盘完成！"_s),
                    moved(u"财务平调单(新增)"_s, [&] { fill(u"银行存款"_s, u"40"_s); });
                click(dialog, u"平调"_s);
            }
            {
                // A negative transfer takes money back from the bank: 40.00 - 41 = -1.00. Esc
                // declines the warning, so the form stays open with unsaved input, and leaving it
                // asks once more. No entry is made; the next one gets number 5, right after 4.
                const Answer less(u"帐户“银行存款”里只有 40.00 元，保存后余额是 -1.00 元"_s, u"Esc"_s),
                    back(u"财务平调单(新增)"_s, [&] {
                        fill(u"银行存款"_s, u"-41"_s);
                        const Answer left(u"没有保存"_s, u"Y"_s);
                        press(u"Esc"_s);
                    });
                click(dialog, u"平调"_s);
            }
            {
                // 60.46 - 70 = -9.54. Here the warning is confirmed, and an account may go below
                // zero.
                const Answer stored(u"存盘完成！"_s),
                    more(u"帐户“现金”里只有 60.46 元，保存后余额是 -9.54 元"_s, u"Alt+Y"_s),
                    expense(u"财务支出单(新增)"_s, [&] { fill(u"房东"_s, u"70"_s); });
                click(dialog, u"支出"_s);
            }
            {
                const Answer today(u"当日流水帐明细查询"_s, [] {
                    QWidget *const query = QApplication::activeModalWidget();
                    // True once no query window inside the dialog is still reading. It is asked
                    // again and again, since the reading goes on in the background.
                    const auto isRead = [query] {
                        const QList<QWidget *> parts = query->findChildren<QWidget *>();
                        return std::ranges::none_of(parts, [](const QWidget *each) {
                            const auto *const window = dynamic_cast<const QueryWindow *>(each);
                            return window && window->isBusy();
                        });
                    };
                    QTRY_VERIFY(isRead()); // or Esc only stops it
                    const QList<QLabel *> labels = query->findChildren<QLabel *>();
                    QVERIFY(std::ranges::any_of(
                        labels, [](const QLabel *label) { return label->text().contains(u"100.46"_s); }));
                    picture(query, u"cash-today"_s);
                    press(u"Escape"_s);
                });
                click(dialog, u"当日查询"_s);
            }
            picture(dialog, u"cash-account"_s);
            press(u"Escape"_s);
        });
        click(&window, u"现金"_s);
        // The balances kept with the accounts: 100.46 - 40 - 70 = -9.54 and 40.00.
        QCOMPARE(
            shop.value(
                u"select string_agg(AccountName || je::numeric(14, 2), ' ' order by AccountIndex) from lsz_account"_s),
            u"现金-9.54 银行存款40.00"_s);
        // MoneySum is the balance of the entry's account after that entry, not its amount: 60.46
        // after the transfer, -9.54 after the expense.
        QCOMPARE(
            shop.value(
                u"select string_agg(MoneyIndex || MoneyUser || MoneySum, ' ' order by MoneyIndex) from lsz_moneytable"_s),
            u"2房东100.46 3调出-->银行存款60.46 4现金-->调入40.00 5房东-9.54"_s);
        picture(&window, u"cash-accounts"_s);
        auto *const pages = window.findChild<QTabWidget *>();
        pages->setCurrentIndex(1);
        QTest::qWait(300);
        picture(&window, u"cash-query"_s);
        pages->setCurrentIndex(2);
        picture(&window, u"cash-lists"_s);

        // The entries of an account that is gone still say whose they were.
        shop.shop.database().run(u"update lsz_account set je = 0 where AccountName = '银行存款'"_s);
        // The third page holds the list of accounts. Should the bank not be in it, value(0) gives
        // a null item and nothing is selected.
        auto *const accounts = pages->currentWidget()->findChild<QListWidget *>();
        accounts->setCurrentItem(accounts->findItems(u"银行存款"_s, Qt::MatchExactly).value(0));
        const Answer sure(u"您确定要删除吗"_s, u"Y"_s), gone(u"已经删除"_s);
        click(accounts->parentWidget(), u"删除"_s);
        Dataset entries(shop.shop.database());
        // Entry 4 is the bank's half of the transfer. Its account is gone, yet the query still
        // gives the name, marked as deleted.
        entries.open(cashEntries(u"m.MoneyIndex = 4"_s).statement);
        QCOMPARE(entries.text(u"AccountName"), u"银行存款(已删除)"_s);
    }
};

QTEST_MAIN(CashJournalTest)
#include "CashJournalTest.moc"
