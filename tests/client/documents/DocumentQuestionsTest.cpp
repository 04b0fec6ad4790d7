#include "platform/data/IniFile.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"

using namespace Qt::StringLiterals;

// A server that is far away, or behind a wireless line, takes its time for each question: with more lines there aren't
// more of them.
class DocumentQuestionsTest : public QObject
{
    Q_OBJECT

private slots:
    void withAFewAndWithMany()
    {
        TestShop shop;
        IniFile ini{ {} };
        Session session{ shop.database(), ini };
        User user;
        user.name = u"陆子安"_s;
        user.department = u"销售部"_s;
        session.setUser(user);
        shop.database().runTogether({ { u"update Store_pihao_pici set shl = shl + 1000"_s },
            { u"update hwsp set hwshl = hwshl + 1000"_s }, { u"update spkfjc set kcshl = kcshl + 1000"_s } });

        QStringList tooMany;
        for (const int count : { 3, 200 }) { // with the first one it gets to know the lists
            const auto step = [&](const QString &name, int most, const std::function<void()> &work) {
                const int before = shop.database().roundTrips();
                work();
                if (const int trips = shop.database().roundTrips() - before; trips > most && count > 3)
                    tooMany += u"%1, %2 lines: %3"_s.arg(name).arg(count).arg(trips);
            };
            std::optional<KeyedDocument> sale;
            step(u"begin"_s, 5, [&] { sale.emplace(session, u"220"_s); });
            Dataset &lines = sale->document.lines();
            sale->clerk.written = u"90"_s; // percent
            step(u"choose the customer"_s, 4, [&] { sale->type(u"danwbh"_s, u"01010001"_s); });
            sale->type(u"huowname"_s, u"常温库"_s);
            step(u"type an article"_s, 3, [&] {
                lines.append();
                sale->typeCell(u"spbh"_s, u"01020001"_s);
            });
            step(u"type its quantity"_s, 2, [&] { sale->typeCell(u"shl"_s, QString::number(count)); });
            step(u"store its line"_s, 3, [&] { lines.post(); });
            step(u"make a line of each piece"_s, 7, [&] { sale->lines.splitCurrent(); });
            QCOMPARE(lines.count(), count);
            QCOMPARE(sale->document.totals().value(u"shl").toInt(), count);
            step(u"discount one article"_s, 4, [&] { sale->lines.discount(LineEntry::Goods::Current); });
            step(u"discount all"_s, 4, [&] { sale->lines.discount(LineEntry::Goods::All); });
            step(u"copy a line"_s, 3, [&] { sale->lines.copyCurrent(); });
            step(u"remove it"_s, 4, [&] { lines.remove(); });
            step(u"choose another customer"_s, 4, [&] { sale->type(u"danwbh"_s, u"01010002"_s); });
            step(u"save"_s, 9, [&] { sale->save(); });

            sale.emplace(session, u"212"_s);
            sale->type(u"danwbh"_s, u"01010001"_s);
            sale->type(u"huowname"_s, u"常温库"_s);
            sale->clerk.several = std::min(count, 40);
            sale->clerk.answer = false; // a low price stops nothing
            step(u"choose many articles"_s, 7, [&] {
                sale->document.lines().append();
                sale->lines.chooseAgain(u"spbh"_s);
            });
            QCOMPARE(sale->document.lines().count(), sale->clerk.several);
            sale->document.discard();
        }
        QVERIFY2(tooMany.isEmpty(), qPrintable(tooMany.join(u'\n')));
    }
};

QTEST_MAIN(DocumentQuestionsTest)
#include "DocumentQuestionsTest.moc"
