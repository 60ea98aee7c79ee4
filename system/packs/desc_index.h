#pragma once

#include <map>
#include <unordered_map>

class CSystemPackDesc;

// Finds the descriptions of shared files by a key, such as the name of the file. Descriptions with equal keys are found
// in the order in which they were added. This is no hash table, because there may be thousands of files, and other
// players choose the names and checksums: they could make all hashes equal.
template <class Key, class Less = std::less<Key>> class CPackDescIndex {
public:
    void Set(CSystemPackDesc& desc, Key key) // replaces the key that `desc` had
    {
        Remove(desc);
        m_Places.emplace(&desc, m_Descs.emplace(std::move(key), &desc));
    }
    void Remove(const CSystemPackDesc& desc)
    {
        if (const auto place = m_Places.extract(&desc)) m_Descs.erase(place.mapped());
    }
    // does not call equal_range, which may walk through all descriptions that it finds
    template <class K> auto FindRange(const K& key) const
    {
        return std::pair(m_Descs.lower_bound(key), m_Descs.upper_bound(key));
    }

private:
    using FDescs = std::multimap<Key, CSystemPackDesc*, Less>;
    FDescs m_Descs;
    std::unordered_map<const CSystemPackDesc*, typename FDescs::iterator> m_Places;
};
