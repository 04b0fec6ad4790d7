/*
 * Turns the descriptions of a window's commands into actions, and builds toolbar, menu and key
 * buttons from them. add() makes the action, gives it to the window and files it in m_entries,
 * which the makers read, so they come after it. A trigger, by click, key or menu, ends in start(),
 * which opens a menu, or asks the frames around the window and then does the work or calls run().
 * Two flags in each entry, one for rights and one for the moment, decide together whether it is
 * enabled.
 */
#include "platform/widgets/Commands.h"

#include "platform/data/Dataset.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/LookPaint.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QToolBar>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

// "(S)" stands for Alt+S, "(F6)" for itself.
QKeySequence shortcutOf(const Caption &caption)
{
    const QString key = caption.key.mid(1, caption.key.size() - 2);
    return QKeySequence::fromString(key.size() == 1 ? u"Alt+"_s + key : key);
}

// Where the entries below it open when its key is pressed; Enter then takes the first.
void openMenu(QAction *action)
{
    // The menu opens at the mouse only when no visible tool button has the action.
    QPoint corner = QCursor::pos();
    for (QObject *place : action->associatedObjects())
        if (auto *button = qobject_cast<QToolButton *>(place); button && button->isVisible())
            corner = button->mapToGlobal(QPoint(0, button->height()));
    QMenu *const menu = action->menu();
    menu->popup(corner);
    menu->setActiveAction(menu->actions().value(0));
}

// The arrows lead to the window's other menus, as in any menu bar.
class CommandMenu : public QMenu
{
public:
    using QMenu::QMenu;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const int step = event->key() == Qt::Key_Right ? 1 : event->key() == Qt::Key_Left ? -1 : 0;
        // The parent is the window, to which add() gives each action; those with a menu that can
        // be opened are the neighbours.
        QList<QAction *> menus = parentWidget()->actions();
        menus.removeIf([](const QAction *action) { return !action->menu() || !action->isEnabled(); });
        if (step == 0 || menus.size() < 2)
            return QMenu::keyPressEvent(event);
        close();
        // Adding the size keeps the index from going below 0: Left in the first of three gives (0
        // - 1 + 3) % 3 = 2, the last. menuAction() is the command's own action, since setMenu()
        // made it so.
        openMenu(menus.at((menus.indexOf(menuAction()) + step + menus.size()) % menus.size()));
    }
};

bool leadsOut(const QAction &action)
{
    // Both "退出" and "退 出" match, but only at the start of the caption. What matches goes last and
    // runs without checkCommand().
    static const QRegularExpression leaving(u"^(退 ?出|关 ?闭|返 ?回)"_s);
    return action.text().contains(leaving);
}

template <class Entries> Entries wayOutLast(Entries entries)
{
    // Works on a copy, so m_entries keeps the order of add(); stable, so that the other commands
    // keep theirs here.
    std::stable_partition(entries.begin(), entries.end(), [](const auto &entry) { return !leadsOut(*entry.action); });
    return entries;
}

class UnknownCommands : public QObject
{
public:
    using QObject::QObject;

protected:
    // Qt tries the shortcuts before it sends a key press, so what comes here has found none. Keys
    // without a letter, such as Alt+F4, pass.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !object->isWidgetType())
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        const bool isAlt = (key->modifiers() & (Qt::AltModifier | Qt::ControlModifier)) == Qt::AltModifier; // not AltGr
        return isAlt && !key->text().isEmpty() && key->text().at(0).isPrint();
    }
};

} // namespace

QKeySequence keyOf(const QString &caption)
{
    const Caption parts = captionOf(caption);
    // Three characters are one letter in brackets. Its & is gone from the key by now, so the whole
    // caption must tell "(&C)", a key, from "(C)", a unit.
    const bool isLetter = parts.key.size() == 3;
    return parts.key.isEmpty() || (isLetter && !caption.contains(u'&')) ? QKeySequence() : shortcutOf(parts);
}

void ignoreUnknownCommands(QCoreApplication &application)
{
    application.installEventFilter(new UnknownCommands(&application));
}

Commands::Commands(QWidget *window)
    : QObject(window)
    , m_window(window)
{
}

QAction *Commands::add(const Command &command)
{
    const Caption caption = captionOf(command.caption);
    auto *action = new QAction(caption.text, m_window);
    action->setIconText(caption.text + caption.key);
    action->setObjectName(command.name);
    action->setProperty("mainCommand", command.isMain);
    // A shortcut given beside the caption goes before the key in it.
    action->setShortcut(command.shortcut.isEmpty() && !caption.key.isEmpty() ? shortcutOf(caption) : command.shortcut);
    if (caption.key.isEmpty() && !command.shortcut.isEmpty())
        action->setToolTip(u"%1 (%2)"_s.arg(caption.text, command.shortcut.toString(QKeySequence::NativeText)));
    QObject::connect(action, &QAction::triggered, m_window, [this, action, command] { start(action, command); });
    // Through the window the shortcut works even when no toolbar or menu shows the action.
    m_window->addAction(action);

    // A parent that hasn't been added yet isn't found, and the entry then stands on top.
    QMenu *menu = command.parent.isEmpty() ? nullptr : menuOf(command.parent);
    if (menu && command.startsGroup)
        menu->addSeparator();
    if (menu)
        menu->addAction(action);
    m_entries.append({ action, command.name, menu == nullptr, command.startsGroup });
    return action;
}

