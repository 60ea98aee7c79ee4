/*
 * Fills the air before a camera with sprites whose places follow from their age alone. Init builds
 * the sprites and one list of particles for each view. Before a view is drawn, RenderBefore leads
 * to UpdateParticles, which picks the list of that view, respawns particles that ended or left the
 * view, and writes each sprite through the Move function of the kind. A particle stores just its
 * start and its end, so nothing is added up from frame to frame. The settings of a kind are shared
 * by all objects of that kind.
 */
#include "scene/environment/mobil_snow.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "motion/frame.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_apply.h"

// clang-format off
MW_CLASS_TABLE(CSceneMobilSnow) = {
    .ClassId = 0x0A070000,
    .Factory = MwNew<CSceneMobilSnow>,
    .Members = {
        FIELD(Kind, SET(SetKind)),
        FIELD(Intensity, .Min = 0, .Max = 1),
        VALUE(float, FarZ, GET(GetFarZ), SET(SetFarZ)),
        VALUE(u32, LifeSpan, GET(GetLifeSpan), SET(SetLifeSpan)),
        VALUE(float, Diam, GET(GetDiam), SET(SetDiam)),
        VALUE(float, XYRatio, GET(GetXYRatio), SET(SetXYRatio)),
        VALUE(bool, WindRotate, GET(GetWindRotate), SET(SetWindRotate)),
        VALUE(float, Param1, GET(GetRainSpeed), SET(SetRainSpeed)),
        FIELD(EditKind),
        NODE(EditBitmap, CPlugBitmap),
        FIELD(EditParticleCount),
        ACTION(EditInit),
    },
    .Chunks = {{0x000, kSaved, STORES(it.EditKind, it.EditBitmap, it.EditParticleCount)}},
};
// clang-format on

namespace {

struct SDrawn {
    GmVec3 Position;
    float Alpha;
};

// Particles fade in and out.
float GetAlpha(float age, float flicker = 1) { return std::exp(-10 * (age - 0.5f) * (age - 0.5f) * flicker); }
// Lies between 0 and 1 and scales the exponent of the fade. At 1 a particle begins and ends with
// an alpha of exp(-2.5), about 0.08; at 0 it is opaque. In the middle of its life it is opaque in
// either case, so the flicker shows most near both ends.
float GetFlicker(float phase) { return 0.5f + 0.5f * std::sin(phase); }

// The Move functions take the number of a particle, where it began, its age from 0 to 1, and how long it lives in ms.
SDrawn MoveSnow(u32 i, const GmVec3& start, float age, float life)
{
    // The integer division gives two neighbours the same phase in x, while their phases in z
    // differ. In a life of 3500 ms the particle sinks by 0.0014285714 * 3500 = 5 m.
    const GmVec3 way{ 0.35f * std::cos(float(i / 2) + 6.2f * age), -age * 0.0014285714f * life,
                      0.35f * std::sin(5 * age + float(i)) };
    return { start + way, GetAlpha(age) };
}

SDrawn MovePollen(u32 i, const GmVec3& start, float age, float life)
{
    // Pollen rises: by 0.00025 * 4000 = 1 m in a life of 4000 ms.
    const GmVec3 way{ 0.5f * std::cos(float(i / 2) + 6.2f * age), age * 0.00025f * life,
                      0.5f * std::sin(5 * age + float(i)) };
    return { start + way, GetAlpha(age) };
}

SDrawn MoveSuspension(u32 i, const GmVec3& start, float age, float life)
{
    // The particle has no drift. It stays within 0.45 m of its start on each axis.
    const GmVec3 way{ 0.45f * std::cos(float(i / 2) + 7 * age), 0.45f * std::cos(float(i / 3) + 9 * age),
                      0.45f * std::sin(5 * age + float(i)) };
    // A life of 10000 ms runs through a phase of 100, which is about 16 flickers.
    return { start + way, GetAlpha(age, GetFlicker(age * life * 0.01f)) };
}

SDrawn MoveStars(u32, const GmVec3& start, float age, float life)
{
    // Stars stand still. A life of 6000 ms gives a phase of 18, or nearly 3 flickers.
    return { start, GetAlpha(age, GetFlicker(age * life * 0.003f)) };
}

} // namespace

