#pragma once

#include "core/nod_link.h"
#include "game/scene/mobil_skin_desc.h"
#include "game/scene/vis_model_cache.h"

// The vehicles and characters that ghosts, players, menus and editors show. Each is made as the catalogue says and
// dressed in those of its skins that are here; the others are asked for, and put on when they have come.
class CGameSkinnedMobils {
public:
    // What other vehicles lack they take from the default one, if there is one.
    explicit CGameSkinnedMobils(const CMwNodRef<CGameCtnObjectInfo>& defaultVehicle) : m_Default(defaultVehicle) {}
    CGameSkinnedMobils(const CGameSkinnedMobils&) = delete;

    // Null for what is no vehicle. One that the catalogue does not know is that of the map.
    CMwNodRef<CGameCtnObjectInfo> GetVehicleObjectInfo(const SGameCtnIdentifier& model) const;

    // As fine as the user wants it; null without a model. It is for that scene, but not in it yet.
    CMwNodRef<CSceneMobil> CreateVehicleFromMobilDesc(SGameMobilSkinDesc desc, CGameScene& scene);
    void UnregisterSkinnedMobil(CSceneMobil& mobil); // takes its look off; one that ends needs no call
    void ReapplySkinsToSkinnedMobils();              // after contents have arrived

    CGameSkinnedVisModelCache Looks;

private:
    struct SWornSkin {
        CMwNodRef<CSystemPackDesc> Skin;
        SSha256 Checksum; // its file may be exchanged for a newer one
        bool operator==(const SWornSkin&) const = default;
    };
    static std::vector<SWornSkin> GetHere(const SGameMobilSkinDesc& desc);
    struct SRecord {
        CMwNodWatch<CSceneMobil> Mobil;
        SGameMobilSkinDesc Desc; // with the skins that it may wear
        std::vector<CMwNodRef<CSystemPackDesc>> Wished;
        CMwNodLink<CHmsViewport> Viewport;
        std::vector<SWornSkin> Worn = {};
    };

    void Dress(SRecord& record, CGameCtnObjectInfo& info);
    std::vector<SRecord>::iterator FindRecord(const CSceneMobil* mobil);
    void OnMobilEnds(CMwNod* released);
    void ForgetSkins(const SRecord& record) const;
    bool IsWanted(const CSystemPackDesc& skin) const;

    const CMwNodRef<CGameCtnObjectInfo>& m_Default;
    std::vector<SRecord> m_Records;
};

// Detail and sounds for what the mobil is made for, by the settings of the user.
void PrepareMobilSkinDesc(SGameMobilSkinDesc& desc);
