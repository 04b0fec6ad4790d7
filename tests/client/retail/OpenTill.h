#pragma once

#include "client/retail/till/TillWindow.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLabel>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

// Ways to pay, as bills know them.
inline const QString cashBook = u"DJS00000001"_s, phoneBook = u"DJS00000003"_s, cardBook = u"DJS00000100"_s,
                     pointsBook = u"DJS00000103"_s;

// A supervisor, whose password is "secret", lets the till take goods back.
struct LeaveToReturn
{
    Answer asks{ u"你没有退货权限"_s }, yes{ u"口令验证通过"_s };
    Answer allows{ u"高级口令认证"_s, [] {
                      type(u"zrn"_s);
                      press(u"Return"_s);
                      type(u"secret"_s);
                      press(u"Return, Return"_s);
                  } };
};

// A cashier at her till, in any shop.
class AtTheTill
{
public:
    AtTheTill(Database &database, const QString &dataFolder, const QString &computer = QSysInfo::machineHostName())
        : ini(dataFolder + u"/Software_Set.ini"_s)
        , session(database, ini, computer)
    {
        applyLook(*qApp);
        qputenv("XDG_DATA_HOME", dataFolder.toUtf8());
        const Rows found = database.run(u"select * from S_Info_ZhiYuan where LoginName = 'yxm'"_s);
        const Rows::Row staff = found.first();
        User user;
        user.id = staff.text(u"ZhyID");
        user.name = staff.text(u"ZhyName");
        user.loginName = staff.text(u"LoginName");
        user.team = staff.text(u"custom_bzname");
        session.setUser(user);
    }

    // A line of POSdevice.INI; counts for the next till that opens.
    void setUp(const QString &section, const QString &key, const QString &value)
    {
        IniFile devices(readTillSettings(session, {}).folder + u"/POSdevice.INI"_s);
        devices.set(section, key, value);
        devices.save();
    }
    void setUp(const QString &name, const QString &value) // of the shop
    {
        for (const QString &sql : { u"update gsetup set shurz = :value where shezmc = :name"_s,
                 u"update S_ConfigList set ChildItemInputValue = :value where ChildItemName = :name"_s })
            session.database().run(sql, { { u"value"_s, value }, { u"name"_s, name } });
    }

    void mayAlso(const QString &operation, const QString &function)
    {
        session.database().run(
            u"insert into S_PermissionList_gnbh_CaoZuo (qxID, gnbh, CaoZuoID) "
            "select qxID, :function, :operation from S_JueSe_QuanXianList join S_JueSe_UserList using (jsID) "
            "where ZhyID = :user on conflict do nothing"_s,
            { { u"function"_s, function }, { u"operation"_s, operation }, { u"user"_s, session.user().id } });
    }
    void mayReturn() { mayAlso(u"20003"_s, u"Ls_Pos"_s); }

    // The same goods, but no batch has more than `most` of them.
    void makeBatchesSmall(const QString &code, int most)
    {
        session.database().run(uR"(
            with big as (update Store_pihao_pici b set shl = %2 from Store_pihao_pici old join spkfk g using (spid)
                         where g.spbh = '%1' and old.shl > %2 and b.GuidPiCi = old.GuidPiCi returning old.*)
            insert into Store_pihao_pici select part.*
            from big, generate_series(%2, big.shl - 0.01, %2) gone,
                 jsonb_populate_record(cast(null as Store_pihao_pici), to_jsonb(big) || jsonb_build_object(
                     'guidpici', big.GuidPiCi || gone, 'pihao', big.pihao || '-' || gone, 'shl', least(big.shl - gone, %2))) part)"_s
                                   .arg(code)
                                   .arg(most));
    }

    void open()
    {
        const QString function = value(u"select gnbh from S_FunctionModuleList where RunModuleName = 'Ls_Pos_Frm'"_s);
        till.reset();
        till = std::make_unique<TLs_Pos_Frm>(
            session, ModuleCall{ .function = function, .caption = u"零售POS收款"_s, .parameter = u"810"_s });
        till->resize(1366, 603);
        till->show();
        [this] { QVERIFY(QTest::qWaitForWindowActive(till.get())); }();
        till->setFocus(); // as the main window does
        QTest::qWait(0);
    }

    // Types or scans it.
    void scan(const QString &code)
    {
        type(code);
        press(u"Return"_s);
    }
    // The whole amount in cash; the customer gives `given`.
    void payCash(const QString &given = {})
    {
        const Answer checkout(u"收款结帐"_s, [&] {
            press(u"1, Return"_s);
            type(given);
            press(u"Return, Return"_s);
        });
        press(u"F12"_s);
    }

    QString value(const QString &sql) { return session.database().run(sql).first().value(0).toString(); }
    double number(const QString &sql) { return value(sql).toDouble(); }
    double stock(const QString &code)
    {
        return number(u"select kcshl from spkfjc join spkfk using (spid) where spbh = '%1'"_s.arg(code));
    }
    double book(const QString &name) { return number(u"select bqye from zhbuzl where jsfsmch = '%1'"_s.arg(name)); }

    IniFile ini;
    Session session;
    std::unique_ptr<TLs_Pos_Frm> till;
};

struct OwnShop
{
    QTemporaryDir folder;
    TestShop shop;
};

// The same in a shop of the test's own.
class OpenTill : public OwnShop, public AtTheTill
{
public:
    OpenTill()
        : AtTheTill(shop.database(), folder.path())
    {
        shop.loadInvariants();
    }

    // What the books say against each other; nothing when all is well.
    QString faults()
    {
        QString all;
        for (const Rows::Row fault : shop.database().run(u"select * from broken()"_s))
            all += fault.text(u"rule") + u": "_s + fault.text(u"what") + u'\n';
        return all;
    }
};