struct CSceneMobilSnow::SKindSettings {
    float FarZ;
    u32 LifeSpan; // in ms
    float Diam, XYRatio;
    bool WindRotate;
    SDrawn (*Move)(u32, const GmVec3&, float, float);

    // At least 1, because ages are divided by it and Respawn draws a random number from 1 up to
    // it.
    u32 GetLife() const { return std::max(LifeSpan, 1u); }
};

// Indexed by ESceneSnowKind, so the entries must keep the order of the enum. None has no entry.
CSceneMobilSnow::SKindSettings CSceneMobilSnow::s_KindSettings[] = {
    { 50, 3500, 0.3f, 0.9f, false, MoveSnow },
    { 10, 200, 2.5f, 0.005f, true,
      [](u32, const GmVec3& start, float age, float life) {
          // In metres: with the default speed of 120 and a life of 200 ms, a drop has fallen 24 at
          // the end of its life.
          const float fallen = s_RainSpeed * life * age * 0.001f;
          return SDrawn{ start + GmVec3{ 0.05f, -0.95f, 0.07f } * fallen, GetAlpha(age) };
      } },
    { 30, 10000, 0.3f, 1, true, MoveSuspension },
    { 50, 3500, 0.3f, 0.9f, false,
      [](u32 i, const GmVec3& start, float age, float) {
          // A Kanji particle falls as far during its life as a Snow particle, whatever its LifeSpan is.
          return MoveSnow(i, start, age, float(s_KindSettings[u32(ESceneSnowKind::Snow)].LifeSpan));
      } },
    { 40, 4000, 0.3f, 0.9f, true, MovePollen },
    { 650, 6000, 7, 1, false, MoveStars },
};

CSceneMobilSnow::SKindSettings* CSceneMobilSnow::GetSettings() const
{
    // The comparison also turns away values above None, which would index past the table.
    return Kind < ESceneSnowKind::None ? &s_KindSettings[u32(Kind)] : nullptr;
}

// Defines the getter and the setter of one setting. Without a kind, the getter returns zero or
// false and the setter does nothing.
#define OF_KIND(type, name)                                                                                            \
    type CSceneMobilSnow::Get##name() const { return GetSettings() ? GetSettings()->name : type(); }                   \
    void CSceneMobilSnow::Set##name(type value)                                                                        \
    {                                                                                                                  \
        if (SKindSettings* kind = GetSettings()) kind->name = value;                                                   \
    }
OF_KIND(float, FarZ)
OF_KIND(u32, LifeSpan)
OF_KIND(float, Diam)
OF_KIND(float, XYRatio)
OF_KIND(bool, WindRotate)
#undef OF_KIND

CSceneMobilSnow::CSceneMobilSnow()
{
    // The tree need not be stored, because OnArchiveRead builds it anew from the Edit values.
    Item->IsSolidSaved = false;
    Item->SetCallback(0, this);
}

void CSceneMobilSnow::OnArchiveRead()
{
    CSceneMobil::OnArchiveRead();
    EditInit();
}

void CSceneMobilSnow::EditInit() { Init(EditKind, EditBitmap.Get(), EditParticleCount); }

// The blending and the sprite flags depend on the kind, so a change rebuilds everything with the
// same bitmap and count. All particles begin anew.
void CSceneMobilSnow::SetKind(ESceneSnowKind kind)
{
    if (kind != Kind) Init(kind, m_Bitmap.Get(), u32(m_Particles[0].size()));
}

