#pragma once

#include "core/id.h"
#include "game/profile/chunk.h"
#include "system/crypto/digest.h"

// A place on the player's start page: for a title, for a server, or empty.
struct SGameStationDesc {
    s32 StationId = 0;
    // 1: a title that users cannot unload; 2: a title whose chunks in the profile are removed when the master server
    // raises `Value`; 3: a server
    u32 State = 0;
    CMwId TitleId;
    SSha256 TitleChecksum = {}; // the checksum of the pack that the station expects
    u32 Value = 0;
    s32 Order = 0, Offset = 0;
    u32 Size = 1;
    bool StoredOnline = false, TitleAssigned = false;
    // The latest values from the master server.
    u32 Installs = 0, CurrentPlayers = 0, TotalMedals = 0, CurrentMedals = 0;
};

// The stations of the start page. For each station, the copy for the master server holds only the id, and the place and
// size on the page.
class CGamePlayerProfileChunk_DrovaSphereStations : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_DrovaSphereStations, CGamePlayerProfileChunk)

    using FStation = std::shared_ptr<SGameStationDesc>;

    s32 FindStation(s32 stationId) const; // returns the index in GetStations(), or -1 if there is no such station
    s32 FindStationByTitle(CMwId titleId) const;
    const std::vector<FStation>& GetStations() const { return m_Stations; }
    void AddStation(s32 stationId, u32 state, CMwId titleId, const SSha256& checksum, u32 value);
    void AddOrUpdateStation(s32 stationId, u32 state, CMwId titleId, const SSha256& checksum, u32 value);
    bool RemoveStation(s32 stationId);
    bool IsStationsCounterBelowLimit() const { return m_StationsCounter < kStationsCounterLimit; }
    void IncrementStationsCounter();
    u32 GetStationsCounter() const { return m_StationsCounter; }

    bool IsFirstLaunch = true;

protected:
    bool ArchiveLegacy(CClassicArchive& archive) override;

private:
    static constexpr u32 kStationsCounterLimit = 6;

    SGameStationDesc& GetStation(s32 stationId);
    void ReadLayout(CClassicArchive& archive);
    void ReadOldStations(CClassicArchive& archive);
    void ReadOldLayout(CClassicArchive& archive);
    void ArchiveStations(CClassicArchive& archive);
    u32 GetIsFirstLaunchAsNumber() const { return IsFirstLaunch; }
    void SetIsFirstLaunchAsNumber(u32 value) { IsFirstLaunch = value != 0; }

    std::vector<FStation> m_Stations;
    u32 m_StationsCounter = 0;
    u32 Bidon = 0;
};
