#include "platform/widgets/Scans.h"

#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTimer>
#include <QWindow>

namespace {

constexpr int betweenKeys = 50; // milliseconds; nobody types a whole code that fast
constexpr int beforeEnter = 200; // after a whole code
constexpr qsizetype shortestCode = 6;
constexpr qsizetype shortestBarcode = 12; // that is told from a telephone number
constexpr int betweenLooks = 100; // whether another dialog still stands over the till

struct Taker
{
    QPointer<QWidget> window;
    std::function<void(const QString &)> take;
    std::function<bool(const QString &)> knows;
};

struct Kept
{
    QPointer<QDialog> box; // it is for what lies below this one
    bool isForTaker; // and for no dialog that opens next
    QString code;
};

QList<Taker> takers;
QList<Kept> waiting;
QList<QDialog *> boxes; // that don't get them, until what they were asked for goes on
bool isTaking = false;

void deliverSoon();

bool hasTaker(const QWidget *window)
{
    return std::any_of(takers.cbegin(), takers.cend(),
        [&](const Taker &each) { return each.window && each.window->isVisible() && each.window->window() == window; });
}

bool standsOverTaker(const QDialog *box)
{
    const QWidget *const below = box->parentWidget();
    return below && hasTaker(below->window());
}

using Wants = std::function<bool(const QString &)>;
constexpr auto accepting = "acceptsScans";

bool isOfGoods(const QString &code)
{
    const bool isBarcode = code.size() >= shortestBarcode && code.size() <= longestBarcode
        && std::all_of(code.cbegin(), code.cend(), [](QChar letter) { return letter.isDigit(); });
    bool isKnown = false;
    for (const Taker &each : std::as_const(takers))
        if (each.window && each.window->isVisible() && each.knows && !isBarcode && !isKnown)
            guarded(each.window, [&] { isKnown = each.knows(code); });
    return isBarcode || isKnown;
}

// What somebody types at once, a password or a telephone number, is as fast in the hands of a program.
bool wants(const QDialog *box, const QString &code)
{
    QWidget *const focus = box->focusWidget();
    for (const QWidget *each = focus; each; each = each == box ? nullptr : each->parentWidget())
        if (const QVariant said = each->property(accepting); said.isValid())
            return said.value<Wants>()(code);
    const bool isText
        = qobject_cast<QLineEdit *>(focus) || qobject_cast<QComboBox *>(focus) || qobject_cast<QPlainTextEdit *>(focus);
    return isText && box->objectName() != u"message" && !isOfGoods(code);
}

// To the till in front, unless a dialog stands over it.
const Taker *takerNow()
{
    const QWidget *const dialog = QApplication::activeModalWidget();
    for (const Taker &each : std::as_const(takers))
        if (each.window && each.window->isVisible() && (!dialog || dialog == each.window->window()))
            return &each;
    return nullptr;
}

void deliver();

void lookAgain()
{
    static bool isLooking = false;
    if (std::exchange(isLooking, true))
        return;
    QTimer::singleShot(betweenLooks, qApp, [] {
        isLooking = false;
        deliver();
    });
}

void deliver()
{
    const bool isAnswering = std::any_of(boxes.cbegin(), boxes.cend(), [](QDialog *box) { return !box->isVisible(); });
    if (isAnswering || isTaking)
        return;
    QWidget *const front = QApplication::activeModalWidget();
    if (auto *const box = qobject_cast<QDialog *>(front); boxes.contains(box)) {
        for (Kept &each : waiting)
            if (!each.box && (each.isForTaker || !wants(box, each.code)))
                each = { box, standsOverTaker(box), each.code };
    }
    const Taker *const found = takerNow();
    const auto next = std::find_if(
        waiting.cbegin(), waiting.cend(), [&](const Kept &each) { return !each.box && (found || !each.isForTaker); });
    if (next == waiting.cend()) {
        const auto isLate = [](const Kept &each) { return !each.box; };
        if (!front) // the till was closed
            waiting.removeIf(isLate);
        else if (std::any_of(waiting.cbegin(), waiting.cend(), isLate))
            lookAgain();
        return;
    }
    const QString code = next->code;
    waiting.erase(next);
    isTaking = true;
    if (found) {
        const Taker taker = *found;
        guarded(taker.window, [&] { taker.take(code); });
    } else {
        KeptKeys::type(code + u'\r');
    }
    isTaking = false;
    deliverSoon();
}

// After the message that the code before may still have to say.
void deliverSoon()
{
    QTimer::singleShot(0, qApp, [] { QTimer::singleShot(0, qApp, deliver); });
}

class ScanFilter : public QObject
{
public:
    explicit ScanFilter(QDialog *box)
        : QObject(box)
        , m_box(box)
    {
        boxes += box;
        m_rest.setSingleShot(true);
        m_late.setSingleShot(true);
        connect(&m_rest, &QTimer::timeout, &m_late, [this] { m_late.start(0); });
        connect(&m_late, &QTimer::timeout, this, &ScanFilter::giveToBox);
        qApp->installEventFilter(this);
    }
    ~ScanFilter() override
    {
        boxes.removeOne(m_box);
        qDeleteAll(m_keys);
        deliverSoon();
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::Hide && object == m_box && !m_typed.isEmpty()) { // the rest comes to the window below
            const QString typed = m_typed;
            forget();
            KeptKeys::typeFirst(typed);
        }
        if (event->type() != QEvent::KeyPress || m_isGiving || object != m_box->windowHandle())
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_Shift)
            return false; // belongs to the next letter of a code
        if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter) {
            if (m_typed.size() < shortestCode || wants(m_box, m_typed)) {
                giveToBox();
                return false;
            }
            waiting += { m_box, standsOverTaker(m_box), m_typed };
            forget();
            return true;
        }
        const bool isOfCode = !key->text().isEmpty() && key->text().at(0).isPrint() && !key->text().at(0).isSpace()
            && !(key->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
        if (!isOfCode) {
            giveToBox();
            return false;
        }
        m_typed += key->text();
        m_keys += key->clone();
        m_late.stop();
        m_rest.start(m_typed.size() < shortestCode ? betweenKeys : beforeEnter);
        return true;
    }

