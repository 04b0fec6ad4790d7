#include "client/worksheet/Hold.h"

#include "platform/widgets/Guard.h"

Hold::~Hold()
{
    guarded(nullptr, [this] { take({}); });
}

bool Hold::take(const QString &name)
{
    if (name == m_name)
        return true;
    if (!name.isEmpty() && !m_database.hold(name))
        return false;
    if (!m_name.isEmpty())
        m_database.letGo(m_name);
    m_name = name;
    return true;
}
