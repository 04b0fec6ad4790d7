#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Fish.h"
#include "exchange/parcel/Parcel.h"
#include "platform/data/Files.h"

using namespace Qt::StringLiterals;

// A form is a head, an entry for each goods, the newest first, and the bodies, the oldest first.
constexpr int HeadSize = 8;
constexpr int EntrySize = 40;
constexpr int NameRoom = 30; // the last byte is zero
// In a block that modules share, the bodies begin here, with the entries right in front of them.
constexpr int BodiesAt = 5152;

void TParcel::writeGoods(char *at) const
{
    char *entry = at + qsizetype(EntrySize) * GoodsCount();
    char *body = entry;
    qint32 offset = 0;
    for (const Goods &goods : m_goods) {
        const auto size = qint32(goods.body.size());
        const QByteArray name = toCodePage(goods.name, CodePage).left(NameRoom - 1);
        entry -= EntrySize;
        std::fill_n(std::copy(name.begin(), name.end(), entry), NameRoom - name.size(), '\0');
        writeNumber<quint8>(entry + 30, goods.direction);
        writeNumber<qint8>(entry + 31, qint8(goods.type));
        writeNumber<qint32>(entry + 32, offset);
        writeNumber<qint32>(entry + 36, size);
        std::copy(goods.body.begin(), goods.body.end(), body + offset);
        offset += size;
    }
}

// The bodies lie back to back, so a form can't name any byte twice.
bool TParcel::readGoods(quint32 count, quint32 size, quint16 codePage, QByteArrayView bytes)
{
    const qint64 bodiesAt = qint64(count) * EntrySize;
    if (count > MaxGoods || size > MaxDataSize || bodiesAt + size > bytes.size())
        return false;
    QList<Goods> goods;
    qint64 expected = 0;
    for (quint32 i = 1; i <= count; ++i) {
        ByteReader entry(bytes.sliced(bodiesAt - i * EntrySize, EntrySize));
        const QByteArrayView name = entry.bytes(NameRoom);
        const auto direction = entry.number<quint8>();
        const auto type = GoodsType(entry.number<qint8>());
        const qint64 offset = entry.number<qint32>();
        const qint64 length = entry.number<qint32>();
        if (offset != expected || length < 0 || offset + length > size)
            return false;
        expected += length;
        goods.append({ fromCodePage(name.first(qstrnlen(name.data(), NameRoom)), codePage), type, direction,
            bytes.sliced(bodiesAt + offset, length).toByteArray() });
    }
    if (expected != size)
        return false;
    m_goods = goods;
    m_started = count > 0;
    return true;
}

bool TParcel::refuse(const QString &error)
{
    Clear();
    m_lastError = error;
    return false;
}

QByteArray TParcel::form(const QByteArray &prefix, QByteArrayView appended) const
{
    const qint64 size = ParcelSize();
    QByteArray form = prefix;
    form.reserve(prefix.size() + HeadSize + EntrySize * GoodsCount() + size + appended.size());
    appendNumber<quint16>(form, quint16(GoodsCount()));
    appendNumber<quint16>(form, CodePage);
    appendNumber<quint32>(form, quint32(size));
    const qsizetype head = form.size();
    form.resize(head + EntrySize * GoodsCount() + size);
    writeGoods(form.data() + head);
    return form.append(appended);
}

QByteArray TParcel::lengthOfForm(qint64 more) const
{
    QByteArray length;
    appendNumber<quint32>(length, quint32(HeadSize + EntrySize * GoodsCount() + ParcelSize() + more));
    return length;
}

QByteArray TParcel::SaveToStream() const { return form({}, {}); }

QByteArray TParcel::SaveToStringWithLength(QByteArrayView appended) const
{
    return m_started ? form(lengthOfForm(appended.size()), appended) : QByteArray();
}

QByteArray TParcel::SaveToStringWithFlag(char flag) const
{
    return m_started ? form(lengthOfForm(1) + flag, {}) : QByteArray();
}

QByteArray TParcel::ZipToStream() const { return zipped(SaveToStream()); }

QByteArray TParcel::LzoToStream() const { return lzoPacked(SaveToStream()); }

QByteArray TParcel::EncryptToStream() const
{
    return m_key.isEmpty() ? QByteArray() : cipher().EncMemory(SaveToStream());
}

