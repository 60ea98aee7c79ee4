#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "plug/anim/anim_phased_clip_ref.h"

#include <map>
#include <unordered_map>

class CGameCtnBlock;
class CGameScene;
class CHmsMgrVisDynaDecal2d;
class GmSurf;
struct SDecalLayer;
struct SHmsCollItem;

// What a map shows in its scene: its blocks, items and decals, with the surfaces that can be touched and the sounds. A
// game scene has a CMapStage as its `Stage`. When a stage ends, it takes all that it shows out of the scene.
class CMapStage {
public:
    CMapStage(CGameScene& scene, CGameCtnChallenge& map); // `map` must already have its grid
    CMapStage(const CMapStage&) = delete;
    ~CMapStage();

    // Shows, renews or removes the blocks that the map has queued since the last call, and lets all new surfaces be
    // touched. CGameScene::UpdateVisuals calls this in each frame.
    void UpdateChallengeBlockMobils();
    void UpdateBases(); // finds the map's bases (CMapBases) anew, and colours their blocks

    // Code that adds an item to the map, or removes one, has to call these functions, because the map queues its
    // blocks, but not its items.
    void AddAnchoredObjects(); // shows those items of the map whose type is Ornament, and whose location is set
    void AddAnchoredObjectMobil(CGameCtnAnchoredObject& item);
    void RemoveAnchoredObjectMobil(const CGameCtnAnchoredObject& item);
    // returns null if the item cannot be seen
    const CSceneMobil* GetItemMobil(const CGameCtnAnchoredObject& item) const;
    // Returns the spots at the map's items where characters can stop and play a clip, in the order of the items.
    CFastBuffer<SPlugAnimPhasedClipRef> GetCharacterSpots() const;

    void LoadChallengeDecals(); // replaces the decals by those that the map holds
    void RemoveChallengeDecals();

    CGameCtnChallenge& GetMap() const { return *m_Map; }
    size_t GetBlockCount() const { return m_Blocks.size(); }
    size_t GetItemCount() const { return m_Items.size(); }

    std::unique_ptr<SDecalLayer> Decals;              // the decals of the map; null: none are shown
    std::shared_ptr<const GmSurf> OffZoneMesh;        // the result of BuildChallengeOffZone
    CMwNodRef<CHmsMgrVisDynaDecal2d> CarAndShotMarks; // the marks that cars and shots leave

private:
    struct SShown {
        CMwNodRef<CSceneMobil> Mobil;
        SHmsCollItem* CollItem = nullptr;
        u32 VertexCount = 0;
    };
    struct SBlock {
        CMwNodRef<CGameCtnBlock> Block;
        std::vector<SShown> Mobils = {};
        std::vector<SHmsCollItem*> Triggers = {};
        std::vector<CMwNodLink<CSceneSoundSource>> Sounds = {};
        // How much the block takes from m_PartsLeft: nothing, unless players have made the block. Then each part of a
        // mobil beyond the first kUsualParts counts.
        s64 PartsTaken = 0;
    };
    struct SItem {
        SShown Shown;
        std::vector<SPlugAnimPhasedClipRef> CharacterSpots = {};
        s64 PartsTaken = 1;
    };

    void AddBlockMobils(CGameCtnBlock& block);
    void RemoveBlockMobils(CGameCtnBlock& block);
    void RemoveBlockFromScene(const SBlock& shown);
    void AddTriggers(SBlock& shown, const GmIso4& location);
    void AddSounds(SBlock& shown, const GmIso4& location);
    GmIso4 GetBlockPlace(const CGameCtnBlock& block) const;
    void MarkFogForRebuild(const CGameCtnBlock& block) const;

    SShown AddMobilToScene(CSceneMobil& mobil, const GmIso4& location, bool castsShadow, bool hasCollision);
    void RemoveMobilFromScene(const SShown& shown);
    SHmsCollItem* AddCollItem(std::shared_ptr<const GmSurf> surface, u32 kind, void* owner, u32 group,
                              const GmIso4& location);
    void RemoveCollItem(SHmsCollItem* item) const;
    void CountVertices(s64 change);
    struct STakenAnimations {
        CMwNodRef<CPlugAnimFile> File;
        // Phased clips (SPlugAnimPhasedClip) of the file that were renamed, because the scene had others of the same
        // name. The key is the id of the name in the file, the value is the name in the scene.
        std::map<u32, CMwId> NewNames = {};
        CMwId GetName(const CMwId& clip) const;
    };
    const STakenAnimations& AddAnimations(const CMwNodRef<CPlugAnimFile>& animations);
    bool HasRoom();

    CGameScene& m_Game;
    const CMwNodRef<CGameCtnChallenge> m_Map;
    std::vector<SBlock> m_Blocks; // a block's SceneIndex is its place here
    std::unordered_map<const CGameCtnAnchoredObject*, SItem> m_Items;
    // How many more parts of items, and of blocks that players have made, may be shown; 2,000 large items have some
    // 50,000.
    s64 m_PartsLeft = 500'000;
    bool m_HasLoggedFull = false;
    std::unordered_map<const CPlugAnimFile*, STakenAnimations> m_Animations; // the files whose clips the scene has
    bool m_HasNewSurfaces = false, m_HaveBasesChanged = false, m_HasColours = false;
};
