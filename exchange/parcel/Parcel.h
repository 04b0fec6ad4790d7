#pragma once

#include "exchange/parcel/Bytes.h"
#include "exchange/parcel/ParcelIndex.h"
#include "exchange/parcel/ParcelTable.h"
#include "platform/data/CodePage.h"

class QIODevice;
class TFish;
class TMBTable2;
class TMemDataset;
class TMemTable;

// The kinds of goods, by the numbers that travel.
enum class GoodsType : qint8 {
    Null = 0,
    Byte = 1,
    ShortInt = 2,
    Word = 3,
    SmallInt = 4,
    LongWord = 5,
    Integer = 6,
    Int64 = 7,
    UInt64 = 8,
    NativeInt = 9,
    Boolean = 11,
    ByteBool = 12,
    WordBool = 13,
    LongBool = 14,
    Single = 21,
    Real = 23,
    Double = 24,
    Comp = 25,
    Currency = 26,
    Extended = 27,
    DateTime = 28,
    Date = 29,
    Time = 30,
    AnsiString = 32,
    String = 34,
    Binary = 41,
};

// What a value is to a stored procedure. A parcel only carries it.
enum Direction : quint8 { Input = 1, Output = 2 };

struct Goods
{
    QString name;
    GoodsType type = GoodsType::Null;
    quint8 direction = Input;
    QByteArray body;

    QVariant value() const;
};

// A bag of up to 128 named, typed values ("goods") that travels between the windows of the client, its libraries and
// the nodes.
//
//     TParcel answer { { u"ProcessResult"_s, 801 }, { u"djbh"_s, number } };
//     if (answer.integer(u"ProcessResult") == 801)
//         open(answer.text(u"djbh"));
//
// The values keep their order; names match in any letter case. Copies are cheap.
class TParcel
{
public:
    struct Named
    {
        QString name;
        QVariant value;
    };

    TParcel() = default;
    TParcel(std::initializer_list<Named> values);

    // Puts the value under the name, whatever was there. Tables and parcels are values, too.
    void set(const QString &name, const QVariant &value);

    // A name that isn't there reads as empty and 0.
    bool has(QStringView name) const { return indexOf(trimmedName(name)) >= 0; }
    QVariant value(QStringView name) const;
    QString text(QStringView name) const { return value(name).toString(); }
    double number(QStringView name) const { return value(name).toDouble(); }
    qint64 integer(QStringView name) const { return value(name).toLongLong(); }
    bool flag(QStringView name) const { return value(name).toBool(); }
    QDateTime date(QStringView name) const { return value(name).toDateTime(); }
    ParcelTable table(QStringView name) const;
    TParcel parcel(QStringView name) const;
    operator QVariant() const { return SaveToStream(); }

    bool isEmpty() const { return m_goods.isEmpty(); }
    QList<Goods>::const_iterator begin() const { return m_goods.cbegin(); }
    QList<Goods>::const_iterator end() const { return m_goods.cend(); }

    // --- What follows is for those who talk to other programs. ---

    // The bridge libraries write nulls and enciphered texts in a way of their own.
    enum class Dialect { Common, Bridge };
    Dialect dialect = Dialect::Common;
    quint16 CodePage = LocalCodePage(); // of the names
    int Tag = -1; // free for the caller

    // 1 to 56 bytes; others are ignored. It stays when the parcel is cleared.
    void SetEncryptKey(const QByteArray &key);
    const QByteArray &EncryptKey() const { return m_key; }
    const QString &LastError() const { return m_lastError; }

    static constexpr int MaxGoods = 128;

    void Clear();
    int GoodsCount() const { return int(m_goods.size()); }
    qint64 ParcelSize() const;

    bool GoodsExists(QStringView name) const { return indexOf(name) >= 0; }
    void RemoveGoods(QStringView name);
    QString GetGoodsName(int index) const;
    // By name or by index. Of a goods that isn't there: -1, direction 0.
    template <class Key> int GetGoodsType(Key key) const { return at(key) ? int(at(key)->type) : -1; }
    template <class Key> qint64 GetGoodsSize(Key key) const { return at(key) ? at(key)->body.size() : -1; }
    template <class Key> int GetGoodsDirection(Key key) const { return at(key) ? at(key)->direction : 0; }
    void SetGoodsDirection(QStringView name, quint8 direction);

