#pragma once

#include "core/gm/gm_box.h"
#include "hms/lightmap/alloc_t3.h"

#include <list>
#include <unordered_map>

// Corpora that get baked light, in the order of their coming. One leaves as fast as it came, also out of thousands.
class CHmsLightMapReceivers {
public:
    struct SReceiver : SHmsLightMapBlock {
        CMwNodRef<CHmsCorpus> Corpus;
        CMwNodRef<CPlugSolid> Solid;
        GmBoxAligned Box; // in the world
        u32 Kind = 0;     // how many blocks it takes
        bool IsWarp = false;
        bool IsPlaced = false; // in the atlas: not one that came since the last computation
    };

    CHmsLightMapReceivers() = default;
    CHmsLightMapReceivers(const CHmsLightMapReceivers&) = delete;

    void Add(SReceiver receiver); // in place of that of the same corpus
    void Remove(const CHmsCorpus& corpus);
    void MarkPlaced(const CHmsCorpus& corpus);
    template <class Block> std::vector<Block> GetBlocks() const { return { m_List.begin(), m_List.end() }; }

    auto begin() { return m_List.begin(); }
    auto end() { return m_List.end(); }
    auto begin() const { return m_List.begin(); }
    auto end() const { return m_List.end(); }
    size_t size() const { return m_List.size(); }
    bool empty() const { return m_List.empty(); }

private:
    std::list<SReceiver> m_List;
    std::unordered_map<const CHmsCorpus*, std::list<SReceiver>::iterator> m_Places;
};
