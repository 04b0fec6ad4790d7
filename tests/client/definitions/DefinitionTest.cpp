#include "client/definitions/Definition.h"
#include "client/definitions/Scheme.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QTest>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

class DefinitionTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ u"none"_s };
    Session session{ shop.database(), ini };

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        User user;
        user.name = u"陆子安"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
    }

    // Every type can be built; names that windows look up are there.
    void allTypes()
    {
        const Rows types = shop.database().run(u"select djlx, mxactive from djlxfa order by djlx"_s);
        QVERIFY(types.count() >= 50);
        for (const Rows::Row type : types) {
            const Definition definition(session, type.text(u"djlx"));
            FieldForm form(definition.fields(u"BCL"), FieldForm::Head);
            fillChoices(form, definition, session);
            for (const Rows::Row head : definition.heads())
                if (u"BCL"_s.contains(head.text(u"lx")))
                    QVERIFY2(
                        form.field(head.text(u"fieldname")), qPrintable(definition.title() + head.text(u"fieldname")));
            QVERIFY2(!definition.title().isEmpty(), qPrintable(type.text(u"djlx")));
        }
        QVERIFY_THROWS_EXCEPTION(Refused, Definition(session, u"no such type"_s));
    }

    // Who sees some of them only would take the article for missing.
    void listsThatEndEarlySaySo()
    {
        const Scheme labels = schemeOf(shop.database(), u"LS_BiaoQian"_s);
        QCOMPARE(labels.noteOfRest(299), QString());
        QVERIFY(labels.noteOfRest(300).contains(u"只显示前300条"));
    }

    void purchase()
    {
        const Definition definition(session, u"120"_s);
        QCOMPARE(definition.key(), u"JHA120"_s);
        QCOMPARE(definition.initialValue(definition.head(u"ywy")), u"陆子安"_s);
        QCOMPARE(definition.initialValue(definition.head(u"no such field")), QString());

        QWidget window;
        window.resize(1160, 300);
        Commands commands(&window);
        commands.add(definition.commands());
        QVERIFY(commands.action(u"Msave_dj"));
        auto *const all = new QVBoxLayout(&window);
        all->addWidget(commands.makeToolBar());
        auto *const form = new FieldForm(definition.fields(u"BCL"), FieldForm::Head);
        for (const Rows::Row head : definition.heads())
            form->fields().setText(head.text(u"fieldname"), definition.initialValue(head));
        all->addWidget(form);
        all->addStretch();
        window.show();
        picture(&window, u"definition"_s);
    }
};

QTEST_MAIN(DefinitionTest)
#include "DefinitionTest.moc"
