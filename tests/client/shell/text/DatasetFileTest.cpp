/*
 * Saves datasets as JSON into a temporary folder, loads them again and compares the two, then
 * tries what can't be loaded or saved. Both tests write to one path, so a later save has to
 * replace what an earlier one left there.
 */
#include "client/shell/text/DatasetFile.h"

#include "platform/data/Dataset.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class DatasetFileTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    // Comes after the folder because members are initialised in order of declaration and the path
    // is asked from it.
    const QString file = folder.filePath(u"20260105_XS001_mast.txt"_s);

private slots:
    void bringsBackEveryValue()
    {
        Dataset bill({ { u"spmch"_s }, { u"recnum"_s, Rows::Kind::Integer }, { u"je"_s, Rows::Kind::Number },
            { u"paid"_s, Rows::Kind::Boolean }, { u"made"_s, Rows::Kind::Time } });
        // 9007199254740993 is 2^53 + 1, which a double can't hold; read through one it would end
        // in 992. The text has quotes and a line break, which JSON must escape.
        const Values full{ { u"spmch"_s, u"\"阿莫西林\"\n胶囊"_s }, { u"recnum"_s, 9'007'199'254'740'993LL },
            { u"je"_s, 12345678901.2345 }, { u"paid"_s, true }, { u"made"_s, u"2026-01-05 23:59:59"_s } };
        bill.append();
        bill.set(full);
        bill.post();
        // Leaves the other fields unset, so that an unset number can be told from 0 below.
        bill.append();
        bill.set(u"spmch", u"only this"_s);
        bill.post();
        QVERIFY(SaveDataSetToJsonFile(bill, file));

        const std::unique_ptr<Dataset> read = LoadDataSetFromJsonFile(file);
        QVERIFY(read);
        QCOMPARE(read->count(), 2);
        for (const Values::Value &each : full)
            QCOMPARE(read->textAt(0, each.name), bill.textAt(0, each.name));
        QCOMPARE(read->valueAt(0, u"je").toDouble(), 12345678901.2345);
        QVERIFY(!read->valueAt(1, u"je").isValid());
    }

    void emptyOnesAndOtherFiles()
    {
        QVERIFY(SaveDataSetToJsonFile(Dataset({ { u"djbh"_s } }), file));
        const std::unique_ptr<Dataset> read = LoadDataSetFromJsonFile(file);
        QVERIFY(read && read->isEmpty() && read->has(u"djbh"));
        QVERIFY(!LoadDataSetFromJsonFile(folder.filePath(u"none"_s)));
        QFile other(file);
        // Valid JSON with other content must give null too, not an empty dataset.
        QVERIFY(other.open(QFile::WriteOnly) && other.write("{\"FieldDefs\": []}") > 0);
        other.close();
        QVERIFY(!LoadDataSetFromJsonFile(file));
        QVERIFY(!SaveDataSetToJsonFile(Dataset({ { u"djbh"_s } }), folder.filePath(u"no folder/x"_s)));
    }
};

QTEST_GUILESS_MAIN(DatasetFileTest)
#include "DatasetFileTest.moc"
