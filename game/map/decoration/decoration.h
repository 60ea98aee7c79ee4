#pragma once

#include "game/map/collector.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/mood.h"
#include "game/map/decoration/size.h"
#include "game/map/decoration/terrain_modifier.h"

// The setting of a map: its size and the scene around it, its light and its sounds.
class CGameCtnDecoration : public CGameCtnCollector {
    MW_CLASS(CGameCtnDecoration, CGameCtnCollector)

    void OnCreate() override;
    void OnArchiveRead() override;

    CMwNodRef<CGameCtnDecorationSize> DecoSize;
    CMwNodRef<CGameCtnDecorationAudio> DecoAudio;
    CMwNodRef<CGameCtnDecorationMood> DecoMood;
    CMwNodRef<CPlugDecoratorSolid> DecoratorSolidWarp;
    CMwNodRef<CGameCtnDecorationTerrainModifier> TerrainModifierBase, TerrainModifierCovered;

private:
    void ArchiveRemappingHeader(CClassicArchive& archive);
    void ArchiveLightMapHeader(CClassicArchive& archive);
};
