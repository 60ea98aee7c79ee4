/*
 * Draws the wave that trails behind a boat as a ribbon of NbPointZ points, kept in a ring. Each
 * update may add one point where the stem meets the water, then rewrites the vertices from the
 * stored points, so that the ribbon widens, fades, drifts with the wind and rides the sea.
 * Optional outer columns carry spray that flies off and lands. Build has to run first, because it
 * creates the grid and sizes the ring. The setters that change the grid's dimensions run it again,
 * which also starts the wave afresh.
 */
#include "scene/vehicles/boats/toy_stem.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_random.h"
#include "hms/item.h"
#include "motion/frame.h"
#include "motion/wind/manager_meteo.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/scene.h"

// clang-format off
MW_CLASS_TABLE(CSceneToyStem) = {
    .ClassId = 0x0A104000,
    .Factory = MwNew<CSceneToyStem>,
    .Members = {
        FIELD(IsActive, SET(SetIsActive)),
        FIELD(UseWaveProjection, SET(SetUseWaveProjection)),
        FIELD(UseSeaElevation),
        FIELD(OnlyUnderSea),
        FIELD(SeaLevel),
        NODE(Sea, CSceneToySea),
        FIELD(NbPointZ, SET(SetNbPointZ)),
        FIELD(Gravity),
        FIELD(InitialSpeedDir),
        FIELD(MaxCoefSize),
        FIELD(BoatSpeedRef),
        FIELD(EjectSpeedScale),
        FIELD(SplashCoef),
        FIELD(StemDuration),
        FIELD(RelativePos),
        FIELD(UseRelativePos2),
        FIELD(RelativePos2),
        FIELD(StartWidth),
        FIELD(EndWidth),
        FIELD(TextureSizeInMeter),
        FIELD(ValTest1),
        FIELD(StemColor),
        NODE(MaterialStem, CPlugMaterial),
    },
    .Chunks = {
        {0x000, kSaved, STORES(OldNod())},
        {0x001, kSaved, STORES(it.OnlyUnderSea, it.InitialSpeedDir, it.BoatSpeedRef, it.EjectSpeedScale,
                               it.TextureSizeInMeter, it.RelativePos, it.SplashCoef, it.StartWidth, it.EndWidth,
                               it.MaxCoefSize, it.Gravity, it.NbPointZ, it.StemDuration)},
        {0x002, kSaved, STORES(it.UseRelativePos2, it.RelativePos2)},
        {0x003, kReadOnly, RUNS(it.ReadOldShader(archive))},
        {0x004, kReadOnly, STORES(it.UseWaveProjection)},
        {0x005, kReadOnly, [](Self& stem, CClassicArchive& archive) {
            DoFields(archive, stem.UseWaveProjection, stem.UseSeaElevation, stem.SeaLevel);
            // Here the flags take one byte, in chunk 0x006 two. Reading the wrong width would
            // shift everything that follows in the archive.
            stem.Item->SetVIdFlags(ReadField<u8>(archive));
        }},
        {0x006, kSaved, [](Self& stem, CClassicArchive& archive) {
            // The flags pass through a local copy so that reading ends in SetVIdFlags. When
            // writing, the same value is simply set again.
            u16 flags = stem.Item->VIdFlags;
            DoFields(archive, stem.UseWaveProjection, stem.UseSeaElevation, stem.SeaLevel, flags);
            stem.Item->SetVIdFlags(flags);
        }},
        {0x007, kSaved, STORES(it.MaterialStem)},
    },
};
// clang-format on

// The stem of the boat at one moment. Emit makes the next point of the boat's wave from it.
struct CSceneToyStem::SStem {
    GmIso4 BoatLocation; // the location of the boat; if IsShown, moved so that the stem is on the water
    float Size = 0;      // the size of the wave at the stem, from 0 (none) to 1 (full)
    bool IsShown = true;
};

