/*
 * Builds the 3D model of a station for the start page. The kind of station decides which model
 * file is loaded, and the skin of the title is set up before loading. Afterwards the model is cut
 * down to the tree for the station's size and gets the hint as a text.
 */
#include "game/menu_pages/platform/station_model.h"

#include "game/current_game.h"
#include "game/resources.h"
#include "plug/font/font.h"
#include "plug/geometry/solid.h"
#include "system/archive_nod.h"

// If the model has a tree for each size, keeps the one for `size` and deletes the others.
static void KeepSize(CPlugSolid& solid, u32 size)
{
    constexpr const char* kSizes[] = { "Station1x1", "Station2x2", "Station3x3" };
    CPlugTree* const tree = solid.GetTree();
    // A model without exactly three child trees is taken to have no variants and stays as it is.
    if (!tree || tree->GetChilds().size() != std::size(kSizes)) return;
    // Goes through the names and not through the children, so deleting a child does not disturb
    // the loop. Index 0 stands for size 1.
    for (u32 i = 0; i < std::size(kSizes); ++i) {
        CPlugTree* const child = tree->FindById(CMwId(kSizes[i]));
        if (!child) continue;
        child->Flags.IsVisible = i + 1 == size;
        if (i + 1 != size) tree->DeleteChild(child);
    }
    // Comes after the deletions, so that the box is computed from the tree that is left.
    tree->UpdateBBox();
}

static void AddHint(CPlugSolid& solid, const CPlugFont& font, const CFastStringInt& hint)
{
    const CMwNodRef<CPlugTree> text = new CPlugTree;
    font.BuildTextOnce(text.Get(), hint, { .Size = { .Height = 0.05f } }, { 1, 1, 1, 1 });
    GmIso4 place;
    place.Transl.z = -0.03f; // the text stands in front of the station
    text->SetLocation(place);
    solid.AddChildTree(text.Get());
}

CMwNodRef<CPlugSolid> BuildStationModel(const CGameStation& station, const CGameDrovaTitle* title,
                                        const CFastStringInt& hint)
{
    CGameResources* const resources = CurrentGame().Resources.Get();
    if (!resources || !station.ProfileRecord) return {};
    constexpr u32 kServer = 3;
    // A fixed title wins over the server state: such a station gets the gold model even if its
    // state is kServer.
    CSystemFid* const file = (station.HasFixedTitle()                   ? resources->StationGoldFid
                              : station.ProfileRecord->State == kServer ? resources->StationServerFid
                                                                        : resources->StationBronzeFid)
                                 .Fid.Get();
    if (!file) return {};
    CSystemFidParameters look;
    if (resources->StationGameSkin && title && title->SkinnedBoxCase) title->SkinnedBoxCase->AddRemapParams(look);
    // Must exist before the file is loaded below. It is built from `look`, which is declared
    // earlier and therefore outlives it.
    const CSystemFidParameters::CPush dressed(look);
    const CMwNodRef<CPlugSolid> solid = CPlugSolid::CreateFromModel(CSystemArchiveNod::LoadNodFromFid(*file).Get());
    if (!solid) return {};
    // Sizes outside 1 to 3 become 1, as in GetStationPlace, so the model matches the cells the
    // station takes.
    KeepSize(*solid,
             station.ProfileRecord->Size >= 1 && station.ProfileRecord->Size <= 3 ? station.ProfileRecord->Size : 1);
    if (!hint.empty() && resources->InterfaceFont) AddHint(*solid, *resources->InterfaceFont, hint);
    return solid;
}