bool TParcel::SaveToFile(const QString &fileName) const { return writeFile(fileName, SaveToStream()); }

bool TParcel::ZipToFile(const QString &fileName) const { return writeFile(fileName, ZipToStream()); }

bool TParcel::LzoToFile(const QString &fileName) const { return writeFile(fileName, LzoToStream()); }

bool TParcel::LoadFromStream(QByteArrayView form)
{
    ByteReader reader(form);
    const auto count = reader.number<quint16>();
    const auto codePage = reader.number<quint16>();
    const auto size = reader.number<quint32>();
    Clear();
    if (!reader.ok() || !readGoods(count, size, codePage, reader.bytes(reader.left())))
        return refuse(u"Invalid goodscount or parcelsize."_s);
    return true;
}

bool TParcel::LoadFromStringWithLength(QByteArrayView form)
{
    ByteReader reader(form);
    const auto length = reader.number<quint32>();
    const QByteArrayView rest = reader.bytes(reader.left());
    if (!LoadFromStream(rest) || length != HeadSize + EntrySize * GoodsCount() + ParcelSize())
        return refuse(u"Invalid GoodsCount or ParcelSize."_s);
    return true;
}

bool TParcel::UnzipFromStream(QByteArrayView form)
{
    const auto plain = unzipped(form);
    return plain ? LoadFromStream(*plain) : refuse(u"The parcel can't be unpacked."_s);
}

bool TParcel::UnlzoFromStream(QByteArrayView form)
{
    const auto plain = lzoUnpacked(form);
    return plain ? LoadFromStream(*plain) : refuse(u"The parcel can't be unpacked."_s);
}

bool TParcel::DecryptFromStream(QByteArrayView form)
{
    try {
        return LoadFromStream(cipher().DecMemory(form));
    } catch (const ParcelError &error) {
        return refuse(error.text());
    }
}

bool TParcel::LoadFromFile(const QString &fileName)
{
    const auto form = readFile(fileName);
    return form && LoadFromStream(*form);
}

bool TParcel::UnzipFromFile(const QString &fileName)
{
    const auto form = readFile(fileName);
    return form && UnzipFromStream(*form);
}

bool TParcel::UnlzoFromFile(const QString &fileName)
{
    const auto form = readFile(fileName);
    return form && UnlzoFromStream(*form);
}

TParcelIndex TParcel::GetParcelIndex()
{
    if (!m_started)
        return {};
    constexpr int page = ParcelBlock::PageSize;
    const qint64 pages = (BodiesAt + ParcelSize() + page - 1) / page;
    if (m_block.pages() < pages)
        m_block.allocate(int(pages));
    writeGoods(m_block.data() + BodiesAt - EntrySize * GoodsCount());
    return { quint32(GoodsCount()), quint32(ParcelSize()), m_block.address(), m_block.pages(), CodePage };
}

bool TParcel::SetParcelIndex(const TParcelIndex &index)
{
    Clear();
    const qint64 room = qint64(index.ParcelPages) * ParcelBlock::PageSize - BodiesAt;
    if (index.ParcelAddr == 0 || index.GoodsCount > MaxGoods || index.ParcelSize > room)
        return false;
    m_block.adopt(index.ParcelAddr, index.ParcelPages);
    const qsizetype entries = EntrySize * index.GoodsCount;
    const QByteArrayView goods(m_block.data() + BodiesAt - entries, entries + index.ParcelSize);
    return readGoods(index.GoodsCount, index.ParcelSize, quint16(index.CodePage), goods);
}

void TParcel::ClearParcelIndex()
{
    m_block.release();
    Clear();
}

static char *frozenMark(const ParcelBlock &block, int goodsCount)
{
    return block.data() + BodiesAt - EntrySize * goodsCount - 1;
}

void TParcel::setFrozen(bool frozen)
{
    if (GetParcelIndex().ParcelAddr != 0)
        *frozenMark(m_block, GoodsCount()) = frozen;
}

bool TParcel::IsFreezing() const { return m_block && *frozenMark(m_block, GoodsCount()) == 1; }

void TParcel::ThawMemory(const TParcelIndex &index)
{
    ParcelBlock block;
    block.adopt(index.ParcelAddr, index.ParcelPages);
    if (block && index.GoodsCount <= MaxGoods)
        *frozenMark(block, int(index.GoodsCount)) = 0;
    block.release();
}
