/*
 * Sorts the trees of a car by name into exhausts, the wheel height, lights and geometry.
 * AddChildsOf takes each child of the root through AddTree, which first translates old names, so
 * that the later steps know only the modern ones. Lights and exhausts go straight into the record,
 * while geometry is collected in Lists, where the intact and the damaged shape of a piece are
 * joined into one entry. Checks that need all trees come last, because trees may stand in any
 * order.
 */
#include "plug/vehicle/vehicle_body_trees.h"

#include "core/text/format.h"
#include "plug/geometry/tree.h"
#include "plug/light.h"

namespace {

// clang-format off
constexpr std::pair<std::string_view, std::string_view> kOldNames[] = {
    { "WheelRRs", "sRRWheel" }, { "WheelRRd", "dRRWheel" }, { "WheelRLs", "sRLWheel" }, { "WheelRLd", "dRLWheel" },
    { "WheelFRs", "sFRWheel" }, { "WheelFRd", "dFRWheel" }, { "WheelFLs", "sFLWheel" }, { "WheelFLd", "dFLWheel" },
    { "Skin", "sBody" }, { "Details", "dBody" }, { "Glass", "gBody" },
    { "LightRR", "RRLight" }, { "LightRL", "RLLight" },
    { "LightFR1", "FRLight1" }, { "LightFR2", "FRLight2" }, { "LightFR3", "FRLight3" },
    { "LightFL1", "FLLight1" }, { "LightFL2", "FLLight2" }, { "LightFL3", "FLLight3" },
};

// Several names share a kind. Names whose light is not used have one too, so that their trees are
// not taken for geometry.
enum class ELight { FrontLeft, FrontRight, FrontSmall, Rear, Projector, Shadow, FakeShadow, WheelShadow };
constexpr std::pair<std::string_view, ELight> kLights[] = {
    { "FLLight", ELight::FrontLeft }, { "FLLight1", ELight::FrontLeft },
    { "FRLight", ELight::FrontRight }, { "FRLight1", ELight::FrontRight },
    { "FLLight2", ELight::FrontSmall }, { "FLLight3", ELight::FrontSmall },
    { "FRLight2", ELight::FrontSmall }, { "FRLight3", ELight::FrontSmall },
    { "RLLight", ELight::Rear }, { "RRLight", ELight::Rear },
    { "LightFProj", ELight::Projector }, { "ProjShad", ELight::Shadow }, { "FakeShad", ELight::FakeShadow },
    { "FRFakeShad", ELight::WheelShadow }, { "FLFakeShad", ELight::WheelShadow },
    { "RRFakeShad", ELight::WheelShadow }, { "RLFakeShad", ELight::WheelShadow },
};

// The first letter in the name of a tree with geometry chooses the material.
constexpr std::pair<char, EVehicleMaterialSlot> kMaterialChars[] = {
    { 's', kSlotSkin }, { 'g', kSlotGlass }, { 'd', kSlotDetails }, { 'p', kSlotPilot }, { 'w', kSlotWheels },
    { 'l', kSlotDetails }, { 'b', kSlotDetails },
};
// clang-format on

template <class Key, class Value, size_t N>
const Value* Find(const std::pair<Key, Value> (&table)[N], const std::type_identity_t<Key>& key)
{
    // Returns a pointer into the table, which is constant and outlives every caller. The
    // comparison is exact, so upper and lower case matter.
    const auto row = std::ranges::find(table, key, &std::pair<Key, Value>::first);
    return row == std::end(table) ? nullptr : &row->second;
}

CFastString Complaint(CMwId tree, const CFastString& what) { return "Tree " + tree.GetText() + " : " + what; }

constexpr const char* kNoTriangles = "no triangles.";
constexpr const char* kOtherCounts = "damage geom and normal geom dont match : different vertex or index count.";
constexpr const char* kOtherLocations = "damage geom and normal geom dont match : different locations.";

const CPlugVisualIndexedTriangles* TrianglesOf(const CPlugTree& tree)
{
    // The cast gives null for a missing visual and for one of another type. A visual with vertex
    // streams is turned down as well.
    const auto* visual = dynamic_cast<const CPlugVisualIndexedTriangles*>(tree.Visual.Get());
    return visual && visual->VertexStreams.empty() ? visual : nullptr;
}

bool HaveSameCounts(const SPlugVehicleGeomEntry& a, const SPlugVehicleGeomEntry& b)
{
    // An entry has at least one visual, which this relies on. Only the first frame is compared, so
    // a visual of 16 vertices in two frames matches one of 8.
    const SPlugVisualFrame first = GetIntactFrame(*(a.NormalVisual ? a.NormalVisual : a.DamageVisual));
    const SPlugVisualFrame second = GetIntactFrame(*(b.NormalVisual ? b.NormalVisual : b.DamageVisual));
    return first.VertexCount == second.VertexCount && first.IndexCount == second.IndexCount;
}

// Returns the element called `name`, or adds one. If several trees have one name, the last of them counts.
template <class List> typename List::value_type& PlaceByName(List& list, CMwId name)
{
    // The returned reference holds only until the list grows again.
    const auto known = std::ranges::find(list, name, &List::value_type::Name);
    return known != list.end() ? *known : list.emplace_back(typename List::value_type{ .Name = name });
}

} // namespace

