#include "exchange/parcel/Parcel.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/MemDataset.h"
#include "exchange/parcel/MemTable.h"
#include "exchange/parcel/MemoryBlock.h"

#include <QBuffer>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

static QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

static QByteArray entry(const QByteArray &name, const char *rest) { return name.leftJustified(30, '\0') + hex(rest); }

static TParcel sample()
{
    TParcel parcel;
    parcel.PutIntegerGoods(u"ProcessResult"_s, 801);
    parcel.PutStringGoods(u"名"_s, u"a中"_s, Output);
    return parcel;
}

// The same, as other programs write it: code page 936, 8 bytes of bodies, the newest goods first.
static QByteArray sampleForm()
{
    return hex("0200 a803 08000000") + entry(hex("c3fb"), "02 22 04000000 04000000")
        + entry("ProcessResult", "01 06 00000000 04000000") + hex("21030000 61e4b8ad");
}

class ParcelTest : public QObject
{
    Q_OBJECT

private slots:
    void everydayValues();
    void aGoodsOfEachType_data();
    void aGoodsOfEachType();
    void keepsTheTypeOfAName();
    void holds128Goods();
    void removesAndRenumbers();
    void enciphersTexts();
    void writesTheForms();
    void refusesUnsoundForms_data();
    void refusesUnsoundForms();
    void randomContentsComeBack();
    void tablesTravelInside();
    void goesToAnotherModule();
    void memoryBlocks();
    void files();
};

void ParcelTest::everydayValues()
{
    const QDateTime moment(QDate(2024, 2, 29), QTime(13, 5, 7, 250));
    ParcelTable table({ { u"spid"_s }, { u"shl"_s, ftBCD } });
    table.append({ u"SPH001"_s, u"12.3450"_s });
    const QString longName = u"FangAnCode#采购入库单商品明细显示方案编号"_s;

    TParcel parcel{ { u"code"_s, 801 }, { u"price"_s, 12.5 }, { u"when"_s, moment }, { u"rows"_s, table },
        { u"inner"_s, TParcel{ { u"x"_s, u"y"_s } } }, { longName, u"方案"_s } };

    QCOMPARE(parcel.integer(u"CODE"), 801);
    QCOMPARE(parcel.number(u"price"), 12.5);
    QCOMPARE(parcel.date(u"when"), moment);
    QCOMPARE(parcel.table(u"rows")[0].text(u"shl"), u"12.3450"_s);
    QCOMPARE(parcel.parcel(u"inner").text(u"x"), u"y"_s);
    QCOMPARE(parcel.text(longName), u"方案"_s);
    QCOMPARE(parcel.text(u" code "), u"801"_s);

    QVERIFY(!parcel.has(u"nothing"));
    QCOMPARE(parcel.text(u"nothing"), QString());
    QCOMPARE(parcel.number(u"nothing"), 0.0);
    QVERIFY(!parcel.date(u"nothing").isValid());
    QVERIFY(parcel.table(u"nothing").isEmpty());

    parcel.set(u"Code"_s, u"now a text"_s);
    parcel.set(u"when"_s, QDateTime());
    QCOMPARE(parcel.text(u"code"), u"now a text"_s);
    QVERIFY(!parcel.date(u"when").isValid());

    QStringList names;
    for (const Goods &each : parcel)
        names += each.name;
    QCOMPARE(names, QStringList({ u"code"_s, u"price"_s, u"when"_s, u"rows"_s, u"inner"_s, longName }));
}

