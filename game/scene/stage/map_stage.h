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

// What a map shows in its scene: blocks, items and decals, with what there is to touch and to hear of them. The game
// scene has it as its Stage. Nothing of it stays in the scene when it ends.
class CMapStage {
public:
    CMapStage(CGameScene& scene, CGameCtnChallenge& map); // which has its grid
    CMapStage(const CMapStage&) = delete;
    ~CMapStage();

    // After any change of the map's blocks and items: shows what the map has queued since, and lets all that is new be
    // touched.
    void UpdateChallengeBlockMobils();
    void UpdateBases(); // of the map, and the colours of their blocks

    // Items are not queued: whoever adds or removes one on the map tells it here.
    void AddAnchoredObjects(); // all of the map that are ornaments
    void AddAnchoredObjectMobil(CGameCtnAnchoredObject& item);
    void RemoveAnchoredObjectMobil(const CGameCtnAnchoredObject& item);
    const CSceneMobil* GetItemMobil(const CGameCtnAnchoredObject& item) const; // null for what cannot be seen
    // Where characters stand and play their clips, in the order of the map's items: for CSceneMgrBody.
    CFastBuffer<SPlugAnimPhasedClipRef> GetAnimatedParts() const;

    void LoadChallengeDecals(); // anew, as the map holds them
    void RemoveChallengeDecals();

    CGameCtnChallenge& GetMap() const { return *m_Map; }
    size_t GetBlockCount() const { return m_Blocks.size(); }
    size_t GetItemCount() const { return m_Items.size(); }

    std::unique_ptr<SDecalLayer> Decals;           // of the map; null for none
    std::shared_ptr<const GmSurf> OffZoneMesh;     // null: players may go anywhere
    CMwNodRef<CHmsMgrVisDynaDecal2d> MovingDecals; // that cars and shots leave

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
        s64 PartCount = 0; // where players have made it, beyond those that blocks usually have
    };
    struct SItem {
        SShown Shown;
        std::vector<SPlugAnimPhasedClipRef> AnimatedParts = {};
        s64 PartCount = 1;
    };

    void AddBlockMobils(CGameCtnBlock& block);
    void RemoveBlockMobils(CGameCtnBlock& block);
    void Hide(const SBlock& shown);
    void AddTriggers(SBlock& shown, const GmIso4& location);
    void AddSounds(SBlock& shown, const GmIso4& location);
    GmIso4 GetBlockPlace(const CGameCtnBlock& block) const;
    void MarkFog(const CGameCtnBlock& block) const;

    SShown AddMobilToScene(CSceneMobil& mobil, const GmIso4& location, bool castsShadow, bool hasCollision);
    void RemoveMobilFromScene(const SShown& shown);
    SHmsCollItem* AddCollItem(std::shared_ptr<const GmSurf> surface, u32 kind, void* owner, u32 group,
                              const GmIso4& location);
    void RemoveCollItem(SHmsCollItem* item) const;
    void CountVertices(s64 change);
    struct STakenAnimations {
        CMwNodRef<CPlugAnimFile> File;
        std::map<u32, CMwId> NewNames = {}; // of phased clips whose name another file has in the scene
        CMwId GetName(const CMwId& clip) const;
    };
    const STakenAnimations& TakeAnimations(const CMwNodRef<CPlugAnimFile>& animations);
    bool HasRoom();

    CGameScene& m_Game;
    const CMwNodRef<CGameCtnChallenge> m_Map;
    std::vector<SBlock> m_Blocks; // a block's SceneIndex is its place here
    std::unordered_map<const CGameCtnAnchoredObject*, SItem> m_Items;
    s64 m_PartsLeft = 500'000; // 2,000 large items have some 50,000
    bool m_IsFull = false;
    std::unordered_map<const CPlugAnimFile*, STakenAnimations> m_Animations; // that the scene has
    bool m_HasNewSurfaces = false, m_HaveColoursChanged = false, m_HasColours = false;
};
