#pragma once

#include "core/gm/gm_box.h"
#include "hms/lightmap/alloc_t3.h"

#include <list>
#include <unordered_map>

// The corpora that get baked light, in the order in which they were added. Removing one is fast, even among thousands.
class CHmsLightMapReceivers {
public:
    struct SReceiver : SHmsLightMapBlock {
        CMwNodRef<CHmsCorpus> Corpus;
        CMwNodRef<CPlugSolid> Solid;
        GmBoxAligned Box;   // the bounds in the world
        u32 BlockCount = 0; // no code uses it
        bool IsOuterGround = false;
        bool IsPlaced = false; // UpdateMapping has given the receiver a place in the atlas
    };

    CHmsLightMapReceivers() = default;
    CHmsLightMapReceivers(const CHmsLightMapReceivers&) = delete;

    void Add(SReceiver receiver); // replaces the receiver with the same corpus, if there is one
    void Remove(const CHmsCorpus& corpus);
    void MarkPlaced(const CHmsCorpus& corpus);
    template <class Block> std::vector<Block> CopyListAs() const { return { m_List.begin(), m_List.end() }; }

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