// The call is registered before Build has made m_Visual, so Update has to cope with a missing
// visual.
CSceneToyStem::CSceneToyStem() { Commands->AddFastCall(MwBind<&CSceneToyStem::UpdateNow>(*this), kMomentAfterCameras); }
CSceneToyStem::~CSceneToyStem() = default;

void CSceneToyStem::CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const
{
    if (MaterialStem) sharedWithCopies.push_back(MaterialStem.Get());
}

void CSceneToyStem::ReadOldShader(CClassicArchive& archive)
{
    // Old data holds a bare shader, which is wrapped in a new material. A null shader leaves
    // MaterialStem as it was.
    if (const auto shader = ReadField<CMwNodRef<CPlugShader>>(archive)) MaterialStem = new CPlugMaterial(shader.Get());
}

void CSceneToyStem::OnCreate()
{
    CSceneToy::OnCreate();
    Build();
}

void CSceneToyStem::OnArchiveRead()
{
    CSceneToy::OnArchiveRead();
    // Chunks write NbPointZ directly, past the setter. Applying it again clamps it to at least 2;
    // with 1, GetEmitInterval would divide by zero.
    SetNbPointZ(NbPointZ);
}

void CSceneToyStem::OnAddedToScene()
{
    CSceneToy::OnAddedToScene();
    Build();
    SetIsActive(true);
}

void CSceneToyStem::OnRemovedFromScene()
{
    SetIsActive(false);
    // Update looks for the sea only while Sea is null, so clearing it makes the next scene supply
    // its own.
    Sea = nullptr;
    CSceneToy::OnRemovedFromScene();
}

void CSceneToyStem::SetIsActive(bool isActive)
{
    // Only the change from inactive to active clears the wave. Setting true again keeps the
    // existing ribbon.
    if (isActive && !IsActive) {
        Reset(MwGetTime(EMwClock::Game));
        // The vertices are computed in world coordinates, so the stem's own location has to be the
        // identity.
        if (IsInScene) SetLocation(GmIso4());
    }
    IsActive = isActive;
    if (CPlugTree* tree = GetTree()) tree->Flags.IsVisible = isActive;
}

void CSceneToyStem::SetUseWaveProjection(bool hasSpray)
{
    UseWaveProjection = hasSpray;
    // The column count depends on this flag, and BuildGeometry writes the outer columns by it, so
    // an existing grid must be remade at once.
    if (m_Visual) Build();
}

void CSceneToyStem::SetNbPointZ(u32 count)
{
    constexpr u32 kMaxPoints = 16383; // with more points, 16-bit indices could not name all corners
    // The worst case is four columns and one extra row: 4 * (16383 + 1) = 65536 corners, with
    // indices 0 to 65535. The lower limit keeps NbPointZ - 1 above zero.
    NbPointZ = std::clamp(count, 2u, kMaxPoints);
    if (m_Visual) Build();
}

void CSceneToyStem::Build()
{
    constexpr float kSpacing = 0.1f;
    m_Visual = new CPlugVisualGrid;
    const u32 columnCount = UseWaveProjection ? 4 : 2;
    // The extra row is row 0, which joins the newest point to the stem's current place.
    m_Visual->SetGrid(columnCount, NbPointZ + 1, kSpacing * float(columnCount), kSpacing * float(NbPointZ + 1));
    m_Visual->SetDefaultTexCoords(u32(m_Visual->AddTexCoordLayer()));
    m_Visual->SetUseVertexColor(true);
    m_Visual->FillVertexColor(StemColor);
    m_Visual->SetIsGeometryStatic(false);

    CMwNodRef<CPlugShaderApply> plain;
    // The plain alpha-blended shader is only a fallback for a stem without a material.
    if (!MaterialStem) {
        plain = new CPlugShaderApply;
        plain->SetBlend(kBlendAlpha);
    }
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(m_Visual.Get(), plain.Get(), MaterialStem.Get());
    tree->Flags.IsVisible = IsActive;
    SetTree(tree.Get());
    // The ring must match the new NbPointZ. Passing the last frame time keeps the clock where it
    // was.
    Reset(m_LastFrameTime);
}

