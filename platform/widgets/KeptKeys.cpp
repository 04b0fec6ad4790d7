#include "platform/widgets/KeptKeys.h"

#include "platform/data/Soon.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

using namespace std::chrono_literals;

// As a key of the keyboard comes, through the shortcuts too. Qt declares it in its tests only.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

static KeptKeys *sending = nullptr;

KeptKeys::KeptKeys()
    : m_window(QGuiApplication::focusWindow())
{
    qApp->installEventFilter(this);
}

KeptKeys::~KeptKeys() { qDeleteAll(m_keys); }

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

void KeptKeys::typeFirst(const QList<QKeyEvent *> &keys)
{
    const QList<QKeyEvent *> later = sending ? std::exchange(sending->m_keys, {}) : QList<QKeyEvent *>();
    auto *const kept = new KeptKeys;
    kept->m_keys = keys;
    drop(kept);
    sending->m_keys += later;
}

KeptKeys *KeptKeys::typedSoFar()
{
    auto *const kept = new KeptKeys;
    {
        const Standstill standstill;
        QApplication::processEvents();
    }
    qApp->removeEventFilter(kept);
    return kept;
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
    return isKey || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease
        || event->type() == QEvent::MouseButtonDblClick;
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
    soon(this, [this] {
        if (m_keys.isEmpty())
            return end();
        const std::unique_ptr<QKeyEvent> key(m_keys.takeFirst());
        sendNext();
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
    });
}

// It hears no key any more, also when a box keeps it from being deleted.
void KeptKeys::end()
{
    if (sending == this)
        sending = nullptr;
    qApp->removeEventFilter(this);
    deleteLater();
}
