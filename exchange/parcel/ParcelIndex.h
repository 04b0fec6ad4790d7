#pragma once

#include <QtGlobal>

// How a parcel is handed to another module of the same process: by the address of a block that holds it.
struct TParcelIndex
{
    quint32 GoodsCount = 0;
    quint32 ParcelSize = 0;
    quint32 ParcelAddr = 0;
    qint32 ParcelPages = 0;
    quint32 CodePage = 0;
};
static_assert(sizeof(TParcelIndex) == 20);

// Such a block. It comes from the system itself, from below 4 GiB, so that its address fits and every module can free
// it. A copy has no block.
class ParcelBlock
{
public:
    static constexpr int PageSize = 8192;

    ParcelBlock() = default;
    ParcelBlock(const ParcelBlock &) { }
    ParcelBlock &operator=(const ParcelBlock &);
    ~ParcelBlock() { free(); }

    void allocate(int pages);
    void free();
    // Takes over, or hands over, the duty to free it.
    void adopt(quint32 address, int pages);
    void release();

    explicit operator bool() const { return m_address != 0; }
    char *data() const { return reinterpret_cast<char *>(quintptr(m_address)); }
    quint32 address() const { return m_address; }
    int pages() const { return m_pages; }

private:
    quint32 m_address = 0;
    int m_pages = 0;
};
