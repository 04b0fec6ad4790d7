#include "exchange/parcel/Field.h"

#include "exchange/parcel/Bytes.h"

#include <cmath>

constexpr qint64 FirstDay = 2415019; // 30 December 1899 as a Julian day
constexpr qint64 MillisecondsOfDay = 86400000;

double dayNumber(QDate date, QTime time)
{
    const qint64 day = date.isValid() ? date.toJulianDay() - FirstDay : 0;
    const double fraction = time.isValid() ? double(time.msecsSinceStartOfDay()) / MillisecondsOfDay : 0;
    return day < 0 ? day - fraction : day + fraction; // the time counts forward on every day
}

// The day, and the milliseconds that have passed in it.
static std::pair<qint64, qint64> split(double number)
{
    constexpr double farthest = 10'000'000;
    if (!(std::abs(number) < farthest))
        return { 0, 0 };
    const qint64 day = qint64(number);
    const qint64 passed = std::llround(std::abs(number - day) * MillisecondsOfDay);
    return { day + passed / MillisecondsOfDay, passed % MillisecondsOfDay };
}

QDate dateOfNumber(double number) { return QDate::fromJulianDay(FirstDay + split(number).first); }

QTime timeOfNumber(double number) { return QTime::fromMSecsSinceStartOfDay(int(split(number).second)); }

int fieldWidth(TFieldType type)
{
    switch (type) {
    case ftBoolean:
    case ftShortint:
    case ftByte:
        return 1;
    case ftSmallint:
    case ftWord:
        return 2;
    case ftInteger:
    case ftLongWord:
        return 4;
    case ftFloat:
    case ftDate:
    case ftTime:
    case ftDateTime:
    case ftLargeint:
        return 8;
    default:
        return 0;
    }
}

bool isNull(TFieldType type, const QVariant &value)
{
    switch (type) {
    case ftDate:
        return !value.toDate().isValid();
    case ftTime:
        return !value.toTime().isValid();
    case ftDateTime:
        return !value.toDateTime().isValid();
    default:
        return value.isNull();
    }
}

QVariant fixedValue(TFieldType type, QByteArrayView bytes)
{
    switch (type) {
    case ftBoolean:
        return numberIn<quint8>(bytes) != 0;
    case ftShortint:
        return int(numberIn<qint8>(bytes));
    case ftByte:
        return int(numberIn<quint8>(bytes));
    case ftSmallint:
        return int(numberIn<qint16>(bytes));
    case ftWord:
        return int(numberIn<quint16>(bytes));
    case ftInteger:
        return numberIn<qint32>(bytes);
    case ftLongWord:
        return numberIn<quint32>(bytes);
    case ftLargeint:
        return numberIn<qint64>(bytes);
    case ftFloat:
        return numberIn<double>(bytes);
    case ftDate:
        return dateOfNumber(numberIn<double>(bytes));
    case ftTime:
        return timeOfNumber(numberIn<double>(bytes));
    case ftDateTime:
        return QDateTime(dateOfNumber(numberIn<double>(bytes)), timeOfNumber(numberIn<double>(bytes)));
    default:
        return {};
    }
}

template <class Number> static QByteArray bytesOf(Number number)
{
    QByteArray bytes;
    appendNumber(bytes, number);
    return bytes;
}

QByteArray fixedBytes(TFieldType type, const QVariant &value)
{
    switch (type) {
    case ftBoolean:
        return bytesOf<quint8>(value.toBool());
    case ftShortint:
    case ftByte:
        return bytesOf<quint8>(value.toInt());
    case ftSmallint:
    case ftWord:
        return bytesOf<quint16>(value.toInt());
    case ftInteger:
    case ftLongWord:
        return bytesOf<quint32>(value.toLongLong());
    case ftLargeint:
        return bytesOf<qint64>(value.toLongLong());
    case ftFloat:
        return bytesOf<double>(value.toDouble());
    case ftDate:
        return bytesOf<double>(dayNumber(value.toDate(), {}));
    case ftTime:
        return bytesOf<double>(dayNumber({}, value.toTime()));
    case ftDateTime:
        return bytesOf<double>(dayNumber(value.toDateTime().date(), value.toDateTime().time()));
    default:
        return {};
    }
}
