#pragma once

#include <QList>
#include <QObject>
#include <QPointer>

class QInputEvent;
class QKeyEvent;
class QMouseEvent;
class QWindow;

// Keeps what is typed, scanned or clicked while the program is busy, and sends it on in its order as soon as it is
// dropped; a click only to what it was for. Meanwhile no command begins; Esc goes to the box that is open.
class KeptKeys : public QObject
{
public:
    KeptKeys();
    ~KeptKeys() override;

    static void watchClicks(); // from now on
    // Ends the keeping. What was typed arrives later, when the focus is back.
    static void drop(KeptKeys *kept);
    // Whoever has cancelled wants none of it any more. Answers the text of the keys.
    static QString forgetAll();
    // As if somebody typed it now; '\r' is Enter.
    static void type(const QString &text);
    static void type(const QKeyEvent &key);
    // A press beside a list that it has closed is for what lies there.
    static void press(const QMouseEvent &press);
    // As type(), before all that is still on its way: the beginning of it went to a window that has closed.
    static void typeFirst(const QList<QKeyEvent *> &keys);
    // Right before a dialog opens: what is still on its way, and what was typed since the program has looked, which
    // would be lost below it. To be dropped at once when it is for the dialog, else when that has closed. Clicks since
    // then are for neither.
    static KeptKeys *typedSoFar();
    // An Enter before anything else was for what a box has interrupted, and that is over when it closes.
    void forgetFirstEnters();
    // Before somebody sends on a key that has arrived: it comes before all that is still on its way.
    static void letPass(const QKeyEvent &key);
    static bool isTyping();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool isClosedByUser(QWindow *window);
    void add(const QString &text);
    void keepClick(QWindow &window, const QMouseEvent &event);
    void sendNext();
    void end();

    QPointer<QWindow> m_window; // had the focus
    QList<QInputEvent *> m_keys; // and clicks
    bool m_keepsClicks = true;
    bool m_isPressed = false; // by a click that is kept
    bool m_isDropped = false;
    bool m_isSending = false;
    bool m_isAsking = false; // who closes a window
    quint64 m_pressedAt = 0; // what is on its way
    int m_waits = 0; // for the focus
};