CMwId GetModernTreeName(CMwId tree)
{
    const std::string_view* const current = Find(kOldNames, tree.GetText());
    return current ? CMwId(*current) : tree;
}

GmIso4 GetPlaceWithoutScale(const GmIso4& tree)
{
    if (tree.IsOrthonormal() && !tree.IsMirroring()) return tree;
    GmIso4 place = tree;
    // Turning one axis round undoes the mirroring: with a scale of (-0.5, 4, 10) the x factor
    // becomes 0.5, and then only the lengths are left to correct.
    place.SetFromAxes(tree.GetAxisX() * (tree.IsMirroring() ? -1.f : 1.f), tree.GetAxisY(), tree.GetAxisZ());
    // The second Transpose undoes the first. Without it the result would be the inverse turn.
    place.Transpose().Orthonormalize().Transpose();
    return place;
}

SPlugVisualFrame GetIntactFrame(const CPlugVisual& visual)
{
    if (HasDamageFrame(visual)) return visual.GetFrames()[0];
    return { { 0, 0, visual.GetIndexCount() }, visual.GetVertexCount() };
}

bool CPlugVehicleBodyTrees::Fail(const CFastString& reason)
{
    // Appends without a separator, and returns false so that a caller can fail in one statement.
    m_Messages += reason;
    return false;
}

bool CPlugVehicleBodyTrees::FailWithOnly(const CFastString& reason)
{
    m_Messages.clear();
    return Fail(reason);
}

bool CPlugVehicleBodyTrees::AddChildsOf(const CPlugTree* root)
{
    if (!root) return Fail(Complaint({}, kNoTriangles));
    for (const auto& child : root->GetChilds())
        if (!AddTree(*child)) return false;
    // Runs only after all children, because "@sHood" may come before "sHood". An entry that still
    // has no intact shape by now is refused.
    for (const auto& list : Lists)
        for (const SPlugVehicleGeomEntry& entry : list)
            if (!entry.NormalVisual) return Fail(Complaint(entry.TreeName, kOtherCounts));
    StoreMiddleToLeftFrontLight();
    return true;
}

