/*
 * Keeps the scores of zones by key, and moves them through archives in two layouts. Archive
 * handles the list's own layout, while ReadFile parses a downloaded file with ReadZone. ReadFile
 * builds a separate list first and merges it through Get only after the whole file has been
 * accepted.
 */
#include "game/scores/zone_scores.h"

#include "core/archive_fields.h"
#include "core/stream.h"
#include "net/master/account_rules.h"

#include <algorithm>

void SGameZoneScores::SCurve::Archive(CClassicArchive& archive) { DoFields(archive, MapTypeCode, Curve); }

void SGameZoneScores::Archive(CClassicArchive& archive)
{
    DoFields(archive, Key, Fetch, PlayersCount);
    DoList(archive, Curves, 8);
    archive.DoUnversionedNodList(&BestPlayers);
    // Null references are dropped here, so the list holds only real players afterwards.
    std::erase(BestPlayers, CMwNodRef<CGameHighScore>());
}

SGameRankingCurve* SGameZoneScores::FindCurve(u32 mapTypeCode)
{
    const auto found = std::ranges::find(Curves, mapTypeCode, &SCurve::MapTypeCode);
    return found == Curves.end() ? nullptr : &found->Curve;
}

SGameZoneScores* CGameZoneScoresList::Find(std::u16string_view key)
{
    const auto found = std::ranges::find(Zones, key, &SGameZoneScores::Key);
    return found == Zones.end() ? nullptr : &*found;
}

// The reference points into Zones, so it is valid only until another zone is added.
SGameZoneScores& CGameZoneScoresList::Get(const CFastStringInt& key)
{
    SGameZoneScores* const known = Find(key);
    return known ? *known : Zones.emplace_back(SGameZoneScores{ .Key = key });
}

void CGameZoneScoresList::Archive(CClassicArchive& archive) { DoList(archive, Zones, 36); }

namespace {

template <class List> void ReadCount(CClassicArchive& archive, List* list, u32 most, u32 minElementSize)
{
    archive.DoCount(list, minElementSize);
    // Checked before the elements are read, so an overlong list ends the reading early.
    if (list->size() > most) archive.ThrowCorrupted("A list of scores is too long");
}

SGameZoneScores ReadZone(CClassicArchive& archive)
{
    constexpr u32 kMaxCurves = 16, kMaxKeys = 10000, kMaxPlayers = 100;
    SGameZoneScores zone;
    DoFields(archive, zone.Key, zone.PlayersCount);
    ReadCount(archive, &zone.Curves, kMaxCurves, 8);
    for (SGameZoneScores::SCurve& each : zone.Curves) {
        DoFields(archive, each);
        if (each.Curve.Keys.size() > kMaxKeys) archive.ThrowCorrupted("A ranking is too long");
    }
    ReadCount(archive, &zone.BestPlayers, kMaxPlayers, 12);
    for (CMwNodRef<CGameHighScore>& player : zone.BestPlayers) {
        CFastStringInt name;
        player = new CGameHighScore;
        DoFields(archive, name, player->Login, player->Time);
        player->Login = NormalizeLogin(player->Login, false);
        player->SetName(name);
        // The file brings no ranks; the order gives them, so the player at index 2 gets rank 3.
        player->SetRank(u32(&player - zone.BestPlayers.data()) + 1);
    }
    return zone;
}

} // namespace

bool CGameZoneScoresList::ReadFile(EFile kind, std::span<const u8> bytes, const SGameScoreRequest& request,
                                   bool* hasCampaignEnded)
{
    constexpr u32 kMaxZones = 1000;
    CClassicBufferMemory buffer(std::vector<u8>(bytes.begin(), bytes.end()));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    std::vector<SGameZoneScores> zones;
    u8 version = 0, marks = 0;
    try {
        DoFields(archive, version, marks);
        // The first byte has to equal the expected kind, such as 8 for a campaign file.
        if (version != u8(kind)) return false;
        ReadCount(archive, &zones, kMaxZones, 16);
        for (SGameZoneScores& zone : zones) zone = ReadZone(archive);
    } catch (const CClassicBufferException&) {
        return false;
    }
    // Bytes left over mean that the content was not what the reader took it for, so nothing is
    // taken from it.
    if (buffer.GetPosition() != buffer.GetSize()) return false;
    // Nothing can be rejected from here on. If the file holds a key twice, the later zone wins.
    for (SGameZoneScores& zone : zones) {
        // ReadZone leaves Fetch at its default, so the success has to be noted before the zone
        // replaces the known one.
        zone.Fetch.NoteSuccess(request);
        SGameZoneScores& known = Get(zone.Key);
        known = std::move(zone);
    }
    if (hasCampaignEnded) *hasCampaignEnded = marks & 1;
    return true;
}
