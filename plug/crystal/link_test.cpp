#include "tests/crystals.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

// Two unit squares, with a gap of 0.5 between the right side of the first and the left side of the second.
struct CrystalLink : testing::Test {
    CrystalLink()
    {
        BuildGrid(Own, 1, 1);
        BuildGrid(*Other, 1, 1);
        Link.SetVertices(std::array{ Own.Vertices.GetById(1), Own.Vertices.GetById(3) });
        Partner.SetVertices(std::array{ Other->Vertices.GetById(0), Other->Vertices.GetById(2) });
        for (CCrystalLink* link : { &Link, &Partner })
            for (const CCrystalVertex* vertex : link->LinkVertices) link->SavedPositions.push_back(vertex->Position);
        Link.Transform.Transl.x = 1.5f;
        Partner.Transform.Transl.x = -1.5f;
        Link.SetPartner(&Partner);
        Link.IsEnabled = true;
    }

    // Joins the vertices of the link. Returns the x of the first linked vertex in each of the two crystals.
    GmVec2 Join()
    {
        Link.MakeVertexPairsMeet();
        return { Link.LinkVertices[0]->Position.x, Partner.LinkVertices[0]->Position.x };
    }

    CCrystal Own;
    std::unique_ptr<CCrystal> Other = std::make_unique<CCrystal>();
    CCrystalLink &Link = *Own.AddLink(), &Partner = *Other->AddLink();
};

TEST_F(CrystalLink, VerticesOfCurvedFacesMoveToThoseOfFlatFaces)
{
    EXPECT_EQ(Join(), GmVec2(1.25f, -0.25f));
    Own.MakeFacesCurved(Own.Faces.GetAll());
    EXPECT_EQ(Join(), GmVec2(1.5f, 0));
    Own.MakeFacesFlat(Own.Faces.GetAll());
    Other->MakeFacesCurved(Other->Faces.GetAll());
    EXPECT_EQ(Join(), GmVec2(1, -0.5f));

    Link.MirrorFrame.emplace();
    Link.MirrorFrame->SetRotYQuarterTurns(1);
    Link.MirrorFrame->Transl.x = 1.1f;
    EXPECT_NEARLY(Join(), GmVec2(1.1f, -0.4f));
    Link.Disable();
    EXPECT_EQ(Join().x, 1);
}

TEST_F(CrystalLink, FlatFaceOfThePartnerKeepsTheSeamStraight)
{
    // The link's partner has a flat face at the seam, so the seam must stay straight.
    Own.MakeFacesCurved(Own.Faces.GetAll());
    CCrystalEdge& seam = *EdgeBetween(Own, 1, 3);
    for (u32 frame = 0; frame < 3; ++frame) {
        Own.MarkDirty();
        Own.Update();
        EXPECT_TRUE(seam.IsStraight);
        ASSERT_EQ(CheckInvariants(Own), "");
        EXPECT_EQ(CountElements(Own), (FElementCounts{ 4, 4, 1 }));
        EXPECT_EQ(Own.Vertices.GetNextId(), 4u);
    }

    Other.reset();
    EXPECT_FALSE(Link.IsActive());
    Own.MarkDirty();
    Own.Update();
    EXPECT_FALSE(seam.IsStraight);
}

TEST_F(CrystalLink, VerticesStayInPairsWhenOneIsDeleted)
{
    Own.DeleteFace(Own.Faces.GetById(0));
    Own.DeleteEdge(EdgeBetween(Own, 0, 1));
    Own.DeleteEdge(EdgeBetween(Own, 1, 3));
    EXPECT_EQ(Link.LinkVertices, std::vector{ Own.Vertices.GetById(3) });
    EXPECT_EQ(Partner.LinkVertices, std::vector{ Other->Vertices.GetById(2) });
    EXPECT_EQ(Join(), GmVec2(1.5f, 0)) << "a loose vertex gives way";
    EXPECT_EQ(Link.LinkVertices[0]->Position.y, 1);
}
