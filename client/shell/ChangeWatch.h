#pragma once

#include <QObject>
#include <functional>

class Session;

// Logs who has changed what the shop has set up: settings, offers, prices, rights. The database tells of it, whichever
// window has written it (tell_change), so no door stays silent. A window that logs its own change in the same command
// says it better; then nothing is added.
class ChangeWatch : public QObject
{
public:
    ChangeWatch(const Session &session, const std::function<QString()> &window, QObject *parent);

    void logged(const QString &operation);

private:
    void tell();

    const Session &m_session;
    QString m_window; // in which it was changed
    QStringList m_changes;
};
