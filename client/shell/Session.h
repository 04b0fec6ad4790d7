#pragma once

#include "platform/data/Database.h"

#include <QDateTime>
#include <QSysInfo>

class ClientMiddleware;
class IniFile;

// The staff member at this workstation.
struct User
{
    QString id; // ZhyID
    QString code;
    QString name;
    QString loginName;
    QString level; // InfoLevel: which data she sees, 总部 or 门店
    QString department;
    QString team; // custom_bzname
    bool isReviewer = false; // isno_shky
    bool isAdministrator = false; // has the role admin
};

struct Branch
{
    QString id; // fdbs
    QString name;
    bool isHeadOffice = false;
    QString company;
    QString address;
    QString phone;
    QString entId, refEntId; // on the drug-trace platform
};

// What the client knows of its run, handed to every window. Settings and branches are remembered until somebody changes
// them, here or at another workstation: then they are read anew when they are next asked for.
class Session
{
public:
    Session(Database &database, IniFile &ini, const QString &computer = QSysInfo::machineHostName());

    Database &database() const { return m_database; }
    IniFile &ini() const { return m_ini; } // Software_Set.ini

    const User &user() const { return m_user; }
    void setUser(const User &user); // a login reads all anew
    void setTeam(const QString &team) { m_user.team = team; } // that she has chosen for today
    const Branch &branch() const { return remembered().branch; } // the own store
    const Branch &headOffice() const { return remembered().headOffice; }

    // From gsetup, else S_ConfigList, else the fallback: the same order as setting() in the database.
    QString setting(const QString &section, const QString &name, const QString &fallback = {}) const;
    bool isOn(const QString &section, const QString &name) const; // 是
    double numberSetting(const QString &section, const QString &name, double fallback = 0) const;
    void changeSetting(const QString &section, const QString &name, const QString &value); // one that exists
    bool isDeviceEdition() const; // for sellers of medical devices: a shorter menu, no words of the maker

    // The codes of what the user may do within a function of the menu, in ascending order.
    QStringList operationCodes(const QString &function) const;
    bool mayDo(const QString &function, const QString &code) const { return operationCodes(function).contains(code); }

    // One line in the operation log. Never stops the work: a failure is told afterwards.
    void log(const QString &module, const QString &operation) const;
    std::function<void(const QString &module, const QString &operation)> onLogged;
    // A document that couldn't be saved: its work number, its number, and what went wrong under which title. When
    // that fails too, nothing is said: what the user has to read is the first failure.
    void WriteErrorMessage(const QString &id, const QString &number, const QString &error, const QString &title) const;

    QDateTime now() const; // by the server's clock
    QString today() const; // yyyy-mm-dd
    QString time() const; // HH:MM:SS

    // This workstation, in tables keyed by it. Of several clients on computers of one name each has its own.
    const QString &clientId() const { return m_clientId; }
    const QString &computer() const { return m_computer; }
    // It goes on with what others have left on this computer, too: this one, then those whose clients have ended.
    QStringList workstations() const;
    static QString moduleCode() { return QStringLiteral("A"); } // mkbh
    QString title() const
    {
        return setting(QStringLiteral("系统信息"), QStringLiteral("软件名称"));
    } // of every message

    // For queries of medical devices; see Get_Token. Empty again when settings change: the account may be another one.
    const QString &udiToken() const { return remembered().udiToken; }
    void setUdiToken(const QString &token) { m_remembered.udiToken = token; }

    // For what is made from settings and stays: called when they have been read anew. `remembered` looks whether they
    // must.
    std::function<void()> onChanged;
    void look() const { remembered(); }

    // The way to other computers of the chain; null where nobody has made one.
    ClientMiddleware *middleware() const { return m_middleware; }
    void setMiddleware(ClientMiddleware *middleware) { m_middleware = middleware; }

    // fdbs, mkbh, clientid, username, ZhyID, zydengji: what database functions ask for by name.
    Values context() const;

private:
    struct Remembered
    {
        QHash<QString, QString> settings; // "section/name"
        Branch branch, headOffice;
        QString udiToken;
    };
    const Remembered &remembered() const;
    void takeClientId();

    Database &m_database;
    IniFile &m_ini;
    User m_user;
    mutable Remembered m_remembered;
    mutable int m_notices = 0; // when it was read
    QString m_clientId, m_computer;
    ClientMiddleware *m_middleware = nullptr;
    qint64 m_serverAhead = 0; // milliseconds
};