void CSceneMobilSnow::Init(ESceneSnowKind kind, CPlugBitmap* bitmap, u32 count)
{
    constexpr u32 kMaxCount = 0x10000;
    Kind = kind;
    m_Bitmap = bitmap;
    // Every particle gets an End of 0, which makes the first update of each view respawn it.
    for (auto& particles : m_Particles) particles.assign(std::min(count, kMaxCount), {});

    const CMwNodRef<CPlugVisualSprite> visual = new CPlugVisualSprite;
    // The sprites are rewritten for each view that is drawn.
    visual->SetIsGeometryStatic(false);
    // Only rain has a common axis for its sprites, which UpdateParticles sets for each view.
    visual->GetSpriteParam().SetFlags({ .UseGlobalDir = kind == ESceneSnowKind::Rain });
    visual->SetVertexCount(u32(m_Particles[0].size()));
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderApply::CopyVertex);
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->SetBlend(kind == ESceneSnowKind::Kanji ? kBlendAdditive : kBlendAlpha);
    if (bitmap) shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisualAndShading(*visual, *shader);
    SetTree(tree.Get());
    Item->SetSolidNotPickable();
}

// Returns null unless the tree holds one sprite for each particle. UpdateParticles relies on this
// when it writes sprite `i` for particle `i`.
CPlugVisualSprite* CSceneMobilSnow::GetSprites() const
{
    auto* const visual = GetTree() ? NodAs<CPlugVisualSprite>(GetTree()->Visual.Get()) : nullptr;
    return visual && visual->GetOwnVertexCount() == m_Particles[0].size() ? visual : nullptr;
}

// Returns the axis along which the drops are drawn. It leans against the movement of the camera since the last frame,
// and more so if this frame took long. On a split screen, it leans only for the camera that is drawn first.
GmVec3 CSceneMobilSnow::GetRainAxis(const GmVec3& eye, u32 now) const
{
    static struct {
        bool IsKnown = false;
        GmVec3 Eye;
        u32 Time = 0;
    } s_Last; // the first camera of the last frame
    GmVec3 way;
    // The order check also covers a clock that was set back, where the unsigned difference would
    // wrap round. A camera that moved 1 m in a frame of 50 ms gives 0.05, which becomes 1 below:
    // without a slant, the axis then leans by 45 degrees.
    if (s_Last.IsKnown && now > s_Last.Time) way = (eye - s_Last.Eye) * (float(now - s_Last.Time) * 0.001f);
    // Changes only when the time does, so later calls in the same frame find no time passed and
    // get no lean from movement.
    if (now != s_Last.Time) s_Last = { true, eye, now };
    constexpr float kMax = 2500;
    if (const float squared = SquaredLength(way); squared > kMax) way *= kMax / squared;
    GmVec3 axis = m_RainSlant + GmVec3{ 0, 1, 0 } - way * 20;
    axis.Normalize();
    return axis;
}

// Needs a kind other than None, as it uses the settings without a check. UpdateParticles makes
// sure of that.
void CSceneMobilSnow::Respawn(SParticle& particle, const SPlugTreeView& view, u32 now) const
{
    const SKindSettings& settings = *GetSettings();
    if (Kind == ESceneSnowKind::Stars) { // stars lie on a sphere
        const float theta = GmRandReal(0, 2 * kPi);
        // The root spreads the stars about evenly, since rings on a sphere grow with their
        // distance from the top. The angle reaches at most 1.41, about 81 degrees, so all stars
        // stand above the horizon: at a FarZ of 650, no lower than about 101 m.
        const float phi = std::sqrt(GmRandReal(0, 2)) * (GmRandInt(0, 1) ? -1.f : 1.f);
        particle.Start =
            GmVec3{ std::cos(theta) * std::sin(phi), std::cos(phi), std::sin(theta) * std::sin(phi) } * settings.FarZ;
    } else {
        // Picks a place in the window that the view has at FarZ, then moves it from the camera's
        // space into the world.
        const GmRect far = view.Frustum.GetWindowAtDepth(settings.FarZ);
        const float x = GmRandReal(-far.XMax, far.XMax), y = GmRandReal(-far.YMax, far.YMax);
        particle.Start = GmVec3{ x, y, settings.FarZ }.MultIso4(view.Camera);
    }
    // A particle whose life has just ended begins its next life at that very moment, even if the end is noticed later.
    // Any other particle, such as a new one or one that left the view, begins somewhere in the middle of a life.
    const u32 life = settings.GetLife();
    // With a life of 3500, an end at 10000 that is noticed at 10020 leads to an end at 13500, so
    // the particle is 20 ms old. If it is noticed at 13600, that life would be over too, and the
    // end is random. The 64-bit sum cannot wrap round.
    const bool keepsRhythm = particle.End != 0 && particle.End < now && u64(particle.End) + life > now;
    particle.End = keepsRhythm ? particle.End + life : now + u32(GmRandInt(1, s32(std::min(life, 0x7FFFFFFFu))));
}

