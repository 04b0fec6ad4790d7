/*
 * Tries a window without a mouse: it presses the keys that painted texts promise, looks for fields
 * and buttons that neither Tab nor a key reaches, and compares pictures with and without the
 * focus. Keys are really sent, but an event filter on the application swallows the shortcut before
 * its command runs and notes in `started` what came of it. Kinds of widgets whose focus has been
 * judged stay in `known` from one window to the next.
 */
#include "platform/widgets/Field.h"
#include "platform/widgets/Look.h"
#include "tests/client/sweeps/Shown.h"
#include "tests/client/sweeps/looks/Look.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTableView>
#include <QToolBar>
#include <QToolButton>
#include <cmath>

namespace {

// Whoever has no mouse gives every command and types into every field, and sees where she is.
class Keyboard : public Look, QObject
{
    using Look::Look;

    QSet<QString> known; // kinds of widgets whose focus has been seen
    QString started; // by the last key

    // Nothing that is pressed does anything but tell.
    bool eventFilter(QObject *, QEvent *event) override
    {
        // An ambiguous shortcut, one key for two commands, gives “twice”, which isStartedBy takes
        // for a failure. Plain key events are swallowed as well, so a key without a shortcut types
        // nothing into the field that has the focus.
        if (event->type() == QEvent::Shortcut) {
            const auto *const shortcut = static_cast<QShortcutEvent *>(event);
            started = shortcut->isAmbiguous() ? u"twice"_s : u"once"_s;
            return true;
        }
        return event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    }

    // The filter runs while keyClick does, so the answer is there when it returns; without the
    // clear() it could be that of an earlier key. “S” is pressed as Alt+S, “F4” as it stands.
    bool isStartedBy(QWidget &window, const QString &key)
    {
        started.clear();
        qApp->installEventFilter(this);
        const QKeyCombination keys = QKeySequence(key.size() == 1 ? u"Alt+"_s + key : key)[0];
        QTest::keyClick(window.window()->windowHandle(), keys.key(), keys.keyboardModifiers());
        qApp->removeEventFilter(this);
        return started == u"once";
    }

    void pressWhatIsShown(QWidget &window)
    {
        // Matches at the end of a text: “保存(S)” gives S, “(Ctrl+F)” gives Ctrl+F.
        static const QRegularExpression key(u"\\(([A-Z]|F\\d+|(Ctrl|Alt|Shift)\\+[\\w+]+)\\)$"_s);
        for (const PaintedText &text : paintedIn(window)) {
            const QString shown = key.match(text.text.trimmed()).captured(1);
            if (shown.isEmpty() || text.colour == look::inkOff || isStartedBy(window, shown))
                continue;
            // What a key does can depend on the focus, so F4 gets its second try from the first
            // list before it counts as dead.
            auto *const list = window.findChild<QTableView *>();
            if (list && shown == u"F4") // in a box it opens what that one offers
                list->setFocus();
            if (!isStartedBy(window, shown))
                walk.fault(u"%1 does nothing"_s.arg(text.text));
        }
    }

    static bool isTypedInto(const QWidget &widget)
    {
        const auto *const line = qobject_cast<const QLineEdit *>(&widget);
        const auto *const lines = qobject_cast<const QPlainTextEdit *>(&widget);
        return (line && !line->isReadOnly()) || (lines && !lines->isReadOnly());
    }

