#pragma once

#include "exchange/parcel/Parcel.h"

#include <mutex>
#include <queue>

// Hands parcels from one thread to another.
class ParcelQueue
{
public:
    explicit ParcelQueue(size_t most)
        : m_most(most)
    {
    }

    bool push(const TParcel &parcel)
    {
        const std::lock_guard lock(m_lock);
        if (m_parcels.size() == m_most)
            return false;
        m_parcels.push(parcel);
        return true;
    }

    std::optional<TParcel> pop()
    {
        const std::lock_guard lock(m_lock);
        if (m_parcels.empty())
            return {};
        const TParcel parcel = m_parcels.front();
        m_parcels.pop();
        return parcel;
    }

    void clear()
    {
        const std::lock_guard lock(m_lock);
        m_parcels = {};
    }

private:
    const size_t m_most;
    std::mutex m_lock;
    std::queue<TParcel> m_parcels;
};
