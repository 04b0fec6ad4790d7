#include "platform/widgets/Scans.h"

#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Message.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTableView>
#include <QTimer>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr int forEachKey = 80; // milliseconds on average, also with a slow scanner; nobody types a whole code that fast
constexpr int betweenKeys = 50; // how long a dialog waits for the next one before somebody sees what she types
constexpr int longestPause = 120; // between two keys of the slowest scanner
constexpr int beforeEnter = 200; // after a whole code
constexpr qsizetype shortestCode = 6;
constexpr qsizetype shortestBarcode = 12; // that is told from a telephone number
constexpr int betweenLooks = 100; // whether another dialog still stands over the till

struct Taker
{
    QPointer<QWidget> window;
    std::function<void(const QString &)> take;
    std::function<bool(const QString &)> knows;
    bool wantsUnknown; // to say so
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
QString typedLate; // a code that a message has kept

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

bool knows(const Taker &taker, const QString &code)
{
    bool isKnown = false;
    if (taker.knows)
        guarded(taker.window, [&] { isKnown = taker.knows(code); });
    return isKnown;
}

bool isOfGoods(const QString &code)
{
    const bool isLikeBarcode = code.size() >= shortestBarcode && code.size() <= longestBarcode
        && std::all_of(code.cbegin(), code.cend(), [](QChar letter) { return letter.isDigit(); });
    const QList<Taker> all = takers; // asking may open a message
    return std::any_of(all.cbegin(), all.cend(), [&](const Taker &each) {
        return each.window && each.window->isVisible() && ((each.wantsUnknown && isLikeBarcode) || knows(each, code));
    });
}

// What the field with the focus says, or else a part of the window around it. An empty function takes all codes.
std::optional<Wants> said(const QWidget *focus)
{
    for (const QWidget *each = focus; each; each = each->isWindow() ? nullptr : each->parentWidget())
        if (const QVariant wants = each->property(accepting); wants.isValid())
            return wants.value<Wants>();
    return {};
}

using NameOfCode = std::function<QString(const QString &)>;
constexpr auto naming = "namesScans";

// Of the program's window, from any dialog over it.
NameOfCode nameOfCodes(const QWidget *focus)
{
    for (const QWidget *each = focus; each; each = each->parentWidget())
        if (const QVariant name = each->property(naming); name.isValid())
            return name.value<NameOfCode>();
    return {};
}

bool acceptsAll(const QWidget *focus)
{
    const std::optional<Wants> wants = said(focus);
    return wants && !*wants;
}

QLineEdit *lineIn(QWidget *focus)
{
    auto *const list = qobject_cast<QComboBox *>(focus);
    return list ? list->lineEdit() : qobject_cast<QLineEdit *>(focus);
}

// What somebody types at once, a password or a telephone number, is as fast in the hands of a program.
bool wants(const QDialog *box, const QString &code)
{
    QWidget *const focus = box->focusWidget();
    if (const std::optional<Wants> wanted = said(focus))
        return !*wanted || (*wanted)(code);
    const bool isText = lineIn(focus) || qobject_cast<QPlainTextEdit *>(focus);
    return isText && box->objectName() != u"message" && !isOfGoods(code);
}

// To the till in front, unless a dialog stands over it.
const Taker *takerNow()
{
    const QWidget *const dialog = QApplication::activeModalWidget();
    const Taker *found = nullptr;
    for (const Taker &each : std::as_const(takers))
        if (each.window && each.window->isVisible() && (!dialog || dialog == each.window->window())
            && (!found || each.window->isActiveWindow()))
            found = &each;
    return found;
}

bool isSecret(const QLineEdit *line) { return line->echoMode() != QLineEdit::Normal; }

// What is typed there at once may be a password, wherever the focus is.
bool asksPassword(const QWidget *window)
{
    const QList<QLineEdit *> lines = window->findChildren<QLineEdit *>();
    return std::any_of(
        lines.cbegin(), lines.cend(), [](const QLineEdit *line) { return line->isVisible() && isSecret(line); });
}

// So does a message over it. Who gives it comes later, and may be somebody else: nothing waits for that.
bool isLocked(const QDialog *box)
{
    while (box && !asksPassword(box)) {
        const QWidget *const below = box->parentWidget();
        box = below ? qobject_cast<const QDialog *>(below->window()) : nullptr;
    }
    return box;
}

const QString notHere = u"刚才录入的内容不能录入到这里"_s; // may be a password itself

void refuse(QWidget *at, const QString &name, const QString &code, QWidget *back = nullptr)
{
    tellSoon(at, asksPassword(at) ? notHere : u"刚才扫描的%1 %2 不能录入到这里"_s.arg(name, code), back);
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
            if (!each.box && (!wants(box, each.code) || each.isForTaker))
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
    if (found && KeptKeys::isTyping()) // the code before, into a line
        return lookAgain();
    const QString code = next->code;
    waiting.erase(next);
    isTaking = true;
    if (found) {
        const Taker taker = *found;
        if (taker.wantsUnknown || knows(taker, code))
            guarded(taker.window, [&] { taker.take(code); });
        else
            refuse(taker.window, u"条码"_s, code);
    } else {
        typedLate = code;
        KeptKeys::type(code + u'\r');
    }
    isTaking = false;
    deliverSoon();
}

// After the message that the code before may still have to say.
void deliverSoon()
{
    soon(qApp, [] { soon(qApp, deliver); });
}

bool isOfCode(const QKeyEvent &key)
{
    const QChar letter = key.text().isEmpty() ? QChar() : key.text().at(0);
    const bool isAlone = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    return letter == separatorOfParts || (letter.isPrint() && !letter.isSpace() && isAlone);
}

bool endsCode(const QKeyEvent &key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Tab;
}

bool isModifier(const QKeyEvent &key)
{
    return QList<int>{ Qt::Key_Shift, Qt::Key_Control, Qt::Key_Alt, Qt::Key_AltGr, Qt::Key_Meta }.contains(key.key());
}

// Such a key may work before the window hears of it.
bool leadsOn(const QKeyEvent &key) { return !isModifier(key) && !isOfCode(key) && !endsCode(key); }

// The letters that have come in one go, where they went, and what stood there.
struct Typed
{
    QPointer<QWidget> place;
    QString before;
    bool wasModified = false;
    bool wasRefused = false;
    bool wasMarked = false; // to be replaced by what is typed next
    QString text;
    quint64 began = 0, ended = 0; // when the keys were pressed, however late they arrive

