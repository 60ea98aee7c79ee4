/*
 * Turns arbitrary bytes into a car solid, converts it with BuildQualityFromSolid and checks the
 * outcome. The first byte chooses the options, and each four bytes after it describe one tree. A
 * check that fails aborts the process, which libFuzzer reports as a crash.
 */
#include "plug/anim/skel.h"
#include "plug/light.h"
#include "plug/vehicle/vehicle_body.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "tests/car_solids.h"

#include <cstdlib>

// clang-format off
constexpr const char* kNames[] = {
    "sBody", "@sBody", "dBody", "@dBody", "bBody", "lBody", "gBody", "Skin", "sHood", "@sHood", "dHood", "@dHood",
    "gLDoor", "@gLDoor", "sLDoor", "sTrunkGlass", "wFRWheel", "WheelFRs", "pHead", "WheelMin", "Exhaust1", "FLLight",
    "FRLight", "RLLight", "LightFProj", "ProjShad", "FakeShad", "RRFakeShad", "ShadowCast", "@s", "xBody", "#7",
};
// clang-format on
constexpr float kNumbers[] = { 0, 0, 1, -1, 0.25f, 1e30f, INFINITY, NAN };

// Unlike assert, this also works in builds that define NDEBUG.
static void Require(bool holds)
{
    if (!holds) std::abort();
}

// Makes a tree from four bytes, which choose the tree's name and place, and the vertices and frames of its visual.
static SCarTree MakeTree(const u8* bytes)
{
    const auto number = [](u32 bits) { return kNumbers[bits % 8]; };
    SCarTree tree = { kNames[bytes[0] % std::size(kNames)], nullptr, { {}, { number(bytes[3]), 0, 0 } } };
    // A tree without a visual is a valid input, too.
    if (bytes[1] == 0xFF) return tree;
    // The low five bits give 0 to 31 vertices, and the next bit takes the texture coordinates
    // away.
    const u32 count = bytes[1] % 32;
    tree.Visual = MakeBoxVisual({ {}, { number(bytes[3] >> 3), 1, number(bytes[3] >> 5) } }, count);
    if (bytes[1] & 32) tree.Visual->RemoveTexCoordLayers();
    const u32 indexCount = tree.Visual->GetIndexCount(), frameCount = bytes[2] % 4;
    // Frames start at vertex 0 or 1 and are 8 to 11 vertices apart. For example, 0x86 asks for two
    // frames, at vertices 1 and 10; the second is only added if there are at least 18 vertices.
    for (u32 first = bytes[2] >> 7, i = 0; i < frameCount && first + 8 <= count; ++i, first += 8 + bytes[2] / 4 % 4)
        tree.Visual->FrameIndexRanges.push_back({ first, 0, indexCount });
    return tree;
}

static void CheckBody(const SPlugVehicleVisQuality& body)
{
    for (const CPlugSolid2Model::SShadedGeom& geom : body.Solid->ShadedGeoms) {
        // Vertices number the joints within this list of their visual, and the list leads on to
        // the joints of the skeleton. Both steps are checked.
        const auto& joints = geom.Visual->GetSkin()->Joints;
        for (const auto& joint : joints) Require(u32(joint.Index) < body.Solid->Skel->GetJointCount());
        for (const u16 index : geom.Visual->GetIndexArray()) Require(index < geom.Visual->GetVertexCount());
        for (const auto& bytes : geom.Visual->FindVertexData<std::array<u8, 4>>(EPlugVertexUsage::BlendIndices))
            Require(bytes[0] < joints.size() && bytes[1] < body.kDamageZoneCount && bytes[2] < body.kDamageZoneCount);
        // NaN fails this comparison, so weights spoilt by infinite or NaN positions are caught as
        // well.
        for (const GmVec2& weights : geom.Visual->FindVertexData<GmVec2>(EPlugVertexUsage::BlendWeights))
            Require(std::fabs(weights.x + weights.y - 1) < 1e-5f);
    }
    for (const SPlugVehicleGlassPart& part : body.GlassParts) {
        const SPlugVehicleGlassGeometry pane = body.GetGlassGeometry(part);
        // The indices of a pane count from the first vertex of the whole visual, not from the
        // pane's own.
        for (const u16 index : pane.Indices) Require(index < pane.VerticesOfWholeVisual.Count);
    }
}

// Checks that any list of trees gives either a body that can be drawn, or a message with the reason.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    // Made once and kept for all runs. One light serves for every kind of light in the look.
    static const CMwNodRef<CPlugVehicleVisModelShared> s_Shared = [] {
        auto* const shared = new CPlugVehicleVisModelShared;
        SPlugVehicleLook& look = shared->Look;
        look.LightFront = look.LightRear = look.ProjFront = look.ProjShadow = look.ProjWheelShadow = new CPlugLight;
        return shared;
    }();
    if (size == 0) return 0;
    std::vector<SCarTree> trees;
    // One to three bytes left over at the end are ignored.
    for (size_t at = 1; at + 4 <= size; at += 4) trees.push_back(MakeTree(data + at));
    const SPlugVehicleBodyOptions options = { EVehicleQuality(data[0] % kVehicleQualityCount), data[0] < 0xC0 };
    SPlugVehicleVisQuality body;
    CFastString messages;
    if (BuildQualityFromSolid(s_Shared.Get(), *MakeCarSolid(trees), options, body, messages)) {
        CheckBody(body);
        CPlugVehicleVisModel::CheckQualityLimits(body, options.Quality, messages);
    } else {
        // A failure must give a reason and leave the target as it was, which here means empty.
        Require(!messages.empty() && !body.Solid);
    }
    return 0;
}
