// The first byte chooses the loader, the others are its input. Whatever was loaded is read through, saved and loaded
// again, and must then save to the same bytes.

#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Fish.h"
#include "exchange/parcel/HexCipher.h"
#include "exchange/parcel/JSon.h"
#include "exchange/parcel/MemDataset.h"
#include "exchange/parcel/MemTable.h"
#include "exchange/parcel/Parcel.h"
#include "exchange/parcel/Rsa.h"
#include "exchange/parcel/Utilities.h"

#include <functional>

using namespace Qt::StringLiterals;

// A trap ends the process on the spot, which the fuzzer reports as a crash with the input that led
// to it. Unlike assert, it also works in builds that define NDEBUG.
static void check(bool holds)
{
    if (!holds)
        __builtin_trap();
}

static void readThrough(const TParcel &parcel)
{
    // The results are dropped on purpose: the getters run on each name, whatever kind of goods it
    // stands for, to see that they cope with it.
    for (const Goods &goods : parcel) {
        goods.value();
        parcel.GetEncryptStringGoods(goods.name);
        parcel.GetDesStringGoods(goods.name);
        parcel.GetDateTimeGoods(goods.name);
    }
    // Only the number of goods and the size are compared after the second load, not the values.
    TParcel again;
    check(again.LoadFromStream(parcel.SaveToStream()));
    check(again.GoodsCount() == parcel.GoodsCount() && again.ParcelSize() == parcel.ParcelSize());
    TParcel neighbour;
    // An index taken from a loaded parcel must be accepted by another one. An empty parcel makes
    // no such promise, but clearing the index is tried in both cases.
    if (!parcel.isEmpty())
        check(neighbour.SetParcelIndex(again.GetParcelIndex()));
    neighbour.ClearParcelIndex();
}

// Samples and loaders must share this key, or the encrypted goods of a sample could not be read
// back.
static TParcel keyed()
{
    TParcel parcel;
    parcel.SetEncryptKey("key");
    return parcel;
}

static TParcel samplePackage()
{
    TParcel parcel = keyed();
    parcel.PutIntegerGoods(u"ProcessResult"_s, 801);
    parcel.PutStringGoods(u"名称"_s, u"阿莫西林"_s);
    parcel.PutEncryptStringGoods(u"secret"_s, "password");
    parcel.PutDesStringGoods(u"other"_s, u"密码"_s);
    return parcel;
}

using Load = bool (TParcel::*)(QByteArrayView);
// Wraps a member function so that the five parcel formats share one test. Each run gets a new
// parcel, and a load that fails must leave it empty rather than half filled.
static auto parcelLoader(Load load)
{
    return [load](const QByteArray &form) {
        TParcel parcel = keyed();
        if ((parcel.*load)(form))
            readThrough(parcel);
        else
            check(parcel.isEmpty());
    };
}

static ParcelTable sampleRows()
{
    ParcelTable table({ { u"a"_s }, { u"b"_s, ftInteger }, { u"c"_s, ftDateTime }, { u"d"_s, ftBoolean } });
    table.append({ u"text"_s, 7, QDateTime::currentDateTime(), true });
    // Two values for four columns, the first of them null, so that the sample also holds a short
    // row.
    table.append({ QVariant(), 8 });
    return table;
}

static void loadRows(const QByteArray &form)
{
    const auto table = ParcelTable::fromBytes(form);
    if (!table)
        return;
    // Rebuilds the table through its public interface. The last check compares with the bytes of
    // this copy and not with the input, so an accepted input may differ from what the table itself
    // would write.
    ParcelTable copy(table->columns());
    for (const auto row : *table) {
        QVariantList values;
        for (int i = 0; i < table->columns().size(); ++i)
            values += row.value(i);
        copy.append(values);
    }
    const auto again = ParcelTable::fromBytes(copy.bytes());
    check(again && again->count() == table->count() && again->bytes() == copy.bytes());
}

template <class Table> static QByteArray sampleRecords()
{
    Table table;
    table.AddFieldDef(u"名"_s, ftString, 5);
    table.AddFieldDef(u"n"_s, ftInteger);
    table.AddFieldDef(u"at"_s, ftDateTime);
    table.Open();
    table.Append();
    // Only the first field gets a value, and the row is saved without a Post; the number and the
    // time stay as Append left them.
    table.setValue(0, u"中"_s);
    return table.SaveToStream();
}

template <class Table> static void loadRecords(const QByteArray &form)
{
    Table table;
    if (!table.LoadFromStream(form))
        return;
    // Stricter than for the other tables: whatever is accepted must be written back byte for byte.
    check(table.SaveToStream() == form);
    table.Append();
    // Goes backwards from the appended row to the start and stores each value over itself, so the
    // save that follows has to cope with rows that went through Edit and Post.
    for (; !table.Bof(); table.Prior()) {
        table.Edit();
        for (int i = 0; i < table.FieldCount(); ++i)
            table.setValue(i, table.value(i));
        table.Post();
    }
    check(table.LoadFromStream(table.SaveToStream()));
}

static QByteArray sampleDataset()
{
    TMemDataset dataset;
    dataset.CopyFromDataset(sampleRows());
    return dataset.SaveToStream();
}

