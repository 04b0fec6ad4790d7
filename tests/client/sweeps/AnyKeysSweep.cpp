#include "platform/data/Soon.h"
#include "platform/widgets/KeptKeys.h"
#include "tests/client/sweeps/Lines.h"
#include "tests/client/sweeps/Walk.h"

#include <QDeadlineTimer>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QProcess>
#include <QPushButton>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTabWidget>
#include <QTableView>

#include <csignal>
#include <execinfo.h>
#include <unistd.h>

// Whatever two people press, type, click and scan in the same window of two clients, in any order: nothing crashes, no
// message is one of the database or comes again and again, the books agree, lists show what has changed, and every
// dialog can be left by keyboard.
class AnyKeysSweep : public QObject, Walk
{
    Q_OBJECT

    QStringList m_steps;
    qsizetype m_next = 0;
    QString m_told; // last, and after which step
    int m_again = 0;
    QString m_broken;

    static QStringList drawn(const QString &function)
    {
        static const QStringList keys
            = u"Return|Return|Return|Return|Tab|Tab|Backtab|Escape|Up|Down|Down|Left|Right|Home|"
              "End|PgUp|PgDown|Ins|Del|Backspace|Space|Alt+Down|Ctrl+Del|Ctrl+A|Ctrl+Return"_s.split(u'|'),
            texts = u"0|1|2|3|-1|-|.|12.5|0.001|99999999999|1e9|b2c|'|%|_|\\|阿司|*|,|2027-02-30|"
                    "2027-01-01|是|否|1 |;|&|<b>"_s.split(u'|'),
            scans = u"6901234567892|00000001|SP0001|20230101|81234567890123456789|"
                    "(01)06901234567892(17)280101(10)A1|134567890123456789"_s.split(u'|');
        QRandomGenerator luck(quint32(qEnvironmentVariableIntValue("SEED")) * 65536 + qChecksum(function.toUtf8()));
        const auto any = [&](const QStringList &list) { return list[luck.bounded(list.size())]; };
        const int wanted = qEnvironmentVariableIntValue("MANY"), usual = function.startsWith(u"Ls_") ? 300 : 60;
        const int many = wanted ? wanted : usual; // the most where most is typed
        const auto one = [&]() -> QString {
            switch (luck.bounded(11)) {
            case 0:
                return u"Alt+%1"_s.arg(QChar(u'A' + luck.bounded(26)));
            case 1:
                return u"F%1"_s.arg(1 + luck.bounded(12));
            case 2:
                return u"scan "_s + any(scans);
            case 3:
            case 4:
                return u"click %1"_s.arg(luck.bounded(100000));
            case 5:
                return u"menu %1"_s.arg(luck.bounded(100000));
            case 6:
            case 7:
                return u"text "_s + any(texts);
            default:
                return any(keys);
            }
        };
        QStringList steps;
        while (steps.size() < many)
            steps += (luck.bounded(3) == 0 ? u"other "_s : QString()) + one();
        for (const QString &step : { u"lines"_s, u"other lines"_s }) // both begin with nothing
            steps.insert(steps.size() / 4, step);
        return steps;
    }

    // In a window, dialog or open menu.
    void take(QString step, QWidget &window)
    {
        const QPointer<QWidget> still(&window);
        if (!QGuiApplication::focusWindow())
            wake(window);
        if (!still) // what had to be told has closed it
            return;
        step.remove(u"other "_s);
        const QString how = step.section(u' ', 0, 0), what = step.section(u' ', 1);
        if (how == u"lines") {
            addLines(window, shop->database(), 3);
        } else if (how == u"click" || how == u"menu") {
            const int number = what.toInt();
            QList<QWidget *> places = window.findChildren<QWidget *>();
            places.removeIf([](const QWidget *each) { return !each->isVisible() || each->visibleRegion().isEmpty(); });
            if (places.isEmpty())
                return;
            const QWidget *const place = places[number % places.size()];
            const QPoint at(place->width() * (number % 89) / 89, place->height() * (number % 97) / 97);
            QTest::mouseClick(window.window()->windowHandle(), how == u"menu" ? Qt::RightButton : Qt::LeftButton, {},
                place->mapTo(window.window(), at));
            QTest::qWait(0);
        } else if (how == u"text" || how == u"scan") {
            type(what);
            if (how == u"scan")
                press(u"Return"_s);
        } else {
            press(step);
        }
        if (still)
            seeLists(*still);
    }