    void lookForWays(QWidget &window)
    {
        QList<QWidget *> reached; // from where she begins
        QWidget *const first = QApplication::focusWidget() ? QApplication::focusWidget() : &window;
        // The focus chain is a ring, so this ends at the first widget met twice. It also holds
        // widgets where Tab doesn't stop; they are taken out afterwards.
        for (QWidget *each = first; !reached.contains(each); each = each->nextInFocusChain())
            reached += each;
        reached.removeIf([](const QWidget *each) { return !(each->focusPolicy() & Qt::TabFocus); });
        for (const QToolBar *const bar : window.findChildren<QToolBar *>())
            reached += bar->findChildren<QWidget *>();
        for (QWidget *const each : window.findChildren<QWidget *>()) {
            if (!each->isVisibleTo(&window) || !each->isEnabled() || reached.contains(each))
                continue;
            const auto *const button = qobject_cast<const QAbstractButton *>(each);
            const auto *const field = qobject_cast<const QComboBox *>(each->parentWidget());
            // A check box that Tab passes by counts as display and needs no key. The line inside a
            // combo box is left to the box around it.
            const bool isShownOnly = qobject_cast<const QCheckBox *>(button) && !(button->focusPolicy() & Qt::TabFocus);
            const bool hasKey
                = button && (isShownOnly || !button->shortcut().isEmpty() || button->text().contains(u'\t'));
            if ((button && !button->text().isEmpty() && !hasKey) || (isTypedInto(*each) && !field)) {
                walk.fault(u"no key leads to %1 %2"_s.arg(
                    QLatin1String(each->metaObject()->className()), button ? button->text() : each->objectName()));
            }
        }
    }

    static double luminance(const QColor &colour)
    {
        // Relative luminance as WCAG defines it: 0 for black, 1 for white.
        const auto linear
            = [](double part) { return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4); };
        return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
    }

    // Some of what changes with the focus changes by 3:1.
    static bool isSeen(const QImage &without, const QImage &with)
    {
        for (int y = 0; y < with.height(); ++y)
            for (int x = 0; x < with.width(); ++x)
                if (with.pixel(x, y) != without.pixel(x, y)) {
                    const double a = luminance(with.pixelColor(x, y)), b = luminance(without.pixelColor(x, y));
                    // White, 1, against 0.25 gives 1.05 / 0.30 = 3.5 and is seen; against 0.4 it
                    // gives 1.05 / 0.45 = 2.3 and isn't. One such pixel is enough.
                    if ((std::max(a, b) + 0.05) / (std::min(a, b) + 0.05) >= 3)
                        return true;
                }
        return false;
    }

    void lookForFocus(QWidget &window)
    {
        const QPointer<QWidget> before = QApplication::focusWidget();
        QList<QWidget *> places = window.findChildren<QWidget *>();
        places.removeIf([](const QWidget *each) {
            return !each->isVisible() || !each->isEnabled() || !(each->focusPolicy() & Qt::TabFocus)
                || each->focusProxy();
        });
        for (QWidget *const each : std::as_const(places)) {
            const QString kind = QLatin1String(each->metaObject()->className());
            if (known.contains(kind))
                continue;
            const auto *const list = qobject_cast<const QAbstractItemView *>(each);
            // An empty list has no row to show the focus on. Its kind isn't noted, so a later list
            // with rows is still judged.
            if (list && list->model() && list->model()->rowCount() == 0)
                continue;
            const QWidget *const around = each->parentWidget();
            // Three pixels more on each side, grabbed from the parent, so that a frame painted
            // around the widget counts, too.
            const QRect place = each->geometry().adjusted(-3, -3, 3, 3);
            // Otherwise the widget might have the focus already, and both pictures would be the
            // same.
            if (QWidget *const other = QApplication::focusWidget())
                other->clearFocus();
            const QImage without = const_cast<QWidget *>(around)->grab(place).toImage();
            each->setFocus(Qt::TabFocusReason);
            if (!each->hasFocus())
                continue;
            known += kind;
            if (!isSeen(without, const_cast<QWidget *>(around)->grab(place).toImage()))
                walk.fault(u"nobody sees the focus on %1 %2"_s.arg(kind, each->objectName()));
        }
        if (before)
            before->setFocus();
    }

    void see(QWidget &window) override
    {
        if (Walk::isMessage(window))
            return;
        pressWhatIsShown(window);
        // A page in the main window must answer to Alt+Q; a window of its own isn't asked.
        if (!window.isWindow() && !isStartedBy(window, u"Q"_s))
            walk.fault(u"Alt+Q doesn't leave it"_s);
        lookForWays(window);
        lookForFocus(window);
    }
};

} // namespace

std::unique_ptr<Look> keyboard(Walk &walk) { return std::make_unique<Keyboard>(walk); }