static void loadDataset(const QByteArray &form)
{
    TMemDataset dataset;
    dataset.LoadFromStream(form);
    const QList<TMemDataset::FieldDef> fields = dataset.FieldDefs;
    // The limit of 100 rows keeps the time for one input short. Next is called while the row is
    // still being edited, without a Post.
    for (; !dataset.Eof() && dataset.RecNo() < 100; dataset.Next()) {
        dataset.Edit();
        for (const TMemDataset::FieldDef &field : fields)
            dataset.setValue(field.name, dataset.value(field.name));
    }
    dataset.Append();
    dataset.Post();
    dataset.Delete();
    // The first save is the measure, not the input: loading it and saving again must change
    // nothing.
    const QByteArray saved = dataset.SaveToStream();
    dataset.LoadFromStream(saved);
    check(dataset.SaveToStream() == saved);
}

template <class Container> static void loadJSon(const QByteArray &text)
{
    // Both ways of writing must parse back to an equal value, whatever the text looked like at
    // first.
    const Container json(QString::fromUtf8(text));
    check(Container(json.toString()) == json);
    check(Container(json.ToString3(3, 0)) == json);
}

// Made anew for each call, so no cipher state is carried from one input to another.
static TFish fish()
{
    TFish fish;
    fish.InitialiseString("key");
    return fish;
}

struct Loader
{
    // Gives a well-formed input for the loader beside it, without the byte that chooses the
    // loader.
    std::function<QByteArray()> sample;
    std::function<void(const QByteArray &)> load;
};

// The position in this list is the first byte of an input. A loader added in the middle would give
// another meaning to inputs collected earlier, so new ones belong at the end.
static const QList<Loader> &loaders()
{
    static const QByteArray json = "{\"a\":[1,-2.5e3,0x1F,\"\\u4e2d\\n\"],b=>{c:true;d:null}} # end";
    static const QList<Loader> all{
        { [] { return samplePackage().SaveToStream(); }, parcelLoader(&TParcel::LoadFromStream) },
        { [] { return samplePackage().SaveToStringWithLength(); }, parcelLoader(&TParcel::LoadFromStringWithLength) },
        { [] { return samplePackage().ZipToStream(); }, parcelLoader(&TParcel::UnzipFromStream) },
        { [] { return samplePackage().LzoToStream(); }, parcelLoader(&TParcel::UnlzoFromStream) },
        { [] { return samplePackage().EncryptToStream(); }, parcelLoader(&TParcel::DecryptFromStream) },
        { [] { return sampleRows().bytes(); }, loadRows },
        { sampleRecords<TMemTable>, loadRecords<TMemTable> },
        { sampleRecords<TMBTable2>, loadRecords<TMBTable2> },
        { sampleDataset, loadDataset },
        { [] { return json; }, loadJSon<TJSon> },
        { [] { return "[" + json + "]"; }, loadJSon<TJSonArray> },
        { [] { return fish().EncString("some text"); }, [](const QByteArray &text) { fish().DecString(text); } },
        { [] { return fish().EncMemory("some text"); }, [](const QByteArray &bytes) { fish().DecMemory(bytes); } },
        { [] { return Encrypt("some text", "key"); }, [](const QByteArray &text) { Decrypt(text, "key"); } },
        { [] { return RsaEncrypt("some text", "17", "3233"); },
            [](const QByteArray &text) { RsaDecrypt(text, "2753", "3233"); } },
        { [] { return QByteArray::fromHex("1f8b08000000000002ff4b4c4a0600c241243503000000"); }, GZDecompressStr },
        { [] { return QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 12\r\n\r\n"); },
            [](const QByteArray &headers) {
                IsValidIP(QString::fromLatin1(HttpHeaderField("content-length:", headers)));
            } },
    };
    return all;
}

// Provided by libFuzzer. A custom mutator replaces the built-in one, so the ordinary changes have
// to be asked for here.
extern "C" size_t LLVMFuzzerMutate(uint8_t *data, size_t size, size_t room);

// Now and then begins anew with a sound form.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t *data, size_t size, size_t room, unsigned seed)
{
    // With seed 1500 the remainder is 0 and 1500 / 500 = 3 picks the fourth loader. Random changes
    // alone would seldom get past a checksum or a cipher.
    if (seed % 500 == 0) {
        const int chosen = int(seed / 500 % loaders().size());
        const QByteArray form = char(chosen) + loaders()[chosen].sample();
        // A sample that doesn't fit is dropped, and the data at hand is changed in the ordinary
        // way.
        if (size_t(form.size()) <= room) {
            std::copy(form.begin(), form.end(), data);
            return form.size();
        }
    }
    return LLVMFuzzerMutate(data, size, room);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    // The check for emptiness must come first, since the first byte is read right after it.
    // Numbers beyond the list are ignored.
    if (size == 0 || data[0] >= loaders().size())
        return 0;
    // ParcelError is an allowed answer to bad input. Any other exception leaves this function and
    // counts as a finding.
    try {
        loaders()[data[0]].load(QByteArray(reinterpret_cast<const char *>(data) + 1, qsizetype(size) - 1));
    } catch (const ParcelError &) {
    }
    return 0;
}