bool CPlugVehicleBodyTrees::AddTree(const CPlugTree& tree)
{
    const CMwId name = GetModernTreeName(tree.Name);
    const CFastString text = name.GetText();
    // Such trees are skipped before their geometry is checked, so they may have no triangles.
    if (!name.IsAssigned() || text == "ShadowCast") return true;

    if (text == "Exhaust1" || text == "Exhaust2") {
        constexpr size_t kMax = 8; // a limit for exhausts, because any number of trees may have these names
        if (m_Record.ExhaustLocations.size() < kMax)
            m_Record.ExhaustLocations.push_back(GetPlaceWithoutScale(tree.Location));
    } else if (text == "WheelMin")
        FullyRaisedWheelHeight = tree.Location.Transl.y;
    else
        return AddLightTree(tree, name) || AddGeometryTree(tree, name);
    return true;
}

bool CPlugVehicleBodyTrees::AddLightTree(const CPlugTree& tree, CMwId name)
{
    // False sends the tree on to AddGeometryTree. A known light returns true even when the look
    // has nothing to put there; otherwise its tree would be refused for having no triangles.
    const ELight* kind = Find(kLights, name.GetText());
    if (!kind) return false;
    switch (*kind) {
    case ELight::FrontLeft:
    case ELight::FrontRight:
        // Only the position is kept. It places no light, but serves StoreMiddleToLeftFrontLight
        // once all trees are read.
        if (m_Look.LightFront) (*kind == ELight::FrontLeft ? m_LeftLight : m_RightLight) = tree.Location.Transl;
        break;
    case ELight::FrontSmall: // ignored, because the projector shines for all front lights
        break;
    case ELight::Rear:
        if (m_Look.LightRear)
            PlaceByName(m_Record.Solid->Locators, name).Location = GetPlaceWithoutScale(tree.Location);
        break;
    case ELight::Projector:
        m_Projector = AddLight(name, tree.Location, m_Look.ProjFront);
        break;
    case ELight::Shadow:
        AddLight(name, tree.Location, m_Look.ProjShadow);
        break;
    case ELight::FakeShadow:
        AddFakeShadow(tree, name, m_Look.ProjShadow);
        break;
    case ELight::WheelShadow:
        if (m_Quality == kVehicleHigh) AddFakeShadow(tree, name, m_Look.ProjWheelShadow);
        break;
    }
    return true;
}

s32 CPlugVehicleBodyTrees::AddLight(CMwId name, const GmIso4& location, const CMwNodRef<CPlugLight>& light)
{
    if (!light) return -1;
    CPlugSolid2Model::SLight& placed = PlaceByName(m_Record.Solid->Lights, name);
    placed.Location = GetPlaceWithoutScale(location);
    placed.Light = light;
    // An index stays valid when more lights are added, which a pointer into the list would not.
    return s32(&placed - m_Record.Solid->Lights.data());
}

// Adds a light that casts a shadow straight down. If there are several, only the last one gets the size of its tree,
// because the record has only one FakeShadowFrustum.
void CPlugVehicleBodyTrees::AddFakeShadow(const CPlugTree& tree, CMwId name, const CMwNodRef<CPlugLight>& light)
{
    if (!light) return;
    // A missing shadow is reported but does not stop the build.
    if (tree.BBox.IsEmpty()) {
        m_Messages += Complaint(name, "Tree has no geometry.");
        return;
    }
    const auto& [center, half] = tree.BBox;
    const float top = m_Look.FakeShadTop, bottom = m_Look.FakeShadBottom;
    // The quarter turn lays the light's depth along the vertical. That is why the frustum takes
    // the box's x and z as its width and height, and half the distance from bottom to top as its
    // depth: 0.1 for heights from -0.1 to 0.1.
    const GmIso4 location = { GmMat3().SetRotXQuarterTurns(1), { center.x, (top + bottom) / 2, center.z } };
    m_Record.FakeShadowFrustum.SetOrtho({ {}, { half.x, half.z, (top - bottom) / 2 } });
    m_Record.FakeShadowLightIndex = AddLight(name, location, light);
}

