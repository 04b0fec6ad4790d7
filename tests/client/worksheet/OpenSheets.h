#pragma once

#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "client/worksheet/WorkSheet.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

// A shop whose work sheets can be opened as from the menu.
class OpenSheets
{
public:
    OpenSheets(void (*registerArea)(Modules &))
    {
        applyLook(*qApp);
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        User user;
        user.name = u"王丽华"_s;
        user.department = u"营业部"_s;
        session.setUser(user);
        registerArea(modules);
    }

    std::unique_ptr<WorkSheet> open(const QString &module, const QString &parameter = {})
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = parameter };
        std::unique_ptr<WorkSheet> sheet(static_cast<WorkSheet *>(modules.find(module)->make(session, call)));
        sheet->resize(1170, 640);
        sheet->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(sheet.get())); }();
        sheet->setFocus(); // as the main window does
        return sheet;
    }

    QString value(const QString &sql) { return shop.database().run(sql).first().value(0).toString(); }

    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    Modules modules;
};
