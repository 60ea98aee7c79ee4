/*
 * Reads and writes a decoration and makes one decoration at a time the current one. Chunks 0x000
 * to 0x010 are read but not written, and fill the parts in place, while 0x011 to 0x016 store the
 * parts as objects. Activate ends the former decoration, creates the sounds, pushes the load
 * parameters and then shows the mood in the scene. Reset undoes this, and the destructor calls it,
 * because s_Current is a plain pointer that keeps nothing alive. ActivateById finds a decoration
 * through the catalogue and chooses between a full Activate and a mere refresh.
 */
#include "game/map/decoration/decoration.h"

#include "core/chunk_rows.h"
#include "function/clouds.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "hms/lightmap/light_map.h"
#include "plug/engine.h"
#include "plug/shading/effects/weather.h"
#include "plug/skin/game_skin.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/environment/weather_managers.h"
#include "system/config/config.h"

// Returns a part of the decoration, and creates it if needed, because files may describe parts that do not exist yet.
template <class T> static T& Needed(CMwNodRef<T>& part)
{
    // A part that exists is kept, so several old chunks of one file add to the same part.
    if (!part) part = new T;
    return *part;
}

// clang-format off
#define OF_SIZE(...)  RUNS(auto& size = Needed(it.DecoSize); __VA_ARGS__)
#define OF_AUDIO(...) RUNS(auto& audio = Needed(it.DecoAudio); __VA_ARGS__)
#define OF_MOOD(...)  RUNS(auto& mood = Needed(it.DecoMood); __VA_ARGS__)

// 0x000 holds no sizes, so 30 by 2 by 30 is set after its scene. 0x00A gives the start of the day
// in milliseconds, divided here by those of a whole day: 43'200'000 becomes 0.5, which is noon.
// The values of 0x004 and 0x010 and the two file references of 0x00A are dropped, but must still
// be read, or the next chunk would begin at the wrong byte.
MW_CLASS_TABLE(CGameCtnDecoration) = {
    .ClassId = 0x03038000,
    .Factory = MwNew<CGameCtnDecoration>,
    .Members = {
        NODE(DecoSize, CGameCtnDecorationSize),
        NODE(DecoAudio, CGameCtnDecorationAudio),
        NODE(DecoMood, CGameCtnDecorationMood),
        NODE(TerrainModifierBase, CGameCtnDecorationTerrainModifier),
        NODE(TerrainModifierCovered, CGameCtnDecorationTerrainModifier),
        ACTION(InitWithNoSkin),
        ACTION(Reset),
        NODE(DecoratorSolidWarp, CPlugDecoratorSolid),
    },
    .Chunks = {
        {0x000, kReadOnly, OF_SIZE(
            size.Scene.ArchiveNod(archive);
            size.SizeX = size.SizeZ = 30;
            size.SizeY = 2)},
        {0x001, kReadOnly, OF_AUDIO(ArchiveGameSounds(archive, audio.Sounds, audio.Musics))},
        {0x002, kReadOnly, OF_SIZE(size.Scene.ArchiveNod(archive); size.ArchiveSizes(archive))},
        {0x003, kReadOnly, OF_SIZE(size.ArchiveEditionZone(archive))},
        {0x004, kReadOnly, STORES(1.f)},
        {0x005, kReadOnly, OF_MOOD(DoFields(archive, mood.Latitude, mood.Longitude, mood.DeltaGMT))},
        {0x006, kReadOnly, OF_MOOD(
            DoFields(archive, mood.Latitude, mood.Longitude, mood.DeltaGMT, mood.TimeSunRise, mood.TimeSunFall))},
        {0x007, kReadOnly, OF_AUDIO(audio.ArchiveOutsideEnvironments(archive))},
        {0x008, kReadOnly | kSkippable, OF_SIZE(DoFields(archive, size.BaseHeight))},
        {0x009, kReadOnly, OF_SIZE(size.ArchiveHeightAndSizes(archive); DoFields(archive, size.Scene))},
        {0x00A, kReadOnly, OF_MOOD(
            mood.SetStartDayTime(float(ReadField<u32>(archive)) / 86'400'000);
            for (CMwNodRef<CSystemFid> unused : { nullptr, nullptr }) archive.DoFid(&unused))},
        {0x00B, kReadOnly, OF_MOOD(mood.ArchiveShadows(archive, 2))},
        {0x00C, kReadOnly, OF_MOOD(mood.ReadOldDayAndRemapping(archive))},
        {0x00D, kReadOnly, OF_MOOD(mood.ArchiveShadows(archive, 3))},
        {0x00E, kReadOnly, OF_MOOD(mood.ArchiveShadows(archive, 4))},
        {0x00F, kReadOnly, OF_MOOD(mood.ArchiveShadows(archive, 5))},
        {0x010, kReadOnly, STORES(bool())},
        {0x011, kSaved, STORES(it.DecoSize)},
        {0x012, kSaved, STORES(it.DecoAudio)},
        {0x013, kSaved, STORES(it.DecoMood)},
        {0x014, kSaved, STORES(it.DecoratorSolidWarp)},
        {0x015, kSaved, STORES(it.TerrainModifierCovered)},
        {0x016, kSaved, STORES(it.TerrainModifierBase)},
    },
    .HeaderChunks = {
        {0x000, kSaved, RUNS(it.ArchiveTextureRemappingHeader(archive))},
        {0x001, kSaved, RUNS(it.ArchiveLightMapHeader(archive))},
    },
};
// clang-format on

