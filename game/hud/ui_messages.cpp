/*
 * Packs what players see into snapshots, and the step from one snapshot to the next into
 * compressed differences, sharing equal results among players. A caller first builds the next
 * snapshot, then compares it with the one that the player has. Both steps look for a known result
 * before they check the budget, so only new work is put off.
 */
#include "game/hud/ui_messages.h"

#include "core/compress.h"
#include "game/hud/ui_layer.h"
#include "game/hud/ui_values.h"
#include "net/form/cursor.h"

SGameUISnapshotRef CGameUISnapshots::BuildIfBudgetAllows(SGameUIValues values,
                                                         std::span<CGamePlaygroundUILayer* const> layers)
{
    constexpr size_t kMaxSent = 255;
    layers = layers.first(std::min(layers.size(), kMaxSent));
    CClassicBufferMemory message;
    CClassicArchive archive(message, CClassicArchive::Writes);
    SNetFormCursor fields(archive);
    ArchiveUIValues(fields, values);
    u8 count = u8(layers.size());
    fields.DoNat8(&count);
    std::vector<u64> changes;
    for (const CGamePlaygroundUILayer* const layer : layers) changes.push_back(layer->GetLastChange());
    // The values are packed before the look-up because their bytes are part of the key; the layers
    // are added to the same message only if it is new.
    SGameUISnapshotRef& known = m_Snapshots[{ message.Bytes, std::move(changes) }];
    if (known || IsFrameBudgetSpent()) return known;
    for (CGamePlaygroundUILayer* const layer : layers) {
        u16 number = layer->GetNumber();
        fields.DoNat16(&number);
        layer->NetArchive(fields);
    }
    const u32 crc = ComputeCrc32(message.Bytes);
    return known = std::make_shared<SGameUISnapshot>(SGameUISnapshot{ std::move(message.Bytes), crc });
}

const SGameUIDifference* CGameUISnapshots::CompareIfBudgetAllows(const SGameUISnapshotRef& former,
                                                                 const SGameUISnapshotRef& next)
{
    if (former) {
        const SGameUISnapshotRef& first = m_Formers.try_emplace(former->Crc, former).first->second;
        if (first != former && first->UnpackedBytes == former->UnpackedBytes) return CompareIfBudgetAllows(first, next);
    }
    const auto known = m_Differences.find({ former, next });
    if (known != m_Differences.end()) return &known->second;
    if (IsFrameBudgetSpent()) return nullptr;
    // The size is added after the check, so one large snapshot can pass the limit of 262144 bytes:
    // with 100000 bytes each, three are packed and the fourth has to wait.
    m_SizeBeforePacking += next->UnpackedBytes.size();
    SGameUIDifference& difference = m_Differences[{ former, next }];
    difference = { former ? former->Crc : 0, next->Crc, {} };
    if (next->UnpackedBytes.size() > SGameUISnapshot::kMaxSize) return &difference;
    difference.Bytes = Deflate(next->UnpackedBytes, -1, EZlib::Stream,
                               former ? std::span(former->UnpackedBytes) : std::span<const u8>());
    if (difference.Bytes.size() > SGameUIDifference::kMaxSize) difference.Bytes.clear();
    return &difference;
}
