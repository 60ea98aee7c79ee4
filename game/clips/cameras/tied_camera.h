#pragma once

#include "core/chunk_rows.h"
#include "core/id.h"
#include "game/cameras/camera_track_keys.h"
#include "game/clips/block_bases.h"
#include "game/clips/block_context.h"
#include "game/clips/keyed_block.h"

// A camera whose keys may be tied to players of the clip.
template <class Key>
class CGameCtnMediaBlockTiedCamera : public CGameCtnMediaBlockKeyed<Key, CGameCtnMediaBlockCamera> {
public:
    void OnCreate() override { this->Keys.Keys = { Key(), Key() }, this->Keys.Keys[1].Time = 1; }
    void Apply(const SMediaBlockTime& time) override
    {
        SMediaBlockContext* const context = this->GetContext();
        if (!context) return;
        const Key key = this->GetKeyAt(time.Time);
        GmIso4 anchor, target;
        const bool hasAnchor = context->GetPlayerLocation(u32(key.Anchor), &anchor);
        const bool hasTarget = context->GetPlayerLocation(u32(key.Target), &target);
        SGameCameraState shot;
        shot.Desc = key.GetDesc(hasAnchor ? &anchor : nullptr, hasTarget ? &target : nullptr);
        context->SetCameraShot(shot);
    }
    // Leaves keys with an anchor as they are, because their positions are relative to a player.
    void TransformPositions(const SMediaPlacement& place) override
    {
        for (Key& key : this->Keys.Keys)
            if (key.Anchor == Key::kNobody) key.Transform(place);
        this->OnKeysChanged();
    }
    void RenumberGhosts(std::span<const s32> numbers) override
    {
        for (Key& key : this->Keys.Keys) {
            this->RenumberGhost(numbers, key.Anchor);
            this->RenumberGhost(numbers, key.Target);
        }
    }
};

// Reads or writes the number of a player. With `isName`, the file is older and holds a name instead: any name stands
// for the local player.
inline void DoGhostIndex(CClassicArchive& archive, s32& index, bool isName)
{
    if (isName)
        index = ReadField<CMwId>(archive).IsAssigned() ? 0 : SCameraTrackKey::kNobody;
    else
        DoFields(archive, index);
}

inline bool AreTiedAlike(const SCameraTrackKey& a, const SCameraTrackKey& b)
{
    return a.Anchor == b.Anchor && a.Target == b.Target;
}
