#pragma once

#include "game/map/document/challenge.h"

// The functions that read and write the longer chunks of a map's file. The class table of CGameCtnChallenge calls them.

void DoField(CClassicArchive& archive, GmNat3& value);
void ArchiveMapIdentifierAndBlocks(CGameCtnChallenge& map, CClassicArchive& archive, bool hasRecordVersion);
void ArchiveOldMapBlocks(CGameCtnChallenge& map, CClassicArchive& archive); // old files hold blocks as objects
void ArchiveMapBakedBlocks(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapItems(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapClips(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapTraffic(CGameCtnChallenge& map, CClassicArchive& archive, bool isEncapsulated);
void ArchiveMapAnimations(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveOldMapAnimations(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapLightMaps(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapPassword(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveOldMapPassword(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveMapAuthor(CGameCtnChallenge& map, CClassicArchive& archive);
void ArchiveOldMapDecals(CGameCtnChallenge& map, CClassicArchive& archive, bool haveIds);
