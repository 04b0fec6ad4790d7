/*
 * Plays the user of the program: sends keys and clicks to its windows and answers its modal
 * dialogs. An event filter on the application records activated windows in `used`, from which
 * focusWindow() finds the one to give the focus back to. The same filter matches each modal dialog
 * that opens, except progress, against the living Answers in `expected`. An Answer must therefore
 * exist before the action that opens its box, because that action may not return until the box has
 * closed.
 */
#include "tests/support/TestUser.h"

#include "platform/data/Soon.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialog>
#include <QKeyEvent>
#include <QKeySequence>
#include <QLabel>
#include <QPointer>
#include <QRegularExpression>
#include <QTabBar>
#include <QTableView>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Holds the addresses of living Answers, oldest first. The constructor adds and the destructor
// removes them, so an Answer must stay where it was made.
QList<Answer *> expected;
QList<QPointer<QWidget>> used; // windows, the last one first

// Below a dialog that has closed.
QWidget *windowBelow()
{
    if (QWidget *const dialog = QApplication::activeModalWidget())
        return dialog;
    const auto isShown
        = [](const QWidget *each) { return each && each->isVisible() && each->windowType() != Qt::Popup; };
    const auto last = std::find_if(used.cbegin(), used.cend(), isShown);
    return last == used.cend() ? nullptr : last->data();
}

QWindow *focusWindow()
{
    // A desktop gives the focus back.
    const QWindow *const last = QGuiApplication::focusWindow(); // a list that has closed, say
    if (QWidget *const window = windowBelow(); window && !(last && last->isVisible())) {
        window->activateWindow();
        QTest::qWait(0);
    }
    const auto isGivenBack = [] { // only when the program has gone on after a message
        // Asks for activation only while no window has the focus, and again at each round of the
        // wait. If that doesn't help, the result is null, which callers have to check.
        if (QWidget *const window = QGuiApplication::focusWindow() ? nullptr : windowBelow())
            window->activateWindow();
        return QGuiApplication::focusWindow() != nullptr;
    };
    if (!QTest::qWaitFor(isGivenBack))
        QTest::qFail("no window has the focus", __FILE__, __LINE__);
    return QGuiApplication::focusWindow();
}

// What a window says, but for what people have typed.
QStringList textsOf(const QWidget &window)
{
    QStringList texts{ window.windowTitle() };
    for (const QWidget *const each : window.findChildren<QWidget *>()) {
        if (const auto *const label = qobject_cast<const QLabel *>(each))
            texts += label->text();
        if (const auto *const button = qobject_cast<const QAbstractButton *>(each))
            texts += button->text();
        if (const auto *const box = qobject_cast<const QComboBox *>(each))
            texts += box->currentText();
        if (const auto *const tabs = qobject_cast<const QTabBar *>(each))
            for (int tab = 0; tab < tabs->count(); ++tab)
                texts += tabs->tabText(tab);
        const auto *const cells = qobject_cast<const QTableView *>(each);
        // A table is left out while its updates are switched off, and so are hidden columns.
        // Hidden labels and buttons do count.
        const bool isShown = cells && cells->model() && cells->updatesEnabled();
        for (int column = 0; isShown && column < cells->model()->columnCount(); ++column)
            if (!cells->isColumnHidden(column))
                texts += cells->model()->headerData(column, Qt::Horizontal).toString();
    }
    return texts;
}

// Nobody reads names of columns and tables, or codes of schemes. Behind a "/" stands what a service calls something.
void findMarks(const QWidget &window)
{
    // The last alternative wants letters, an underscore and at least four more word characters:
    // "gsp_name" is found, "a_bcd" is not, and "/gsp_name" is spared by the lookbehind.
    static const QRegularExpression mark(
        u"<-+>|\\[方案编号|[^\\x00-\\x7f]@\\w+$|^[a-zA-Z_]\\w*:[^\\x00-\\x7f]|(?<!/)\\b[A-Za-z]+_\\w{4,}"_s);
    const QStringList texts = textsOf(window);
    for (const QString &text : texts)
        if (text.contains(mark))
            QTest::qFail(qPrintable(u"“%1” shows “%2”"_s.arg(window.windowTitle(), text)), __FILE__, __LINE__);
    // Either spelling may be used, but not both in one window.
    if (const QStringList one = texts.filter(u"帐面"_s), other = texts.filter(u"账面"_s);
        !one.isEmpty() && !other.isEmpty())
        QTest::qFail(qPrintable(u"“%1” writes “%2” and “%3”"_s.arg(window.windowTitle(), one.first(), other.first())),
            __FILE__, __LINE__);
}

} // namespace