    bool isLongBefore(const QKeyEvent &key) const
    {
        return ended > 0
            && (key.timestamp() == 0 || key.timestamp() > ended + (isOfCode(key) ? longestPause : beforeEnter));
    }
    bool isScanned() const { return text.size() >= shortestCode && ended <= began + forEachKey * quint64(text.size()); }
};
Typed typed;

void keepFor(QDialog *box, const QString &code)
{
    if (!isLocked(box))
        waiting += { box, standsOverTaker(box), code };
    else
        tellSoon(box, isOfGoods(code) ? u"刚才扫描的商品没有录入，请在输入密码以后重新扫描"_s : notHere);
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
        if (event->type() == QEvent::Hide && object == m_box && !m_keys.isEmpty()) // the rest comes to the window below
            KeptKeys::typeFirst(takeKeys());
        if (event->type() == QEvent::ShortcutOverride && !m_isGiving && !m_keys.isEmpty()
            && leadsOn(*static_cast<QKeyEvent *>(event)))
            giveToBox(); // a command, or a way to another field: what was typed before it belongs here
        if (event->type() != QEvent::KeyPress || m_isGiving || object != m_box->windowHandle())
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_Shift || key->key() == Qt::Key_Control)
            return false; // belongs to the next letter of a code
        if (acceptsAll(m_box->focusWidget())) {
            giveToBox();
            return false;
        }
        if (endsCode(*key) && isWhole() && !wants(m_box, text())) {
            keepFor(m_box, text());
            qDeleteAll(takeKeys());
            return true;
        }
        if (!isOfCode(*key)) {
            giveToBox();
            return false;
        }
        if (!m_keys.isEmpty() && key->timestamp() > m_keys.last()->timestamp() + longestPause)
            giveToBox(); // the program was busy
        m_keys += key->clone();
        m_late.stop();
        m_rest.start(patience());
        return true;
    }

