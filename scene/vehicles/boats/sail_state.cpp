/*
 * Keeps the changing state of one sail on a boat: its trim, its place in the boat's solid and its
 * visible shape. Bind finds the trees and gives the sail a mesh of its own that can be bent.
 * UpdateTrim then moves SheetTarget, and SailAngle and BoomAngle after it, while Update draws the
 * sail from ShownSailAngle and ShownBoomAngle, which UpdateTrim leaves alone. On boats without
 * IsNewSailPhysics the best trim is LegacySailAngle, so SetLegacyOptimalSailAngles has to run
 * before the methods that use it.
 */
#include "scene/vehicles/boats/sail_state.h"

#include "core/gm/gm_random.h"
#include "plug/geometry/solid.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "scene/vehicles/boats/angles.h"
#include "scene/vehicles/boats/boat_param.h"
#include "scene/vehicles/boats/sail_cloth.h"

// clang-format off
MW_CLASS_TABLE(CBoatSailState) = {
    .ClassId = 0x0A03E000,
    .Factory = MwNew<CBoatSailState>,
    .Members = {
        NODE(SailTree, CPlugTree, .Access = kRead),
        NODE(BoomTree, CPlugTree, .Access = kRead),
        NODE(BoomLowTree, CPlugTree, .Access = kRead),
        NODE(SailVisualBase, CPlugVisualIndexedTriangles, .Access = kRead),
        NODE(SailVisualFlat, CPlugVisualIndexedTriangles, .Access = kRead),
        FIELD(SailState),
        FIELD(SailStateCoef, .Min = 0, .Max = 1),
        FIELD(AutomaticSheetTargetSpeedEnable),
    },
};
// clang-format on

namespace {

constexpr float kQuarter = kPi / 2;

// A sail angle has the opposite sign of the wind angle, so that the sail lies away from the wind.
float Leeward(float awa) { return awa < 0 ? 1.f : -1.f; }

bool IsJib(EBoatSailType type)
{
    return type == EBoatSailType::Genoa || type == EBoatSailType::Code0 || type == EBoatSailType::StaySail;
}

// Returns the triangles of a sail in the order in which they are drawn. The triangles that face away from the middle of
// the sail come first if `isPort` is true, otherwise last. In a flat sail, these triangles face starboard.
std::vector<u16> SortBySide(const CPlugVisualIndexedTriangles& visual, bool isPort)
{
    const GmVec3 center = visual.GetBBox().Center;
    const float depth = 2 * Length(visual.GetBBox().HalfDiag);
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    const auto isFirst = [&](const std::array<u16, 3>& corners) {
        const GmVec3 &a = positions[corners[0]], &b = positions[corners[1]], &c = positions[corners[2]];
        GmVec3 normal = Cross(b - a, c - a);
        if (!normal.Normalize()) normal = { 1, 0, 0 };
        // In a flat sail the middle of each triangle lies in the plane of the center, and the
        // product would be 0 for both sides. The small shift along x decides it: a normal of (-1,
        // 0, 0) gives a positive value, (1, 0, 0) a negative one.
        const GmVec3 middle = (a + b + c - GmVec3{ 0.005f * depth, 0, 0 }) / 3 - center;
        return (Dot(middle, normal) >= 0) == isPort;
    };
    std::vector<std::array<u16, 3>> triangles;
    const std::span<const u16> indices = visual.GetIndexArray();
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        triangles.push_back({ indices[i], indices[i + 1], indices[i + 2] });
    if (positions) std::ranges::stable_partition(triangles, isFirst);
    std::vector<u16> sorted;
    for (const std::array<u16, 3>& corners : triangles) sorted.insert(sorted.end(), corners.begin(), corners.end());
    return sorted;
}

CPlugVisualIndexedTriangles* GetMesh(const CPlugTree& tree)
{
    return dynamic_cast<CPlugVisualIndexedTriangles*>(tree.Visual.Get());
}

} // namespace

void CBoatSailState::Reset()
{
    SailAngle = BoomAngle = SheetTarget = LegacySailAngle = ShownSailAngle = ShownBoomAngle = 0;
    SheetSound = Silent;
    Shiver = m_Bulge = SailStateCoef = 0;
    SailToWind = false;
    // A random start keeps the sails from shivering in step.
    m_ShiverPhase = GmRandReal(0, 2 * kPi);
    SailState = GetType() == EBoatSailType::MainSail ? EBoatSailState::Up : EBoatSailState::Down;
}