void ParcelTest::aGoodsOfEachType_data()
{
    QTest::addColumn<std::function<void(TParcel &)>>("put");
    QTest::addColumn<int>("type");
    QTest::addColumn<QByteArray>("body");
    QTest::addColumn<QVariant>("value");
    const auto row = [](int type, const char *body, const QVariant &value, const std::function<void(TParcel &)> &put) {
        QTest::addRow("%d", type) << put << type << hex(body) << value;
    };
    const QString n = u"n"_s;
    const QDate day(1900, 1, 1); // two days after day 0
    row(0, "00", {}, [=](TParcel &p) { p.PutNullGoods(n); });
    row(1, "c8", 200, [=](TParcel &p) { p.PutByteGoods(n, 200); });
    row(2, "fe", -2, [=](TParcel &p) { p.PutShortIntGoods(n, -2); });
    row(3, "60ea", 60000, [=](TParcel &p) { p.PutWordGoods(n, 60000); });
    row(4, "feff", -2, [=](TParcel &p) { p.PutSmallIntGoods(n, -2); });
    row(5, "feffffff", 4294967294u, [=](TParcel &p) { p.PutLongWordGoods(n, 4294967294u); });
    row(6, "feffffff", -2, [=](TParcel &p) { p.PutIntegerGoods(n, -2); });
    row(7, "0000000001000000", qint64(4294967296), [=](TParcel &p) { p.PutInt64Goods(n, 4294967296); });
    row(8, "ffffffffffffffff", ~quint64(), [=](TParcel &p) { p.PutUInt64Goods(n, ~quint64()); });
    row(9, "07000000", 7, [=](TParcel &p) { p.PutNativeIntGoods(n, 7); });
    row(11, "01", true, [=](TParcel &p) { p.PutBooleanGoods(n, true); });
    row(12, "ff", true, [=](TParcel &p) { p.PutByteBoolGoods(n, true); });
    row(13, "ffff", true, [=](TParcel &p) { p.PutWordBoolGoods(n, true); });
    row(14, "00000000", false, [=](TParcel &p) { p.PutLongBoolGoods(n, false); });
    row(21, "0000c03f", 1.5f, [=](TParcel &p) { p.PutSingleGoods(n, 1.5f); });
    row(23, "000000000000f83f", 1.5, [=](TParcel &p) { p.PutRealGoods(n, 1.5); });
    row(24, "000000000000f83f", 1.5, [=](TParcel &p) { p.PutDoubleGoods(n, 1.5); });
    row(25, "0700000000000000", qint64(7), [=](TParcel &p) { p.PutCompGoods(n, 7); });
    row(26, "983a000000000000", 1.5, [=](TParcel &p) { p.PutCurrencyGoods(n, 1.5); });
    row(27, "000000000000f83f", 1.5, [=](TParcel &p) { p.PutExtendedGoods(n, 1.5); });
    row(28, "0000000000000440", QDateTime(day, QTime(12, 0)),
        [=](TParcel &p) { p.PutDateTimeGoods(n, QDateTime(day, QTime(12, 0))); });
    row(29, "0000000000000040", day, [=](TParcel &p) { p.PutDateGoods(n, day); });
    row(30, "000000000000e03f", QTime(12, 0), [=](TParcel &p) { p.PutTimeGoods(n, QTime(12, 0)); });
    row(32, "d6d0", u"中"_s, [=](TParcel &p) { p.PutAnsiStringGoods(n, hex("d6d0")); });
    row(34, "e4b8ad", u"中"_s, [=](TParcel &p) { p.PutStringGoods(n, u"中"_s); });
    row(41, "0001", hex("0001"), [=](TParcel &p) { p.PutBinaryGoods(n, hex("0001")); });
}

void ParcelTest::aGoodsOfEachType()
{
    QFETCH(std::function<void(TParcel &)>, put);
    QFETCH(int, type);
    QFETCH(QByteArray, body);
    QFETCH(QVariant, value);
    TParcel parcel;
    put(parcel);
    QCOMPARE(parcel.GetGoodsType(0), type);
    QCOMPARE(parcel.GetBinaryGoods(u"n"), body);
    QCOMPARE(parcel.value(u"n"), value);
}

void ParcelTest::keepsTheTypeOfAName()
{
    TParcel parcel;
    QVERIFY(parcel.PutIntegerGoods(u"Code"_s, 0x41424344, Output));
    QVERIFY(!parcel.PutStringGoods(u"CODE"_s, u"text"_s));
    QVERIFY(!parcel.PutBinaryGoods(u"code"_s, "bytes"));
    QVERIFY(parcel.PutIntegerGoods(u"code"_s, 0x41424345, Input));
    QCOMPARE(parcel.GetStringGoods(u"code"), u"ECBA"_s); // a get reads whatever lies there
    QCOMPARE(parcel.GetInt64Goods(u"code"), 0x41424345);
    QCOMPARE(parcel.GetGoodsDirection(u"code"), int(Output));

    QCOMPARE(parcel.GetGoodsType(u"none"), -1);
    QCOMPARE(parcel.GetGoodsSize(u"none"), -1);
    QCOMPARE(parcel.GetGoodsDirection(u"none"), 0);

    parcel.PutStringGoods(u"blank "_s, u"x"_s);
    QVERIFY(parcel.GoodsExists(u"blank"));
    QVERIFY(!parcel.GoodsExists(u"blank "));
}