private:
    int patience() const
    {
        const bool isMessage = m_box->objectName() == u"message";
        return m_keys.size() >= shortestCode ? beforeEnter : isMessage ? longestPause : betweenKeys;
    }

    // A slow scanner's first letters may be in the box already.
    bool isWhole() const
    {
        return m_keys.size() >= shortestCode && (typed.text.isEmpty() || typed.isLongBefore(*m_keys.first()));
    }

    QString text() const
    {
        QString text;
        for (const QKeyEvent *const key : m_keys)
            text += key->text();
        return text;
    }

    QList<QKeyEvent *> takeKeys()
    {
        m_rest.stop();
        m_late.stop();
        return std::exchange(m_keys, {});
    }

    // Somebody has typed it. A dialog that one of the keys opens gets those behind it: she typed them for that.
    void giveToBox()
    {
        QList<QKeyEvent *> keys = takeKeys();
        const QPointer<ScanFilter> still(this);
        const QObject whileGiving;
        connect(qApp, &QApplication::focusChanged, &whileGiving, [&keys, box = m_box](QWidget *, const QWidget *now) {
            const auto *const opened = now ? qobject_cast<const QDialog *>(now->window()) : nullptr;
            const bool asksText = opened && opened != box && opened->objectName() != u"message";
            if (asksText && opened->objectName() != u"progress" && !keys.isEmpty())
                KeptKeys::typeFirst(std::exchange(keys, {}));
        });
        m_isGiving = true;
        while (!keys.isEmpty()) {
            const std::unique_ptr<QKeyEvent> key(keys.takeFirst());
            if (still && m_box->windowHandle()) {
                KeptKeys::letPass(*key);
                QApplication::sendEvent(m_box->windowHandle(), key.get());
            }
        }
        if (still)
            m_isGiving = false;
    }

    QDialog *m_box;
    QTimer m_rest;
    QTimer m_late; // a busy program has the next key already, and only hasn't looked
    QList<QKeyEvent *> m_keys;
    bool m_isGiving = false;
};

// --- in the taker's own window ---

QString cellIn(const QWidget *place)
{
    const auto *const cells = qobject_cast<const QAbstractItemView *>(place);
    return cells ? cells->currentIndex().data(Qt::EditRole).toString() : QString();
}

QString cellAround(const QWidget *editor)
{
    const QWidget *const viewport = editor->parentWidget();
    return viewport ? cellIn(viewport->parentWidget()) : QString();
}

QString textIn(QWidget *place)
{
    if (const QLineEdit *const line = lineIn(place))
        return line->text();
    const Field *const field = Field::of(place);
    return field ? field->text() : cellIn(place); // which a letter opens
}

bool isModified(QWidget *place)
{
    const QLineEdit *const line = lineIn(place);
    const Field *const field = Field::of(place);
    return field ? field->isModified() : line && line->isModified();
}

bool isMarked(QWidget *place)
{
    const QLineEdit *const line = lineIn(place);
    return line && !line->text().isEmpty() && line->selectedText() == line->text();
}

// The code leaves the field again; what was typed before it stays.
void takeOut(QWidget *place)
{
    if (Field *const field = Field::of(place)) {
        field->restate(typed.before);
        field->setModified(typed.wasModified);
        field->setRefused(typed.wasRefused);
        if (field->onEdited) // the mnemonic of a name
            guarded(place, field->onEdited);
    } else if (QLineEdit *const line = lineIn(place)) {
        line->setText(typed.before);
        line->setModified(typed.wasModified);
    }
    if (QLineEdit *const line = lineIn(place); line && typed.wasMarked)
        line->selectAll();
}

