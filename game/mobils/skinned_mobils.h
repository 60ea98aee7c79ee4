#pragma once

#include "core/nod_link.h"
#include "game/scene/mobil_skin_desc.h"
#include "game/scene/vis_model_cache.h"

// Creates the vehicles and characters that ghosts, players, menus and editors show, and dresses them in those of their
// skins that are on this machine. For players and ghosts, missing skins are requested. A mobil puts them on when they
// have arrived, unless physics moves it.
class CGameSkinnedMobils {
public:
    // `vehicleWithDefaults`, which may be null, gives other vehicles the values that their files leave out. The values
    // that place the vehicle and the camera in menus and in the painter always come from `vehicleWithDefaults`.
    explicit CGameSkinnedMobils(const CMwNodRef<CGameCtnObjectInfo>& vehicleWithDefaults)
        : m_VehicleWithDefaults(vehicleWithDefaults)
    {
    }
    CGameSkinnedMobils(const CGameSkinnedMobils&) = delete;

    // Returns null if it finds no complete model of the type Vehicle. For a model that the catalogue does not know,
    // takes the vehicle of the map, if there is one.
    CMwNodRef<CGameCtnObjectInfo> GetVehicleObjectInfo(const SGameCtnIdentifier& model) const;

    // Returns the vehicle in which `map` is played. Returns null without a map, or if GetVehicleObjectInfo does.
    CMwNodRef<CGameCtnObjectInfo> GetVehicleOfMap(const CGameCtnChallenge* map) const;

    // Creates a vehicle or character for `scene`, but does not add it there. Returns null if GetVehicleObjectInfo does.
    // PrepareMobilSkinDesc decides how detailed the vehicle or character is.
    CMwNodRef<CSceneMobil> CreateVehicleFromMobilDesc(SGameMobilSkinDesc desc, CGameScene& scene);
    // releases the skins now, and not only when the mobil is destroyed
    void UnregisterSkinnedMobil(CSceneMobil& mobil);
    void ReapplySkinsToSkinnedMobils(); // puts on the skins whose files have arrived or changed

    CGameSkinnedVisModelCache Looks;

private:
    struct SAvailableSkin {
        CMwNodRef<CSystemPackDesc> Skin;
        SSha256 Checksum; // a newer file of the skin has another checksum
        bool operator==(const SAvailableSkin&) const = default;
    };
    static std::vector<SAvailableSkin> GetAvailableSkins(const SGameMobilSkinDesc& desc);
    struct SRecord {
        CMwNodWatch<CSceneMobil> Mobil;
        SGameMobilSkinDesc Desc; // holds the skins that ChooseSkinPacks has returned for `Wished`
        std::vector<CMwNodRef<CSystemPackDesc>> Wished;
        CMwNodLink<CHmsViewport> Viewport;
        std::vector<SAvailableSkin> AvailableWhenDressed = {};
    };

    void Dress(SRecord& record, CGameCtnObjectInfo& info);
    std::vector<SRecord>::iterator FindRecord(const CSceneMobil* mobil);
    void OnMobilEnds(CMwNod* released);
    void ReportUnwantedSkins(const SRecord& record) const;
    bool IsWanted(const CSystemPackDesc& skin) const;

    const CMwNodRef<CGameCtnObjectInfo>& m_VehicleWithDefaults;
    std::vector<SRecord> m_Records;
};

// Sets UsesLowQualitySounds and DetailLevel by the user's settings, and by what the mobil is made for. In editors and
// on videos, DetailLevel is the finest. Elsewhere, it stays as it is if IgnoresDetailSetting is true.
void PrepareMobilSkinDesc(SGameMobilSkinDesc& desc);