void CSceneMobilSnow::UpdateParticles(SPlugTreeView& view)
{
    CPlugVisualSprite* const sprites = GetSprites();
    const SKindSettings* const settings = GetSettings();
    view.IsShown = sprites && settings;
    if (!view.IsShown) return;
    const u32 now = MwGetTime(EMwClock::Game), life = settings->GetLife();
    CPlugVisualSprite::SSprite sprite;
    sprite.Size = settings->Diam;
    sprite.XYRatio = settings->XYRatio;
    if (settings->WindRotate) {
        const float t = float(now) * 0.001f, gust = (std::sin(t * 0.5f + 2) + std::sin(t * 0.8f)) * 0.5f;
        // The gust lies between -1 and 1. Its square with the sign kept makes weak gusts weaker
        // still: 0.5 gives 0.0625, and 1 gives 0.25.
        sprite.Rotation = gust * std::fabs(gust) * 0.25f;
    }
    if (Kind == ESceneSnowKind::Rain) sprites->GetSpriteParam().GlobalDirection = GetRainAxis(view.Camera.Transl, now);

    // All particles but stars begin on the far side of this box. Without the slack, rounding could put them outside.
    constexpr float kSlack = 1.001f;
    const GmRect far = view.Frustum.GetWindowAtDepth(settings->FarZ);
    const GmVec3 corner = GmVec3{ far.XMax, far.YMax, settings->FarZ } * kSlack;
    GmBoxAligned box;
    box.SetMinMax({ -corner.x, -corner.y, 0 }, corner);
    // Each view has its own particles. With a common list, two cameras would keep respawning each
    // other's particles as out of view.
    std::vector<SParticle>& particles = m_Particles[m_Views.GetNumber(view.Camera.Transl, now)];
    for (u32 i = 0; i < particles.size(); ++i) {
        SParticle& particle = particles[i];
        const bool isOut =
            Kind != ESceneSnowKind::Stars && !box.ContainsPoint(GmVec3(particle.Start).InverseTransform(view.Camera));
        // An end more than one life ahead occurs when the clock was set back or LifeSpan was
        // shortened. After this step the end lies between `now` and `now + life`, which keeps the
        // age between 0 and 1.
        if (isOut || particle.End == 0 || particle.End < now || particle.End > u64(now) + life)
            Respawn(particle, view, now);
        const float age = 1 - float(particle.End - now) / float(life);
        const SDrawn drawn = settings->Move(i, particle.Start, age, float(life));
        // Particles that are not shown live on with an alpha of 0, so a change of Intensity shows
        // or hides them without a respawn.
        const bool isShown = float(i) <= float(particles.size()) * Intensity;
        sprite.Position = drawn.Position;
        sprite.Color = { 1, 1, 1, isShown ? drawn.Alpha : 0 };
        sprites->SetSprite(i, sprite);
    }
    GetTree()->BBox = box.Transform(view.Camera);
}
