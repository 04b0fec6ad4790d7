/*
 * Pins down what a lenient JSON reader accepts, how values are converted, and what the printer
 * writes. Most tests parse a text and compare the printed result, so reader and printer are
 * checked together, and the order and spelling of keys with them. Getters that refuse are checked
 * by exception type and exact message. Random values then go through print and parse and must come
 * back equal, and the last test takes the same objects through files and parcels.
 */
#include "exchange/parcel/JSon.h"
#include "exchange/parcel/Parcel.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class JSonTest : public QObject
{
    Q_OBJECT

private slots:
    void reads_data();
    void reads();
    void tellsWhatIsWrong_data();
    void tellsWhatIsWrong();
    void refusesOthers();
    void valuesByKey();
    void valuesByIndex();
    void changes();
    void cascades();
    void prints();
    void randomValuesComeBack();
    void filesAndParcels();
};

void JSonTest::reads_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("printed");
    const auto row
        = [](const char *name, const QString &text, const QString &printed) { QTest::newRow(name) << text << printed; };
    row("order of the keys", u"{\"b\" : 1, \"a\" : [true, FALSE, null, 1.50]}"_s,
        u"{\"b\":1,\"a\":[true,false,null,1.5]}"_s);
    row("without quotes", u"{a:b c , 'd':x}"_s, u"{\"a\":\"b c\",\"d\":\"x\"}"_s);
    // Both "=" and "=>" stand for ":", and ";" for ",". A separator right before the closing brace
    // adds no entry.
    row("other separators", u"{a=1;b=>2;}"_s, u"{\"a\":1,\"b\":2}"_s);
    row("comments", u"# one\n{a /* two */ : // three\n 1}"_s, u"{\"a\":1}"_s);
    // A leading 0 means octal, so 012 is 8 + 2 = 10. 08 is no octal number and is read as decimal.
    row("octal, hexadecimal", u"[012, 0x1F, 08, 0, 0.5]"_s, u"[10,31,8,0,0.5]"_s);
    // The first number is one too large for a signed 32-bit integer; the second, 2^53 + 1, would
    // lose its last digit in a double. 1e999 exceeds a double and stays text.
    row("large numbers", u"[2147483648, 9007199254740993, 1e3, 1e999]"_s,
        u"[2147483648,9007199254740993,1000,\"1e999\"]"_s);
    row("signs", u"[-5, +5, -.5, -, 1.2.3]"_s, u"[-5,5,-0.5,\"-\",\"1.2.3\"]"_s);
    // Nothing between two separators gives null, but nothing after the last one gives no entry.
    row("left out", u"[1,,2;3,]"_s, u"[1,null,2,3]"_s);
    // A real line break inside quotes is dropped, while the escaped one is kept.
    row("escapes", u"['\\u4e2d\\n\\t\\/\\\"', \"raw\nline\"]"_s, u"[\"中\\n\\t/\\\"\",\"rawline\"]"_s);
    // The reader keeps both entries, whereas Put replaces the value of a key that is there.
    row("a key twice", u"{a:1,a:2}"_s, u"{\"a\":1,\"a\":2}"_s);
}

void JSonTest::reads()
{
    QFETCH(QString, text);
    QFETCH(QString, printed);
    // The expected text tells which of the two classes has to read the row.
    const bool array = printed.startsWith(u'[');
    QCOMPARE(array ? TJSonArray(text).toString() : TJSon(text).toString(), printed);
}

// The row names are the texts to parse; the test fetches them with currentDataTag, so they must
// stay within Latin-1.
void JSonTest::tellsWhatIsWrong_data()
{
    QTest::addColumn<QString>("message");
    QTest::newRow("x") << u"A TJSon must begin with \"{\""_s;
    QTest::newRow("{a:1") << u"Expected a \",\" or \"}\""_s;
    // After a comma the end of the text is reported as a missing brace; without the comma, as in
    // the row before, as a missing separator.
    QTest::newRow("{a:1,") << u"A TJSon must end with \"}\""_s;
    QTest::newRow("{a 1}") << u"Expected a \":\" after a key"_s;
    QTest::newRow("{a:}") << u"Missing value."_s;
    QTest::newRow("{a:1 /*") << u"Unclosed comment."_s;
    QTest::newRow("{a:\"x") << u"Unterminated string"_s;
    QTest::newRow("{a:\"\\u12\"}") << u"Substring bounds error"_s;
    QTest::newRow("{a:[1}") << u"Expected a \",\" or \"]\""_s;
}