void CBoatSailState::Unbind()
{
    for (CMwNodLink<CPlugTree>* tree : { &SailTree, &BoomTree, &BoomLowTree }) tree->SetNod(nullptr);
    for (auto* visual : { &SailVisualBase, &SailVisualFlat, &m_SailVisual }) *visual = nullptr;
    m_DrawOrders = {};
}

// A false result can leave some of the trees bound; the next call clears them first.
bool CBoatSailState::Bind(const CPlugSolid& solid)
{
    Unbind();
    if (!Sail) return false;
    if (Sail->SailId.IsAssigned()) {
        SailTree.SetNod(solid.FindTreeById(Sail->SailId));
        // The rest location and the modelled mesh come from the model, because PlaceTrees
        // overwrites the location of SailTree, and SetVisual below replaces its mesh.
        const CPlugTree* const reference = solid.Model ? solid.Model->FindTreeById(Sail->SailId) : nullptr;
        if (!SailTree || !reference) return false;
        m_RestLocation = reference->Location;
        if (GetMesh(*SailTree)) {
            SailVisualBase = GetMesh(*reference);
            if (!SailVisualBase) return false;
            m_SailVisual = SailVisualBase->NewInstance();
            m_SailVisual->SetIsGeometryStatic(false);
            m_SailVisual->SetIsIndexationStatic(false);
            SailTree->SetVisual(m_SailVisual.Get(), SailTree->Shader.Get(), SailTree->Material.Get());
            for (const bool isPort : { false, true }) m_DrawOrders[isPort] = SortBySide(*m_SailVisual, isPort);
            std::ranges::copy(m_DrawOrders[0], m_SailVisual->GetIndices().begin());
            // This must name the order that is in the index buffer, since ShapeSail copies indices
            // only when the order changes.
            m_ShownDrawOrder = 0;
        }
    }
    if (Sail->SailFlatId.IsAssigned()) {
        CPlugTree* const flat = solid.FindTreeById(Sail->SailFlatId);
        if (!flat) return false;
        flat->Flags.IsVisible = flat->Flags.IsShadowCaster = false;
        if (SailVisualBase) SailVisualFlat = GetMesh(*flat);
        // ShapeSpinnaker pairs the points of both meshes by index, so the counts have to agree.
        if (SailVisualFlat && SailVisualFlat->GetVertexCount() != SailVisualBase->GetVertexCount()) {
            SailVisualFlat = nullptr;
            return false;
        }
    }
    BoomTree.SetNod(solid.FindTreeById(Sail->BoomId));
    BoomLowTree.SetNod(solid.FindTreeById(Sail->GetBoomLowTreeId()));
    return !Sail->BoomId.IsAssigned() || (BoomTree && BoomLowTree);
}

// Maps `sheet` from 0 to 1 onto the range of the sheet: between 0.2 and 1.0, a sheet of 0.5 gives
// 0.6, or -0.6 on port. The heel is left out here, as UpdateTrim applies its limit later and also
// sets the final side.
void CBoatSailState::SetSheet(bool isOnPort, float sheet)
{
    if (!Sail) return;
    const float angle = Sail->SheetAngleMin + (Sail->GetSheetAngleMaxIgnoringHeel() - Sail->SheetAngleMin) * sheet;
    SheetTarget = isOnPort ? -angle : angle;
}

float CBoatSailState::GetOptimalSailAngle(const SBoatWind& wind) const
{
    return Sail && Sail->GetParam().IsNewSailPhysics ? Sail->GetOptimalSailAngle(wind.Tws, wind.Awa, OptimalCurveSetId)
                                                     : LegacySailAngle;
}

float CBoatSailState::GetBoatSpeedCoef(const SBoatWind& wind) const
{
    return Sail && Sail->GetParam().IsNewSailPhysics
               ? Sail->GetBoatSpeedCoef(wind.Tws, wind.Awa, OptimalCurveSetId, SailAngle)
               : 1;
}

float CBoatSailState::GetHeelAngle(const SBoatWind& wind) const
{
    if (!Sail) return 0;
    const CBoatParam& param = Sail->GetParam();
    if (param.IsNewSailPhysics) return Sail->GetHeelAngle(wind.Tws, wind.Twa, wind.Awa, OptimalCurveSetId, SailAngle);
    return ClampReal(param.GetLegacyHeelAngle(*Sail, wind.Twa, wind.Tws) * GetLegacyLuffCoef(wind),
                     -param.OldWreckAngle, param.OldWreckAngle);
}

