#pragma once

#include "core/nod.h"

#include <unordered_set>

// A list of shared files from which players can choose. Each file is listed only once.
class CMediaList {
public:
    bool Add(CSystemPackDesc& desc); // returns false if the list has this content already
    void Clear();
    const std::vector<CMwNodRef<CSystemPackDesc>>& Get() const { return m_Descs; }

private:
    std::vector<CMwNodRef<CSystemPackDesc>> m_Descs;
    std::unordered_set<const CSystemPackDesc*> m_Known;
};