private:
    void forget()
    {
        m_rest.stop();
        m_late.stop();
        m_typed.clear();
        qDeleteAll(std::exchange(m_keys, {}));
    }

    // Somebody has typed it.
    void giveToBox()
    {
        const QList<QKeyEvent *> keys = std::exchange(m_keys, {});
        forget();
        const QPointer<ScanFilter> still(this);
        m_isGiving = true;
        for (QKeyEvent *const key : keys) {
            if (still && m_box->windowHandle())
                QApplication::sendEvent(m_box->windowHandle(), key);
            delete key;
        }
        if (still)
            m_isGiving = false;
    }

    QDialog *m_box;
    QTimer m_rest;
    QTimer m_late; // a busy program has the next key already, and only hasn't looked
    QString m_typed;
    QList<QKeyEvent *> m_keys;
    bool m_isGiving = false;
};

// Dialogs don't know what they stand over.
class DialogWatch : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *const dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(object) : nullptr;
        if (!dialog || !dialog->isModal() || dialog->objectName() == u"progress" || boxes.contains(dialog)
            || hasTaker(dialog))
            return false;
        for (const QWidget *below = dialog->parentWidget(); below; below = below->window()->parentWidget())
            if (hasTaker(below->window())) {
                // Not at once: while an event goes through the filters, a new one would make it miss others.
                QMetaObject::invokeMethod(
                    dialog, [dialog] { new ScanFilter(dialog); }, Qt::QueuedConnection);
                break;
            }
        return false;
    }
};

} // namespace

void takeScans(QWidget *window, std::function<void(const QString &)> take, std::function<bool(const QString &)> knows)
{
    static auto *const watch = new DialogWatch(qApp);
    qApp->installEventFilter(watch); // once, however often
    takers.removeIf([](const Taker &each) { return !each.window; });
    takers.append({ window, std::move(take), std::move(knows) });
}

void acceptScans(QWidget *field, std::function<bool(const QString &)> wants)
{
    field->setProperty(accepting, QVariant::fromValue(wants ? std::move(wants) : [](const QString &) { return true; }));
}

void keepScansFrom(QDialog *box) { new ScanFilter(box); }
