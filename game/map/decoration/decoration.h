#pragma once

#include "game/map/collector.h"
#include "game/map/decoration/audio.h"
#include "game/map/decoration/mood.h"
#include "game/map/decoration/size.h"
#include "game/map/decoration/terrain_modifier.h"

#include <optional>

// The setting of a map: its size and the scene around it, its light and its sounds. One decoration is current at a
// time: its sounds are heard, its scene shows its mood, and files are loaded with its parameters.
class CGameCtnDecoration : public CGameCtnCollector {
    MW_CLASS(CGameCtnDecoration, CGameCtnCollector)

    CGameCtnDecoration();
    ~CGameCtnDecoration() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    static CGameCtnDecoration* GetCurrent() { return s_Current; }
    bool IsCurrent() const { return s_Current == this; }
    void Activate(); // makes this the current decoration, in place of the former one
    void InitWithNoSkin() { Activate(); }
    // Activates the decoration that the catalogue has for `ident`, with the files of `skin` in place of the
    // decoration's own. If the decoration is missing or does not load, returns null, and the current decoration stays.
    static CMwNodRef<CGameCtnDecoration> ActivateById(const SGameCtnIdentifier& ident, CSystemPackDesc* skin);
    void Reset();
    void ApplyToScene(); // shows the mood in the scene, if this decoration is current

    CMwNodRef<CGameCtnDecorationSize> DecoSize;
    CMwNodRef<CGameCtnDecorationAudio> DecoAudio;
    CMwNodRef<CGameCtnDecorationMood> DecoMood;
    CMwNodRef<CPlugDecoratorSolid> DecoratorSolidWarp;
    CMwNodRef<CGameCtnDecorationTerrainModifier> TerrainModifierBase, TerrainModifierCovered;
    CSystemFidParameters LoadParameters; // the parameters with which files are loaded while the decoration is current

private:
    class CSceneWeather;

    void PushParametersForLaterLoads();
    void ArchiveTextureRemappingHeader(CClassicArchive& archive);
    void ArchiveLightMapHeader(CClassicArchive& archive);

    static inline CGameCtnDecoration* s_Current = nullptr;
    CMwNodLink<CSystemPackDesc> m_AppliedSkin;
    // The sounds, the weather and the load parameters end when the decoration is no longer current. They are held here
    // because the parts above may have changed by then.
    CMwNodRef<CGameCtnDecorationAudio> m_ActiveAudio;
    std::unique_ptr<CSceneWeather> m_Weather;
    std::optional<CSystemFidParameters::CPush> m_PushedParameters;
};