// Returns the factor by which the trim of the sail changes how far the sail heels the boat.
float CBoatSailState::GetLegacyLuffCoef(const SBoatWind& wind) const
{
    // If the sail is in too far, the heel grows steeply: a tenth of a quarter turn of error
    // doubles it. If it is out too far, the heel fades until the sail streams with the wind. With
    // best = 0.3 and twa = -1, an angle of 0.65 gives 1 - 0.35 / 0.7 = 0.5, and an angle of 1
    // gives 0.
    const float best = GetOptimalSailAngle(wind), toWind = best + wind.Twa, error = best - SailAngle;
    const float side = SailAngle >= 0 ? 1.f : -1.f;
    float trim = 0;
    if (error * side > 0)
        trim = 1 + side * 10 * error / kQuarter;
    else if (std::fabs(toWind) > 0.00001f)
        trim = 1 - error / toWind;
    const float across = std::fabs(std::fabs(Wrap(SailAngle - (kPi - wind.Twa))) - kQuarter) / kQuarter;
    return trim * (0.5f * (1 - across * across) + 0.5f);
}

// Returns the angle that the sail moves to now. An asymmetric spinnaker changes sides around the bow.
float CBoatSailState::GetTargetAngle(const SBoatWind& wind) const
{
    // Three quarters of a turn lies beyond the half turn where UpdateTrim wraps the angle. A sail
    // at 0.5 with a target of -0.5 thus turns upwards past half a turn, comes out negative, and
    // from then on heads for the normal target.
    constexpr float kAround = 4.71238911151886f;
    if (GetType() == EBoatSailType::SpiAsym && Wrap(SailAngle) * SheetTarget < -0.00001f)
        return SailAngle >= 0 ? kAround : -kAround;
    const float limit = std::fabs(wind.Awa);
    return ClampReal(SheetTarget, -limit, limit);
}

void CBoatSailState::UpdateTrim(const SBoatWind& wind, float heel, float dt)
{
    if (!Sail) return;
    const CBoatSail& sail = *Sail;
    if (AutoTrim) {
        const float error = GetOptimalSailAngle(wind) - SheetTarget;
        float share = 1;
        // Without a speed the sheet jumps to the best angle at once. With one, it covers a share
        // of the error in each step: an error of 0.2, a speed of 1.1 and a dt of 0.02 give 0.5 *
        // 0.02 * 1.1, or 1.1%.
        if (AutomaticSheetTargetSpeedEnable && sail.AutomaticSheetTargetSpeed > 0.00001f) {
            const float haste = std::max(std::sin(std::min(std::fabs(error), kQuarter)), 0.5f);
            share = std::min(haste * dt * sail.AutomaticSheetTargetSpeed, 1.f);
        }
        SheetTarget += error * share;
    }
    if (SailToWind) SheetTarget = -wind.Awa;

    const bool isSpi = sail.SailType == EBoatSailType::Spi;
    float hoisted = 0.1f;
    if (isSpi || SailState == EBoatSailState::Up || SailState == EBoatSailState::PrepareHaulDown)
        hoisted = 1;
    else if (SailState == EBoatSailState::HaulUp)
        hoisted = 2 * SailStateCoef * SailStateCoef;
    // Even a target set by SailToWind is held within the limits of the sheet. The hoisting factor
    // comes after them, so a sail on its way up may stand closer than SheetAngleMin: at half the
    // haul it gets half its angle.
    SheetTarget = ClampReal(hoisted, 0.1f, 1) *
                  ClampReal(std::fabs(SheetTarget), sail.SheetAngleMin, sail.GetSheetAngleMax(heel)) *
                  Leeward(wind.Awa);

    float angle = GetTargetAngle(wind);
    const float way = angle - SailAngle, distance = std::fabs(way);
    SheetSound = Silent;
    if (!isSpi && distance > 0.00001f) {
        constexpr float kDegree = kPi / 180;
        const bool easesOut = way * (-wind.Awa - SailAngle) > 0;
        // The sail slows down as it nears its target, but the extra 5 degrees let it arrive
        // instead of creeping, and the minimum below stops it from overshooting. Easing out means
        // moving towards -Awa, where the sail would stream freely. A symmetric spinnaker skips all
        // this and takes its target at once.
        const float speed = (distance + 5 * kDegree) * (easesOut ? sail.SailSpeedCoefEaseOut : sail.SailSpeedCoefSheet);
        if (distance >= kDegree) SheetSound = easesOut ? EasesOut : SheetsIn;
        angle = SailAngle + Side(way) * std::min(distance, dt * speed);
    }
    SailAngle = Wrap(angle);

    if (IsSpinnaker(sail.SailType))
        BoomAngle +=
            ClampReal(sail.BoomSpeed * dt, 0, 1) * (sail.GetBoomAngle(wind.Tws, wind.Awa) * hoisted - BoomAngle);
    else
        BoomAngle = SailAngle;
}