void JSonTest::tellsWhatIsWrong()
{
    QFETCH(QString, message);
    const QString text = QString::fromLatin1(QTest::currentDataTag());
    try {
        TJSon object(text);
        QFAIL("was read");
    } catch (const ParseException &error) {
        // The message comes before " at character ", the position and the whole source text after
        // it, so the two halves are checked apart.
        const QStringList parts = error.text().split(u" at character "_s);
        QCOMPARE(parts.first(), message);
        QVERIFY(parts.last().contains(u" of "_s + text + u" syntax error : "_s));
        QVERIFY(parts.last().contains(u"\r\n error no caracter : "_s));
    }
}

void JSonTest::refusesOthers()
{
    QVERIFY_THROWS_EXCEPTION(ParseException, TJSonArray(u"{}"));
    // Deep nesting must end in an exception and not exhaust the stack.
    QVERIFY_THROWS_EXCEPTION(ParseException, TJSonArray(u"["_s.repeated(100'000)));
}

// The exception type is part of the check: only Exception and what derives from it is turned into
// text here.
template <class Exception> static QString refusal(const std::function<void()> &work)
{
    try {
        work();
    } catch (const Exception &refused) {
        return refused.text();
    }
    return u"done"_s;
}

void JSonTest::valuesByKey()
{
    const TJSon json(
        u"{Name:x, yes:'TRUE', half:'2.5', more:'3.5', big:5000000000, cut:2.9, none:null, in:{a:1}, list:[1]}");
    // Keys are found whatever their case: "name" finds Name.
    QCOMPARE(json.GetString(u"name"), u"x"_s);
    QCOMPARE(json.GetString(u"in"), u"{\"a\":1}"_s);
    QVERIFY(json.GetBoolean(u"yes"));
    // A number in quotes is rounded, halves to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
    QCOMPARE(json.GetInt(u"half"), 2);
    QCOMPARE(json.GetInt(u"more"), 4);
    // For a real number the width decides: GetInt cuts 2.9 to 2, getInt64 rounds it to 3.
    QCOMPARE(json.GetInt(u"cut"), 2);
    QCOMPARE(json.getInt64(u"cut"), 3);
    QCOMPARE(json.getInt64(u"big"), 5000000000);
    QCOMPARE(json.GetJSon(u"in").GetInt(u"a"), 1);
    QCOMPARE(json.GetJSonArray(u"list").length(), 1);

    QCOMPARE(json.OptDouble(u"missing"), 0.0);
    QCOMPARE(json.OptInt(u"none", 7), 7);
    // The Opt getters are stricter: '2.5' is no integer to OptInt, which returns the default
    // although GetInt gives 2.
    QCOMPARE(json.OptInt(u"half", 7), 7);
    QCOMPARE(json.OptString(u"missing", u"d"_s), u"d"_s);
    QCOMPARE(json.OptBoolean(u"name", true), true);
    QVERIFY(!json.OptJSon(u"name"));
    // IsNull does not tell a null value from a missing key; Has does.
    QVERIFY(json.IsNull(u"none") && json.IsNull(u"missing") && json.Has(u"none"));

    QCOMPARE(refusal<NoSuchElementException>([&] { json.Get(u"missing"); }), u"TJSon[\"missing\"] not found."_s);
    QCOMPARE(refusal<ClassCastException>([&] { json.GetBoolean(u"name"); }), u"TJSon[\"name\"] is not a Boolean."_s);
    QCOMPARE(refusal<NumberFormatException>([&] { json.GetDouble(u"in"); }), u"TJSon[\"in\"] is not a number."_s);
    // 5000000000 does not fit 32 bits. It is refused, not cut, with the same message as a value
    // that is no number.
    QCOMPARE(refusal<NumberFormatException>([&] { json.GetInt(u"big"); }), u"TJSon[\"big\"] is not a number."_s);
    QCOMPARE(refusal<NoSuchElementException>([&] { json.GetJSon(u"name"); }), u"TJSon[\"name\"] is not a TJSon."_s);
}

void JSonTest::valuesByIndex()
{
    TJSonArray array(u"[1, '3.5', true, {a:1}, , 2.5]");
    // Arrays cut where objects round: '3.5' gives 3 here, but 4 from GetInt of a TJSon.
    QCOMPARE(array.getInt(1), 3);
    QCOMPARE(array.getDouble(1), 3.5);
    QVERIFY(array.getBoolean(2));
    QCOMPARE(array.getInt64(5), 2);
    QVERIFY(array.isNull(4) && array.isNull(99));
    QCOMPARE(array.optInt(99, 7), 7);
    // Entry 4 exists but is null, and get treats that as not found.
    QCOMPARE(refusal<NoSuchElementException>([&] { array.get(4); }), u"TJSonArray[4] not found."_s);
    QCOMPARE(refusal<ClassCastException>([&] { array.getBoolean(0); }), u"TJSonArray[0] not a Boolean."_s);
    QCOMPARE(refusal<NoSuchElementException>([&] { array.getJSon(0); }), u"TJSonArray[0] is not a TJSon is _Integer"_s);

    TJSonArray short_{ 1, 2 };
    // Writing past the end fills the gap with nulls: index 5 in an array of 2 makes 6 entries. A
    // negative index is refused.
    short_.put(5, short_.get(0));
    QCOMPARE(short_.toString(), u"[1,2,null,null,null,1]"_s);
    QVERIFY_THROWS_EXCEPTION(NoSuchElementException, short_.put(-1, 1));
    QCOMPARE(TJSonArray({ 1, 2 }).toJSon({ u"a"_s, u"b"_s }).toString(), u"{\"a\":1,\"b\":2}"_s);
    // Appending an array to itself must stop at the entries it had at the start: 6 become 12.
    QCOMPARE(short_.appendJSonArray(short_), 6);
    QCOMPARE(short_.length(), 12);
}

void JSonTest::changes()
{
    TJSon json{ { u"Name"_s, u"x"_s }, { u"n"_s, 1 } };
    // Replaces the value under Name, which keeps its first spelling and its place.
    json.Put(u"NAME"_s, 2.5);
    // The second value for a key turns the entry into an array and later ones join it. A new key,
    // as below, gets the bare value.
    json.Accumulate(u"n"_s, 2);
    json.Accumulate(u"n"_s, u"three"_s);
    json.Accumulate(u"new"_s, true);
    QCOMPARE(json.toString(), u"{\"Name\":2.5,\"n\":[1,2,\"three\"],\"new\":true}"_s);
    QCOMPARE(json.KeyByVal(u"2.5"), u"Name"_s);
    // A missing key is skipped when copying into an object, but becomes null in an array, so
    // positions still match the list of keys.
    QCOMPARE(TJSon(json, { u"new"_s, u"missing"_s }).toString(), u"{\"new\":true}"_s);
    QCOMPARE(json.ToJSonArray({ u"new"_s, u"missing"_s }).toString(), u"[true,null]"_s);

    // Put with an empty value removes the key, PutOpt with one leaves the entry alone.
    json.Put(u"n"_s, {});
    json.PutOpt(u"new"_s, {});
    // Prefixes do respect case, unlike lookups: "na" spares Name, "N" removes it.
    json.RemoveByKeyHeader(u"na");
    QCOMPARE(json.Keys(), QStringList({ u"Name"_s, u"new"_s }));
    json.RemoveByKeyHeader(u"N");
    QCOMPARE(json.Names().toString(), u"[\"new\"]"_s);

    json.SetAsString(u"{}");
    QCOMPARE(json.Length(), 0);
    json.SetAsString(u"{a:1,b:x}");
    // The result takes its value from the argument: b is "x" as in json, not "y".
    QCOMPARE(TJSon(u"{a:1,b:y}").GetDiffFrom(json).toString(), u"{\"b\":\"x\"}"_s);
}

void JSonTest::cascades()
{
    TJSon json(u"{a:{b:{c:1}}, t:x}");
    QCOMPARE(json.GetCascadeValue({ u"a"_s, u"b"_s, u"c"_s }), u"1"_s);
    // The path runs into a text at t, which gives a null string and no exception.
    QCOMPARE(json.GetCascadeValue({ u"t"_s, u"b"_s, u"c"_s }), QString());
    json.SetCascadeValue(u"2"_s, { u"a"_s, u"b"_s, u"d"_s });
    // Setting goes further than reading: the text at t is replaced by an object to make room for
    // n. Objects already on the path keep their other entries.
    json.SetCascadeValue(u"3"_s, { u"t"_s, u"n"_s });
    QCOMPARE(json.toString(), u"{\"a\":{\"b\":{\"c\":1,\"d\":\"2\"}},\"t\":{\"n\":\"3\"}}"_s);
}

void JSonTest::prints()
{
    const TJSon json(u"{one:{k:[1,2]}, empty:{}, list:[{a:1,b:2}]}");
    // A container with a single entry stays on the line of its bracket; one with more gets a line
    // for each entry, indented by 3.
    const QStringList lines{ u"{"_s, u"   \"one\": {\"k\": ["_s, u"      1,"_s, u"      2"_s, u"   ]},"_s,
        u"   \"empty\": {},"_s, u"   \"list\": [{"_s, u"      \"a\": 1,"_s, u"      \"b\": 2"_s, u"   }]"_s, u"}"_s };
    QCOMPARE(json.ToString3(3), lines.join(u"\r\n"_s));
    // "</" is printed with an escaped slash, a lone "/" is not. Doubles get as many digits as they
    // need to be read back exactly.
    QCOMPARE(TJSonArray({ u"</a>\b\x1f"_s, 1e-7, 100000000.0, 0.1 + 0.2 }).toString(),
        u"[\"<\\/a>\\u0008\\u001f\",1e-07,100000000,0.30000000000000004]"_s);
}

static TJSonValue randomValue(QRandomGenerator &random, int depth)
{
    const auto text = [&] {
        QString text;
        // Up to 5 characters, about half from 1 to 127, which brings in quotes, backslashes and
        // control characters, and half Chinese. Zero is left out.
        for (int i = random.bounded(6); i > 0; --i)
            text.append(QChar(ushort(random.bounded(2) ? random.bounded(1, 128) : random.bounded(0x4e00, 0x9fff))));
        return text;
    };
    // At depth 0 just the five plain kinds remain, which ends the recursion.
    switch (random.bounded(depth > 0 ? 7 : 5)) {
    case 0:
        return nullptr;
    case 1:
        return random.bounded(2) == 1;
    case 2:
        return qint64(random.generate64());
    case 3:
        return random.generateDouble() * std::pow(10, random.bounded(-20, 20));
    case 4:
        return text();
    case 5: {
        TJSon object;
        for (int i = random.bounded(5); i > 0; --i)
            object.Put(text(), randomValue(random, depth - 1));
        return object;
    }
    default: {
        TJSonArray array;
        for (int i = random.bounded(5); i > 0; --i)
            array.put(randomValue(random, depth - 1));
        return array;
    }
    }
}

void JSonTest::randomValuesComeBack()
{
    // The fixed seed makes the same values on each run, so a failure can be repeated.
    QRandomGenerator random(4);
    for (int round = 0; round < 1000; ++round) {
        // Wrapped in an array, because the reader takes an array or object and no bare value.
        const TJSonArray array{ randomValue(random, 4) };
        QCOMPARE(TJSonArray(array.toString()), array);
        QCOMPARE(TJSonArray(array.ToString3(3, 3)), array);
    }
}

void JSonTest::filesAndParcels()
{
    const QTemporaryDir folder;
    const QString name = folder.filePath(u"settings"_s);
    const TJSon json(u"{节点:中, n:1}");
    QVERIFY_THROWS_EXCEPTION(ParcelError, TJSon::fromFile(name));
    // False excuses a missing file, giving an empty object. It does not excuse content that cannot
    // be parsed, as shown below.
    QCOMPARE(TJSon::fromFile(name, false).Length(), 0);
    QVERIFY(json.SaveToFile(name));
    // 13 plain characters of one byte and 3 Chinese ones of two: 13 + 6 = 19. UTF-8 would take 22.
    QCOMPARE(QFile(name).size(), 19); // two bytes a character
    QCOMPARE(TJSon::fromFile(name), json);
    // The Windows code page number of UTF-8. Reading must name the same encoding as saving.
    constexpr quint16 utf8 = 65001;
    QVERIFY(json.SaveToFile(name, Indented, utf8));
    QCOMPARE(TJSon::fromFile(name, true, utf8), json);
    QFile file(name);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("no json") > 0);
    file.close();
    QVERIFY(refusal<ParcelError>([&] { TJSon::fromFile(name, false); }).startsWith(u"Read from file error: "));

    TParcel parcel;
    QVERIFY(json.SaveToParcel(parcel, u"object"_s));
    QVERIFY(json.Names().SaveToParcel(parcel, u"array"_s));
    QCOMPARE(parcel.GetGoodsType(u"object"), 34);
    QCOMPARE(parcel.GetGoodsType(u"array"), 32);
    QCOMPARE(TJSon::fromParcel(parcel, u"object"), json);
    QCOMPARE(TJSonArray::fromParcel(parcel, u"array"), json.Names());
}

QTEST_GUILESS_MAIN(JSonTest)
#include "JSonTest.moc"
