/*
 * Plays random lives of a shop and looks for the first step after which its goods, money and books
 * disagree. A seed is turned into a list of steps by planned, live plays the list on a fresh Shop
 * until a difference shows, and shortened leaves steps out while one remains. Each step carries
 * its own number for the dice, so a list can be played again, whole or in part. What was done and
 * refused is added up over the lives and printed at the end.
 */
#include "client/documents/commands/Commands.h"
#include "tests/client/world/Shop.h"

#include <QDeadlineTimer>
#include <QRegularExpression>

namespace {

// Refusals for one reason count together.
QString withoutDetails(QString text)
{
    // Quoted text and numbers, along with capitals directly before them, give way to one mark:
    // "JHA0012 is closed" is counted as "… is closed". Only the first line of a refusal is kept.
    static const QRegularExpression details(u"“.*?”|[A-Z]*[0-9][0-9.]*"_s);
    return text.section(u'\n', 0, 0).replace(details, u"…"_s);
}

struct Step
{
    const Kind *kind = nullptr;
    quint32 luck = 0;
};

struct Tally
{
    int done = 0;
    QMap<QString, int> refused; // by what was said
};

struct Life
{
    QString difference; // where it ended
    // Includes the step that brought the difference, so first(steps) ends with that step.
    qsizetype steps = 0;
    QMap<QString, Tally> tally;
};

// Of a way that was found before, as it was printed.
QList<Step> told(const QStringList &way)
{
    // The braced list copies the QLists, but the copies share their data with the originals, so
    // the pointers outlive the loop. A name that fits no kind adds no step.
    QList<Step> steps;
    for (const QString &step : way)
        for (const QList<Kind> &kinds : { selling, refunding, documents, counting, money, prescribing, chain })
            for (const Kind &kind : kinds)
                if (QLatin1StringView(kind.name) == step.section(u' ', 0, -2).trimmed())
                    steps += { &kind, step.section(u' ', -1).toUInt() };
    return steps;
}

QList<Step> planned(int count, quint32 seed)
{
    // Count and seed play no part when a way is given.
    if (const QString way = qEnvironmentVariable("STEPS"); !way.isEmpty())
        return told(way.split(u','));
    // Seed 3 gives a chain, seed 4 a busy shop, seed 5 neither.
    const bool isChain = seed % 3 == 0, isBusy = seed % 3 == 1; // so that nobody has time for anything but customers
    // A kind lies in the hat as many times as its often says. With often 3, a document has three
    // lots in an ordinary life, none in a busy one and six in a chain.
    QList<const Kind *> hat;
    for (const QList<Kind> &kinds : { selling, refunding, prescribing, money })
        for (const Kind &kind : kinds)
            hat += QList<const Kind *>(kind.often, &kind);
    for (const QList<Kind> &kinds : { documents, counting })
        for (const Kind &kind : kinds)
            hat += QList<const Kind *>(isBusy ? 0 : kind.often, &kind);
    for (const QList<Kind> &kinds : { chain, documents }) // who has another shop writes more
        for (const Kind &kind : kinds)
            hat += QList<const Kind *>(isChain ? kind.often : 0, &kind);
    QRandomGenerator numbers(seed);
    QList<Step> steps;
    if (isChain)
        steps += { &chain.first(), 0 };
    // Braces are evaluated from left to right, so one seed draws the same kinds and luck each
    // time.
    while (steps.size() < count)
        steps += { hat.at(numbers.bounded(int(hat.size()))), numbers.generate() };
    if (isChain)
        steps.last().kind = &chain.last();
    return steps;
}

Life live(const QList<Step> &steps, const QStringList &look = {})
{
    Shop shop;
    Life life;
    for (const Step &step : steps) {
        ++life.steps;
        Tally &tally = life.tally[QString::fromLatin1(step.kind->name)];
        try {
            // The throws depend on this step's number alone. Leaving out other steps doesn't
            // reseed it.
            Dice dice(step.luck);
            tally.done += step.kind->happens(shop.branch && dice.oneIn(2) ? *shop.branch : shop, dice);
        } catch (const Refused &refused) {
            // A refusal alone doesn't end the life, but a database fault or a Difference does.
            ++tally.refused[withoutDetails(refused.text)];
            if (refused.text.contains(u"收款员不能为空"_s)) // nobody has taken her away
                life.difference = u"\n    the till has lost its bill"_s;
        } catch (const DatabaseFault &fault) {
            life.difference = u"\n    "_s + fault.details;
        } catch (const Difference &difference) {
            life.difference = u"\n    "_s + difference.text;
        }
        for (Shop *const each : { &shop, shop.other }) {
            if (each && life.difference.isEmpty())
                life.difference = each->difference() + each->doubled();
            // In 150 steps this runs after 50, 100 and 150. Checking after the last step gives
            // short lists their turn, too.
            if (each && life.difference.isEmpty() && (life.steps % 50 == 0 || life.steps == steps.size()))
                life.difference = each->brokenBooks() + each->wrongCosts();
        }
        if (!life.difference.isEmpty())
            break;
    }
    for (const QString &table : look)
        for (const Rows::Row row :
            shop.own.shop.database().run(u"select cast(t as text) as row from %1 t"_s.arg(table)))
            qInfo("%s: %s", qPrintable(table), qPrintable(row.text(u"row")));
    return life;
}

// Leaves steps out as long as a difference stays, for two minutes.
QList<Step> shortened(QList<Step> steps)
{
    const QDeadlineTimer end(120000);
    // A hundred steps are tried in parts of 50, 25, 12, 6, 3 and 1, each size from the end
    // backwards.
    for (qsizetype part = steps.size() / 2; part > 0; part /= 2)
        for (qsizetype from = steps.size() - part; from >= 0 && !end.hasExpired(); from -= part) {
            QList<Step> fewer = steps;
            fewer.remove(from, part);
            // Any difference will do, even if it reads otherwise than the first. Steps after it
            // are cut off.
            if (const Life life = live(fewer); !life.difference.isEmpty())
                steps = fewer.first(life.steps);
        }
    return steps;
}

} // namespace

class ShelfAndDrawerTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerDocumentCommands();
    }

    void life_data()
    {
        QTest::addColumn<quint32>("seed");
        // With neither variable set, seeds 0, 1 and 2 are lived: a chain, a busy shop and an
        // ordinary one.
        const quint32 first = qEnvironmentVariableIntValue("SEED"), lives = qEnvironmentVariableIntValue("LIVES");
        for (quint32 seed = first; seed < first + (lives ? lives : 3); ++seed)
            QTest::addRow("%u", seed) << seed;
    }
    void life()
    {
        QFETCH(quint32, seed);
        const Life life = live(planned(150, seed));
        m_steps += life.steps;
        for (auto each = life.tally.cbegin(); each != life.tally.cend(); ++each) {
            Tally &all = m_tally[each.key()];
            all.done += each->done;
            for (auto text = each->refused.cbegin(); text != each->refused.cend(); ++text)
                all.refused[text.key()] += text.value();
        }
        if (life.difference.isEmpty())
            return;
        const QList<Step> steps = planned(150, seed).first(life.steps);
        qInfo("seed %u, step %lld, %s:%s", seed, life.steps, steps.last().kind->name, qPrintable(life.difference));
        const QList<Step> shortest = shortened(steps);
        // Joined by commas, these lines can be handed back in STEPS.
        for (const Step &step : shortest)
            qInfo("    %s %u", step.kind->name, step.luck);
        QFAIL(qPrintable(live(shortest, qEnvironmentVariable("LOOK").split(u',', Qt::SkipEmptyParts)).difference));
    }

    void cleanupTestCase()
    {
        for (auto each = m_tally.cbegin(); each != m_tally.cend(); ++each) {
            qInfo("%s: %d done", qPrintable(each.key()), each->done);
            for (auto text = each->refused.cbegin(); text != each->refused.cend(); ++text)
                qInfo("    %d refused: %s", text.value(), qPrintable(text.key()));
        }
        qInfo("%lld steps", m_steps);
        // At 150 steps a life this takes 34 lives. A kind that was never drawn has no tally and
        // isn't checked.
        if (m_steps > 5000) // else chance may have left some out
            for (const Tally &tally : std::as_const(m_tally))
                QVERIFY(tally.done > 0);
    }

private:
    QMap<QString, Tally> m_tally;
    qsizetype m_steps = 0;
};

QTEST_MAIN(ShelfAndDrawerTest)
#include "ShelfAndDrawerTest.moc"
