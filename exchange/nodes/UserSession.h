#pragma once

#include "exchange/nodes/UserConnection.h"

// A connection on which a user logs in. Tasks then go out in the name of the session, and the node tells what changes
// among nodes and users.
class TUserSession : public TUserConnection
{
public:
    explicit TUserSession(QObject *parent = nullptr);
    ~TUserSession() override { close(); }

    QString SDKVersion() const override { return QStringLiteral("5.0.6.0"); }
    void PutAuthInfo(TParcel &task, const QString &targetNodeId) const override;

    // A login that fails closes the connection, and so does a logout.
    bool Login();
    bool Logout();
    bool SendHeartbeat();
    bool PrepostData(const QString &data, QString &dataName);

    std::function<void()> OnLoginSuccess;
    std::function<void()> OnLoginFail;
    std::function<void()> OnLogoutSuccess;
    std::function<void()> OnUserSupplant; // somebody else has logged in as this user
    std::function<void()> OnHeartbeatSent; // comes in another thread
    std::function<void()> OnHeartbeatOk;
    std::function<void()> OnNABArrived; // the address book has changed
    std::function<void()> &OnAddrQuery = OnHeartbeat;

    std::atomic<bool> UserLogin = false;
    std::atomic<qint64> SessionId = 0;
    QString UserName;
    int UserType = 0;
    QString UserAttr;
    QString UserDesc;

    std::chrono::milliseconds LoginLimit{ 15'000 };
    std::chrono::milliseconds LogoutLimit{ 10'000 };

protected:
    bool openMessages() override;
    void teardown() override;
    void take(const TParcel &response) override;
    void beat() override;

private:
    bool loginFails(const QString &code, const QString &text);
    void takeLogin(const TParcel &reply);
    void takeNode(const QString &id, const TParcel &notice);
    void tell(const std::function<void()> &event) const;

    bool m_answered = false; // the login or logout under way
};