void ParcelTest::holds128Goods()
{
    TParcel parcel;
    for (int i = 0; i < 128; ++i)
        parcel.PutIntegerGoods(QString::number(i), i);
    QVERIFY_THROWS_EXCEPTION(ParcelError, parcel.PutIntegerGoods(u"one more"_s, 1));
    QVERIFY(!parcel.PutBinaryGoods(u"one more"_s, "x"));
    QVERIFY(parcel.PutIntegerGoods(u"7"_s, 70));

    TParcel loaded;
    QVERIFY(loaded.LoadFromStream(parcel.SaveToStream()));
    QCOMPARE(loaded.GoodsCount(), 128);
    QCOMPARE(loaded.GetIntegerGoods(u"7"), 70);
}

void ParcelTest::removesAndRenumbers()
{
    TParcel parcel{ { u"a"_s, u"abc"_s }, { u"b"_s, 7 }, { u"c"_s, u"x"_s } };
    parcel.PutStringGoods(u"a"_s, u"abcdef"_s);
    QCOMPARE(parcel.ParcelSize(), 11);
    parcel.RemoveGoods(u"a");
    parcel.PutStringGoods(u"c"_s, {});
    TParcel loaded;
    QVERIFY(loaded.LoadFromStream(parcel.SaveToStream()));
    QCOMPARE(loaded.GetGoodsName(0), u"b"_s);
    QCOMPARE(loaded.GetIntegerGoods(u"b"), 7);
    QVERIFY(loaded.GoodsExists(u"c"));
    QCOMPARE(loaded.GetGoodsSize(u"c"), 0);
}

void ParcelTest::enciphersTexts()
{
    TParcel parcel;
    QVERIFY(!parcel.PutEncryptStringGoods(u"lost"_s, "secret"));
    QCOMPARE(parcel.GetGoodsSize(u"lost"), 0);

    // Eight zero bytes under a zero key give 4ef997456198dd78.
    parcel.SetEncryptKey(QByteArray(8, '\0'));
    parcel.PutEncryptStringGoods(u"plain"_s, QByteArray(8, '\0'));
    QCOMPARE(parcel.GetAnsiStringGoods(u"plain").left(8), "HjaLFK4M");

    parcel.PutDesStringGoods(u"hex"_s, u"密码"_s);
    QCOMPARE(parcel.GetGoodsSize(u"hex"), 10); // four bytes and the start value
    QCOMPARE(parcel.GetDesStringGoods(u"hex"), u"密码"_s);

    TParcel bridge;
    bridge.dialect = TParcel::Dialect::Bridge;
    bridge.SetEncryptKey(parcel.EncryptKey());
    bridge.PutEncryptStringGoods(u"n"_s, QByteArray(8, '\0'));
    QCOMPARE(bridge.GetAnsiStringGoods(u"n").left(8), "SBqMMIKL"); // 78dd98614597f94e
    QCOMPARE(bridge.GetEncryptStringGoods(u"n"), QByteArray(8, '\0'));
    bridge.PutNullGoods(u"null"_s);
    QCOMPARE(bridge.GetGoodsSize(u"null"), 0);
}

