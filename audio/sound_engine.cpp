#include "audio/sound_engine.h"

#include "audio/buffer_keeper.h"
#include "audio/port.h"
#include "audio/sound_kinds.h"
#include "core/gm/gm_real.h"
#include "hms/sound_source.h"
#include "plug/sound/sound_engine.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CAudioSoundEngine) = {
    .ClassId = 0x10005000,
    .Members = {
        VALUE(float, RpmNormalised, .Min = 0, .Max = 1, GET(GetRpmNormalised), SET(SetRpmNormalised)),
        FIELD(Rpm),
        FIELD(Accel, .Min = 0, .Max = 1),
        FIELD(VehicleSpeed),
        FIELD(Alpha, .Min = -1, .Max = 1),
    },
};
// clang-format on

CAudioSoundEngine::~CAudioSoundEngine() = default;

float CAudioSoundEngine::GetMaxRpm() const
{
    const auto* const engine = NodAs<CPlugSoundEngine>(PlugSound.Get());
    return engine ? engine->MaxRpm : static_cast<const CPlugSoundEngine2&>(*PlugSound).EdMaxRpm;
}

float CAudioSoundEngine::GetRpmNormalised() const
{
    const float max = GetMaxRpm();
    return max == 0 ? 0 : Rpm / max;
}

// In reverse gear `RpmOrSpeed` is negative. Only sounds that have loops for reverse gear keep the sign.
void CAudioSoundEngine::CopyFurtherValues(const CHmsSoundSource& source)
{
    const auto* const engine = NodAs<CPlugSoundEngine>(PlugSound.Get());
    const bool knowsReverse = engine && engine->HasNegativeFadeIn();
    Rpm = knowsReverse ? source.RpmOrSpeed : std::fabs(source.RpmOrSpeed);
    Accel = source.Accel;
    Alpha = source.Alpha;
    VehicleSpeed = SpeedToKmh(Length(source.Vel));
}

// Returns how much of the high tones is lost: 0 is none, 1 as under water. The Alpha curves of a CPlugSoundEngine add
// to this value.
float CAudioSoundEngine::GetMuffling() const
{
    float muffling = std::max(Alpha, 0.f);
    if (const auto* const engine = NodAs<CPlugSoundEngine>(PlugSound.Get()))
        for (const auto& [curve, at] : { std::pair(&engine->Alpha_Speed, VehicleSpeed),
                                         { &engine->Alpha_Distance, Distance },
                                         { &engine->Alpha_Rpm, Rpm },
                                         { &engine->Alpha_Accel, Accel } })
            if (*curve) muffling += (*curve)->Evaluate(at);
    return ClampReal(muffling, 0, 1);
}

// Divides `gain` between the two loops that were recorded nearest to `rpm`, one below and one above it. Chooses only
// among loops of the perspective `kind` (exhaust, engine or body) that were recorded with an open throttle or, without
// `isThrottled`, with a closed one.
static void AddNeighbours(const CPlugSoundEngine2& engine, CPlugSoundEngine2::EPerspective kind, bool isThrottled,
                          float rpm, float gain, std::span<SAudioTrack> tracks)
{
    const std::vector<CPlugSoundEngine2::SLoop>& loops = engine.Loops;
    const u32 none = u32(loops.size());
    u32 below = none, above = none;
    for (u32 i = 0; i < loops.size(); ++i) {
        if (loops[i].Kind != kind || (loops[i].Throttle > 0) != isThrottled) continue;
        if (loops[i].Rpm <= rpm && (below == none || loops[i].Rpm > loops[below].Rpm)) below = i;
        if (loops[i].Rpm > rpm && (above == none || loops[i].Rpm < loops[above].Rpm)) above = i;
    }
    const float share = below == none   ? 1
                        : above == none ? 0
                                        : (rpm - loops[below].Rpm) / (loops[above].Rpm - loops[below].Rpm);
    if (below != none) tracks[below].Gain += gain * (1 - share);
    if (above != none) tracks[above].Gain += gain * share;
}

