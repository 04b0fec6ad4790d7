#pragma once

#include "client/retail/till/TillWindow.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "shared/parcel/Files.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLabel>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

// A shop with a cashier at its till. Receipts go into a file.
class OpenTill
{
public:
    OpenTill()
    {
        applyLook(*qApp);
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        const Rows found = shop.database().run(u"select * from S_Info_ZhiYuan where LoginName = 'yxm'"_s);
        const Rows::Row staff = found.first();
        User user;
        user.id = staff.text(u"ZhyID");
        user.name = staff.text(u"ZhyName");
        user.loginName = staff.text(u"LoginName");
        user.team = staff.text(u"custom_bzname");
        session.setUser(user);
        shop.database().runScript(readFile(QStringLiteral(DATABASE_SCRIPTS "/../tests/database/posting/invariants.sql")).value());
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
            shop.database().run(sql, { { u"value"_s, value }, { u"name"_s, name } });
        session.readSettings();
    }

    void open()
    {
        till.reset();
        till = std::make_unique<TLs_Pos_Frm>(session, ModuleCall { .function = function, .caption = u"零售POS收款"_s, .parameter = u"810"_s });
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

    // What the books say against each other; nothing when all is well.
    QString faults()
    {
        QString all;
        for (const Rows::Row fault : shop.database().run(u"select * from broken()"_s))
            all += fault.text(u"rule") + u": "_s + fault.text(u"what") + u'\n';
        return all;
    }

    QString value(const QString &sql) { return shop.database().run(sql).first().value(0).toString(); }
    double number(const QString &sql) { return shop.database().run(sql).first().value(0).toDouble(); }
    double stock(const QString &code) { return number(u"select kcshl from spkfjc join spkfk using (spid) where spbh = '%1'"_s.arg(code)); }
    double book(const QString &name) { return number(u"select bqye from zhbuzl where jsfsmch = '%1'"_s.arg(name)); }

    QTemporaryDir folder;
    TestShop shop;
    IniFile ini { {} };
    Session session { shop.database(), ini };
    QString function = value(u"select gnbh from S_FunctionModuleList where RunModuleName = 'Ls_Pos_Frm'"_s);
    std::unique_ptr<TLs_Pos_Frm> till;
};
