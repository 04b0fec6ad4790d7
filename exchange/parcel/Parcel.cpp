#include "exchange/parcel/Parcel.h"

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Fish.h"
#include "exchange/parcel/HexCipher.h"
#include "exchange/parcel/MemDataset.h"
#include "exchange/parcel/MemTable.h"

#include <QIODevice>
#include <cmath>

using namespace Qt::StringLiterals;

template <class Number> static QByteArray bodyOf(Number value)
{
    QByteArray body;
    appendNumber(body, value);
    return body;
}

static QByteArray bodyOf(QDate date, QTime time) { return bodyOf(dayNumber(date, time)); }

QVariant Goods::value() const
{
    const auto number = [this]<class Number>(Number) { return numberIn<Number>(body); };
    switch (type) {
    case GoodsType::Null:
        return {};
    case GoodsType::Byte:
        return int(number(quint8()));
    case GoodsType::ShortInt:
        return int(number(qint8()));
    case GoodsType::Word:
        return int(number(quint16()));
    case GoodsType::SmallInt:
        return int(number(qint16()));
    case GoodsType::LongWord:
        return number(quint32());
    case GoodsType::Integer:
    case GoodsType::NativeInt:
        return number(qint32());
    case GoodsType::Int64:
    case GoodsType::Comp:
        return number(qint64());
    case GoodsType::UInt64:
        return number(quint64());
    case GoodsType::Boolean:
    case GoodsType::ByteBool:
    case GoodsType::WordBool:
    case GoodsType::LongBool:
        return number(quint32()) != 0;
    case GoodsType::Single:
        return number(float());
    case GoodsType::Real:
    case GoodsType::Double:
    case GoodsType::Extended:
        return number(double());
    case GoodsType::Currency:
        return double(number(qint64())) / 10000;
    case GoodsType::DateTime:
        return QDateTime(dateOfNumber(number(double())), timeOfNumber(number(double())));
    case GoodsType::Date:
        return dateOfNumber(number(double()));
    case GoodsType::Time:
        return timeOfNumber(number(double()));
    case GoodsType::String:
        return QString::fromUtf8(body);
    case GoodsType::AnsiString:
        return fromCodePage(body);
    case GoodsType::Binary:
        break;
    }
    return body;
}

static bool isNothing(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QDateTime:
        return isNull(ftDateTime, value);
    case QMetaType::QDate:
        return isNull(ftDate, value);
    case QMetaType::QTime:
        return isNull(ftTime, value);
    default:
        return value.isNull();
    }
}

// The type and the body in which an everyday value travels.
static Goods goodsOf(const QVariant &value)
{
    const auto goods = [](GoodsType type, const QByteArray &body) { return Goods{ {}, type, Input, body }; };
    if (isNothing(value))
        return goods(GoodsType::Null, bodyOf<quint8>(0));
    switch (value.typeId()) {
    case QMetaType::Bool:
        return goods(GoodsType::Boolean, bodyOf<quint8>(value.toBool()));
    case QMetaType::Int:
        return goods(GoodsType::Integer, bodyOf(value.toInt()));
    case QMetaType::UInt:
        return goods(GoodsType::LongWord, bodyOf(value.toUInt()));
    case QMetaType::LongLong:
        return goods(GoodsType::Int64, bodyOf(value.toLongLong()));
    case QMetaType::ULongLong:
        return goods(GoodsType::UInt64, bodyOf(value.toULongLong()));
    case QMetaType::Float:
    case QMetaType::Double:
        return goods(GoodsType::Double, bodyOf(value.toDouble()));
    case QMetaType::QDateTime:
        return goods(GoodsType::DateTime, bodyOf(value.toDateTime().date(), value.toDateTime().time()));
    case QMetaType::QDate:
        return goods(GoodsType::Date, bodyOf(value.toDate(), {}));
    case QMetaType::QTime:
        return goods(GoodsType::Time, bodyOf({}, value.toTime()));
    case QMetaType::QByteArray:
        return goods(GoodsType::Binary, value.toByteArray());
    default:
        return goods(GoodsType::String, value.toString().toUtf8());
    }
}

TParcel::TParcel(std::initializer_list<Named> values)
{
    for (const Named &each : values)
        set(each.name, each.value);
}

