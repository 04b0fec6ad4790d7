#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QVariant>

// The kinds of a column, by the numbers that travel.
enum TFieldType : quint8 {
    ftUnknown = 0,
    ftString = 1,
    ftSmallint = 2,
    ftInteger = 3,
    ftWord = 4,
    ftBoolean = 5,
    ftFloat = 6,
    ftBCD = 8, // a decimal number with all its digits
    ftDate = 9,
    ftTime = 10,
    ftDateTime = 11,
    ftBlob = 15,
    ftFixedChar = 23,
    ftWideString = 24,
    ftLargeint = 25,
    ftLongWord = 42,
    ftShortint = 43,
    ftByte = 44,
};

// How many bytes a value takes; 0 for those of any length.
int fieldWidth(TFieldType type);

// An invalid value, date or time.
bool isNull(TFieldType type, const QVariant &value);

// Values of a fixed width as they travel. Missing bytes count as zero.
QVariant fixedValue(TFieldType type, QByteArrayView bytes);
QByteArray fixedBytes(TFieldType type, const QVariant &value);

// Dates and times travel as days since 30 December 1899, the time of day as the fraction. Invalid ones are 0.
double dayNumber(QDate date, QTime time);
QDate dateOfNumber(double number);
QTime timeOfNumber(double number);