void press(const QString &keys)
{
    const QKeySequence sequence(keys);
    // The focus is looked up for each key, since the one before may have opened or closed a
    // window. A QKeySequence holds at most four keys, so longer runs need several calls.
    for (int i = 0; i < sequence.count(); ++i) {
        const QPointer<QWindow> window = focusWindow();
        if (window)
            QTest::keyPress(window, sequence[i].key(), sequence[i].keyboardModifiers());
        if (window) // a menu may have gone
            QTest::keyRelease(window, sequence[i].key(), sequence[i].keyboardModifiers());
        QTest::qWait(0); // Enter in an editor is queued
    }
}

// The program looks at nothing else in between, also when the machine is busy.
static void type(const QString &text, quint64 forEachKey)
{
    quint64 at = 0;
    for (const QChar letter : text) {
        // Press and release of a letter share one time stamp. With 150 for each key, "abc" is
        // stamped 150, 300 and 450 without any real waiting; with 0 all stamps stay 0.
        at += forEachKey;
        for (const QEvent::Type change : { QEvent::KeyPress, QEvent::KeyRelease })
            if (QWindow *const window = focusWindow()) {
                QKeyEvent key(change, Qt::Key_unknown, Qt::NoModifier, letter);
                key.setTimestamp(at);
                QApplication::sendEvent(window, &key);
            }
    }
}

void type(const QString &text) { type(text, 0); }

void typeByHand(const QString &text) { type(text, 150); }

void click(const QWidget *widget, const QPoint &at, Qt::KeyboardModifiers modifiers)
{
    QWidget *window = widget->window();
    // The click goes to the window at the mapped point, so the window must have been shown
    // already, or it has no handle.
    QTest::mouseClick(window->windowHandle(), Qt::LeftButton, modifiers, widget->mapTo(window, at));
    QTest::qWait(0);
}

void picture(QWidget *window, const QString &name)
{
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) {
        QTest::qWait(20);
        window->grab().save(folder + u'/' + name + u".png"_s);
    }
}

QRect outdated(QWidget *widget)
{
    const QPointer<QWidget> still(widget);
    const auto asImage = [](const QPixmap &picture) { return picture.toImage().convertToFormat(QImage::Format_RGB32); };
    QImage shown, anew;
    const QDeadlineTimer patience(2s); // rows may still be coming, and what is due may move the rest
    // Gives up only after ten rounds and two seconds, whichever takes longer; the pauses grow from
    // 0 to 50 ms. The first round in which both images agree ends it with an empty result, as does
    // a widget that is hidden or deleted meanwhile.
    for (int i = 0; i < 10 || !patience.hasExpired(); ++i) {
        QTest::qWait(std::min(i, 50));
        if (!still || !still->isVisible())
            return {};
        const QWidget *const window = widget->window();
        const QPoint at = widget->mapTo(window, QPoint());
        shown
            = asImage(window->screen()->grabWindow(window->winId(), at.x(), at.y(), widget->width(), widget->height()));
        anew = asImage(widget->grab());
        if (shown == anew)
            return {};
    }
    QRect outdated;
    // Joins all differing pixels into one rectangle: (3, 4) and (10, 6) give one at (3, 4), 8 wide
    // and 3 high. Pixels that the screen image doesn't reach count as differing.
    for (int y = 0; y < anew.height(); ++y)
        for (int x = 0; x < anew.width(); ++x)
            if (!shown.valid(x, y) || shown.pixel(x, y) != anew.pixel(x, y))
                outdated |= QRect(x, y, 1, 1);
    return outdated;
}

