#include "exchange/parcel/MemDataset.h"
#include "exchange/parcel/MemTable.h"
#include "exchange/parcel/ParcelTable.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

static QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

class TablesTest : public QObject
{
    Q_OBJECT

private slots:
    void carriesAnyValue();
    void refusesUnsoundRows_data();
    void refusesUnsoundRows();

    void narrowForm();
    void wideForm();
    void everyFieldType();
    void refusesUnsoundTables_data();
    void refusesUnsoundTables();
    void cursorAndEditing();
    void filters();

    void datasetForm();
    void refusesUnsoundDatasets_data();
    void refusesUnsoundDatasets();
    void datasetRecords();
    void datasetKeepsItselfInAFile();
    void copiesADataset();
};

// --- ParcelTable ---

static ParcelTable goodsTable()
{
    ParcelTable table({ { u"spid"_s, ftString, 11 }, { u"shl"_s, ftInteger } });
    table.append({ u"a中"_s, 7 });
    table.append({ QVariant(), 8 });
    return table;
}

static QByteArray goodsTableForm()
{
    return "PTB1" + hex("02000000 02000000 01 0b000000 0400") + "spid" + hex("03 00000000 0300") + "shl"
        + hex("61e4b8ad 07000000 08000000") + hex("04000000 08000000 08000080 0c000000");
}

void TablesTest::carriesAnyValue()
{
    QCOMPARE(goodsTable().bytes().toHex(), goodsTableForm().toHex());

    const QDateTime moment(QDate(2024, 5, 4), QTime(0, 30, 0, 1));
    const QVariantList values{ u"长"_s.repeated(3000), u"0.1234567890123456789"_s, 1.5, true, qint64(1) << 60,
        moment.date(), moment.time(), moment, QByteArray("\0\1", 2), -5 };
    ParcelTable table({ { u"a"_s }, { u"b"_s, ftBCD }, { u"c"_s, ftFloat }, { u"d"_s, ftBoolean },
        { u"e"_s, ftLargeint }, { u"f"_s, ftDate }, { u"g"_s, ftTime }, { u"h"_s, ftDateTime }, { u"i"_s, ftBlob },
        { u"j"_s, ftSmallint } });
    table.append(values);
    table.append({ QString(), QVariant(), QVariant(), false, 0, QDate(), QTime(), QDateTime() });

    const auto loaded = ParcelTable::fromBytes(table.bytes());
    QCOMPARE(loaded->columns(), table.columns());
    QCOMPARE(loaded->count(), 2);
    for (int i = 0; i < values.size(); ++i)
        QCOMPARE(loaded->value(0, i), values[i]);
    QCOMPARE(loaded->value(1, u"A"), QVariant(QString()));
    for (const int null : { 1, 2, 5, 6, 7, 8, 9 })
        QVERIFY(!loaded->value(1, null).isValid());
    QVERIFY(!loaded->value(2, 0).isValid());
    QVERIFY(!loaded->value(0, u"none").isValid());
}

void TablesTest::refusesUnsoundRows_data()
{
    QTest::addColumn<QByteArray>("form");
    const auto changed = [](qsizetype at, const char *bytes) {
        const QByteArray raw = hex(bytes);
        return goodsTableForm().replace(at, raw.size(), raw);
    };
    QTest::newRow("another head") << changed(0, "00");
    QTest::newRow("cut off") << goodsTableForm().chopped(1);
    QTest::newRow("too long") << goodsTableForm() + '\0';
    QTest::newRow("too many columns") << changed(4, "ffffffff");
    QTest::newRow("rows without columns") << QByteArray("PTB1" + hex("00000000 ffffffff"));
    QTest::newRow("too many rows") << changed(8, "ffffffff");
    const qsizetype ends = goodsTableForm().size() - 16;
    QTest::newRow("a value ends before it begins") << changed(ends, "09000000");
    QTest::newRow("the last value ends outside") << changed(ends + 12, "ffffff7f");
    QTest::newRow("bytes that no value has") << changed(ends + 12, "0b000000");
}

void TablesTest::refusesUnsoundRows()
{
    QFETCH(QByteArray, form);
    QVERIFY(!ParcelTable::fromBytes(form));
}

