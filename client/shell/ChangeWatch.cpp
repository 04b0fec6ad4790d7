#include "client/shell/ChangeWatch.h"

#include "client/shell/Session.h"
#include "platform/data/Soon.h"

#include <QPointer>

using namespace Qt::StringLiterals;

static const QString channel = u"changed"_s;
constexpr qsizetype most = 20; // in one line

ChangeWatch::ChangeWatch(const Session &session, const std::function<QString()> &window, QObject *parent)
    : QObject(parent)
    , m_session(session)
{
    session.database().notices(channel);
    session.database().onTold = [this, window, still = QPointer(this)](const QString &told, const QString &change) {
        if (!still || told != channel)
            return;
        if (change == u"logged") // by a function of the database
            return m_changes.clear();
        if (m_changes.isEmpty()) {
            m_window = window();
            soon(this, [this] { tell(); });
        }
        const QString row = change.section(u' ', 1);
        m_changes
            += change.startsWith(u"增加"_s) && m_changes.removeOne(u"删除: "_s + row) ? u"修改: "_s + row : change;
    };
}

void ChangeWatch::logged(const QString &operation)
{
    if (operation != u"开始进入")
        m_changes.clear();
}

void ChangeWatch::tell()
{
    const QStringList changes = std::exchange(m_changes, {});
    if (changes.isEmpty())
        return;
    const QString rest = changes.size() > most ? u"；等 %1 项"_s.arg(changes.size()) : QString();
    m_session.log(m_window, changes.first(qMin(most, changes.size())).join(u"；"_s) + rest);
}
