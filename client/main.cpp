#include "client/ServerLogin.h"
#include "client/ShopDatabase.h"
#include "client/Windows.h"
#include "client/shell/BookingNote.h"
#include "client/shell/ChangePassword.h"
#include "client/shell/Login.h"
#include "client/shell/MainWindow.h"
#include "client/shell/Services.h"
#include "client/shell/ShopCheck.h"
#include "client/shell/SystemLog.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "exchange/parcel/Errors.h"
#include "platform/data/DataFolder.h"
#include "platform/data/FileLock.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FailedChecks.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

// Handlers catch their own exceptions. What slips through ends here and not the program.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        try {
            return QApplication::notify(receiver, event);
        } catch (...) {
            showCaught(activeWindow(), nullptr);
            return false;
        }
    }
};

// The name of the books, from "number=database,name", else that of the program, and the version: 城东店【零售版】.
QString mainTitle(const IniFile &ini, const QString &program)
{
    const QString books = ini.value(u"数据对象", u"zt1").section(u',', 1, 1).trimmed();
    return (books.isEmpty() ? program : books) + u'【' + ini.value(u"界面控制", u"版本名称", u"零售版"_s) + u'】';
}

QString lockPath(const QString &title)
{
    const QByteArray name = QCryptographicHash::hash(title.toUtf8(), QCryptographicHash::Md5).toHex();
    return dataFolder() + u"/running-"_s + QString::fromLatin1(name.first(8)) + u".lock"_s;
}

// As long as the server can't be reached, the user may correct where it is.
std::unique_ptr<ShopDatabase> openShop(IniFile &ini, SystemLog &log)
{
    if (hasLostServer(ini)) { // the own database of this computer would open instead, and take the sales
        tell(nullptr, u"Software_Set.ini 里的服务器设置丢失了，请重新填写。"_s, Sign::Error);
        if (TFrmServerConfigTools(ini).exec() != QDialog::Accepted)
            throw Refused();
    }
    keepSecret(ini);
    for (;;) {
        try {
            return std::make_unique<ShopDatabase>(ini);
        } catch (const ConnectionLost &lost) {
            if (serverOf(ini).host.isEmpty())
                throw;
            log.write(lost.text + u'\n' + lost.details);
            tell(nullptr, lost.text + u"\n服务器: "_s + ini.value(u"数据库登录", u"servername"), Sign::Error);
            if (TFrmServerConfigTools(ini).exec() != QDialog::Accepted)
                throw Refused();
        }
    }
}

// The program may end right after the work, so what stopped it is told at once.
template <class Work> void runToItsEnd(Work &&work)
{
    if (!guarded(nullptr, work))
        QApplication::processEvents();
}

int workWith(IniFile &ini, SystemLog &log)
{
    const std::unique_ptr<ShopDatabase> shop = openShop(ini, log);
    const FailedChecks outlived([&] {
        shop->database().abandon();
        log.flush();
    });
    Session session(shop->database(), ini);
    session.onChanged = [&session] {
        setMessageTitle(session.title());
        placeServices(session);
    };
    session.onChanged();
    for (const QString &complaint : checkShop(session))
        tell(nullptr, complaint);

    MiddlewareSettings::FileKey = session.setting(u"系统信息"_s, u"中间件配置密钥"_s).toLatin1();
    MiddlewareSettings::prepare(dataFolder());
    ClientMiddleware middleware; // a shop that works alone doesn't connect
    session.setMiddleware(&middleware);
    try {
        middleware.start(MiddlewareSettings::read(dataFolder()));
    } catch (const ParcelError &) {
        tell(nullptr, u"对不起,MEDOVAQ8.sys配置文件错误"_s, Sign::Info, u"错误提示"_s);
    }

    if (lacksAdministratorPassword(session.database())
        && TFrmChangePassword(session, TFrmChangePassword::NewAdministrator).exec() != QDialog::Accepted)
        return 0;
    TFrmLogin login(session);
    login.offerServer([&] {
        if (TFrmServerConfigTools(ini, &login).exec() == QDialog::Accepted) {
            qApp->setProperty("startsAgain", true);
            login.reject();
        }
    });
    if (login.exec() != QDialog::Accepted)
        return 0;

    Modules modules;
    registerWindows(modules);
    TClientMainFrm window(session, modules, log, mainTitle(ini, session.title()));
    window.showMaximized();
    guarded(&window, [&] {
        if (const QString said = whatBecameOfBooking(session); !said.isEmpty())
            tellSoon(&window, said);
    });
    const int result = QApplication::exec();
    forgetBooking(session);
    return result;
}

int run()
{
    IniFile ini(dataFolder() + u"/Software_Set.ini"_s);
    const QString title = mainTitle(ini, u"药品经营管理系统"_s); // the database has the name, and isn't open yet
    FileLock running(lockPath(title));
    if (ini.value(u"界面控制", u"客户端多次运行", u"否"_s) == u"否"_s && !running.take())
        throw Refused(title + u",程序正在运行,不能重复打开..."_s);

    SystemLog log(dataFolder() + u"/logs"_s);
    log.write(u"*** 客户端程序启动 ***"_s);
    setServiceLog([&log](const QString &line) { log.write(line); });
    setFaultLog([&log](const QString &text, const QString &details) { log.write(text + u'\n' + details); });
    try {
        log.tidy();
    } catch (const Refused &refused) { // old logs do no harm
        log.write(u"*** "_s + refused.text);
    }
    log.write(u"步骤a: 启动初始化处理...完成."_s);

    int result = 1;
    runToItsEnd([&] { result = workWith(ini, log); });
    log.write(u"*** 客户端程序结束 ***"_s);
    return result;
}

} // namespace

int main(int argc, char **argv)
{
    Application application(argc, argv);
    applyLook(application);
    int result = 1;
    runToItsEnd([&] { result = run(); });
    if (application.property("startsAgain").toBool())
        QProcess::startDetached(application.applicationFilePath(), application.arguments().sliced(1));
    return result;
}