// In a POSIX zone the sign is reversed: -24 means 24 hours ahead of UTC, so noon UTC on the 3rd
// reads as noon on the 4th. `zone` has kept the old value before this runs.
Tomorrow::Tomorrow() { qputenv("TZ", "East-24"); }
Tomorrow::~Tomorrow() { zone.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", zone); }

Answer::Answer(const QString &text, const QString &keys)
    : Answer(text, [keys] { press(keys); })
{
}

Answer::Answer(const QString &text, const std::function<void()> &use)
    : m_text(text)
    , m_use(use)
{
    expected.append(this);
}

Answer::~Answer()
{
    // The box may still be on its way, so this handles events while it waits, and the Answer stays
    // in `expected` until then to be found.
    const bool isMissed = mustBeAsked && !QTest::qWaitFor([this] { return m_given; });
    expected.removeOne(this);
    if (isMissed)
        QTest::qFail(qPrintable(u"never asked: "_s + m_text), __FILE__, __LINE__);
}

// Sees every window that is used, and every modal dialog of the program as it opens.
class BoxWatcher : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (auto *const window = qobject_cast<QWidget *>(object);
            window && window->isWindow() && event->type() == QEvent::WindowActivate) {
            // Takes out the window's earlier place along with deleted windows, so that each window
            // is listed once.
            used.removeIf([window](const QPointer<QWidget> &each) { return !each || each == window; });
            used.prepend(window);
            findMarks(*window);
        }
        auto *dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(object) : nullptr;
        // The filter runs before the dialog has handled its own Show event, so the answer is left
        // to soon().
        if (dialog && dialog->isModal() && dialog->objectName() != u"progress")
            soon(dialog, [dialog] { answer(dialog); });
        return false;
    }

private:
    static void answer(QPointer<QDialog> dialog)
    {
        // Tries again every 10 ms until the box above has closed. The dialog is the timer's
        // context, so a deleted one is not asked for again.
        if (QWidget *const above = QApplication::activeModalWidget();
            dialog->isVisible() && above && above != dialog) // which has opened meanwhile, and comes first
            return QTimer::singleShot(10, dialog, [dialog] { answer(dialog); });
        const QString description = dialog->accessibleDescription(); // a message's text
        const QString text = description.isEmpty() ? dialog->windowTitle() : description;
        const auto expectedFor = [&](bool all) {
            const auto fits = [&](const Answer *each) {
                return each->isForAll == all && (all || !each->m_given) && text.contains(each->m_text);
            };
            const auto found = std::find_if(expected.cbegin(), expected.cend(), fits);
            return found == expected.cend() ? nullptr : *found;
        };
        // An Answer for one box goes before one for all. If both fit, the first box takes the
        // former and the next box the latter, because the former is then given.
        Answer *const own = expectedFor(false), *const known = own ? own : expectedFor(true);
        const auto isOpen = [&] { return dialog && dialog->isVisible(); }; // else answered with one above it
        const auto hasFocus = [&] { return !isOpen() || QGuiApplication::focusWindow() == dialog->windowHandle(); };
        if (known && !QTest::qWaitFor(hasFocus, 300) && dialog == QApplication::activeModalWidget())
            dialog->activateWindow(); // a desktop gives the focus back when a box above it has closed
        if (known && QTest::qWaitFor(hasFocus) && isOpen()) {
            // Marked before it is used: the keys may open another box with the same text, which
            // must not get this Answer again.
            known->m_given = true;
            known->m_use();
        }
        // A letter waits until it can't be the beginning of a scan.
        if (known ? QTest::qWaitFor([&] { return !isOpen(); }) : !isOpen())
            return;
        QTest::qFail(
            qPrintable((known ? u"still open after its answer: "_s : u"unexpected: "_s) + text), __FILE__, __LINE__);
        // Closes the dialog after the failure, or a test waiting in its exec() would hang.
        dialog->done(QDialog::Rejected); // without a question of its own
    }
};

static void watchBoxes() // also where there are no windows, and so no qApp
{
    QCoreApplication *const program = QCoreApplication::instance();
    // The application owns the watcher and deletes it.
    program->installEventFilter(new BoxWatcher(program));
}
Q_COREAPP_STARTUP_FUNCTION(watchBoxes)