void ParcelTest::writesTheForms()
{
    const TParcel parcel = sample();
    const QByteArray form = sampleForm();
    QCOMPARE(parcel.SaveToStream().toHex(), form.toHex());
    QCOMPARE(parcel.SaveToStringWithLength(), hex("60000000") + form); // 8 + 2 * 40 + 8
    QCOMPARE(parcel.SaveToStringWithLength("\1node"), hex("65000000") + form + "\1node");
    QCOMPARE(parcel.SaveToStringWithFlag(9), hex("61000000 09") + form);

    QCOMPARE(TParcel().SaveToStream(), hex("0000 a803 00000000"));
    QCOMPARE(TParcel().SaveToString(), QByteArray());
    // The plain length, a run of 8 bytes as they are, and no end marker.
    QCOMPARE(TParcel().LzoToStream(), hex("0800 19 0000a80300000000"));
    QVERIFY(parcel.LzoToStream().startsWith(hex("6000")));
    TParcel large;
    large.PutBinaryGoods(u"n"_s, QByteArray(40000 - 48, 'x'));
    QVERIFY(large.LzoToStream().startsWith(hex("409c 0100")));

    TParcel cut;
    cut.PutNullGoods(u"123456789012345678901234567890方"_s);
    QCOMPARE(cut.SaveToStream().mid(8, 31), "12345678901234567890123456789" + hex("0001"));
}

void ParcelTest::refusesUnsoundForms_data()
{
    QTest::addColumn<QByteArray>("form");
    const auto changed = [](qsizetype at, const char *bytes) {
        const QByteArray raw = hex(bytes);
        return sampleForm().replace(at, raw.size(), raw);
    };
    QTest::newRow("no head") << sampleForm().first(7);
    QTest::newRow("cut off") << sampleForm().chopped(1);
    QTest::newRow("200 goods") << changed(0, "c800");
    QTest::newRow("more goods than there are") << changed(0, "0300");
    QTest::newRow("4 GB") << changed(4, "ffffffff");
    QTest::newRow("bodies smaller than told") << changed(4, "07000000");
    QTest::newRow("a body outside") << changed(8 + 32, "05000000");
    QTest::newRow("a body before the first") << changed(8 + 40 + 32, "ffffffff");
    QTest::newRow("a negative length") << changed(8 + 36, "fcffffff");
    QTest::newRow("two bodies in one place") << changed(8 + 32, "00000000");
}

void ParcelTest::refusesUnsoundForms()
{
    QFETCH(QByteArray, form);
    TParcel parcel = sample();
    QVERIFY(!parcel.LoadFromStream(form));
    QVERIFY(parcel.isEmpty());
    QVERIFY(!parcel.LastError().isEmpty());
}

static TParcel randomParcel(QRandomGenerator &random)
{
    TParcel parcel;
    parcel.SetEncryptKey("key");
    for (int i = random.bounded(20); i > 0; --i) {
        QByteArray body(random.bounded(3) ? random.bounded(50) : random.bounded(60000), Qt::Uninitialized);
        std::ranges::generate(body, [&] { return char(random.bounded(random.bounded(1, 256))); });
        parcel.PutAnyGoods(u"名%1"_s.arg(random.bounded(30)), GoodsType(random.bounded(45)), body, random.bounded(3));
    }
    return parcel;
}

void ParcelTest::randomContentsComeBack()
{
    QRandomGenerator random(4);
    for (int round = 0; round < 100; ++round) {
        const TParcel parcel = randomParcel(random);
        const QByteArray form = parcel.SaveToStream();
        TParcel loaded;
        loaded.SetEncryptKey("key");
        QVERIFY(loaded.LoadFromStream(form + "more"));
        QCOMPARE(loaded.SaveToStream(), form);
        QVERIFY(loaded.UnzipFromStream(parcel.ZipToStream()));
        QCOMPARE(loaded.SaveToStream(), form);
        QVERIFY(loaded.UnlzoFromStream(parcel.LzoToStream()));
        QCOMPARE(loaded.SaveToStream(), form);
        QVERIFY(loaded.DecryptFromStream(parcel.EncryptToStream()));
        QCOMPARE(loaded.SaveToStream(), form);
        QCOMPARE(loaded.LoadFromStringWithLength(parcel.SaveToStringWithLength()), !parcel.isEmpty());
    }
}

