#pragma once

#include <QByteArray>
#include <QtEndian>

// Every form of a parcel holds its numbers in little-endian order.

// The most data that a parcel holds, and the largest form that is unpacked: what comes from outside can't ask for more
// memory than this.
constexpr qint64 MaxDataSize = 256 * 1024 * 1024;
constexpr qint64 MaxFormSize = MaxDataSize + 8192;

template <class Number> void writeNumber(char *at, Number number) { qToLittleEndian(number, at); }

template <class Number> void appendNumber(QByteArray &bytes, Number number)
{
    char raw[sizeof(Number)];
    writeNumber(raw, number);
    bytes.append(raw, sizeof raw);
}

// The number at the start of the bytes. Those that are missing count as zero.
template <class Number> Number numberIn(QByteArrayView bytes)
{
    char raw[sizeof(Number)] = {};
    std::copy_n(bytes.begin(), qMin<qsizetype>(bytes.size(), sizeof raw), raw);
    return qFromLittleEndian<Number>(raw);
}

// Walks through a form from outside. Beyond its end everything reads as empty and 0, and ok() turns false.
class ByteReader
{
public:
    explicit ByteReader(QByteArrayView bytes)
        : m_rest(bytes)
    {
    }

    template <class Number> Number number() { return numberIn<Number>(bytes(sizeof(Number))); }

    QByteArrayView bytes(qint64 count)
    {
        if (count < 0 || count > m_rest.size()) {
            m_ok = false;
            m_rest = {};
            return {};
        }
        const QByteArrayView taken = m_rest.first(count);
        m_rest = m_rest.sliced(count);
        return taken;
    }

    bool ok() const { return m_ok; }
    qint64 left() const { return m_rest.size(); }

private:
    QByteArrayView m_rest;
    bool m_ok = true;
};