void CSceneToyStem::Reset(u32 time)
{
    m_Points.assign(NbPointZ, {});
    m_Newest = 0;
    // The first point after a reset has no predecessor to join, so it is emitted hidden.
    m_HasGap = true;
    m_IsAtRelativePos2 = false;
    m_SplashPhase = m_TextureV = 0;
    m_RandomPhase = GmRandReal(0, 100);
    m_LastFrameTime = m_LastEmitTime = time;
    if (Followed) m_BoatPositionAtEmit = Followed->GetLocation().Transl;
}

float CSceneToyStem::GetHeight(GmVec2 point, bool useSeaElevation) const
{
    return useSeaElevation && Sea ? Sea->GetHoules().GetAttitudeHeight(point) : SeaLevel;
}

// The points span StemDuration: 2000 ms with 21 points gives 2000 / 20 = 100 ms. The minimum of 1
// ms also keeps Emit from dividing by zero seconds.
u32 CSceneToyStem::GetEmitInterval() const { return std::max(StemDuration / (NbPointZ - 1), 1u); }

void CSceneToyStem::UpdateNow() { Update(MwGetTime(EMwClock::Game)); }

void CSceneToyStem::Update(u32 time)
{
    constexpr u32 kLongestPause = 500;
    if (!IsActive || !m_Visual) return;
    // The difference is signed, so a clock that runs backwards gives a negative step and the
    // geometry is left alone.
    const s32 step = s32(time - m_LastFrameTime);
    m_LastFrameTime = time;
    // The ribbon also breaks if `time` is before m_LastEmitTime, because the unsigned difference is then huge.
    if (time - m_LastEmitTime > kLongestPause) return BreakRibbon(time);
    if (!Sea && Scene) Sea = CSceneToySea::FindIn(*Scene);
    // This call and the one with false below enclose all height queries of the update. A return
    // added between them would skip the second call.
    if (Sea) Sea->UpdateHoulesTime(true);
    if (time - m_LastEmitTime >= GetEmitInterval() && Followed && Followed->GetLocationPtr()) Emit(time);
    if (step > 0) BuildGeometry(float(step) / 1000);
    if (Sea) Sea->UpdateHoulesTime(false);
}

void CSceneToyStem::BreakRibbon(u32 time)
{
    // Hiding the newest point and, through m_HasGap, the next one gives both ends of the joining
    // strip zero opacity, so no wave is seen across the gap.
    m_Points[m_Newest].IsShown = false;
    m_HasGap = true;
    m_LastEmitTime = time;
}

