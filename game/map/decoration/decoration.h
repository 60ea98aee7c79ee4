#pragma once

#include "game/map/collector.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/mood.h"
#include "game/map/decoration/size.h"
#include "game/map/decoration/terrain_modifier.h"

#include <optional>

// The setting of a map: its size and the scene around it, its light and its sounds. One is current at a time: it is
// heard, its mood shows in its scene, and what is loaded suits it.
class CGameCtnDecoration : public CGameCtnCollector {
    MW_CLASS(CGameCtnDecoration, CGameCtnCollector)

    CGameCtnDecoration();
    ~CGameCtnDecoration() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    static CGameCtnDecoration* GetCurrent() { return s_Current; }
    bool IsCurrent() const { return s_Current == this; }
    void Activate(); // in place of the current one
    void InitWithNoSkin() { Activate(); }
    // That of the catalogue, with what the skin has in the place of its files. Null for one that is not there or does
    // not load: then the current one stays.
    static CMwNodRef<CGameCtnDecoration> ActivateById(const SGameCtnIdentifier& ident, CSystemPackDesc* skin);
    void Reset();
    void ApplyToScene(); // after the mood has changed

    CMwNodRef<CGameCtnDecorationSize> DecoSize;
    CMwNodRef<CGameCtnDecorationAudio> DecoAudio;
    CMwNodRef<CGameCtnDecorationMood> DecoMood;
    CMwNodRef<CPlugDecoratorSolid> DecoratorSolidWarp;
    CMwNodRef<CGameCtnDecorationTerrainModifier> TerrainModifierBase, TerrainModifierCovered;
    CSystemFidParameters LoadParameters; // while it is current, for all that is loaded

private:
    class CSceneWeather;

    void PushLoadParameters();
    void ArchiveRemappingHeader(CClassicArchive& archive);
    void ArchiveLightMapHeader(CClassicArchive& archive);

    static inline CGameCtnDecoration* s_Current = nullptr;
    CMwNodLink<CSystemPackDesc> m_AppliedSkin;
    // What ends with being current, whatever has become of the parts by then.
    CMwNodRef<CGameCtnDecorationAudio> m_Audio;
    std::unique_ptr<CSceneWeather> m_Weather;
    std::optional<CSystemFidParameters::CPush> m_PushedParameters;
};
