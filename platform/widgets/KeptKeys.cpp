#include "platform/widgets/KeptKeys.h"

#include "platform/data/Soon.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QTabBar>
#include <QTimer>
#include <QWidget>
#include <QWindow>

using namespace std::chrono_literals;

// As a key of the keyboard comes, through the shortcuts too, and a click. Qt declares them in its tests only.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString &text, bool isRepeated, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global,
    Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);
QT_END_NAMESPACE

static KeptKeys *sending = nullptr;
static QList<KeptKeys *> all;

namespace {

QWidget *placeAt(const QWindow &window, const QMouseEvent &event)
{
    QWidget *const top = QWidget::find(window.winId());
    QWidget *const inside = top ? top->childAt(event.position().toPoint()) : nullptr;
    return inside ? inside : top;
}

// What the mouse has pressed since the last key.
class LastPress : public QObject
{
public:
    LastPress() { qApp->installEventFilter(this); }

    static LastPress &get()
    {
        static auto *const last = new LastPress;
        return *last;
    }

    QPointer<QWidget> place;
    bool isDown = false;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (!object->isWindowType())
            return false;
        if (event->type() == QEvent::KeyPress)
            place = nullptr;
        if (event->type() == QEvent::MouseButtonPress)
            place = placeAt(*static_cast<QWindow *>(object), *static_cast<QMouseEvent *>(event));
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease)
            isDown = event->type() == QEvent::MouseButtonPress;
        return false;
    }
};

// By the time it arrives, there may be something else.
class Click : public QMouseEvent
{
public:
    Click(const QWindow &window, const QMouseEvent &event, bool hasBegun)
        : QMouseEvent(event)
        , m_place(placeAt(window, event))
        , m_hasBegun(hasBegun)
        , m_caption(caption())
        , m_cell(cell())
    {
    }

    void repeat() const
    {
        const QPointer<QWindow> window = m_place ? m_place->window()->windowHandle() : nullptr;
        if (!window || placeAt(*window, *this) != m_place || caption() != m_caption || cell() != m_cell
            || isImpatient())
            return;
        if (QWidget *const list = QApplication::activePopupWidget(); list && list != m_place->window())
            list->close(); // a key before it may have opened one
        for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
            if (window)
                qt_handleMouseEvent(window, position(), globalPosition(),
                    type == QEvent::MouseButtonPress ? button() : Qt::NoButton, button(), type, modifiers(),
                    int(timestamp()));
    }

private:
    QPoint at() const { return m_place->mapFrom(m_place->window(), position().toPoint()); }

    QString caption() const
    {
        const auto *const button = qobject_cast<QAbstractButton *>(m_place);
        const auto *const tabs = qobject_cast<QTabBar *>(m_place);
        return button ? button->text() : tabs ? tabs->tabText(tabs->tabAt(at())) : QString();
    }

    QModelIndex cell() const
    {
        const auto *const cells = m_place ? qobject_cast<QAbstractItemView *>(m_place->parentWidget()) : nullptr;
        return cells && cells->viewport() == m_place ? cells->indexAt(at()) : QModelIndex();
    }

    // Once more on the command that is at work.
    bool isImpatient() const
    {
        const auto *const button = qobject_cast<QAbstractButton *>(m_place);
        return button && !button->isCheckable() && !m_hasBegun && LastPress::get().place == m_place;
    }

    QPointer<QWidget> m_place;
    bool m_hasBegun; // before the program was busy
    QString m_caption;
    QPersistentModelIndex m_cell;
};

} // namespace

KeptKeys::KeptKeys()
    : m_window(QGuiApplication::focusWindow())
{
    all += this;
    qApp->installEventFilter(this);
}

KeptKeys::~KeptKeys()
{
    all.removeOne(this);
    qDeleteAll(m_keys);
}

void KeptKeys::watchClicks() { LastPress::get(); }

void KeptKeys::drop(KeptKeys *kept)
{
    if (!kept)
        return;
    if (sending) { // two would catch each other's keys
        sending->m_keys += std::exchange(kept->m_keys, {});
        return delete kept;
    }
    if (kept->m_keys.isEmpty())
        return kept->end();
    sending = kept;
    qApp->installEventFilter(kept);
    kept->m_isDropped = true;
    const bool isThere = kept->m_window && kept->m_window->isVisible();
    if (isThere && kept->m_window != QGuiApplication::focusWindow())
        kept->m_window->requestActivate(); // a box may have had the focus
    kept->sendNext();
}

QString KeptKeys::forgetAll()
{
    QString text;
    for (KeptKeys *const each : std::as_const(all))
        for (const QInputEvent *const event : std::exchange(each->m_keys, {})) {
            if (event->type() == QEvent::KeyPress)
                text += static_cast<const QKeyEvent *>(event)->text();
            delete event;
        }
    return text;
}

void KeptKeys::add(const QString &text)
{
    for (const QChar letter : text) {
        const int key = letter == u'\r' ? int(Qt::Key_Return) : letter.toUpper().unicode();
        for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease })
            m_keys += new QKeyEvent(type, key, Qt::NoModifier, letter);
    }
}

void KeptKeys::type(const QString &text)
{
    auto *const kept = new KeptKeys;
    kept->add(text);
    drop(kept);
}

void KeptKeys::type(const QKeyEvent &key)
{
    auto *const kept = new KeptKeys;
    kept->m_keys += key.clone();
    drop(kept);
}