void CBoatSailState::HideTrees()
{
    for (const CMwNodLink<CPlugTree>* tree : { &SailTree, &BoomTree, &BoomLowTree })
        if (*tree) (*tree)->Flags.IsVisible = (*tree)->Flags.IsShadowCaster = false;
}

// Only switches trees on. HideTrees has to be called to hide a lowered sail, or the other boom
// after `hasLowBoom` has changed. The trees are placed and the shiver is updated before ShapeSail,
// which reads the results of both.
void CBoatSailState::Update(const SBoatWind& wind, float dt, bool hasLowBoom)
{
    if (!Sail || SailState == EBoatSailState::Down) return;
    for (const CMwNodLink<CPlugTree>* tree : { &SailTree, hasLowBoom ? &BoomLowTree : &BoomTree })
        if (*tree) (*tree)->Flags.IsVisible = (*tree)->Flags.IsShadowCaster = true;
    PlaceTrees();
    UpdateShiver(wind, dt);
    if (m_SailVisual && SailTree) ShapeSail(wind);
}

void CBoatSailState::UpdateShiver(const SBoatWind& wind, float dt)
{
    const CBoatSail& sail = *Sail;
    // The attack is 0 when the sail streams with the wind, and the shiver is then 1. With a shiver
    // angle of 0.2, an attack of 0.1 gives a strain of about 0.5 and a shiver of 0.75. The small
    // addend avoids a division by zero.
    const float attack = ShownSailAngle + wind.Awa, slack = std::sin(sail.GetShiverAngle(wind.Tws));
    const float strain = ClampReal(std::fabs(std::sin(attack) / (slack + 0.0001f)), 0, 1);
    Shiver = !sail.ShiverWindFree && std::fabs(attack) >= kQuarter ? 0 : 1 - strain * strain;

    const float pull = std::sin(sail.SailType == EBoatSailType::MainSail ? attack : ShownSailAngle);
    const float size = std::fabs(pull);
    // The exponential takes the bulge smoothly to 0 as the pull vanishes, so the sail does not
    // snap over when the sign changes.
    const float fullness = std::pow(size, 0.75f / sail.BulgeSpeed) * std::exp(-0.01f / (size + 0.000001f));
    m_Bulge = Side(pull) * 0.75f * sail.BulgeIntens * ClampReal(fullness, 0, 1);

    const float speed = std::min(sail.VisualShiverSpeedCoef * wind.Aws, sail.VisualShiverSpeedMax);
    // The phase adds up over time, so a single invalid speed would spoil it for good.
    if (IsRealValid(speed)) m_ShiverPhase = WrapRealToRange(m_ShiverPhase + speed * dt, 0, 2 * kPi);
}

void CBoatSailState::PlaceTrees()
{
    const GmIso4 boomTurn = { GmMat3().RotateY(ShownBoomAngle), {} };
    float turn = ShownSailAngle;
    // Starting from the rest location each time keeps the turns from adding up. An asymmetric
    // spinnaker is first turned by its angle less that of the boom, and then by the boom's turn,
    // so that its resting place swings along with the boom.
    if (GetType() == EBoatSailType::Spi) turn -= Side(turn) * kQuarter;
    if (GetType() == EBoatSailType::SpiAsym) turn -= ShownBoomAngle;
    if (SailTree) {
        GmIso4 location;
        location.SetMult({ GmMat3().RotateY(turn), {} }, m_RestLocation);
        if (GetType() == EBoatSailType::SpiAsym) location.MultLeft(boomTurn);
        SailTree->SetLocation(location);
    }
    for (const CMwNodLink<CPlugTree>* tree : { &BoomTree, &BoomLowTree })
        if (*tree) {
            (*tree)->SetLocation({ boomTurn, (*tree)->Location.Transl });
            (*tree)->UpdateBBox();
        }
}

