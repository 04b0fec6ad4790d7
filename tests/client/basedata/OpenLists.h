#pragma once

#include "client/basedata/BaseData.h"
#include "client/basedata/MasterList.h"
#include "client/shell/Modules.h"
#include "client/shell/RecordedAnswers.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QTest>

using namespace Qt::StringLiterals;

// Leaves a record dialog in which something was typed.
inline void dropTyped()
{
    const Answer sure(u"还没有保存"_s, u"Alt+Y"_s);
    press(u"Esc"_s);
}

// The service is there, and answers as RecordedAnswers.h says.
inline void answerAs(const QString &service, const QString &file)
{
    const auto answers = std::make_shared<RecordedAnswers>(file, file + u"-said"_s);
    installService(
        service, [answers](const QString &function, const TParcel &request) { return (*answers)(function, request); });
}

// A shop whose lists of master data can be opened as from the menu.
class OpenLists
{
public:
    OpenLists()
    {
        applyLook(*qApp);
        User user;
        user.id = u"admin"_s;
        user.name = u"王丽华"_s;
        user.level = u"总部"_s;
        session.setUser(user);
        registerBaseData(modules);
    }

    template <class Window = TPublicInfo> std::unique_ptr<Window> open(const QString &module, const QString &table)
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = table };
        std::unique_ptr<Window> list(static_cast<Window *>(modules.find(module)->make(session, call)));
        list->resize(1170, 674);
        list->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(list.get())); }();
        list->setFocus(); // as the main window does
        return list;
    }

    QString value(const QString &sql) { return shop.database().run(sql).first().value(0).toString(); }

    // This shop becomes a branch, or the head office again.
    void setHeadOffice(bool isHeadOffice)
    {
        shop.database().run(u"update Chain_Info_FenDian set IsNo_ZongDian = :yes where IsNo_BenDian = '是'"_s,
            { { u"yes"_s, isHeadOffice ? u"是"_s : u"否"_s } });
    }

    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    Modules modules;
};
