/*
 * Shows a clip through a camera of the game's own set. Apply looks up the camera by GameCamId and
 * the followed player by GhostId, lets the set update the camera for that player and passes the
 * shot to the context. Blocks that still hold a camera number have it turned into a GameCamId by
 * OnAttach.
 */
#include "game/clips/cameras/camera_game.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/block_context.h"
#include "game/scene/game_mobil.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraGame) = {
    .ClassId = 0x03084000,
    .Factory = MwNew<CGameCtnMediaBlockCameraGame>,
    .Members = {
        FIELD(GameCamId),
        FIELD(GhostId),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.StartTime, it.EndTime, it.m_OldCamIndex)},
        // written until OnAttach has found the camera, because otherwise a copy would lose it
        {0x001, kSaved, STORES(it.StartTime, it.EndTime, it.m_OldCamIndex, it.GhostId),
         [](Self& it) { return it.m_OldCamIndex != kNone; }},
        {0x002, kReadOnly, [](Self& it, CClassicArchive& archive) {
            DoFields(archive, it.StartTime, it.EndTime, it.GameCamId);
            if (ReadField<CMwId>(archive).IsAssigned()) it.GhostId = 0; // in this chunk, any id means the local player
        }},
        {0x003, kReadOnly, STORES(it.StartTime, it.EndTime, it.GameCamId, it.GhostId)},
        {0x004, kSaved, STORES(it.StartTime, it.EndTime, it.GameCamId, it.GhostId, it.Free)},
    },
};
// clang-format on

// Finds the camera of a block from an older file, which holds the number of the camera instead of its GameCamId.
void CGameCtnMediaBlockCameraGame::OnAttach()
{
    const CGameCtnMediaContext* const owner = GetContext()->Owner.Get();
    // Without a camera set the number is kept, so a later OnAttach can try again.
    if (m_OldCamIndex == kNone || !owner || !owner->CameraSet) return;
    const CGameControlCamera* cam = owner->CameraSet->GetCam(m_OldCamIndex);
    if (!cam) cam = owner->CameraSet->GetCam(0);
    if (cam) GameCamId = cam->Id;
    // From here on GameCamId alone names the camera, and chunk 0x001 is no longer written.
    m_OldCamIndex = kNone;
}

void CGameCtnMediaBlockCameraGame::TransformPositions(const SMediaPlacement& place)
{
    SCameraFreeKey& view = Free.Key;
    view.Position.MultIso4(place.GetLocation());
    view.Pitch += place.Angles.x;
    view.Yaw += place.Angles.y;
    view.Roll += place.Angles.z;
}

void CGameCtnMediaBlockCameraGame::Apply(const SMediaBlockTime& time)
{
    SMediaBlockContext* const context = GetContext();
    CGamePlayerCameraSet* const cameras = context && context->Owner ? context->Owner->CameraSet.Get() : nullptr;
    if (!cameras) return;
    // An id unknown to this set is replaced in the block itself, not just for this frame.
    if (!cameras->FindCamById(GameCamId)) GameCamId = kDefaultCam;
    const CMwNodRef<CGameControlCamera> cam = cameras->FindCamById(GameCamId);
    if (!cam) return;
    const CGameMobil* const entry = context->FindEntry.Function ? context->FindEntry(GhostId) : nullptr;
    if (!entry) return;
    // Converting a negative or too large float to u32 is undefined, hence the clamp; 4e9 still
    // fits. 1.5 seconds become 1500.
    const u32 timeMs = u32(ClampReal(time.Time * 1000, 0, 4e9f));
    SGameCameraState shot = cameras->UpdateAndGetView(*cam, entry->GameMobilId, timeMs, time.ScaledDelta);
    // The free view replaces just Desc; the rest of the shot stays as the update returned it.
    if (GameCamId == kCameraFree) shot.Desc = { Free.Key.GetLocation(), Free.Lens };
    context->SetCameraShot(shot);
}