// Whether letters stay there.
bool isText(QWidget *focus)
{
    const QLineEdit *const line = lineIn(focus);
    const auto *const memo = qobject_cast<QPlainTextEdit *>(focus);
    return line ? !line->isReadOnly() : memo && !memo->isReadOnly();
}

// What is typed there finds something, or is nobody's business.
bool isForAnyText(QWidget *focus)
{
    const QLineEdit *const line = lineIn(focus);
    const QWidget *const viewport = focus->parentWidget();
    const bool isCell = viewport && qobject_cast<QTableView *>(viewport->parentWidget());
    return dynamic_cast<PickField *>(focus) || dynamic_cast<LookupField *>(focus)
        || (line && ((!Field::of(focus) && !isCell) || isSecret(line)));
}

// The window has no use for it. It says so instead of taking it for a text, or its Enter for an answer.
bool refusesCode(QWidget *focus, const QString &code)
{
    const NameOfCode nameOf = nameOfCodes(focus);
    if (!nameOf || code.size() < shortestCode || isForAnyText(focus))
        return false;
    QString name;
    guarded(focus, [&] { name = nameOf(code); });
    const bool isLate = std::exchange(typedLate, {}) == code; // whoever has scanned it saw a message, not this field
    if (name.isEmpty() && isText(focus) && !isLate && !isBarcode(code))
        return false;
    takeOut(focus);
    refuse(focus->window(), name.isEmpty() ? u"条码"_s : name, code, isText(focus) ? focus : nullptr);
    return true;
}

// As a reader of magnetic strips writes it: ";7WWW00001?".
QString withoutMarks(const QString &code)
{
    const bool isOfStrip = (code.startsWith(u';') || code.startsWith(u'%')) && code.endsWith(u'?');
    return isOfStrip ? code.sliced(1, code.size() - 2) : code;
}

// With its last key a code is the taker's, whatever has the focus: a number, a remark, a button.
bool takesCode(QWidget *focus, const QString &code)
{
    const Taker *const found = takerNow();
    if (!found || found->window->window() != focus->window())
        return refusesCode(focus, code);
    const Taker taker = *found; // asking may open a message
    const bool isOnButton = qobject_cast<QAbstractButton *>(focus);
    if (!(isOnButton && taker.wantsUnknown) && !knows(taker, code))
        return refusesCode(focus, code);
    if (typed.wasRefused && !taker.window->isAncestorOf(focus)) { // the taker leads back to its own mistakes only
        typed.before.clear();
        typed.wasModified = typed.wasRefused = false;
    }
    takeOut(focus);
    waiting += { nullptr, true, code };
    deliverSoon();
    return true;
}

// What a line held at its last Enter: the next code doesn't go behind it, also after a click.
constexpr auto entered = "entered";

// False when the key does there what it always does.
bool takesEnd(QWidget *place)
{
    if (!typed.isScanned())
        return false;
    const QString text = typed.text, code = withoutMarks(text);
    const bool isOverWindow = place == QApplication::activePopupWidget(); // a menu, a list, a calendar
    if (isOverWindow || code != text) {
        isOverWindow ? void(place->close()) : takeOut(place);
        KeptKeys::type(code + u'\r');
        return true;
    }
    auto *const box = qobject_cast<QDialog *>(place->window());
    if (boxes.contains(box) && !wants(box, text)) {
        takeOut(place);
        keepFor(box, text);
        return true;
    }
    const std::optional<Wants> wanted = said(place);
    if (!wanted || (*wanted && !(*wanted)(text)))
        return takesCode(place, text);
    QLineEdit *const line = lineIn(place);
    if (line && !typed.before.isEmpty() && line->property(entered) == typed.before)
        line->setText(code);
    return false;
}

// What gets the letters: a list may be open below the field that is typed into.
QWidget *placeOfLetters()
{
    QWidget *const popup = QApplication::activePopupWidget();
    return !popup ? QApplication::focusWidget() : popup->focusProxy() ? popup->focusProxy() : popup;
}

