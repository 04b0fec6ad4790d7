#pragma once

#include <QHash>
#include <QString>
#include <functional>

class QWidget;
class Session;

// How a window was asked for: from the menu, or by another window.
struct ModuleCall
{
    QString function; // gnbh, the function whose rights count
    QString caption;
    QString parameter; // RunPara
};

enum class Opens { Tab, Window, Modal }; // the last one stands over the others until the user leaves it

// The windows that the menu and other windows open by name. An area registers its own in one function,
// `void registerXxx(Modules &)`, which client/Windows.cpp calls.
class Modules
{
public:
    using Factory = std::function<QWidget *(Session &, const ModuleCall &)>;

    struct Module
    {
        Factory make;
        Opens opens = Opens::Tab;
    };

    void add(const QString &name, Factory make, Opens opens = Opens::Tab)
    {
        m_modules.insert(name, { std::move(make), opens });
    }
    const Module *find(const QString &name) const
    {
        const auto found = m_modules.constFind(name);
        return found == m_modules.cend() ? nullptr : &*found;
    }

private:
    QHash<QString, Module> m_modules;
};

// What a window may ask of the frame around it.
class Workplace
{
public:
    virtual ~Workplace() = default;
    // A function of the menu, as if chosen there. False when it couldn't be opened; the user has been told why.
    // What is open already comes to the front; what a dialog opens stands over it.
    virtual bool open(const QString &function) = 0;
    // A module without a menu entry, by its name. Refuses when there is none.
    virtual void openModule(const QString &name, const QString &caption, const QString &parameter = {}) = 0;
    // All but the one that asks. False when one wants to stay.
    virtual bool closeOthers(QWidget *asking) = 0;
    // For the next user: the program ends, unless an open window wants to stay, and comes back with its login.
    virtual void startAgain() = 0;

    // The one that a window or dialog belongs to; null when it stands alone.
    static Workplace *of(QWidget *window);
};