// Finds where the stem meets the water. This is at RelativePos or, with OnlyUnderSea and UseRelativePos2, at
// RelativePos2 while RelativePos is in the air. Before the wave changes to RelativePos2, the boat has to move on by the
// distance between the two points, because the wave would run back otherwise. Returns false until then.
bool CSceneToyStem::FindStemUnlessWaiting(SStem* stem)
{
    // How far above the water RelativePos is placed, in metres. This number is also the slope that the way to the
    // surface must exceed. A flatter way would be too long, so the stem then stays where it is.
    constexpr float kAbove = 0.1f;
    GmIso4& location = stem->BoatLocation;
    const auto measure = [&](const GmVec3& end, float* surface) {
        const GmVec3 point = GmVec3(end).MultIso4(location);
        *surface = GetHeight({ point.x, point.z }, true);
        return point.y - *surface;
    };
    const float betweenEnds = UseRelativePos2 ? Length(RelativePos - RelativePos2) : 0;
    float surface = 0;
    const float height = measure(RelativePos, &surface);
    if (height <= 0 || !OnlyUnderSea) {
        // Above the water, the size falls from 1 at 1 m to 0 at 2 m: a height of 1.25 gives 0.75.
        // Below it, a stem with OnlyUnderSea and no second point grows with depth, so -0.4 gives
        // 0.4, and from 1 m down it is full.
        if (height > 0)
            stem->Size = ClampReal(2 - height, 0, 1);
        else
            stem->Size = height > -1 && OnlyUnderSea && !UseRelativePos2 ? -height : 1;
        // On the return from RelativePos2 the stem jumps by betweenEnds, so the spray phase and
        // the texture are advanced to match. Emit adds speed / TextureSizeInMeter, so the jump
        // counts as the speed that covers it in 0.1 s: 2 m with a texture size of 4 adds 2 / 0.4 =
        // 5, as 20 / 4 does.
        if (std::exchange(m_IsAtRelativePos2, false)) {
            m_SplashPhase += SplashCoef * betweenEnds;
            if (TextureSizeInMeter > 0) m_TextureV += betweenEnds / (TextureSizeInMeter * 0.1f);
        }
        // Slides the boat along its own up axis until RelativePos is kAbove over the measured
        // surface. With height -0.3 and up.y 0.8 it moves 0.4 / 0.8 = 0.5 m, which raises it by
        // 0.4 m.
        if (const GmVec3 up = location.GetAxisY(); up.y > kAbove) location.Transl += up * ((kAbove - height) / up.y);
        return true;
    }
    stem->IsShown = false;
    if (!UseRelativePos2) return true;
    // Waiting leaves m_BoatPositionAtEmit unchanged, so the distance adds up over several updates.
    // With the points 3 m apart, the change happens once the boat is 3 m from that position.
    if (!m_IsAtRelativePos2 && betweenEnds > Length(location.Transl - m_BoatPositionAtEmit)) return false;
    const float secondHeight = measure(RelativePos2, &surface);
    // Both points are in the air. The result is still true, so that Emit adds a hidden point and
    // the older ones keep ageing.
    if (secondHeight > 0) return true;
    m_IsAtRelativePos2 = stem->IsShown = true;
    stem->Size = std::min(-secondHeight, 1.f);
    // Moves along the line between the two points, seen without its z part, until RelativePos2 is
    // level with the surface. If they differ only in z, no direction is left and the boat's up
    // axis serves instead.
    GmVec3 towards = { RelativePos.x - RelativePos2.x, RelativePos.y - RelativePos2.y, 0 };
    if (!towards.Normalize()) towards = { 0, 1, 0 };
    towards.MultMat3(location);
    if (towards.y > kAbove) location.Transl += towards * (-secondHeight / towards.y);
    return true;
}