bool takesKey(const QObject *window, const QKeyEvent &key)
{
    QWidget *const place = placeOfLetters();
    if (!place || window != QGuiApplication::focusWindow())
        return false;
    const ::Kept kept(place); // whose code it is may be asked for with a message, which closes lists and cells
    const bool isSamePlace = typed.place == place || (typed.place && typed.place->isAncestorOf(place)); // opened a cell
    if (!isSamePlace || typed.isLongBefore(key))
        typed.text.clear();
    if (key.key() == Qt::Key_Shift || key.key() == Qt::Key_Control)
        return false; // belongs to the next letter of a code
    if (!isOfCode(key)) {
        const bool isTaken = endsCode(key) && takesEnd(place);
        if (QLineEdit *const line = lineIn(place); line && endsCode(key))
            line->setProperty(entered, line->text());
        typed.text.clear();
        return isTaken;
    }
    if (typed.text.isEmpty()) {
        const Field *const field = Field::of(place);
        const bool isToReplace = isMarked(place),
                   isWrongCell = isToReplace && !field && isModified(place); // it was refused
        typed = { place, isWrongCell ? cellAround(place) : textIn(place), !isWrongCell && isModified(place),
            field && field->isRefused(), isToReplace, {}, key.timestamp() };
    }
    typed.text += key.text();
    typed.ended = key.timestamp();
    return false;
}

// Dialogs don't know what they stand over.
class TakerWatch : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && object->isWindowType())
            return takesKey(object, *static_cast<const QKeyEvent *>(event));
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

bool isBarcode(const QString &code)
{
    int sum = 0;
    for (qsizetype i = code.size(), weight = 1; i > 0; weight = 4 - weight) {
        const QChar digit = code.at(--i);
        if (!digit.isDigit())
            return false;
        sum += int(weight) * digit.digitValue();
    }
    return sum % 10 == 0 && code.size() >= shortestBarcode && code.size() <= longestBarcode;
}

static void watch()
{
    static QObject *keys = nullptr;
    if (!keys) // and never again: it would get the keys before those that keep them from a dialog
        qApp->installEventFilter(keys = new TakerWatch(qApp));
}

static void add(const Taker &taker)
{
    watch();
    takers.removeIf([](const Taker &each) { return !each.window; });
    takers.append(taker);
}

void takeScans(QWidget *window, std::function<void(const QString &)> take, std::function<bool(const QString &)> knows)
{
    add({ window, std::move(take), std::move(knows), true });
}

void takeKnownScans(
    QWidget *window, std::function<void(const QString &)> take, std::function<bool(const QString &)> knows)
{
    add({ window, std::move(take), std::move(knows), false });
}

void acceptScans(QWidget *field, std::function<bool(const QString &)> wants)
{
    field->setProperty(accepting, QVariant::fromValue(std::move(wants)));
}

QStringList dropScans(const std::function<bool(const QString &)> &isOver)
{
    QStringList late, dropped;
    for (const auto &each : std::as_const(waiting)) // asking may open a message
        late += each.code;
    for (const QString &code : std::as_const(late))
        if (isOver(code))
            dropped += code;
    waiting.removeIf([&](const auto &each) { return dropped.contains(each.code); });
    return dropped;
}

namespace {

class SeparatorFilter : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *line, QEvent *event) override
    {
        const bool isSeparator
            = event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->text() == separatorOfParts;
        if (isSeparator)
            static_cast<QLineEdit *>(line)->insert(separatorOfParts);
        return isSeparator;
    }
};

} // namespace

void keepSeparators(QLineEdit *line) { line->installEventFilter(new SeparatorFilter(line)); }

void nameScans(QWidget *window, std::function<QString(const QString &)> name)
{
    window->setProperty(naming, QVariant::fromValue(std::move(name)));
    watch();
}

void keepScansFrom(QDialog *box) { new ScanFilter(box); }
