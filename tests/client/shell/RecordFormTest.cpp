#include "client/shell/RecordForm.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QTest>

using namespace Qt::StringLiterals;

class RecordFormTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

private slots:
    void initTestCase() { applyLook(*qApp); }

    void buildsTheDialogOfGoods()
    {
        const std::unique_ptr<FieldForm> form(makeRecordForm(session, u"spkfk"_s));
        form->resize(900, 560);
        form->show();
        picture(form.get(), u"record-form"_s);
        QVERIFY(dynamic_cast<NumberField *>(form->field(u"lshj")));
        QVERIFY(form->field(u"spid")->isReadOnly());
        QVERIFY(form->missing().contains(form->field(u"spmch")));
        auto *const unit = dynamic_cast<ChoiceField *>(form->field(u"dw"));
        QVERIFY(unit && unit->valuesWanted().contains(u"盒"_s));
    }

    void valuesComeFromAStatementOrAList()
    {
        QCOMPARE(fieldValues(session, u"IsNo_Card_zhksp"_s), (QStringList{ u"是"_s, u"否"_s }));
        QVERIFY(fieldValues(session, u"custom_bzname"_s).contains(u"早班"_s));
        QVERIFY(fieldValues(session, u"nothing"_s).isEmpty());
    }
};

QTEST_MAIN(RecordFormTest)
#include "RecordFormTest.moc"
