/*
 * Filters the events of the whole application, holds on to the next dialog that is shown, and for
 * one second takes the key presses that reach its native window. Such a key rejects the dialog and
 * is passed on to KeptKeys.
 */
#include "platform/widgets/Unasked.h"

#include "platform/widgets/KeptKeys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWindow>

static constexpr int toSee = 1000; // milliseconds; before, nobody has looked up

Unasked::Unasked() { qApp->installEventFilter(this); }

bool Unasked::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Show && !m_box && object->objectName() != u"progress") {
        m_box = qobject_cast<QDialog *>(object);
        m_time.start();
    }
    if (!m_box || m_time.hasExpired(toSee))
        return false;
    if (event->type() == QEvent::Hide && object == m_box)
        m_isToRepeat = true;
    if (object != m_box->windowHandle())
        return false;
    if (event->type() == QEvent::ShortcutOverride) {
        event->accept(); // or a shortcut of the box would take the key
        return true;
    }
    if (event->type() != QEvent::KeyPress)
        return false;
    // Copied first, because the event belongs to the caller and the key is typed only after the
    // box has closed.
    const std::unique_ptr<QKeyEvent> key(static_cast<QKeyEvent *>(event)->clone());
    qobject_cast<QDialog *>(m_box)->done(QDialog::Rejected);
    KeptKeys::type(*key);
    return true;
}
