#pragma once

#include "client/basedata/classes/ClassOrder.h"
#include "platform/data/Rows.h"

#include <functional>

class Session;

// What people know a class by.
struct ClassName
{
    QString code, name;
};

// The classes of one table of master data, such as those of goods, and the rule of their codes. Each change is stored
// at once, whole or not at all; what can't be done is refused.
class ClassScheme
{
public:
    ClassScheme(Session &session, const QString &code); // made with its first classes when there is none

    const QString &code() const { return m_code; }
    const QString &name() const { return m_name; }
    const QString &rule() const { return m_rule; }
    const QList<int> &levels() const { return m_levels; } // how many characters each adds to a code
    int GetFlCodeLength(int level) const; // of a whole code; 0 is the top

    // From top to bottom. The column caption is what the tree shows, above is the class that they stand under: the top
    // for those whose own one is gone.
    Rows classes() const;
    QString AddFlfaNode(const QString &parent, const QString &code, const QString &name); // answers its id
    void UpdateFlfaNode(const QString &id, const ClassName &shown, const ClassName &typed);
    void DeleteFlfaNode(const QString &id); // with all below it; not while anything belongs to them
    void arrange(const QList<ClassPlace> &places);
    void save(const QString &name, const QString &rule, const QList<ClassPlace> &places);

private:
    void readHead();
    void addMissing(const QString &code, const QString &name);
    void change(const std::function<void()> &work) const;
    void storeOrder(const QList<ClassPlace> &places) const;
    void refuseUsedCode(const QString &code, const QString &ownId) const;
    void refuseFewerLevels(int levels) const; // than there are classes on
    void renameOnGoods() const;

    Session &m_session;
    QString m_code, m_name, m_rule;
    QList<int> m_levels;
};