void KeptKeys::press(const QMouseEvent &press)
{
    const QPointF at = press.globalPosition();
    const QWidget *const below = QApplication::widgetAt(at.toPoint());
    if (QWindow *const window = below ? below->window()->windowHandle() : nullptr)
        qt_handleMouseEvent(window, window->mapFromGlobal(at), at, press.buttons(), press.button(), press.type(),
            press.modifiers(), int(press.timestamp()));
}

void KeptKeys::typeFirst(const QList<QKeyEvent *> &keys)
{
    const QList<QInputEvent *> later = sending ? std::exchange(sending->m_keys, {}) : QList<QInputEvent *>();
    auto *const kept = new KeptKeys;
    kept->m_keys = { keys.cbegin(), keys.cend() };
    drop(kept);
    sending->m_keys += later;
}

KeptKeys *KeptKeys::typedSoFar()
{
    auto *const kept = new KeptKeys;
    kept->m_keepsClicks = false;
    {
        const Standstill standstill;
        QApplication::processEvents();
    }
    qApp->removeEventFilter(kept);
    if (sending)
        kept->m_keys = std::exchange(sending->m_keys, {}) + kept->m_keys;
    return kept;
}

void KeptKeys::forgetFirstEnters()
{
    const auto isEnter = [](const QInputEvent *event) {
        const auto *const key = dynamic_cast<const QKeyEvent *>(event);
        return key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
    };
    while (!m_keys.isEmpty() && isEnter(m_keys.first()))
        delete m_keys.takeFirst();
}

void KeptKeys::letPass(const QKeyEvent &key)
{
    if (!sending)
        return;
    sending->m_isSending = true;
    sending->m_pressedAt = key.timestamp();
}

bool KeptKeys::isTyping() { return sending; }

bool KeptKeys::eventFilter(QObject *object, QEvent *event)
{
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    const QWidget *const box = QApplication::activeModalWidget();
    if (!m_isDropped && box && box->windowHandle() != m_window && box->objectName() != u"progress")
        return false; // a question that came up meanwhile
    if (event->type() == QEvent::ShortcutOverride && !m_isSending) {
        event->accept();
        return true;
    }
    if (!object->isWindowType())
        return false;
    if (m_isSending) {
        m_isSending = !isKey;
        if (isKey) // a typist isn't as quick as her keys come now
            static_cast<QKeyEvent *>(event)->setTimestamp(m_pressedAt);
        return false;
    }
    const bool isForBox = !m_isDropped && box && object == box->windowHandle() && object != m_window;
    if (isForBox && (!isKey || static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape))
        return false;
    if (isKey)
        m_keys += static_cast<QKeyEvent *>(event)->clone();
    if (m_isDropped)
        return isKey;
    if (event->type() == QEvent::Close && isClosedByUser(static_cast<QWindow *>(object))) {
        event->ignore();
        return true;
    }
    const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease;
    if (isClick && m_keepsClicks)
        keepClick(*static_cast<QWindow *>(object), *static_cast<QMouseEvent *>(event));
    return isKey || isClick || event->type() == QEvent::MouseButtonDblClick;
}

// With its press, for the release may come when the box is open, or after the wait; with its release when the press
// came before the wait.
void KeptKeys::keepClick(QWindow &window, const QMouseEvent &event)
{
    const bool isPress = event.type() == QEvent::MouseButtonPress;
    const LastPress &last = LastPress::get();
    const bool hasBegun = !isPress && !m_isPressed && last.isDown && last.place == placeAt(window, event);
    if (event.button() == Qt::LeftButton && (isPress || (hasBegun && qobject_cast<QAbstractButton *>(last.place))))
        m_keys += new Click(window, event, hasBegun);
    m_isPressed = true;
}

// A window that the program itself is closing has nothing more to do when it is told to close; another one sends such
// an event again.
bool KeptKeys::isClosedByUser(QWindow *window)
{
    if (std::exchange(m_isAsking, true))
        return true;
    const bool isClosing = window->close();
    m_isAsking = false;
    return !isClosing;
}

// One after the other: a key may open a dialog, and the next ones belong there. What is typed until the last one has
// arrived is sent on, too.
void KeptKeys::sendNext()
{
    if (!QGuiApplication::focusWindow() && ++m_waits < 50) {
        QTimer::singleShot(10ms, this, [this] { sendNext(); });
        return;
    }
    const auto send = [this] {
        if (m_keys.isEmpty())
            return end();
        const std::unique_ptr<QInputEvent> next(m_keys.takeFirst());
        sendNext();
        if (const auto *const click = dynamic_cast<Click *>(next.get()))
            return click->repeat();
        const auto *const key = static_cast<QKeyEvent *>(next.get());
        QWindow *const dialog = QGuiApplication::modalWindow();
        const bool isThere = m_window && m_window->isVisible();
        QWindow *const to = dialog ? dialog : isThere ? m_window.data() : QGuiApplication::focusWindow();
        if (!to)
            return;
        m_isSending = true;
        m_pressedAt = key->timestamp();
        qApp->installEventFilter(this); // again: before all others that want to know when
        const QPointer<KeptKeys> still(this);
        qt_handleKeyEvent(to, key->type(), key->key(), key->modifiers(), key->text(), key->isAutoRepeat(), 1);
        if (still)
            m_isSending = false;
    };
    soon(this, [this, send] { soon(this, send); }); // after the message that the key before may still have to say
}

// It hears no key any more, also when a box keeps it from being deleted.
void KeptKeys::end()
{
    if (sending == this)
        sending = nullptr;
    qApp->removeEventFilter(this);
    deleteLater();
}
