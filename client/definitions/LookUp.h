#pragma once

#include "client/definitions/Clerk.h"

#include <QHash>

class Dataset;
class Definition;

// What the fields of a row say. It is asked only for those that a statement names.
using TextOf = std::function<QString(const QString &field)>;
TextOf textOf(const Dataset &row); // as long as it lives
TextOf textOf(const Values &row);
inline QString noText(const QString &) { return {}; }

// What somebody may mean by a text: the rows of a stored list.
struct LookUp
{
    QString hook; // names the list: zl_select_12, zl_12 or 12
    QString typed; // what its statement gets for v_get, and for any other name that nobody knows
    TextOf head = noText, line = noText; // hz_dwbh and mx_pihao; spid is the line's too
    // Told when there is no such list, with its code; when it fails, with its statement.
    QString missing = QStringLiteral("检索方案没有找到！请定义检索方案");
    QString faulty = QStringLiteral("sql方案有错，请检查：");
};

struct Found
{
    Scheme scheme;
    Rows rows;
};
Found lookUp(Session &session, const LookUp &what);
Found lookUp(Session &session, const Scheme &scheme, const LookUp &what); // when the list is known already
Query asked(const Session &session, const Scheme &scheme, const LookUp &what); // one statement, together with more
QList<Found> lookUpAll(Session &session, const Scheme &scheme, const QList<LookUp> &what); // in one trip

// The boxes of a head that lists fill: a partner, a location, a person. One match is taken at once, of several the
// clerk chooses. It fills all boxes that its row knows, and they are empty again as soon as something else is typed:
// whatever becomes of the look-up, no id stays behind under another code.
class HeadLookUp
{
public:
    HeadLookUp(Session &session, const Definition &definition, Dataset &head, Clerk &clerk);

    void typed(const QString &box); // something else, and the box was left: its onexitfunc
    void wanted(const QString &box); // the list: its ondblfunc

private:
    Found find(const QString &hook, const QString &beginning) const;
    void take(const QString &box, const Found &found);
    void forget(const QString &box);

    Session &m_session;
    const Definition &m_definition;
    Dataset &m_head;
    Clerk &m_clerk;
    QHash<QString, QStringList> m_companions; // by box: those that its list fills too
};