void ParcelTest::tablesTravelInside()
{
    TMemTable narrow;
    narrow.AddFieldDef(u"id"_s, ftInteger);
    narrow.Open();
    TMBTable2 wide;
    wide.AddFieldDef(u"id"_s, ftByte);
    TMemDataset dataset;
    dataset.CopyFromDataset(ParcelTable({ { u"id"_s, ftInteger } }));

    TParcel parcel;
    QVERIFY(parcel.PutMTabGoods(u"narrow"_s, narrow));
    QVERIFY(!parcel.PutMBTableGoods(u"closed"_s, wide));
    QVERIFY(parcel.PutMDSGoods(u"dataset"_s, dataset));
    QVERIFY(parcel.GetMTabGoods(u"narrow", narrow));
    QVERIFY(!parcel.GetMBTableGoods(u"closed", wide));
    QVERIFY(!parcel.GetMBTableGoods(u"narrow", wide));
    QVERIFY(parcel.GetMDSGoods(u"dataset", dataset));
    QVERIFY(!parcel.GetMDSGoods(u"none", dataset));

    QBuffer file;
    file.setData("0123456789");
    file.open(QIODevice::ReadWrite);
    QVERIFY(parcel.PutFileBlockGoods(u"block"_s, file, 4));
    QVERIFY(!parcel.PutFileBlockGoods(u"rest"_s, file, 7));
    QVERIFY(parcel.GetFileBlockGoods(u"block", file));
    QCOMPARE(file.data(), "01234567890123");
}

void ParcelTest::goesToAnotherModule()
{
    // As the export of a library does it.
    const auto library = [](const TParcelIndex *in, TParcelIndex *out) {
        TParcel request;
        request.SetParcelIndex(*in);
        TParcel reply{ { u"echo"_s, request.text(u"名") } };
        *out = reply.GetParcelIndex();
        reply.ClearParcelIndex();
        request.ClearParcelIndex();
    };
    TParcel request = sample();
    const TParcelIndex in = request.GetParcelIndex();
    QCOMPARE(in.GoodsCount, 2u);
    QCOMPARE(in.ParcelSize, 8u);
    QCOMPARE(in.ParcelPages, 1);
    // In the block the goods begin at 5152, the newest entry 40 bytes for each before them.
    const char *block = reinterpret_cast<const char *>(quintptr(in.ParcelAddr));
    QCOMPARE(QByteArray(block + 5152 - 80, 88), sampleForm().sliced(8));

    for (int call = 0; call < 3; ++call) {
        TParcelIndex out;
        library(&in, &out);
        TParcel reply;
        QVERIFY(reply.SetParcelIndex(out));
        QCOMPARE(reply.text(u"echo"), u"a中"_s);
    }

    request.Freezing();
    QVERIFY(request.IsFreezing());
    QCOMPARE(block[5152 - 81], '\1');
    TParcel::ThawMemory(in);
    QVERIFY(!request.IsFreezing());

    QCOMPARE(TParcel().GetParcelIndex().ParcelAddr, 0u);
    TParcelIndex unsound = in;
    unsound.GoodsCount = 129;
    QVERIFY(!TParcel().SetParcelIndex(unsound));
}

void ParcelTest::memoryBlocks()
{
    char *text = Str2Mem("abc");
    QCOMPARE(QByteArray(text, 7), hex("03000000 616263"));
    QCOMPARE(Mem2Str(text), "abc");
    QVERIFY(!Mem2Parcel(text));
    FreeMemory(text);

    char *block = Parcel2Mem(sample());
    QCOMPARE(Mem2Parcel(block)->SaveToStream(), sampleForm());
    ++block[0];
    QVERIFY(!Mem2Parcel(block));
    FreeMemory(block);
    QVERIFY(!Parcel2Mem(TParcel()));
    QCOMPARE(Mem2Str(hex("01004006")), QByteArray()); // a byte more than 100 MB
}

void ParcelTest::files()
{
    const QTemporaryDir folder;
    const QString name = folder.filePath(u"parcel"_s);
    TParcel loaded;
    QVERIFY(!loaded.LoadFromFile(name));
    QVERIFY(sample().SaveToFile(name) && loaded.LoadFromFile(name));
    QVERIFY(sample().ZipToFile(name) && loaded.UnzipFromFile(name));
    QVERIFY(sample().LzoToFile(name) && loaded.UnlzoFromFile(name));
    QCOMPARE(loaded.SaveToStream(), sampleForm());
    QVERIFY(!loaded.UnzipFromFile(name));
    QVERIFY(!sample().SaveToFile(folder.filePath(u"none/parcel"_s)));
}

QTEST_GUILESS_MAIN(ParcelTest)
#include "ParcelTest.moc"
