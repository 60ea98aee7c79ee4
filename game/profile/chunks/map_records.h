#pragma once

#include "core/buffer.h"
#include "game/identifier.h"
#include "game/profile/chunk.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

// The records that a profile holds for maps. The records may lie in several chunks of a title, which are numbered by
// their names. CMapRecords lists the chunks in order and finds the record of a map. A new record goes into the last
// chunk.
template <class Chunk> class CMapRecords {
public:
    using FRecord = typename Chunk::SRecord;

    void Bind(std::vector<CMwNodRef<Chunk>> chunks)
    {
        const auto number = [](const CMwNodRef<Chunk>& chunk) {
            u32 value = 0xFFFFFFFF;
            const CFastString& name = chunk->ChunkName;
            std::from_chars(name.data(), name.data() + name.size(), value);
            return value;
        };
        std::ranges::stable_sort(chunks, {}, number);
        Chunks.assign(chunks.begin(), chunks.end());
        m_Places.clear();
        m_IndexStamp = 0;
    }

    FRecord* Find(CMwId map)
    {
        if (m_IndexStamp != ComputeStamp()) BuildIndex();
        const auto found = m_Places.find(map.Value);
        return found == m_Places.end() ? nullptr : &Chunks[found->second.first]->Records[found->second.second];
    }

    FRecord* Get(const SGameCtnIdentifier& map) // adds a record if there is none; returns null if that is not possible
    {
        if (FRecord* const known = Find(map.Id)) return known;
        if (Chunks.empty() || !map.Id.IsAssigned() || !Chunks.back()->IsLoaded || Chunks.back()->IsReadInPart())
            return nullptr;
        std::vector<FRecord>& records = Chunks.back()->Records;
        records.emplace_back().Map = map;
        m_Places[map.Id.Value] = { u32(Chunks.size() - 1), u32(records.size() - 1) };
        m_IndexStamp = ComputeStamp();
        return &records.back();
    }

    template <class F> void ForEach(F take)
    {
        for (const CMwNodRef<Chunk>& chunk : Chunks)
            for (FRecord& record : chunk->Records) take(record);
    }

    CFastBuffer<CMwNodRef<Chunk>> Chunks;

private:
    u64 ComputeStamp() const // returns a number that changes when records come or are read anew
    {
        u64 stamp = 1;
        for (const CMwNodRef<Chunk>& chunk : Chunks)
            stamp = stamp * 31 + chunk->NbTimesRead * 0x10001 + chunk->Records.size();
        return stamp;
    }

    void BuildIndex()
    {
        m_Places.clear();
        for (u32 i = 0; i < Chunks.size(); ++i)
            for (u32 k = 0; k < Chunks[i]->Records.size(); ++k)
                m_Places.try_emplace(Chunks[i]->Records[k].Map.Id.Value, i, k);
        m_IndexStamp = ComputeStamp();
    }

    // For the id of each map: the index of the chunk with the map's record, and the index of the record in this chunk.
    std::unordered_map<u32, std::pair<u32, u32>> m_Places;
    u64 m_IndexStamp = 0;
};