void CBoatSailState::ShapeSail(const SBoatWind& wind)
{
    const EBoatSailType type = GetType();
    const SBoatSailCloth cloth(*Sail, *SailVisualBase, SailVisualFlat.Get(), *m_SailVisual, m_Bulge, Shiver,
                               m_ShiverPhase);
    // While the crew prepares to haul up, the sail is shown as not yet raised, whatever
    // SailStateCoef says. Preparing to haul down still counts as up.
    const float done = SailState == EBoatSailState::PrepareHaulUp ? 0 : SailStateCoef;
    const bool goesUp = SailState == EBoatSailState::PrepareHaulUp || SailState == EBoatSailState::HaulUp;
    const bool isUp = SailState == EBoatSailState::Up || SailState == EBoatSailState::PrepareHaulDown;
    if (type == EBoatSailType::MainSail) {
        if (isUp) cloth.ShapeMainSail();
    } else if (IsJib(type)) {
        if (isUp)
            cloth.ShapeJib();
        else
            cloth.ShapeHauledJib(done, goesUp);
    } else if (IsSpinnaker(type)) {
        if (type == EBoatSailType::Spi)
            cloth.ShapeSpinnaker(wind.Awa);
        else
            cloth.ShapeAsymmetricSpinnaker(wind.Aws, wind.Awa, SailTree->Location);
        // The spinnaker was shaped as if it were up just before, since these functions blend from
        // that shape.
        if (!isUp) goesUp ? cloth.HaulSpinnakerUp(done) : cloth.HaulSpinnakerDown(done);
    }
    SailTree->UpdateBBox();

    const u32 drawOrder = wind.Awa > 0 && type != EBoatSailType::Spi;
    if (std::exchange(m_ShownDrawOrder, drawOrder) == drawOrder) return;
    std::ranges::copy(m_DrawOrders[drawOrder], m_SailVisual->GetIndices().begin());
    m_SailVisual->MarkIndexationChanged();
}

// Close to the wind the main sail stands in the middle, before the wind it is wide open.
static float GetLegacyMainAngle(const CBoatSail& sail, float best, float twa)
{
    constexpr float kOpen = 2.6178892f;
    const float most = sail.GetSheetAngleMaxIgnoringHeel(), side = twa >= 0 ? -1.f : 1.f;
    if (twa >= 0 ? twa < best : twa > best) return 0;
    if (std::fabs(twa) > kOpen) return side * most;
    // `best` has the sign of `twa`, or is 0 without a head sail. With best = 0.7, most = 1.047 and
    // twa = 1.66, the wind is half way to kOpen, and the angle is about -0.52.
    return side * ClampReal((twa - best) * most / (-side * kOpen - best), sail.SheetAngleMin, most);
}

void SetLegacyOptimalSailAngles(std::span<const CMwNodRef<CBoatSailState>> sails, const CBoatSailState* headSail,
                                const SBoatWind& wind)
{
    constexpr float kAround = 4.71238911151886f;
    const auto find = [sails](EBoatSailType type) {
        const auto state = std::ranges::find(sails, type, [](const auto& each) { return each->GetType(); });
        return state == sails.end() ? nullptr : state->Get();
    };
    const bool isOnStarboardTack = wind.Twa >= 0;
    const float best = headSail ? headSail->Sail->GetBestUpwindAngle(wind.Tws, isOnStarboardTack) : 0;
    // The main sail comes first because the other sails copy its angle.
    CBoatSailState* const main = find(EBoatSailType::MainSail);
    if (main) main->LegacySailAngle = GetLegacyMainAngle(*main->Sail, best, wind.Twa);
    const CBoatSailState* const genoa = main ? find(EBoatSailType::Genoa) : nullptr;
    for (const CMwNodRef<CBoatSailState>& state : sails) {
        if (state.Get() == main || !state->Sail) continue;
        const CBoatSail& sail = *state->Sail;
        float& angle = state->LegacySailAngle;
        if (sail.SailType == EBoatSailType::Spi)
            angle = Wrap(isOnStarboardTack ? kAround - wind.Twa : -wind.Twa - kAround);
        else if (genoa) {
            // The other sails follow the main sail, but fall back to their own least angle while
            // it is in closer than the genoa can go. Without a genoa, they keep their former angle
            // apart from the clamp below.
            const float set = main->LegacySailAngle;
            angle = set != 0 && std::fabs(set) < genoa->Sail->SheetAngleMin ? Side(set) * sail.SheetAngleMin : set;
        }
        // On starboard tack a symmetric spinnaker gets a positive angle and the other sails a
        // negative one; on port tack it is the reverse.
        const bool isPositive = (sail.SailType == EBoatSailType::Spi) == isOnStarboardTack;
        const float least = sail.SheetAngleMin, most = sail.GetSheetAngleMaxIgnoringHeel();
        angle = isPositive ? ClampReal(angle, least, most) : ClampReal(angle, -most, -least);
    }
}
