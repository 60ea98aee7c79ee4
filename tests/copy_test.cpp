#include "core/class_registry.h"
#include "core/log.h"
#include "hms/view/camera.h"
#include "plug/anim/skel.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "scene/vehicles/boats/boat_motion.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

// `kOwnWays` lists classes that have a copy function of their own, which CopyAs or CopyInto calls. All other classes
// are copied through an archive.
template <class T, auto copyOf> CMwNodRef<CMwNod> CopyAs(CMwNod& nod) { return copyOf(static_cast<T&>(nod)).Get(); }
template <class T> CMwNodRef<T> CopyInto(const T& source)
{
    const CMwNodRef<T> copy = new T;
    copy->CopyFrom(source);
    return copy;
}
const struct {
    const CMwClassInfo& Info;
    CMwNodRef<CMwNod> (*Copy)(CMwNod&);
} kOwnWays[] = {
    { CPlugTree::ClassInfo, CopyAs<CPlugTree, [](auto& tree) { return tree.DeepCopy(); }> },
    { CPlugVisual::ClassInfo, CopyAs<CPlugVisual, [](auto& visual) { return CMwNodRef(visual.NewInstance()); }> },
    { CPlugSolid2Model::ClassInfo, CopyAs<CPlugSolid2Model, CopyInto<CPlugSolid2Model>> },
    { CPlugSkel::ClassInfo, CopyAs<CPlugSkel, CopyInto<CPlugSkel>> },
    { CPlugModelMesh::ClassInfo, CopyAs<CPlugModelMesh, [](auto& mesh) { return mesh.Copy(); }> },
    { CPlugModelLodMesh::ClassInfo, CopyAs<CPlugModelLodMesh, [](auto& mesh) { return mesh.DeepCopy(); }> },
};

CMwNodRef<CMwNod> Copy(CMwNod& nod)
{
    for (const auto& [info, copy] : kOwnWays)
        if (nod.IsKindOf(info.ClassId)) return copy(nod);
    return CloneNodViaArchive(nod);
}

// Gives a visual the content that tools cannot set through its members.
void Furnish(CPlugVisual& visual)
{
    visual.SetVertexCount(4);
    visual.AddTexCoordLayer(1);
    visual.AddTexCoordLayer();
    visual.SetSkinInfluenceCount(2);
    visual.GetSkin()->Joints = { { CMwId("Arm"), 3 } };
    visual.SubVisuals.resize(1);
    visual.SetBBox({ { 1, 2, 3 }, { 4, 5, 6 } });
}

void Furnish(CPlugVisual3D& visual)
{
    for (SPlugVisual3DVertex& vertex : visual.GetVertexArray()) vertex = { { 1, 2, 3 }, { 0, 0, 1 }, { 1, 0, 0, 1 } };
    visual.ComputeTangents(1, true, true);
    const CMwNodRef<CPlugBlendShapes> shapes = new CPlugBlendShapes;
    shapes->RestVertices.resize(4);
    shapes->Shapes = { { CMwId("Smile"), { 2 }, { { 1, { { { 1, 0, 0 }, {} } } } } } };
    shapes->BlendVals = { 0.5f };
    visual.SetBlendShapes(shapes.Get());
}

} // namespace

// A copy must have all that files hold of the original, because scenes show copies, players paint copies, and editors
// change copies, while the original is still in use.
TEST(Copies, SaveTheSameBytesAsTheirOriginals)
{
    const CLogCapture quiet;
    for (const CMwClassInfo* info : CollectCreatableClasses(CMwNod::ClassInfo)) {
        if (info->IsKindOf(ClassIdOf<CSystemFid>)) continue; // files are named by other objects, and never copied
        SCOPED_TRACE(info->Name);
        const CMwNodRef<CMwNod> made(info->Factory()), nod(info->Factory());
        const std::vector<CMwNodRef<CMwNod>> held = GiveMembersOwnValues(*made, false);
        if (auto* const visual = dynamic_cast<CPlugVisual*>(made.Get())) Furnish(*visual);
        if (auto* const visual = dynamic_cast<CPlugVisual3D*>(made.Get())) Furnish(*visual);
        EXPECT_TRUE(Load(*nod, Save(*made))); // saved and loaded before it is copied, because files round some values
        const CMwNodRef<CMwNod> copy = Copy(*nod);
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->GetClassId(), made->GetClassId());
        EXPECT_EQ(ToHex(Save(*copy)), ToHex(Save(*nod)));
    }
    // Restores the values that all cameras or all boats share, because the loop has changed them, and later tests need
    // the defaults.
    CHmsCamera camera;
    WriteMember(camera, "AsyncPrevDeltaTimeMax", 0.02f);
    WriteMember(camera, "AsyncPrevDeltaRotationScale", 1.f);
    CBoatMotion::s_Contacts = {};
}
