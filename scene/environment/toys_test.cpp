/*
 * Checks the filaments and the progress display through the class registry and the member tables,
 * since both classes are defined only inside their own source files. DrawFilaments runs a fresh
 * simulation with a fixed step and returns the drawn points, so that two runs can be compared
 * exactly.
 */
#include "core/class_registry.h"
#include "core/commands/cmd_buffer_core.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/objects/toy.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

#include <zlib.h>

namespace {

// The cast is unchecked, so the id has to be that of a toy.
CMwNodRef<CSceneToy> NewToy(u32 classId) { return static_cast<CSceneToy*>(CreateNodByClassId(classId)); }

std::vector<GmVec3> DrawFilaments(bool canMove)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(false);
    core->SetFixedStep(true, 20, 1);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneToy> toy = NewToy(0x0A067000);
    // With a greatest step of 0, each step is scaled to nothing and the points of a line stay
    // where it starts.
    if (!canMove) WriteMember(*toy, "MaxSpeed", 0.f);
    scene->AddObject(*toy);
    for (int i = 0; i < 3; ++i) core->Frame();
    std::vector<GmVec3> points;
    for (const auto& vertex : static_cast<const CPlugVisual3D&>(*toy->GetTree()->Visual).GetVertexArray())
        points.push_back(vertex.Pos);
    EXPECT_EQ(Save(*toy).size(), 106u); // the file does not hold the drawn lines
    return points;
}

} // namespace

TEST(Filaments, LookTheSameAtTheSameTime)
{
    const std::vector<u8> file = Save(*NewToy(0x0A067000));
    EXPECT_EQ(file.size(), 106u);
    EXPECT_EQ(crc32(0, file.data(), u32(file.size())), 0x350F4E24);
    const std::vector<GmVec3> points = DrawFilaments(true);
    // More than 200 points from 40 lines means more than five for each on average, so the lines
    // really run.
    EXPECT_GT(points.size(), 200u);
    EXPECT_EQ(points, DrawFilaments(true));
}

TEST(Filaments, WithoutSpeedStayAtTheirStart)
{
    std::vector<GmVec3> points = DrawFilaments(false);
    const auto less = [](const GmVec3& a, const GmVec3& b) { return a.x < b.x; };
    // std::unique removes only neighbours. Sorting by x is enough to bring the equal points of one
    // line together, as long as different lines start at different x.
    std::ranges::sort(points, less);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    EXPECT_EQ(points.size(), 40u);
}

TEST(DisplayProgress, ClampsProgressBetweenZeroAndOne)
{
    const CMwNodRef<CSceneToy> toy = NewToy(0x0A04F000);
    for (const auto& [given, stored] : { std::pair(1.5f, 1.f), { -0.2f, 0.f }, { 0.25f, 0.25f } }) {
        // The member table routes the write through SetProgress, which clamps it. A new toy has no
        // function yet, so nothing is applied to a shader.
        WriteMember(*toy, "Progress", given);
        EXPECT_EQ(Member<float>(*toy, "Progress"), stored);
    }
}