void CPlugVehicleBodyTrees::StoreMiddleToLeftFrontLight()
{
    // Needs both front lights and the projector; if one is missing, the record keeps what it had.
    if (!m_LeftLight || !m_RightLight || m_Projector < 0) return;
    const GmVec3 middle = (*m_LeftLight + *m_RightLight) * 0.5f;
    const GmMat3& turn = m_Record.Solid->Lights[u32(m_Projector)].Location;
    // The transposed matrix is the inverse turn only because AddLight has removed any scale. The
    // result is the offset as seen by the projector.
    m_Record.MiddleToLeftFrontLight = (*m_LeftLight - middle).MultMat3Transposed(turn);
    m_Record.ProjectorLightIndex = m_Projector;
}

// A tree "sHood" is the piece "Hood" of the body; the letter "s" stands for the material of the skin. "@sHood" is the
// same piece when it is damaged.
bool CPlugVehicleBodyTrees::AddGeometryTree(const CPlugTree& tree, CMwId name)
{
    const CPlugVisualIndexedTriangles* visual = TrianglesOf(tree);
    if (!visual || name.IsNumber()) return Fail(Complaint(name, kNoTriangles));

    CFastString piece = name.GetText();
    const bool isDamaged = piece.starts_with('@');
    // Erases one character if the tree is damaged and none otherwise, so "@sHood" and "sHood" both
    // go on as "sHood".
    piece.erase(0, isDamaged);
    if (piece.size() < 2) return FailWithOnly(Complaint(name, "Tree name must start with material chars."));
    const char materialChar = piece[0];
    piece.erase(0, 1);
    const EVehicleMaterialSlot* slot = Find(kMaterialChars, materialChar);
    if (!slot) return FailWithOnly(Complaint(name, Format("bad material char value (%c).", materialChar)));
    if (m_RefusesOldGeometry && !visual->GetFlags().PacksNormals)
        return FailWithOnly("OldGeometry format not supported. Please reimport your vehicle.");
    // Glass gets a joint apart from the sheet metal around it: "gLDoor" becomes "LDoorGlass". Only
    // the glass of the body itself keeps the body's joint.
    if (*slot == kSlotGlass && !EqualsNoCase(piece, "Body")) piece += "Glass";

    SPlugVehicleGeomEntry entry = { name, CMwId(piece), materialChar, tree.Location };
    (isDamaged ? entry.DamageVisual : entry.NormalVisual) = visual;
    return AddEntry(entry, *slot);
}

// Adds `entry` to the list of `slot`. A piece of the body can have two trees, one for its intact shape and one for its
// damaged shape, which together are one entry. So if the first entry of this piece in the list has the same
// MaterialChar, the new shape is added to that entry. Returns false if the two trees do not fit together, for example
// because both are intact.
bool CPlugVehicleBodyTrees::AddEntry(const SPlugVehicleGeomEntry& entry, EVehicleMaterialSlot slot)
{
    std::vector<SPlugVehicleGeomEntry>& list = Lists[slot];
    // Remembers the index that a new entry is about to get. If the piece is known, the old index
    // stays, even when the entry is then added for its other letter: after "dBody", each "bBody"
    // becomes an entry of its own.
    const auto [place, isNew] = m_FirstOfPiece[slot].try_emplace(entry.PieceName.Value, list.size());
    if (isNew || list[place->second].MaterialChar != entry.MaterialChar) {
        list.push_back(entry);
        return true;
    }

    SPlugVehicleGeomEntry& first = list[place->second];
    if (!HaveSameCounts(first, entry)) return Fail(Complaint(entry.TreeName, kOtherCounts));
    // Picks the member that the new entry fills, so that one check and one assignment serve both
    // shapes.
    const auto visual =
        entry.DamageVisual ? &SPlugVehicleGeomEntry::DamageVisual : &SPlugVehicleGeomEntry::NormalVisual;
    if (first.*visual || !first.Location.IsNearlyEqual(entry.Location))
        return Fail(Complaint(entry.TreeName, kOtherLocations));
    first.*visual = entry.*visual;
    return true;
}