    // Each puts a value of its type. A name that a goods of another type holds keeps it, and the result is false. The
    // direction counts for a new name only. A 129th goods throws.
    bool PutByteGoods(const QString &name, quint8 v, quint8 way = Input) { return put(name, Byte, v, way); }
    bool PutShortIntGoods(const QString &name, qint8 v, quint8 way = Input) { return put(name, ShortInt, v, way); }
    bool PutWordGoods(const QString &name, quint16 v, quint8 way = Input) { return put(name, Word, v, way); }
    bool PutSmallIntGoods(const QString &name, qint16 v, quint8 way = Input) { return put(name, SmallInt, v, way); }
    bool PutLongWordGoods(const QString &name, quint32 v, quint8 way = Input) { return put(name, LongWord, v, way); }
    bool PutIntegerGoods(const QString &name, qint32 v, quint8 way = Input) { return put(name, Integer, v, way); }
    bool PutInt64Goods(const QString &name, qint64 v, quint8 way = Input) { return put(name, Int64, v, way); }
    bool PutUInt64Goods(const QString &name, quint64 v, quint8 way = Input) { return put(name, UInt64, v, way); }
    bool PutNativeIntGoods(const QString &name, qint32 v, quint8 way = Input) { return put(name, NativeInt, v, way); }
    bool PutSingleGoods(const QString &name, float v, quint8 way = Input) { return put(name, Single, v, way); }
    bool PutRealGoods(const QString &name, double v, quint8 way = Input) { return put(name, Real, v, way); }
    bool PutDoubleGoods(const QString &name, double v, quint8 way = Input) { return put(name, Double, v, way); }
    bool PutExtendedGoods(const QString &name, double v, quint8 way = Input) { return put(name, Extended, v, way); }
    bool PutCompGoods(const QString &name, qint64 v, quint8 way = Input) { return put(name, Comp, v, way); }
    bool PutInt32Goods(const QString &name, qint32 v, quint8 way = Input) { return put(name, Integer, v, way); }
    bool PutBooleanGoods(const QString &name, bool v, quint8 way = Input) { return put(name, Boolean, quint8(v), way); }
    bool PutByteBoolGoods(const QString &name, bool v, quint8 way = Input);
    bool PutWordBoolGoods(const QString &name, bool v, quint8 way = Input);
    bool PutLongBoolGoods(const QString &name, bool v, quint8 way = Input);
    bool PutCurrencyGoods(const QString &name, double v, quint8 way = Input);
    bool PutDateTimeGoods(const QString &name, const QDateTime &v, quint8 way = Input);
    bool PutDateGoods(const QString &name, QDate v, quint8 way = Input);
    bool PutTimeGoods(const QString &name, QTime v, quint8 way = Input);
    bool PutNullGoods(const QString &name, quint8 way = Input);
    bool PutAnsiStringGoods(const QString &name, const QByteArray &v, quint8 way = Input);
    bool PutStringGoods(const QString &name, const QString &v, quint8 way = Input);
    bool PutAnyGoods(const QString &name, GoodsType type, const QByteArray &body, quint8 way = Input);

    // Enciphered under the key. Without one the goods is empty and the result false.
    bool PutEncryptStringGoods(const QString &name, const QByteArray &v, quint8 way = Input);
    bool PutDesStringGoods(const QString &name, const QString &v, quint8 way = Input);

    // These never throw. Closed tables aren't put.
    bool PutBinaryGoods(const QString &name, const QByteArray &v, quint8 way = Input);
    bool PutFileBlockGoods(const QString &name, QIODevice &file, qint64 size, quint8 way = Input);
    bool PutParcelGoods(const QString &name, const TParcel &v, quint8 way = Input);
    bool PutCDSGoods(const QString &name, const ParcelTable &v, quint8 way = Input);
    bool PutMTabGoods(const QString &name, const TMemTable &v, quint8 way = Input);
    bool PutMBTableGoods(const QString &name, const TMBTable2 &v, quint8 way = Input);
    bool PutMDSGoods(const QString &name, const TMemDataset &v, quint8 way = Input);

    // Each reads the body as its type is written, whatever the goods is. A name that isn't there reads as empty and 0.
    quint8 GetByteGoods(QStringView name) const { return get<quint8>(name); }
    qint8 GetShortIntGoods(QStringView name) const { return get<qint8>(name); }
    quint16 GetWordGoods(QStringView name) const { return get<quint16>(name); }
    qint16 GetSmallIntGoods(QStringView name) const { return get<qint16>(name); }
    quint32 GetLongWordGoods(QStringView name) const { return get<quint32>(name); }
    qint32 GetIntegerGoods(QStringView name) const { return get<qint32>(name); }
    qint64 GetInt64Goods(QStringView name) const { return get<qint64>(name); }
    quint64 GetUInt64Goods(QStringView name) const { return get<quint64>(name); }
    qint32 GetNativeIntGoods(QStringView name) const { return get<qint32>(name); }
    float GetSingleGoods(QStringView name) const { return get<float>(name); }
    double GetRealGoods(QStringView name) const { return get<double>(name); }
    double GetDoubleGoods(QStringView name) const { return get<double>(name); }
    double GetExtendedGoods(QStringView name) const { return get<double>(name); }
    qint64 GetCompGoods(QStringView name) const { return get<qint64>(name); }
    qint32 GetInt32Goods(QStringView name) const { return get<qint32>(name); }
    bool GetBooleanGoods(QStringView name) const { return get<quint8>(name) != 0; }
    bool GetByteBoolGoods(QStringView name) const { return get<quint8>(name) != 0; }
    bool GetWordBoolGoods(QStringView name) const { return get<quint16>(name) != 0; }
    bool GetLongBoolGoods(QStringView name) const { return get<quint32>(name) != 0; }
    double GetCurrencyGoods(QStringView name) const { return double(get<qint64>(name)) / 10000; }
    QDateTime GetDateTimeGoods(QStringView name) const { return { GetDateGoods(name), GetTimeGoods(name) }; }
    QDate GetDateGoods(QStringView name) const { return dateOfNumber(get<double>(name)); }
    QTime GetTimeGoods(QStringView name) const { return timeOfNumber(get<double>(name)); }
    QByteArray GetAnsiStringGoods(QStringView name) const { return GetBinaryGoods(name); }
    QString GetStringGoods(QStringView name) const { return QString::fromUtf8(GetBinaryGoods(name)); }
    QByteArray GetEncryptStringGoods(QStringView name) const;
    QString GetDesStringGoods(QStringView name) const;
    QByteArray GetBinaryGoods(QStringView name) const;
    bool GetFileBlockGoods(QStringView name, QIODevice &file) const;