void TParcel::set(const QString &name, const QVariant &value)
{
    Goods goods = goodsOf(value);
    goods.name = trimmedName(name).toString();
    store(goods);
}

QVariant TParcel::value(QStringView name) const
{
    const Goods *goods = at(trimmedName(name));
    return goods ? goods->value() : QVariant();
}

ParcelTable TParcel::table(QStringView name) const
{
    ParcelTable table;
    GetCDSGoods(trimmedName(name), table);
    return table;
}

TParcel TParcel::parcel(QStringView name) const
{
    TParcel parcel;
    GetParcelGoods(trimmedName(name), parcel);
    return parcel;
}

int TParcel::indexOf(QStringView name) const
{
    for (int i = 0; i < GoodsCount(); ++i)
        if (trimmedName(m_goods[i].name).compare(name, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

void TParcel::SetEncryptKey(const QByteArray &key)
{
    if (!key.isEmpty() && key.size() <= TFish::MaxKeySize)
        m_key = key;
}

void TParcel::Clear()
{
    m_goods.clear();
    m_started = false;
    m_block.free();
}

qint64 TParcel::ParcelSize() const
{
    qint64 size = 0;
    for (const Goods &goods : m_goods)
        size += goods.body.size();
    return size;
}

void TParcel::RemoveGoods(QStringView name)
{
    const int index = indexOf(name);
    if (index >= 0)
        m_goods.removeAt(index);
}

QString TParcel::GetGoodsName(int index) const
{
    return at(index) ? trimmedName(at(index)->name).toString() : QString();
}

void TParcel::SetGoodsDirection(QStringView name, quint8 direction)
{
    const int index = indexOf(name);
    if (index >= 0)
        m_goods[index].direction = direction;
}

void TParcel::store(const Goods &goods)
{
    const int index = indexOf(goods.name);
    if (index < 0 && GoodsCount() == MaxGoods)
        throw ParcelError(u"Goods count out of limit(128)."_s);
    if (ParcelSize() - qMax<qint64>(0, GetGoodsSize(index)) + goods.body.size() > MaxDataSize)
        throw ParcelError(u"Reallocate memory block failed!"_s);
    m_started = true;
    if (index < 0) {
        m_goods.append(goods);
    } else {
        m_goods[index].type = goods.type;
        m_goods[index].body = goods.body;
    }
}

bool TParcel::PutAnyGoods(const QString &name, GoodsType type, const QByteArray &body, quint8 way)
{
    if (GoodsExists(name) && at(name)->type != type)
        return false;
    store({ name, type, way, body });
    return true;
}

bool TParcel::PutNullGoods(const QString &name, quint8 way)
{
    return PutAnyGoods(name, Null, dialect == Dialect::Bridge ? QByteArray() : bodyOf<quint8>(0), way);
}

// Other programs write true as all ones.
bool TParcel::PutByteBoolGoods(const QString &name, bool v, quint8 way)
{
    return put(name, ByteBool, qint8(v ? -1 : 0), way);
}

bool TParcel::PutWordBoolGoods(const QString &name, bool v, quint8 way)
{
    return put(name, WordBool, qint16(v ? -1 : 0), way);
}

bool TParcel::PutLongBoolGoods(const QString &name, bool v, quint8 way)
{
    return put(name, LongBool, qint32(v ? -1 : 0), way);
}

bool TParcel::PutCurrencyGoods(const QString &name, double v, quint8 way)
{
    return put(name, Currency, qint64(std::llround(v * 10000)), way);
}

bool TParcel::PutDateTimeGoods(const QString &name, const QDateTime &v, quint8 way)
{
    return put(name, DateTime, dayNumber(v.date(), v.time()), way);
}

bool TParcel::PutDateGoods(const QString &name, QDate v, quint8 way) { return put(name, Date, dayNumber(v, {}), way); }

bool TParcel::PutTimeGoods(const QString &name, QTime v, quint8 way) { return put(name, Time, dayNumber({}, v), way); }

bool TParcel::PutAnsiStringGoods(const QString &name, const QByteArray &v, quint8 way)
{
    return PutAnyGoods(name, AnsiString, v, way);
}

bool TParcel::PutStringGoods(const QString &name, const QString &v, quint8 way)
{
    return PutAnyGoods(name, String, v.toUtf8(), way);
}

// To prepare a key takes longer than to send a small parcel, and the parcels of a program mostly share one. So each
// thread keeps the last cipher.
TFish &TParcel::cipher() const
{
    struct Last
    {
        Dialect dialect;
        QByteArray key;
        TFish fish;
    };
    static thread_local std::optional<Last> last;
    if (!last || last->key != m_key || last->dialect != dialect) {
        TFish fish(dialect == Dialect::Bridge ? TFish::BlockOrder::Backward : TFish::BlockOrder::Forward);
        fish.InitialiseString(m_key);
        last = Last{ dialect, m_key, fish };
    }
    return last->fish;
}

bool TParcel::PutEncryptStringGoods(const QString &name, const QByteArray &v, quint8 way)
{
    if (m_key.isEmpty()) {
        PutAnsiStringGoods(name, {}, way);
        return false;
    }
    return PutAnsiStringGoods(name, cipher().EncString(v), way);
}

QByteArray TParcel::GetEncryptStringGoods(QStringView name) const
{
    try {
        return cipher().DecString(GetBinaryGoods(name));
    } catch (const ParcelError &) {
        return {};
    }
}

bool TParcel::PutDesStringGoods(const QString &name, const QString &v, quint8 way)
{
    return PutStringGoods(name, QString::fromLatin1(Encrypt(toCodePage(v), m_key)), way);
}

QString TParcel::GetDesStringGoods(QStringView name) const
{
    try {
        return fromCodePage(Decrypt(GetBinaryGoods(name), m_key));
    } catch (const ParcelError &) {
        return {};
    }
}

bool TParcel::PutBinaryGoods(const QString &name, const QByteArray &v, quint8 way)
{
    try {
        return PutAnyGoods(name, Binary, v, way);
    } catch (const ParcelError &) {
        return false;
    }
}

QByteArray TParcel::GetBinaryGoods(QStringView name) const
{
    const Goods *goods = at(name);
    return goods ? goods->body : QByteArray();
}

bool TParcel::PutFileBlockGoods(const QString &name, QIODevice &file, qint64 size, quint8 way)
{
    if (size < 0 || size > MaxDataSize)
        return false;
    const QByteArray block = file.read(size);
    return block.size() == size && PutBinaryGoods(name, block, way);
}

bool TParcel::GetFileBlockGoods(QStringView name, QIODevice &file) const
{
    const Goods *goods = at(name);
    return goods && file.write(goods->body) == goods->body.size();
}

bool TParcel::PutParcelGoods(const QString &name, const TParcel &v, quint8 way)
{
    return PutBinaryGoods(name, v.SaveToStream(), way);
}

bool TParcel::GetParcelGoods(QStringView name, TParcel &parcel) const
{
    return parcel.LoadFromStream(GetBinaryGoods(name));
}

bool TParcel::PutCDSGoods(const QString &name, const ParcelTable &v, quint8 way)
{
    return PutBinaryGoods(name, v.bytes(), way);
}

bool TParcel::GetCDSGoods(QStringView name, ParcelTable &table) const
{
    const auto loaded = ParcelTable::fromBytes(GetBinaryGoods(name));
    if (loaded)
        table = *loaded;
    return loaded.has_value();
}

bool TParcel::PutMTabGoods(const QString &name, const TMemTable &v, quint8 way)
{
    return v.Active() && PutBinaryGoods(name, v.SaveToStream(), way);
}

bool TParcel::GetMTabGoods(QStringView name, TMemTable &table) const
{
    return table.LoadFromStream(GetBinaryGoods(name));
}

bool TParcel::PutMBTableGoods(const QString &name, const TMBTable2 &v, quint8 way)
{
    return v.Active() && PutBinaryGoods(name, v.SaveToStream(), way);
}

bool TParcel::GetMBTableGoods(QStringView name, TMBTable2 &table) const
{
    return table.LoadFromStream(GetBinaryGoods(name));
}

bool TParcel::PutMDSGoods(const QString &name, const TMemDataset &v, quint8 way)
{
    return PutBinaryGoods(name, v.SaveToStream(), way);
}

bool TParcel::GetMDSGoods(QStringView name, TMemDataset &dataset) const
{
    try {
        dataset.LoadFromStream(GetBinaryGoods(name));
        return true;
    } catch (const MDSError &) {
        return false;
    }
}
