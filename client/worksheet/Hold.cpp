#include "client/worksheet/Hold.h"

#include "platform/widgets/Guard.h"

using namespace Qt::StringLiterals;

Hold::~Hold()
{
    guarded(nullptr, [this] { take({}); });
}

bool Hold::take(const QString &name)
{
    if (name == m_name)
        return true;
    if (!name.isEmpty() && !call(u"pg_try_advisory_lock"_s, name))
        return false;
    if (!m_name.isEmpty())
        call(u"pg_advisory_unlock"_s, m_name);
    m_name = name;
    return true;
}

bool Hold::call(const QString &function, const QString &name)
{
    return m_database.run(u"select %1(hashtext(:name))"_s.arg(function), { { u"name"_s, name } })
        .first()
        .value(0)
        .toBool();
}
