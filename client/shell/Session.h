#pragma once

#include "platform/data/Database.h"

#include <QDateTime>
#include <QSysInfo>

class ClientMiddleware;
class IniFile;

// The staff member at this workstation.
struct User {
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

struct Branch {
    QString id; // fdbs
    QString name;
    bool isHeadOffice = false;
    QString company;
    QString address;
    QString phone;
    QString entId, refEntId; // on the drug-trace platform
};

// What the client knows of its run, handed to every window. Settings are read when they are asked for, so a changed one
// counts at once.
class Session
{
public:
    Session(Database &database, IniFile &ini, const QString &computer = QSysInfo::machineHostName());

    Database &database() const { return m_database; }
    IniFile &ini() const { return m_ini; } // Software_Set.ini

    const User &user() const { return m_user; }
    void setUser(const User &user) { m_user = user; }
    const Branch &branch() const { return m_branch; } // the own store
    const Branch &headOffice() const { return m_headOffice; }
    void readBranches(); // both, from Chain_Info_FenDian

    // From gsetup, else S_ConfigList, else the fallback: the same order as setting() in the database.
    QString setting(const QString &section, const QString &name, const QString &fallback = {}) const;
    bool isOn(const QString &section, const QString &name) const; // 是
    double numberSetting(const QString &section, const QString &name, double fallback = 0) const;
    void readSettings();
    void changeSetting(const QString &section, const QString &name, const QString &value); // one that exists
    bool isDeviceEdition() const; // for sellers of medical devices: a shorter menu, no words of the maker

    // The codes of what the user may do within a function of the menu, in ascending order.
    QStringList operationCodes(const QString &function) const;
    bool mayDo(const QString &function, const QString &code) const { return operationCodes(function).contains(code); }

    // One line in the operation log. Never stops the work: a failure is told afterwards.
    void log(const QString &module, const QString &operation) const;
    // A document that couldn't be saved: its work number, its number, and what went wrong under which title. When
    // that fails too, nothing is said: what the user has to read is the first failure.
    void WriteErrorMessage(const QString &gzid, const QString &djbh, const QString &error, const QString &title) const;

    QDateTime now() const; // by the server's clock
    QString today() const; // yyyy-mm-dd
    QString time() const; // HH:MM:SS

    // This workstation, in tables keyed by it. Of several clients on computers of one name each has its own.
    const QString &clientId() const { return m_clientId; }
    const QString &computer() const { return m_computer; }
    static QString moduleCode() { return QStringLiteral("A"); } // mkbh
    const QString &title() const { return m_title; } // of every message

    const QString &udiToken() const { return m_udiToken; } // for queries of medical devices; see Get_Token
    void setUdiToken(const QString &token) { m_udiToken = token; }

    // The way to other computers of the chain; null where nobody has made one.
    ClientMiddleware *middleware() const { return m_middleware; }
    void setMiddleware(ClientMiddleware *middleware) { m_middleware = middleware; }

    // fdbs, mkbh, clientid, username, ZhyID, zydengji: what database functions ask for by name.
    Values context() const;

private:
    void takeClientId();

    Database &m_database;
    IniFile &m_ini;
    User m_user;
    Branch m_branch, m_headOffice;
    QHash<QString, QString> m_settings; // "section/name"
    QString m_clientId, m_computer, m_title, m_udiToken;
    ClientMiddleware *m_middleware = nullptr;
    qint64 m_serverAhead = 0; // milliseconds
};