// --- TMemTable and TMBTable2 ---

static QByteArray narrowDefinition(const char *name, const char *rest)
{
    return QByteArray(name).leftJustified(30) + hex(rest);
}

// One record: 7, and a text of 4 bytes.
static QByteArray narrowExample()
{
    return hex("02000000 01000000 08000000") + narrowDefinition("name", "01 04000000 04000000 00")
        + narrowDefinition("id", "03 04000000 00000000 00") + hex("07000000 e4b8ad00");
}

void TablesTest::narrowForm()
{
    TMemTable table;
    QCOMPARE(table.SaveToStream(), QByteArray());
    table.AddFieldDef(u"id"_s, ftInteger);
    table.AddFieldDef(u"name"_s, ftString, 4);
    table.Open();
    table.Append();
    table.setValue(u"ID", 7);
    table.setValue(u"name", u"中"_s);
    table.Post();
    QCOMPARE(table.SaveToStream().toHex(), narrowExample().toHex());

    TMemTable loaded;
    QVERIFY(loaded.LoadFromStream(narrowExample()));
    QCOMPARE(loaded.RecNo(), 0);
    QCOMPARE(loaded.value(u"id"), 7);
    QCOMPARE(loaded.value(u"Name"), u"中"_s);
    QCOMPARE(loaded.FindFieldDef(u" name"), -1);

    loaded.Edit();
    loaded.setValue(u"name", u"abcdef"_s);
    QCOMPARE(loaded.value(u"name"), u"abcd"_s);
    loaded.setValue(u"name", u"中文"_s); // cut inside the second character
    QVERIFY(loaded.value(u"name").toString().startsWith(u"中"));
}

void TablesTest::wideForm()
{
    TMBTable2 table;
    table.AddFieldDef(u"名"_s, ftString, 2);
    table.AddFieldDef(u"x"_s, ftFixedChar, 2); // no such fields here
    table.AddFieldDef(u"n"_s, ftWord);
    table.Open();
    table.Append();
    table.setValue(0, u"a"_s);
    table.setValue(1, 65535);
    table.Post();
    const QByteArray form = hex("02000000 01000000 06000000") + QByteArray("n").leftJustified(54, '\0')
        + hex("04 02000000 04000000 00") + hex("0d54").leftJustified(54, '\0') + hex("01 04000000 00000000 00")
        + hex("61000000 ffff");
    QCOMPARE(table.SaveToStream().toHex(), form.toHex());
    QVERIFY(table.LoadFromStream(form));
    QCOMPARE(table.value(u"名"), u"a"_s);
    QCOMPARE(table.fields()[0].size, 2);
    QCOMPARE(table.fields()[0].width, 4);

    TMemTable narrow;
    narrow.AddFieldDef(u"n"_s, ftInteger);
    narrow.Open();
    QCOMPARE(narrow.SaveToStream().size(), 52);
    QVERIFY(!table.LoadFromStream(narrow.SaveToStream()));

    TMBTable2 named;
    named.AddFieldDef(u"123456789012345678901234567890"_s, ftByte);
    QCOMPARE(named.fields()[0].name.size(), 26);
}

void TablesTest::everyFieldType()
{
    const QDateTime moment(QDate(2024, 2, 29), QTime(23, 59, 59, 999));
    const QList<std::pair<TFieldType, QVariant>> values{ { ftSmallint, -2 }, { ftInteger, -2 }, { ftWord, 65535 },
        { ftBoolean, true }, { ftFloat, 0.1 }, { ftDate, moment.date() }, { ftTime, moment.time() },
        { ftDateTime, moment }, { ftLargeint, qint64(-2) }, { ftLongWord, 4294967295u }, { ftShortint, -2 },
        { ftByte, 255 } };
    TMBTable2 table;
    for (const auto &[type, value] : values)
        table.AddFieldDef(QString::number(type), type);
    table.Open();
    table.Append();
    for (int i = 0; i < values.size(); ++i)
        table.setValue(i, values[i].second);
    for (int i = 0; i < values.size(); ++i)
        QCOMPARE(table.value(i), values[i].second);

    TMemTable narrow;
    for (const auto &[type, value] : values)
        narrow.AddFieldDef(QString::number(type), type);
    QCOMPARE(narrow.FieldCount(), 8);
    for (int i = 0; i < 400; ++i)
        narrow.AddFieldDef(u"n"_s, ftBoolean);
    QCOMPARE(narrow.FieldCount(), 307);
}