void CSceneToyStem::Emit(u32 time)
{
    constexpr float kLongestJump = 10, kTurnFrom = 0.17453294f;
    SStem stem{ *Followed->GetLocationPtr() };
    // Taken before FindStemUnlessWaiting shifts the copied location, so that `way` holds only the
    // boat's real movement.
    const GmVec3 position = stem.BoatLocation.Transl, way = position - m_BoatPositionAtEmit;
    // The negated test also catches a NaN length, which would pass a plain "greater than".
    if (!(Length(way) <= kLongestJump)) {
        m_BoatPositionAtEmit = position;
        return BreakRibbon(time);
    }
    if (!FindStemUnlessWaiting(&stem)) return;

    const GmVec3 stemPositionInBoat = m_IsAtRelativePos2 ? RelativePos2 : RelativePos,
                 bow = GmVec3(stemPositionInBoat).MultIso4(stem.BoatLocation);
    GmVec2 wind;
    if (const auto* meteo = static_cast<const CMotionManagerMeteo*>(
            Scene ? Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>) : nullptr)) {
        const auto flow = meteo->GetWindAt({ bow.x, bow.z });
        // The y of this vector is the world's z. Direction 0 with intensity 3 gives z = -3, so a
        // boat moving at +5 along z has a speed of 5 + 3 = 8 through the air.
        wind = GmVec2{ std::sin(flow.Direction), std::cos(flow.Direction) } * -flow.Intensity;
    }
    const float seconds = float(time - m_LastEmitTime) / 1000;
    const float speed = std::hypot(way.x / seconds - wind.x, way.z / seconds - wind.y);
    const float relativeSpeed = BoatSpeedRef > 0 ? speed / BoatSpeedRef : 0;
    m_SplashPhase += SplashCoef * Length(way);
    if (TextureSizeInMeter > 0) m_TextureV += speed / TextureSizeInMeter;

    // Computes how fast the spray flies off. The speed varies, so that the spray sputters.
    const float size = std::min(stem.Size * relativeSpeed, MaxCoefSize);
    const float phase = (m_SplashPhase + m_RandomPhase) * SplashCoef;
    const float sputter =
        1 - (0.4f * std::sin(phase / 2) + 0.4f * std::sin(0.3f * phase) + 0.3f * std::sin(0.07f * phase + 1));
    const float ejection = stem.IsShown ? std::max(0.01f, sputter) * EjectSpeedScale * size * size : 0.0001f;

    // The ring is filled downwards, so counting up from m_Newest runs from new to old. With 20
    // points, index 0 is followed by 19, and the oldest point is overwritten.
    m_Newest = (m_Newest + NbPointZ - 1) % NbPointZ;
    SPoint& point = m_Points[m_Newest] = {};
    point.IsEmitted = true;
    // The exchange stands first so that the gap is used up even if the stem is hidden; after && it
    // could be skipped.
    point.IsShown = !std::exchange(m_HasGap, false) && stem.IsShown;
    point.BoatLocation = stem.BoatLocation;
    point.StemPositionInBoat = stemPositionInBoat;
    point.Wind = wind;
    point.StartWidth = stem.Size * StartWidth;
    // Without OnlyUnderSea, growth is full at twice BoatSpeedRef. At 1.5 times, with widths 1 and
    // 5, it is 0.75 * 4 = 3.
    point.Growth = (OnlyUnderSea ? stem.Size : ClampReal(relativeSpeed / 2, 0, 1)) * (EndWidth - StartWidth);
    point.TextureV = m_TextureV;
    // Spray is simulated in the axes the boat had at this moment, so gravity is turned into them
    // once here.
    point.Gravity = GmVec3(Gravity).MultMat3Transposed(stem.BoatLocation);
    const GmVec3 up = stem.BoatLocation.GetAxisY();
    const float tilt = std::atan2(std::hypot(up.x, up.z), up.y);
    for (const bool isOther : { false, true }) {
        GmVec3& velocity = point.Sprays[isOther].Velocity;
        velocity = InitialSpeedDir * ejection;
        if (isOther) velocity.x = -velocity.x;
        // Only the tilt beyond kTurnFrom, about 10 degrees, turns the spray. This follows the
        // mirroring, so both sides turn the same way.
        if (tilt > kTurnFrom) velocity.MultMat3(GmMat3().RotateY(kTurnFrom - tilt));
    }
    m_BoatPositionAtEmit = position;
    m_LastEmitTime = time;
}