class CGameCtnDecoration::CSceneWeather : public CWeatherManagers {
public:
    using CWeatherManagers::CWeatherManagers;

    // If the scene has no weathers, the specular light and the manager's effects are still set.
    void Show(const CGameCtnDecorationMood& mood) const
    {
        if (CMotionManagerWeathers* const weathers = GetWeathers()) {
            weathers->SetSiteLatitude(mood.Latitude);
            weathers->SunMoonIntensity = mood.SunMoonIntensity;
            weathers->EnableStars = mood.EnableStars;
            weathers->FxLightning = mood.FxLightning;
            // A mood without cloud solids leaves the present ones in place.
            if (mood.CloudsSolids) weathers->SetCloudSolids(mood.CloudsSolids.Get());
            const SMotionTimeOfDay start(mood.RemappedStartDayTime);
            // the time of day stands still, because the light map holds the light of one time only
            weathers->SetTimeRemapped(start.TimeRemapped, false);
        }
        mood.PublishSpecular();
        GetManager().Setup(mood.FxLightning.Get(), mood.FxWindOnDecal.Get(), mood.FxWindOnTreeSprite.Get());
    }
};

CGameCtnDecoration::CGameCtnDecoration() = default;
// Without this, s_Current would point to a deleted object. Reset does nothing if another
// decoration is current.
CGameCtnDecoration::~CGameCtnDecoration() { Reset(); }

void CGameCtnDecoration::OnCreate()
{
    DecoSize = new CGameCtnDecorationSize;
    DecoAudio = new CGameCtnDecorationAudio;
    DecoMood = new CGameCtnDecorationMood;
    TerrainModifierCovered = new CGameCtnDecorationTerrainModifier;
    TerrainModifierBase = new CGameCtnDecorationTerrainModifier;
}

void CGameCtnDecoration::OnArchiveRead()
{
    CGameCtnCollector::OnArchiveRead();
    // If the mood was read from old chunks of this object, the mood's own OnArchiveRead has not been called yet.
    if (DecoMood) DecoMood->OnArchiveRead();
}

// The order matters. Reset works on the current decoration only, so it must run before s_Current
// changes, and ApplyToScene needs s_Current to be this one. The parameters are pushed before
// ApplyToScene, because that may load the scene. Activating the current decoration again resets it
// first, so a scene that has a file is loaded anew.
void CGameCtnDecoration::Activate()
{
    if (s_Current) s_Current->Reset();
    s_Current = this;
    m_ActiveAudio = DecoAudio;
    if (m_ActiveAudio) m_ActiveAudio->CreateAudioSounds();
    PushParametersForLaterLoads();
    ApplyToScene();
}

CMwNodRef<CGameCtnDecoration> CGameCtnDecoration::ActivateById(const SGameCtnIdentifier& ident, CSystemPackDesc* skin)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CMwNodRef<CGameCtnArticle> article = catalog ? catalog->FindArticle(ident) : nullptr;
    // Leaves before the parameters of the current decoration are dropped, so nothing changes for
    // it.
    if (!article) return {};
    CGameCtnArticle::SetLoadContext(ident, skin);

    // Ends the load parameters of the decoration that is still current, because they must not apply to what is loaded
    // now. New parameters are pushed after the load, and also contain those of the skin.
    if (s_Current) s_Current->m_PushedParameters.reset();
    std::optional<CPlugGameSkin::CScope> worn;
    // An article without a GameSkin cannot wear a skin. With null here, asking for the same skin
    // again compares equal to m_AppliedSkin and does not activate anew.
    if (!article->GameSkin) skin = nullptr;
    if (skin) worn.emplace(*article->GameSkin, CPlugSkinSource(skin));
    const CMwNodRef<CMwNod> nod = article->GetCollector();
    // An object of another class counts as a decoration that did not load.
    const CMwNodRef<Self> decoration =
        nod && nod->IsKindOf(ClassInfo.ClassId) ? static_cast<Self*>(nod.Get()) : nullptr;
    if (decoration && !(decoration->IsCurrent() && decoration->m_AppliedSkin.Get() == skin)) {
        decoration->Activate();
        // Must follow Activate: if the same decoration was current with another skin, Activate
        // resets it and thereby clears this link.
        decoration->m_AppliedSkin = skin;
        return decoration;
    }
    // The decoration that stays current must get its parameters back without the skin of the one
    // that failed to load.
    if (!decoration) worn.reset();
    if (s_Current) s_Current->PushParametersForLaterLoads();
    if (decoration) decoration->ApplyToScene();
    return decoration;
}