    // False when there is nothing of that kind under the name.
    bool GetParcelGoods(QStringView name, TParcel &parcel) const;
    bool GetCDSGoods(QStringView name, ParcelTable &table) const;
    bool GetMTabGoods(QStringView name, TMemTable &table) const;
    bool GetMBTableGoods(QStringView name, TMBTable2 &table) const;
    bool GetMDSGoods(QStringView name, TMemDataset &dataset) const;

    // --- The forms in which it travels. Saving gives no bytes when it can't be done. ---

    QByteArray SaveToStream() const;
    // The same, but nothing for a parcel that never held a goods.
    QByteArray SaveToString() const { return m_started ? SaveToStream() : QByteArray(); }
    // Behind a length that counts the form and what is appended to it.
    QByteArray SaveToStringWithLength(QByteArrayView appended = {}) const;
    QByteArray SaveToStringWithFlag(char flag) const;
    QByteArray ZipToStream() const;
    QByteArray LzoToStream() const;
    QByteArray EncryptToStream() const; // under the key
    bool SaveToFile(const QString &fileName) const;
    bool ZipToFile(const QString &fileName) const;
    bool LzoToFile(const QString &fileName) const;

    // Each replaces the goods; a form that isn't sound leaves none. Bytes behind the form don't matter.
    bool LoadFromStream(QByteArrayView form);
    bool LoadFromStringWithLength(QByteArrayView form);
    bool UnzipFromStream(QByteArrayView form);
    bool UnlzoFromStream(QByteArrayView form);
    bool DecryptFromStream(QByteArrayView form);
    bool LoadFromFile(const QString &fileName);
    bool UnzipFromFile(const QString &fileName);
    bool UnlzoFromFile(const QString &fileName);

    // --- Between modules of one process ---
    //
    // The caller lends its request and takes over the reply:
    //     TParcelIndex in = request.GetParcelIndex(), out;
    //     if (call(&in, &out) && out.ParcelAddr != 0)
    //         reply.SetParcelIndex(out);
    // The called module returns what it borrowed and gives the reply away:
    //     request.SetParcelIndex(*in); ... *out = reply.GetParcelIndex();
    //     reply.ClearParcelIndex(); request.ClearParcelIndex();

    TParcelIndex GetParcelIndex(); // valid until the parcel changes or ends
    bool SetParcelIndex(const TParcelIndex &index); // from now on the block is this parcel's to free
    void ClearParcelIndex(); // empties the parcel, and leaves the block to the other module

    // A mark in the block that the other module sees.
    void Freezing() { setFrozen(true); }
    void Thaw() { setFrozen(false); }
    bool IsFreezing() const;
    static void ThawMemory(const TParcelIndex &index);

private:
    using enum GoodsType;

    int indexOf(QStringView name) const; // the name as it is; -1 when there is none
    const Goods *at(int index) const { return index >= 0 && index < GoodsCount() ? &m_goods[index] : nullptr; }
    const Goods *at(QStringView name) const { return at(indexOf(name)); }

    template <class Number> bool put(const QString &name, GoodsType type, Number value, quint8 way)
    {
        QByteArray body;
        appendNumber(body, value);
        return PutAnyGoods(name, type, body, way);
    }
    template <class Number> Number get(QStringView name) const
    {
        const Goods *goods = at(name);
        return goods ? numberIn<Number>(goods->body) : Number();
    }

    void store(const Goods &goods);
    TFish &cipher() const;
    QByteArray form(const QByteArray &prefix, QByteArrayView appended) const;
    QByteArray lengthOfForm(qint64 more) const;
    void writeGoods(char *at) const;
    bool readGoods(quint32 count, quint32 size, quint16 codePage, QByteArrayView bytes);
    bool refuse(const QString &error);
    void setFrozen(bool frozen);

    QList<Goods> m_goods;
    QByteArray m_key;
    QString m_lastError;
    bool m_started = false; // has held a goods since it was made or cleared
    ParcelBlock m_block; // lent, borrowed or taken over
};