void TablesTest::refusesUnsoundTables_data()
{
    QTest::addColumn<QByteArray>("form");
    const auto changed = [](qsizetype at, const char *bytes) {
        const QByteArray raw = hex(bytes);
        return narrowExample().replace(at, raw.size(), raw);
    };
    QTest::newRow("empty") << QByteArray();
    QTest::newRow("cut off") << narrowExample().chopped(1);
    QTest::newRow("too long") << narrowExample() + '\0';
    QTest::newRow("no fields") << hex("00000000 00000000 01000000");
    QTest::newRow("a negative count") << changed(4, "ffffffff");
    QTest::newRow("a field outside the record") << changed(12 + 35, "05000000");
    QTest::newRow("a negative offset") << changed(12 + 35, "ffffffff");
    QTest::newRow("a negative size") << changed(12 + 31, "fcffffff");
    QTest::newRow("a number of another size") << changed(52 + 31, "02000000");
    QTest::newRow("an unknown type") << changed(52 + 30, "0f");
}

void TablesTest::refusesUnsoundTables()
{
    QFETCH(QByteArray, form);
    TMemTable table;
    QVERIFY(table.LoadFromStream(narrowExample()));
    QVERIFY(!table.LoadFromStream(form));
    QCOMPARE(table.value(u"id"), 7);
}

static TMemTable numbers(int count)
{
    TMemTable table;
    table.AddFieldDef(u"n"_s, ftInteger);
    table.Open();
    for (int i = 0; i < count; ++i) {
        table.Append();
        table.setValue(0, i);
        table.Post();
    }
    return table;
}

void TablesTest::cursorAndEditing()
{
    TMemTable table = numbers(3);
    QCOMPARE(table.RecNo(), 2);
    table.setValue(0, 99); // not being edited
    table.Next();
    QVERIFY(table.Eof());
    QCOMPARE(table.RecNo(), 3);
    QVERIFY(!table.value(0).isValid());
    table.MoveBy(-5);
    QVERIFY(table.Bof());
    table.First();
    QVERIFY(!table.Bof());

    table.Delete();
    QCOMPARE(table.value(0), 1);
    table.Last();
    table.Delete();
    QCOMPARE(table.value(0), 1);
    QCOMPARE(table.RecordCount(), 1);

    table.Edit();
    table.Delete();
    table.Next();
    table.Append();
    QCOMPARE(table.RecNo(), 0);
    QCOMPARE(table.RecordCount(), 1);
    table.Post();

    const QByteArray record = table.GetRecord();
    table.Append();
    QCOMPARE(table.value(0), 0);
    table.PutRecord(record);
    QCOMPARE(table.value(0), 1);
    table.Post();
    table.AddFieldDef(u"late"_s, ftBoolean);
    QCOMPARE(table.value(0), 1);
    QVERIFY(table.LoadFromStream(table.SaveToStream()));

    table.ClearRecords();
    QVERIFY(table.Active() && table.Eof());
    table.Close();
    QCOMPARE(table.FieldCount(), 0);
    table.Open();
    QVERIFY(!table.Active());
}

void TablesTest::filters()
{
    const auto check = [](RecordTable &table, bool staysAtTheEnds) {
        table.OnCompareRecord = [&table](int divisor) { return table.value(0).toInt() % divisor == 0; };
        QVERIFY(table.Locate(4) && table.RecNo() == 0);
        QCOMPARE(table.SetFilter(3), 4);
        table.GotoFilteredNext();
        QCOMPARE(table.RecNo(), 3);
        table.GotoFilteredLast();
        QCOMPARE(table.RecNo(), 9);
        table.GotoFilteredNext();
        QCOMPARE(table.RecNo(), staysAtTheEnds ? 9 : 10);
        table.GotoFilteredRecord(2);
        QCOMPARE(table.RecNo(), 6);
        table.Edit();
        table.Post();
        QCOMPARE(table.MatchedCount(), staysAtTheEnds ? 0 : 4);
        table.Delete();
        QCOMPARE(table.MatchedCount(), 0);
        table.OnCompareRecord = [](int) { return false; };
        QVERIFY(!table.Locate(1) && table.Eof());
        QCOMPARE(table.SetFilter(1), 0);
    };
    TMemTable narrow = numbers(10);
    check(narrow, false);

    TMBTable2 wide;
    wide.AddFieldDef(u"n"_s, ftInteger);
    wide.Open();
    for (int i = 0; i < 10; ++i) {
        wide.Append();
        wide.setValue(0, i);
        wide.Post();
    }
    check(wide, true);
}

