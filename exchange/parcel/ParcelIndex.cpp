/*
 * Maps whole pages of memory at addresses that fit in 32 bits and keeps track of who must unmap
 * them. allocate and adopt free the old block first, so an object owns at most one mapping, while
 * release forgets it without unmapping because another owner has it now.
 */
#include "exchange/parcel/ParcelIndex.h"

#include "exchange/parcel/Errors.h"

#include <sys/mman.h>

using namespace Qt::StringLiterals;

// The system gives such an address when it is asked for one, unless something lies there already.
static void *mapLow(size_t size)
{
    constexpr quintptr first = 0x10000000;
    constexpr quintptr step = 0x1000000;
    constexpr quint64 end = quint64(1) << 32;
    for (quint64 wanted = first; wanted + size <= end; wanted += step) {
        // Without MAP_FIXED the address is only a wish. A block that ends above 4 GiB goes back,
        // and the next wish lies 16 MiB higher.
        void *got = mmap(reinterpret_cast<void *>(quintptr(wanted)), size, PROT_READ | PROT_WRITE,
            MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (got == MAP_FAILED)
            break;
        if (reinterpret_cast<quintptr>(got) + size <= end)
            return got;
        munmap(got, size);
    }
    throw ParcelError(u"Out of memory!"_s);
}

ParcelBlock &ParcelBlock::operator=(const ParcelBlock &other)
{
    if (this != &other)
        free();
    return *this;
}

void ParcelBlock::allocate(int pages)
{
    free();
    m_address = quint32(reinterpret_cast<quintptr>(mapLow(size_t(pages) * PageSize)));
    m_pages = pages;
}

void ParcelBlock::free()
{
    if (m_address != 0)
        munmap(data(), size_t(m_pages) * PageSize);
    release();
}

void ParcelBlock::adopt(quint32 address, int pages)
{
    free();
    m_address = address;
    m_pages = pages;
}

void ParcelBlock::release()
{
    m_address = 0;
    m_pages = 0;
}