void CSceneToyStem::BuildGeometry(float dt)
{
    constexpr float kAbove = 0.1f, kShortest = 0.001f, kLanded = 0.5f;
    const std::span<SPlugVisual3DVertex> vertices = m_Visual->GetVertexArray();
    const auto uvs = m_Visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    const u32 columnCount = m_Visual->GetPointCountX(), first = UseWaveProjection ? 1 : 0;
    const auto setRow = [&](u32 row, const GmVec3& place, float textureV) {
        // Puts the whole row on one place with black corners. Rows without an emitted point keep
        // this, so they have no area.
        for (u32 i = row * columnCount; i < (row + 1) * columnCount; ++i) {
            vertices[i] = { place, { 0, 1, 0 }, { 0, 0, 0, 1 } };
            if (uvs) uvs[i].y = textureV;
        }
    };
    const GmIso4 boat = Followed ? Followed->GetLocation() : GmIso4();
    GmVec3 last = GmVec3(m_IsAtRelativePos2 ? RelativePos2 : RelativePos).MultIso4(boat);
    setRow(0, last, m_TextureV);

    for (u32 row = 1; row <= NbPointZ; ++row) {
        SPoint& point = m_Points[(m_Newest + row - 1) % NbPointZ];
        setRow(row, last, point.TextureV);
        if (!point.IsEmitted) continue; // the wave is still too short to reach this row
        point.WindDrift = point.WindDrift + point.Wind * dt;
        const float age = float(row) / float(NbPointZ);
        // The first row starts at half opacity. Later rows fade evenly, and the last has age 1 and
        // so opacity 0.
        const float opacity = !point.IsShown ? 0 : row == 1 ? 0.5f : 1 - age;
        // The wave widens fast at first, then slowly. Both branches give 0.3 at age 0.1, so the
        // outline has no step, and age 1 gives 1.02.
        const float width = point.StartWidth + point.Growth * (age < 0.1f ? 3 * age : 0.8f * age + 0.22f);
        for (const bool isOther : { false, true }) {
            SPlugVisual3DVertex& vertex = vertices[row * columnCount + first + isOther];
            GmVec3 place = GmVec3(point.StemPositionInBoat + GmVec3{ isOther ? -width : width, 0, 0 })
                               .MultIso4(point.BoatLocation);
            place += { point.WindDrift.x, 0, point.WindDrift.y };
            // The height is asked anew in each update, so old points keep following the moving
            // water.
            place.y = GetHeight({ place.x, place.z }, UseSeaElevation) + kAbove;
            vertex.Pos = last = place;
            vertex.Color = { opacity, opacity, opacity, 1 };
            if (!UseWaveProjection) continue;

            SPlugVisual3DVertex& outer = vertices[row * columnCount + (isOther ? 3 : 0)];
            SSpray& spray = point.Sprays[isOther];
            if (!spray.HasLanded) {
                spray.Velocity += point.Gravity * dt;
                spray.Offset += spray.Velocity * dt;
                outer.Pos = place + GmVec3(spray.Offset).MultMat3(point.BoatLocation);
                const float surface = GetHeight({ outer.Pos.x, outer.Pos.z }, UseSeaElevation);
                // Only falling spray can land. Otherwise a wave that rises over a drop just thrown
                // up would end its flight.
                if (GmVec3(spray.Velocity).MultMat3(point.BoatLocation).y < 0 && outer.Pos.y < surface) {
                    outer.Pos.y = surface + kAbove;
                    GmVec3 offset = outer.Pos - place;
                    // Spray that lands too close is pushed out to kLanded: an offset of 0.2 is
                    // scaled by 2.5. A nearly zero offset has no usable direction and stays.
                    if (const float length = Length(offset); length > kShortest && length < kLanded)
                        offset *= kLanded / length;
                    // From here on the offset is in world axes, no longer in the boat's, so the
                    // line below adds it without rotation.
                    spray = { offset, {}, true };
                }
            }
            if (spray.HasLanded) outer.Pos = place + spray.Offset;
            outer.Color = { 0, 0, 0, spray.HasLanded ? 1.f : 0.f };
        }
        if (UseWaveProjection) continue;
        // Without spray columns, the normals hold the direction across the ribbon in place of the
        // upward one from setRow.
        GmVec3 across = vertices[row * columnCount + 1].Pos - vertices[row * columnCount].Pos;
        across.Normalize();
        for (u32 i : { 0, 1 }) vertices[row * columnCount + i].Normal = across;
    }
    m_Visual->MarkChanged();
    m_Visual->ComputeBBox();
    GetTree()->UpdateBBox();
}
