#include "exchange/parcel/MemoryBlock.h"

#include <cstdlib>

constexpr qint32 LengthSize = 4;

// The blocks come from the C library, which all modules of a process share.
static char *newBlock(QByteArrayView content, int spare)
{
    auto *block = static_cast<char *>(std::calloc(content.size() + spare, 1));
    if (block)
        std::copy(content.begin(), content.end(), block);
    return block;
}

char *Str2Mem(QByteArrayView text)
{
    QByteArray content;
    appendNumber<quint32>(content, quint32(text.size()));
    return newBlock(content.append(text), 1);
}

char *Parcel2Mem(const TParcel &parcel)
{
    const QByteArray form = parcel.SaveToStringWithLength();
    return form.isEmpty() ? nullptr : newBlock(form, 0);
}

void FreeMemory(char *block) { std::free(block); }

static QByteArrayView contentOf(const char *block, qint64 most)
{
    if (!block)
        return {};
    const auto length = qFromLittleEndian<qint32>(block);
    return length <= 0 || length > most ? QByteArrayView() : QByteArrayView(block + LengthSize, length);
}

QByteArray Mem2Str(const char *block)
{
    constexpr qint64 most = 100 * 1024 * 1024;
    return contentOf(block, most).toByteArray();
}

std::optional<TParcel> Mem2Parcel(const char *block)
{
    const QByteArrayView content = contentOf(block, MaxFormSize);
    TParcel parcel;
    if (content.isEmpty() || !parcel.LoadFromStringWithLength({ block, content.size() + LengthSize }))
        return {};
    return parcel;
}

std::optional<ParcelTable> Mem2Cds(const char *block)
{
    return ParcelTable::fromBytes(contentOf(block, MaxFormSize).toByteArray());
}