// --- TMemDataset ---

// Two fields and one record: 7, and null.
static QByteArray datasetExample()
{
    return hex("01000000 02000000") + hex("02000000") + "id" + hex("00000000 03000000 01000000") + hex("02000000 c3fb")
        + hex("03000000 01000000 00000000") + hex("02000000 11000000") + hex("01 07000000 00000000 0000000000000000")
        + hex("00000000");
}

void TablesTest::datasetForm()
{
    TMemDataset dataset;
    dataset.FieldDefs = { { u"id"_s, ftInteger, 0, true }, { u"名"_s, ftString, 3 } };
    dataset.Open();
    dataset.Append();
    dataset.setValue(u"id", 7);
    dataset.setValue(u"名", u"x"_s);
    dataset.setValue(u"名", QVariant());
    dataset.Post();
    QByteArray form = dataset.SaveToStream();
    form[form.size() - 16] = '\0'; // what a null leaves in its place doesn't count
    QCOMPARE(form.toHex(), datasetExample().toHex());

    TMemDataset loaded;
    loaded.LoadFromStream(datasetExample());
    QCOMPARE(loaded.FieldDefs, dataset.FieldDefs);
    QCOMPARE(loaded.value(u"ID"), 7);
    QVERIFY(!loaded.value(u"名").isValid());
    QCOMPARE(loaded.SaveToStream(false), datasetExample().first(44) + hex("00000000"));
}

void TablesTest::refusesUnsoundDatasets_data()
{
    QTest::addColumn<QByteArray>("form");
    QTest::addColumn<QString>("message");
    const auto changed = [](qsizetype at, const char *bytes) {
        const QByteArray raw = hex(bytes);
        return datasetExample().replace(at, raw.size(), raw);
    };
    const qsizetype size = datasetExample().size();
    QTest::newRow("empty") << QByteArray() << u"Error in data stream at position 0"_s;
    QTest::newRow("first marker") << changed(0, "05") << u"Wrong data stream marker at position 0. Got 5, expected 1"_s;
    QTest::newRow("no end marker") << datasetExample().chopped(4)
                                   << u"Error in data stream at position %1"_s.arg(size - 4);
    QTest::newRow("no data") << datasetExample().first(44) + hex("00000000")
                             << u"Wrong data stream marker at position 44. Got 0, expected 2"_s;
    QTest::newRow("a type without a slot") << changed(18, "18") << u"Fieldtype of Field \"id\" not supported."_s;
    QTest::newRow("a negative size") << changed(32, "ffffffff") << u"Fieldtype of Field \"名\" not supported."_s;
    QTest::newRow("a negative name") << changed(8, "ffffffff") << u"Error in data stream at position 12"_s;
    QTest::newRow("half a record") << changed(48, "10000000") << u"The data isn't a whole number of records"_s;
}

void TablesTest::refusesUnsoundDatasets()
{
    QFETCH(QByteArray, form);
    QFETCH(QString, message);
    TMemDataset dataset;
    try {
        dataset.LoadFromStream(form);
        QFAIL("was loaded");
    } catch (const MDSError &error) {
        QCOMPARE(error.text(), message);
    }
    QVERIFY(!dataset.Active());
}