void CGameCtnDecoration::PushParametersForLaterLoads()
{
    if (CPlugEngine::s_IsDedicatedServer) return;
    // Starts afresh each time, so that nothing remains from an earlier mood.
    LoadParameters = CSystemFidParameters();
    const auto set = [&](const char* name, s32 value) {
        LoadParameters.SetParam(CSystemFidParameters::SParam_Id(CMwId(name), value));
    };
    if (Fid) LoadParameters.MergeFrom(Fid->Parameters);
    if (DecoMood) {
        set("IsNight", DecoMood->IsNight);
        if (DecoMood->Remapping && DecoMood->RemapFolder)
            DecoMood->Remapping->ApplyToFolderObject(LoadParameters, DecoMood->RemapFolder.Get());
    }
    set("PlugSolidPackBrotherShaders", 1);
    // ChallengeJointId, the key of the light map, is a hash of what the map consists of. This hash is not known yet, so
    // ~0 stands for it.
    if (DecoMood && DecoMood->HmsLightMap.GetOrLoad())
        CHmsLightMap::ApplyDisplayLoadParameters(LoadParameters, { .ChallengeJointId = ~0ull });
    // If parameters are still pushed, emplace ends them before it pushes the new ones.
    m_PushedParameters.emplace(LoadParameters);
}

void CGameCtnDecoration::ApplyToScene()
{
    if (!IsCurrent()) return;
    if (const CSystemConfig* const config = CSystemConfig::s_Instance) CSceneToySea::ApplyConfigToNewSeas(*config);
    CScene3d* const scene = DecoSize ? DecoSize->Scene.GetOrLoad() : nullptr;
    // The weather belongs to one scene. It is kept while the scene is the same, so a changed mood
    // is shown without building it again.
    if (!m_Weather || &m_Weather->GetScene() != scene)
        m_Weather = scene ? std::make_unique<CSceneWeather>(*scene) : nullptr;
    if (!scene) return;
    if (DecoMood) m_Weather->Show(*DecoMood);
    // DecoSize cannot be null here, because the scene came from it.
    DecoSize->MarkBackgroundAndCountVertices();
}

// Ends the use of this decoration. Does not load the scene for that, because a scene that was never shown has no
// weather to take away.
void CGameCtnDecoration::Reset()
{
    if (!IsCurrent()) return;
    s_Current = nullptr;
    // The weather refers to the scene, so it must go before the scene is released below.
    m_Weather = {};
    m_PushedParameters.reset();
    m_AppliedSkin = nullptr;
    if (const auto audio = std::exchange(m_ActiveAudio, {})) audio->DestroyAudioSounds();
    // Forgets the scene, so that it is loaded anew the next time.
    if (DecoSize && DecoSize->Scene.Fid) DecoSize->Scene.Nod = {};
}

void CGameCtnDecoration::ArchiveTextureRemappingHeader(CClassicArchive& archive)
{
    // Writes nothing unless there is both a remapping and its folder, which leaves the chunk
    // empty.
    if (archive.IsWriting && !(DecoMood && DecoMood->Remapping && DecoMood->RemapFolder)) return;
    CGameCtnDecorationMood& mood = Needed(DecoMood);
    DoFields(archive, u8());
    archive.DoFids(&mood.RemapFolder);
    // Reading starts without a remapping, so that the header does not go into an earlier one.
    if (!archive.IsWriting) mood.Remapping = {};
    CPlugGameSkin::ArchiveHeader(mood.Remapping, archive);
}

// Writes a zero byte and the level of the light map, or 1 if there is none. When reading, both
// values go into temporaries and are dropped.
void CGameCtnDecoration::ArchiveLightMapHeader(CClassicArchive& archive)
{
    if (!DecoMood) return;
    const CHmsLightMap* const lightMap = DecoMood->HmsLightMap.GetOrLoad();
    DoFields(archive, u8(), lightMap ? lightMap->GetLevel() : 1u);
}
