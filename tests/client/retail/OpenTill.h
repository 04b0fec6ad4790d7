#pragma once

#include "client/retail/till/TillWindow.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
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