void TablesTest::datasetRecords()
{
    TMemDataset dataset;
    dataset.FieldDefs = { { u"n"_s, ftInteger }, { u"text"_s, ftString, 20 }, { u"day"_s, ftDate }, { u"at"_s, ftTime },
        { u"moment"_s, ftDateTime }, { u"yes"_s, ftBoolean } };
    dataset.Open();
    QCOMPARE(dataset.RecNo(), 1);
    const QDate day(1899, 12, 30);
    for (int i = 1; i <= 5; ++i) {
        dataset.Append();
        dataset.setValue(u"n", i);
        dataset.setValue(u"text", u"中"_s.repeated(10));
        dataset.setValue(u"day", day);
        dataset.setValue(u"at", QTime(12, 0));
        dataset.setValue(u"moment", QDateTime(day, QTime(12, 0)));
        dataset.setValue(u"yes", true);
    }
    dataset.Post();
    QCOMPARE(dataset.value(u"text"), u"中"_s.repeated(7)); // 21 bytes
    QCOMPARE(dataset.value(u"day"), day);
    QCOMPARE(dataset.value(u"at"), QTime(12, 0));
    QCOMPARE(dataset.value(u"moment"), QDateTime(day, QTime(12, 0)));
    const QByteArray record = dataset.SaveToStream().chopped(4).last(8 + 2 + 24 + 21);
    QCOMPARE(record.sliced(21, 4), hex("5a950a00")); // day 693594
    QCOMPARE(record.sliced(29, 4), hex("002e9302")); // 43200000 ms
    QByteArray moment = record.sliced(37, 8);
    std::reverse(moment.begin(), moment.end());
    QCOMPARE(moment, hex("42cb405ecdc30000")); // 59926564800000
    QCOMPARE(record.sliced(45, 2), hex("0100"));

    dataset.Filtered = true;
    dataset.OnFilterRecord = [&dataset] { return dataset.value(u"n").toInt() % 2 == 1; };
    QStringList seen;
    for (dataset.First(); !dataset.Eof(); dataset.Next())
        seen += dataset.value(u"n").toString();
    QCOMPARE(seen.join(u','), u"1,3,5"_s);
    dataset.Filtered = false;

    dataset.SetRecNo(2);
    dataset.Delete();
    QCOMPARE(dataset.value(u"n"), 3);
    dataset.Last();
    dataset.Delete();
    QCOMPARE(dataset.value(u"n"), 4);
    dataset.Edit();
    dataset.setValue(u"n", 40);
    dataset.Cancel();
    QCOMPARE(dataset.value(u"n"), 4);
    QCOMPARE(dataset.RecordCount(), 3);
    QVERIFY_THROWS_EXCEPTION(MDSError, dataset.GotoBookmark(3));
    QVERIFY_THROWS_EXCEPTION(MDSError, dataset.setValue(u"n", 1));
    QVERIFY_THROWS_EXCEPTION(MDSError, dataset.CreateTable());
}

void TablesTest::datasetKeepsItselfInAFile()
{
    const QTemporaryDir folder;
    TMemDataset dataset;
    QVERIFY_THROWS_EXCEPTION(MDSError, dataset.SaveToFile({}));
    dataset.LoadFromStream(datasetExample());
    dataset.FileName = folder.filePath(u"data"_s);
    dataset.Edit();
    dataset.setValue(u"id", 8);
    dataset.Post();
    dataset.SaveToStream(); // a copy for somebody else doesn't store it
    QVERIFY(dataset.FileModified());
    dataset.Close();

    TMemDataset again;
    again.FileName = dataset.FileName;
    again.Open();
    QCOMPARE(again.value(u"id"), 8);
    again.LoadFromStream(datasetExample());
    QCOMPARE(again.value(u"id"), 7);
}

void TablesTest::copiesADataset()
{
    ParcelTable source({ { u"big"_s, ftLargeint }, { u"fixed"_s, ftFixedChar, 3 } });
    source.append({ qint64(1) << 40, u"abc"_s });
    source.append({});
    TMemDataset dataset;
    dataset.CopyFromDataset(source);
    dataset.First();
    QCOMPARE(dataset.value(u"big"), qint64(1) << 40);
    QCOMPARE(dataset.value(u"fixed"), u"abc"_s);
    dataset.Next();
    QVERIFY(!dataset.value(u"big").isValid());
    QVERIFY_THROWS_EXCEPTION(MDSError, dataset.CopyFromDataset(ParcelTable({ { u"w"_s, ftWideString, 5 } })));
}

QTEST_GUILESS_MAIN(TablesTest)
#include "TablesTest.moc"