void Commands::add(const QList<Command> &commands)
{
    for (const Command &command : commands)
        add(command);
}

void Commands::start(QAction *action, const Command &command)
{
    guarded(m_window, [&] {
        // Opening a menu isn't checked; an entry in it is, when it is triggered itself.
        if (action->menu())
            return openMenu(action);
        if (!leadsOut(*action))
            checkCommand(m_window);
        // run is read at this moment, so it may be set after add().
        if (command.work)
            command.work();
        else if (run && !command.name.isEmpty())
            run(command.name);
    });
}

QMenu *Commands::menuOf(const QString &caption)
{
    for (const Entry &entry : std::as_const(m_entries)) {
        if (entry.action->text() != caption)
            continue;
        // Made with the first entry below it. CommandMenu needs the window as its parent to find
        // the other menus.
        if (!entry.action->menu())
            entry.action->setMenu(new CommandMenu(m_window));
        return entry.action->menu();
    }
    return nullptr;
}

// The pointer holds until the next add(), which may move the entries.
Commands::Entry *Commands::find(QStringView name)
{
    for (Entry &entry : m_entries)
        if (entry.name.compare(name, Qt::CaseInsensitive) == 0)
            return &entry;
    return nullptr;
}

QAction *Commands::action(QStringView name) const
{
    const Entry *entry = const_cast<Commands *>(this)->find(name);
    return entry ? entry->action : nullptr;
}

// The two flags are kept apart and both must be true: a command without the right stays grey when
// setUsable(true) comes.
void Commands::setAllowed(QStringView name, bool allowed)
{
    if (Entry *entry = find(name)) {
        entry->isAllowed = allowed;
        entry->action->setEnabled(allowed && entry->isUsable);
    }
}

void needRow(const Dataset &rows, const QString &whyNot, const QList<QObject *> &commands)
{
    for (QObject *const command : commands) {
        // Set by property name, since buttons and actions share no class but QObject. The
        // connections end with the command or with the list, whichever goes first.
        const auto show = [&rows, whyNot, command] {
            command->setProperty("enabled", !rows.isEmpty());
            command->setProperty("toolTip", rows.isEmpty() ? whyNot : QString());
        };
        QObject::connect(&rows, &Dataset::opened, command, show);
        QObject::connect(&rows, &Dataset::currentRowChanged, command, show);
        show();
    }
}

void Commands::setUsable(QStringView name, bool usable)
{
    if (Entry *entry = find(name)) {
        entry->isUsable = usable;
        entry->action->setEnabled(usable && entry->isAllowed);
    }
}

QToolBar *Commands::makeToolBar() const
{
    auto *bar = new QToolBar(m_window);
    bar->setMovable(false);
    bar->setToolButtonStyle(Qt::ToolButtonTextOnly);
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    for (const Entry &entry : wayOutLast(m_entries)) {
        if (!entry.isOnTop)
            continue;
        if (entry.startsGroup && !bar->actions().isEmpty())
            bar->addSeparator();
        bar->addAction(entry.action);
        if (auto *button = qobject_cast<QToolButton *>(bar->widgetForAction(entry.action));
            button && entry.action->menu())
            button->setPopupMode(QToolButton::InstantPopup);
    }
    return bar;
}

void Commands::fill(QMenu *menu) const
{
    for (const Entry &entry : wayOutLast(m_entries)) {
        if (!entry.isOnTop)
            continue;
        if (entry.startsGroup)
            menu->addSeparator();
        menu->addAction(entry.action);
    }
}

QPushButton *Commands::makeKeyButton(QStringView name) const
{
    QAction *command = action(name);
    if (!command)
        return nullptr;
    // The button has no parent yet; the caller owns it until it stands in a layout.
    auto *button = new QPushButton(command->text() + u'\t' + command->shortcut().toString(QKeySequence::NativeText));
    button->setFocusPolicy(Qt::NoFocus);
    button->setFixedHeight(look::confirmButton);
    button->setMinimumWidth(button->sizeHint().width() - 2 * look::labelGap); // on a small screen
    button->setProperty("mainCommand", command->property("mainCommand"));
    const auto follow = [button, command] {
        button->setEnabled(command->isEnabled());
        button->setToolTip(command->isEnabled() ? QString() : command->toolTip()); // why not
    };
    follow();
    QObject::connect(command, &QAction::changed, button, follow);
    QObject::connect(button, &QPushButton::clicked, command, &QAction::trigger);
    return button;
}
