/*
 * Makes tool buttons reachable by keyboard through one event filter on the application. F10
 * remembers the focused widget and moves the focus to the leftmost usable button of the nearest
 * bar; from then on steer() handles the keys of that button until one of them leads back. The
 * filter is a child of the application and goes with it.
 */
#include "platform/widgets/WayToCommands.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QToolBar>
#include <QToolButton>
#include <algorithm>

namespace {

// From there the arrows go from one to the next, Enter gives it, Esc leads back. Where F10 is a command itself, it
// never comes here.
class WayToCommands : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *const widget = event->type() == QEvent::KeyPress ? qobject_cast<QWidget *>(object) : nullptr;
        if (!widget)
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        // Comes before the test for F10, so that F10 on a button of a bar leads back instead of
        // starting again.
        if (auto *const button = qobject_cast<QToolButton *>(widget); button && isBar(button->parentWidget()))
            return steer(*button->parentWidget(), *button, key->key());
        if (key->key() != Qt::Key_F10 || key->modifiers() != Qt::NoModifier)
            return false;
        // Climbs from the focused widget to its window and no further, so a bar close by wins over
        // one of the whole window.
        for (const QWidget *part = widget; part; part = part->isWindow() ? nullptr : part->parentWidget())
            for (const QWidget *const bar : part->findChildren<QWidget *>())
                if (const QList<QToolButton *> buttons = buttonsOf(*bar); isBar(bar) && !buttons.isEmpty()) {
                    m_back = QApplication::focusWidget();
                    buttons.first()->setFocus(Qt::ShortcutFocusReason);
                    return true;
                }
        return false;
    }

private:
    // The band above the menu is one, too, for whoever is in no window that has its own.
    static bool isBar(const QWidget *widget)
    {
        return widget && (qobject_cast<const QToolBar *>(widget) || widget->property("band").toBool());
    }

    static QList<QToolButton *> buttonsOf(const QWidget &bar)
    {
        QList<QToolButton *> buttons = bar.findChildren<QToolButton *>(Qt::FindDirectChildrenOnly);
        buttons.removeIf([](const QToolButton *each) { return !each->isVisible() || !each->isEnabled(); });
        // Children come in the order of their making; the arrows have to follow what is seen.
        std::ranges::sort(buttons, {}, [](const QToolButton *each) { return each->x(); });
        return buttons;
    }

    bool steer(const QWidget &bar, QToolButton &button, int key)
    {
        const QList<QToolButton *> buttons = buttonsOf(bar);
        const int step = key == Qt::Key_Right || key == Qt::Key_Tab ? 1
            : key == Qt::Key_Left || key == Qt::Key_Backtab         ? -1
                                                                    : 0;
        if (step != 0) {
            // Adding the size keeps the index from going below zero: of three buttons, left from
            // the first is (0 - 1 + 3) % 3 = 2, the last.
            buttons.at((buttons.indexOf(&button) + step + buttons.size()) % buttons.size())->setFocus();
            return true;
        }
        if (!QList{ Qt::Key_Escape, Qt::Key_F10, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Down }.contains(
                key))
            return false;
        if (m_back)
            m_back->setFocus(); // the command works where she was
        // Esc and F10 only lead back; the other keys of the list give the command, too.
        if (key != Qt::Key_Escape && key != Qt::Key_F10)
            button.menu() ? button.showMenu() : button.click();
        return true;
    }

    QPointer<QWidget> m_back;
};

} // namespace

void leadToCommands(QCoreApplication &application) { application.installEventFilter(new WayToCommands(&application)); }