    // They paint only what has changed.
    void seeLists(QWidget &window)
    {
        QList<QPointer<QWidget>> parts;
        for (const QTableView *const list : window.findChildren<QTableView *>())
            parts << list->viewport() << list->horizontalHeader()->viewport();
        for (const QPointer<QWidget> &part : parts) {
            const bool isWhole = part && part->isVisible() && part->visibleRegion() == part->rect();
            if (isWhole && !part->findChild<QLineEdit *>() && !outdated(part).isEmpty()) // a cursor blinks
                fault(u"a list doesn't show what has changed"_s);
        }
    }

    // A menu waits for its choice while the program goes on.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (auto *const menu = qobject_cast<QMenu *>(object); menu && event->type() == QEvent::Show)
            soon(this, [this, menu = QPointer(menu)] { seeMenu(menu); });
        return false;
    }

    void seeMenu(const QPointer<QMenu> &menu)
    {
        for (int i = 0; i < 4 && m_next < m_steps.size() && menu && menu->isVisible(); ++i)
            if (const QString step = m_steps[m_next++]; !step.contains(u'+')) // Ctrl alone closes it
                take(step, *menu);
        if (menu)
            menu->close();
    }

    void prepareShop(TestShop &original) override
    {
        original.loadInvariants();
        m_broken = broken(original.database());
    }

    void prepare() override
    {
        QFETCH(const QString, function);
        ini->set(u"界面控制"_s, u"计算器"_s, u"true"_s); // a program that does nothing
        m_steps = qEnvironmentVariableIsSet("KEYS") ? qEnvironmentVariable("KEYS").split(u'|', Qt::SkipEmptyParts)
                                                    : drawn(function);
        m_next = 0;
        qApp->installEventFilter(this);
    }

    static QString broken(Database &database)
    {
        return database
            .run(u"select string_agg(rule || ': ' || what, e'\\n' order by rule, what) as all from broken()"_s)
            .first()
            .text(u"all");
    }

    bool goesOn(QWidget &) override { return false; } // the keys do
    bool paintsAlways() const override { return true; }

    void see(QWidget &window) override
    {
        if (isMessage(window))
            seeMessage(window);
        else if (isLeaving)
            return;
        else if (window.isModal())
            seeDialog(window);
        else
            seeWindow(window);
    }

    void seeWindow(QWidget &window)
    {
        {
            OtherClient other(*this); // works with the same goods and documents
            takeAll(&window, other);
            while (QWidget *const list = QApplication::activePopupWidget()) // nobody leaves the window below it
                list->close();
            QTest::qWait(1);
            isLeaving = true;
        }
        isLeaving = false;
    }

    void takeAll(QPointer<QWidget> window, OtherClient &other)
    {
        QFETCH(const QString, function);
        while (m_next < m_steps.size()) {
            const QString step = m_steps[m_next++];
            const bool isOther = step.startsWith(u"other ");
            if (!isOther && !(window && window->isVisible())) { // left by a key
                client->open(function);
                window = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s)->currentWidget();
            }
            const QPointer<QWidget> page = isOther ? other.page() : window.data();
            if (page)
                wake(*page->window());
            if (page)
                take(step, *page);
        }
    }

    void seeDialog(QWidget &dialog)
    {
        const QPointer<QWidget> still(&dialog);
        for (int i = 0; i < 15 && m_next < m_steps.size() && still && still->isVisible(); ++i)
            take(m_steps[m_next++], *still);
        const QScopedValueRollback leaving(isLeaving, true);
        // First a list, a cell, the row; and what was scanned meanwhile still comes into the dialog.
        const QStringList ways{ u"Escape"_s, u"Escape"_s, u"Escape"_s, u"Escape"_s, u"Alt+Q"_s, u"Alt+X"_s };
        const QDeadlineTimer end(3000); // on a busy machine one key may take as long
        for (int i = 0; still && still->isVisible() && (i < 4 * ways.size() || !end.hasExpired()); ++i) {
            (void)QTest::qWaitFor([] { return !KeptKeys::isTyping(); }); // who leaves looks first
            if (!still || !still->isVisible())
                return;
            wake(*still);
            press(ways[i % ways.size()]);
        }
        if (still && still->isVisible())
            fault(u"no key leaves the dialog"_s);
    }

    void seeMessage(QWidget &message)
    {
        static const QRegularExpression english(u"(?<![/\\w.-])[a-z]{4,}"_s); // not a path
        if (const QString text = message.accessibleDescription(); text.contains(english))
            fault(text);
        const QString told = QString::number(m_next) + message.accessibleDescription();
        const bool isOver = isLeaving || m_next == m_steps.size(); // the window is being closed
        m_again = !isOver && told == std::exchange(m_told, told) ? m_again + 1 : 0;
        if (m_again == 3)
            fault(u"told again and again: "_s + message.accessibleDescription());
        if (isOver) // the answer that the program suggests
            return;
        if (m_next % 4 == 0)
            press(u"Escape"_s);
        else if (m_next % 4 == 1)
            message.findChildren<QPushButton *>().last()->click();
    }

    void conclude() override
    {
        qApp->removeEventFilter(this);
        if (const QString now = broken(shop->database()); now != m_broken)
            fault(u"the books: "_s + now);
    }

    static bool fails(const QString &function, const QStringList &steps)
    {
        QProcess again;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(u"KEYS"_s, steps.join(u'|'));
        environment.remove(u"SHORTEN"_s);
        again.setProcessEnvironment(environment);
        again.start(QCoreApplication::applicationFilePath(), { u"window:"_s + function });
        return !again.waitForFinished(60000) || again.exitStatus() != QProcess::NormalExit || again.exitCode() != 0;
    }

    // Leaves steps out as long as it fails, for two minutes.
    static QString shortened(const QString &function, QStringList steps)
    {
        const QDeadlineTimer end(120000);
        for (qsizetype part = steps.size(); part > 0; part /= 2)
            for (qsizetype from = steps.size() - part; from >= 0 && !end.hasExpired(); from -= part) {
                QStringList fewer = steps;
                fewer.remove(from, part);
                if (fails(function, fewer))
                    steps = fewer;
            }
        return steps.join(u'|');
    }

    // After a crash the program says where it was (addr2line -Cfe reads that), and starts itself anew to look for the
    // keys.
    static void crashed(int)
    {
        void *calls[60];
        backtrace_symbols_fd(calls, backtrace(calls, 60), STDERR_FILENO);
        setenv("SHORTEN", "1", 1);
        static const std::string window = "window:" + std::string(QTest::currentDataTag());
        execl("/proc/self/exe", "AnyKeysSweep", window.c_str(), nullptr);
    }

private slots:
    void initTestCase()
    {
        qInfo("SEED=%d", qEnvironmentVariableIntValue("SEED"));
        if (qEnvironmentVariableIsSet("KEYS") || qEnvironmentVariableIsSet("SHORTEN"))
            return;
        struct sigaction action = {};
        action.sa_handler = crashed;
        action.sa_flags = SA_NODEFER;
        for (const int signal : { SIGSEGV, SIGABRT, SIGFPE, SIGILL, SIGBUS })
            sigaction(signal, &action, nullptr);
    }
    void window_data() { addWindows(); }
    void window()
    {
        QFETCH(const QString, function);
        if (!qEnvironmentVariableIsSet("SHORTEN"))
            walk();
        if (qEnvironmentVariableIsSet("SHORTEN")
            || (QTest::currentTestFailed() && !qEnvironmentVariableIsSet("KEYS")
                && !qEnvironmentVariableIsSet("QUICK")))
            QFAIL(
                qPrintable(u"KEYS='%1' AnyKeysSweep window:%2"_s.arg(shortened(function, drawn(function)), function)));
    }
};

QTEST_MAIN(AnyKeysSweep)
#include "AnyKeysSweep.moc"
