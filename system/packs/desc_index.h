#pragma once

#include <map>
#include <unordered_map>

class CSystemPackDesc;

// Finds contents by something that they have, the earlier ones first. There may be thousands, and others choose their
// names and checksums: no hash would be even.
template <class Key, class Less = std::less<Key>> class CPackDescIndex {
public:
    void Set(CSystemPackDesc& desc, Key key) // in place of what it had
    {
        Remove(desc);
        m_Places.emplace(&desc, m_Descs.emplace(std::move(key), &desc));
    }
    void Remove(const CSystemPackDesc& desc)
    {
        if (const auto place = m_Places.extract(&desc)) m_Descs.erase(place.mapped());
    }
    template <class K> auto Find(const K& key) const // equal_range would walk through all of them
    {
        return std::pair(m_Descs.lower_bound(key), m_Descs.upper_bound(key));
    }

private:
    using FDescs = std::multimap<Key, CSystemPackDesc*, Less>;
    FDescs m_Descs;
    std::unordered_map<const CSystemPackDesc*, typename FDescs::iterator> m_Places;
};