// Adds one track for each of the first kMaxLoops loops, even if the track is silent now, because a track and its buffer
// in m_Loops share an index.
void CAudioSoundEngine::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    const auto read = [](const CMwNodRef<CFuncKeysReal>& curve, float at) { return curve ? curve->Evaluate(at) : 1; };
    const auto common = [&](const auto& engine) {
        return read(engine.Volume_Speed, VehicleSpeed) * read(engine.Volume_Distance, Distance) *
               read(engine.Volume_Rpm, Rpm) * read(engine.Volume_Accel, Accel);
    };
    if (const auto* const sound = NodAs<CPlugSoundEngine>(PlugSound.Get())) {
        const float gain = common(*sound);
        for (const CMwNodRef<CPlugSoundEngineComponent>& component : sound->Components) {
            tracks->push_back(TrackOfComponent(component.Get(), Rpm));
            tracks->back().Gain *= gain;
        }
    } else {
        const CPlugSoundEngine2& engine = static_cast<const CPlugSoundEngine2&>(*PlugSound);
        const float rpm =
            engine.ClampRpm ? ClampReal(Rpm, engine.AllLoopsRpmRange.Min, engine.AllLoopsRpmRange.Max) : Rpm;
        for (const CPlugSoundEngine2::SLoop& loop : engine.Loops)
            tracks->push_back({ loop.File.Get(), 0, loop.Rpm > 0 ? rpm / loop.Rpm : 1 });
        const float gain = common(engine), throttle = ClampReal(Accel, 0, 1);
        const struct {
            CPlugSoundEngine2::EPerspective Kind;
            const CMwNodRef<CFuncKeysReal>&ByRpm, &ByAccel;
        } views[] = {
            { CPlugSoundEngine2::Exhaust, engine.VolPersp_Rpm_Exhaust, engine.VolPersp_Accel_Exhaust },
            { CPlugSoundEngine2::Engine, engine.VolPersp_Rpm_Engine, engine.VolPersp_Accel_Engine },
            { CPlugSoundEngine2::Body, engine.VolPersp_Rpm_Body, engine.VolPersp_Accel_Body },
        };
        for (const auto& [kind, byRpm, byAccel] : views) {
            const float ofView = gain * read(byRpm, Rpm) * read(byAccel, Accel);
            const auto has = [&, view = kind](bool isThrottled) {
                return std::ranges::any_of(engine.Loops, [&](const CPlugSoundEngine2::SLoop& loop) {
                    return loop.Kind == view && (loop.Throttle > 0) == isThrottled;
                });
            };
            // If there are loops only for an open throttle, or only for a closed one, they are used for both.
            const float open = !has(false) ? 1 : !has(true) ? 0 : throttle;
            AddNeighbours(engine, kind, true, rpm, ofView * open, *tracks);
            AddNeighbours(engine, kind, false, rpm, ofView * (1 - open), *tracks);
        }
    }
    if (tracks->size() > kMaxLoops) tracks->resize(kMaxLoops);
}

void CAudioSoundEngine::PrepareLoops(std::span<const SAudioTrack> tracks)
{
    m_Loops.assign(tracks.size(), {});
    m_Keepers.assign(tracks.size(), {});
    for (u32 i = 0; i < tracks.size(); ++i) {
        if (!tracks[i].File) continue;
        m_Keepers[i] = m_Port.GetKeeper(*tracks[i].File);
        const std::vector<s16>& samples = m_Keepers[i]->GetMonoLoop();
        m_Loops[i].Samples[0] = samples.data();
        m_Loops[i].Length = u32(samples.size()) - 1;
        m_Loops[i].RateFactor = 256.f * float(tracks[i].File->SamplesPerSec) / kSamplesPerSec;
    }
}

void CAudioSoundEngine::Render(std::span<s16> samples)
{
    std::vector<SAudioTrack> tracks;
    GetTracks(&tracks);
    if (m_Loops.size() != tracks.size()) PrepareLoops(tracks);
    CAudioSoundEngine_Mixer& mixer = GetEngineMixer(EMixerArithmetic::Integer, !UseLowQuality);
    mixer.Reset();
    const float muffling = GetMuffling();
    for (u32 i = 0; i < tracks.size(); ++i) {
        const auto& [file, gain, pitch] = tracks[i];
        if (muffling > 0 && m_Keepers[i]) m_Loops[i].Samples[1] = m_Keepers[i]->GetMuffledLoop().data();
        mixer.AddVoice(gain * (1 - muffling), pitch, m_Loops[i], 0);
        if (m_Loops[i].Samples[1]) mixer.AddVoice(gain * muffling, pitch, m_Loops[i], 1);
    }
    mixer.Mix(samples, m_Filter);
}
