/*
 * Lets the user choose a skin for each offered vehicle or character, and shows the choice in a 3D
 * preview. SelectVehicle builds the list of skins for one vehicle and ends in SelectSkin, which
 * records the choice and shows it; the grids and the shortcuts lead to these two methods.
 * m_CurrentVehicle is an index into m_Vehicles and may be out of range when there are no vehicles,
 * so it is checked before use. Update runs the shortcuts noted since the last frame before it
 * draws, so their effect shows at once.
 */
#include "game/asset_editors/skins/skin_chooser.h"

#include "control/lists/list_item.h"
#include "control/lookup.h"
#include "game/application/content/skins.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/skins/skin_archive.h"
#include "game/cards/grid_card.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "plug/skin/game_skin.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/scene3d.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameMenuSkinChooser) = {
    .ClassId = 0x0314E000,
    .Members = {
        VALUE(CScene3d*, SceneProfile, .Access = kRead, GET(GetScene)),
    },
};
// clang-format on

CGameMenuSkinChooser::CGameMenuSkinChooser(CGameCtnApp& app, const SMenuSceneContext& context, CControlContainer* card,
                                           const SOptions& options)
    : Preview(*app.MobilFactory, context, card), m_App(&app), m_Card(card), m_IsForPainter(options.IsForPainter)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    for (const SGameVehicleSkin& choice : options.ChosenSkins) {
        CGameCtnArticle* const article = catalog ? catalog->FindArticle(choice.Vehicle) : nullptr;
        const auto info = article ? app.MobilFactory->GetVehicleObjectInfo(article->Ident) : nullptr;
        // Vehicles that the catalog or the factory does not know are left out, so the entries of
        // m_Vehicles have both an article and an info.
        if (!info) continue;
        const bool isCurrent = info->Ident.Id == options.FirstShownVehicle.Id &&
                               info->Ident.Collection == options.FirstShownVehicle.Collection;
        // Taken before the vehicle is added, so the size is the index that it is about to get.
        if (isCurrent) m_CurrentVehicle = u32(m_Vehicles.size());
        m_Vehicles.push_back({ article, info, choice.Skin });
    }
    SetControlText(FindControlByName(card, "LabelMessage"), {});
    // With a single vehicle there is nothing to choose. GetVehicleGrid returns null in this case
    // too.
    SetControlVisible(FindControlByName(card, "FrameVehicles"), m_Vehicles.size() > 1);
    if (CGameControlGridCard* const grid = GetSkinGrid())
        grid->SetSelectCallback({ *this, &CGameMenuSkinChooser::OnSkinGridSelect });
    if (CGameControlGridCard* const grid = GetVehicleGrid()) {
        grid->SetSelectCallback({ *this, &CGameMenuSkinChooser::OnVehicleGridSelect });
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
        for (const SVehicle& vehicle : m_Vehicles) grid->AddNodToDisplay(vehicle.Info.Get(), false);
        grid->UpdateFromDatas();
    }
    // Must come last, because it fills the skin grid and marks the vehicle in the grid filled
    // above.
    SelectVehicle(m_CurrentVehicle);
}

CGameMenuSkinChooser::~CGameMenuSkinChooser()
{
    // The grids are emptied while m_Vehicles is still filled, because GetVehicleGrid finds its
    // grid only if there are at least two vehicles.
    for (CGameControlGridCard* const grid : { GetVehicleGrid(), GetSkinGrid() })
        if (grid) grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    Preview.Clear();
    m_Vehicles.clear();
    // Follows the release of the preview and the vehicles, so that these no longer hold on to
    // articles and skins when the unused ones are cleared away.
    CGameCtnArticle::PurgeAll();
    if (m_App) m_App->UpdatePacksAvailabilityAndUse(true);
}

// Chooses the look of a card by the class of its object: skins come as list items, vehicles as
// object infos.
CFastString CGameMenuSkinChooser::GetCardStyle(CMwNod* nod)
{
    if (nod && nod->IsKindOf(ClassIdOf<CControlListItem>)) return "Skin";
    const auto* const info = NodAs<CGameCtnObjectInfo>(nod);
    return info && IsVehicleType(info->ObjectInfoType) ? "Vehicle" : "Empty";
}

CGameControlGridCard* CGameMenuSkinChooser::FindGrid(const char* frame) const
{
    return FindNamed<CGameControlGridCard>(FindControlByName(m_Card.Get(), frame), "GridCards");
}

CGameControlGridCard* CGameMenuSkinChooser::GetVehicleGrid() const
{
    return m_Vehicles.size() > 1 ? FindGrid("FrameVehicles") : nullptr;
}

// Marks an item and turns to its page: with 6 items per page, item 7 is on page 1, counted from 0.
// With kNoPlace, only the mark changes. The max prevents a division by zero in a grid that has no
// room for items.
static void ShowSelected(CGameControlGridCard* grid, u32 index)
{
    if (!grid) return;
    grid->SetSelectedIndex(index);
    if (index != kNoPlace) grid->SetCurrentPage(index / std::max(grid->GetItemsPerPage(), 1u));
}

// Returns null if no vehicle is selected.
CGameCtnArticle* CGameMenuSkinChooser::GetArticle() const
{
    return m_CurrentVehicle < m_Vehicles.size() ? m_Vehicles[m_CurrentVehicle].Article.Get() : nullptr;
}

CSystemPackDesc* CGameMenuSkinChooser::GetSkin() const { return m_Skin.Get(); }

// Returns the choice for each vehicle, in the order of m_Vehicles, and not only for the one on
// show.
std::vector<SGameVehicleSkin> CGameMenuSkinChooser::GetChosenSkins() const
{
    std::vector<SGameVehicleSkin> chosenSkins;
    for (const SVehicle& vehicle : m_Vehicles) chosenSkins.push_back({ vehicle.Article->Ident, vehicle.ChosenSkin });
    return chosenSkins;
}

// Choosing a vehicle, and the skins for it.

void CGameMenuSkinChooser::SelectVehicle(u32 index)
{
    // The preview, m_Skin and the list let go of their skins first. If they still held them, the
    // call below could not release them.
    Preview.Clear();
    m_Skin = {};
    m_SkinItems.clear();
    m_CurrentVehicle = index;
    // releases skins that nothing shows any more, so that their files are read anew when they are shown again
    if (m_App) m_App->UpdatePacksAvailabilityAndUse(true);
    // An index out of range is allowed: the list stays empty, the grid is cleared, and nothing is
    // shown.
    if (index < m_Vehicles.size()) FillSkinItems();
    if (CGameControlGridCard* const grid = GetSkinGrid()) {
        grid->SetSelectedIndex(kNoPlace);
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
        grid->AddNodsToDisplay(m_SkinItems, true);
    }
    if (index >= m_Vehicles.size()) return;
    ShowSelected(GetVehicleGrid(), index);
    // FillSkinItems may have changed ChosenSkin, so it is read only now. It can still be null if
    // the list is empty.
    SelectSkin(m_Vehicles[index].ChosenSkin.Get());
    // Follows SelectSkin, which puts the model into the preview.
    Preview.AimCameraAtModel();
}

// Nod1 carries the skin, and the grid callback, StepSkin and GetSkinIndex rely on it. Nat1 is the
// place in the list, read after the item was added, hence the - 1.
void CGameMenuSkinChooser::AddSkin(CSystemPackDesc* skin, const CFastStringInt& name)
{
    CControlListItem& item = *m_SkinItems.emplace_back(new CControlListItem);
    item.Nod1 = skin;
    item.Nat1 = u32(m_SkinItems.size() - 1);
    item.StrInt1 = name;
}

// Fills m_SkinItems for the current vehicle, which must be in range, and makes sure that a skin is
// chosen if the list has one.
void CGameMenuSkinChooser::FillSkinItems()
{
    SVehicle& vehicle = m_Vehicles[m_CurrentVehicle];
    if (m_App) RefreshSkins(*m_App, *vehicle.Article);
    // A player keeps a skin whose file is gone, because the file may come back. The painter needs one that is there.
    if (m_IsForPainter && vehicle.ChosenSkin && IsSkinUnobtainable(*vehicle.ChosenSkin)) vehicle.ChosenSkin = {};
    const bool isCharacter = vehicle.Info->VisModel->IsKindOf(ClassIdOf<CPlugCharVisModel>);
    // For players, characters get their default skin as the first item, so it is also the one
    // chosen below if there was no choice.
    if (!m_IsForPainter && isCharacter) AddSkin(vehicle.Info->GetDefaultSkinPackDesc(), u">KyrelMan");
    const CPlugGameSkin* const rules = vehicle.Info->Skin.Get();
    for (u32 i = 0; i < vehicle.Article->SkinPackDescs.size(); ++i) {
        const CMwNodRef<CSystemPackDesc> skin = vehicle.Article->GetSkinOrDefault(i);
        // Players see only skins that pass the rules of the vehicle, or all if it has no rules.
        // The painter shows the others too.
        if (skin && (m_IsForPainter || !rules || CheckSkinFile(*rules, *skin)))
            AddSkin(skin.Get(), vehicle.Article->GetSkinName(i));
    }
    // Without an earlier choice, the first item is taken. It goes into the vehicle, from where
    // SelectVehicle reads it.
    if (!vehicle.ChosenSkin && !m_SkinItems.empty())
        vehicle.ChosenSkin = static_cast<CSystemPackDesc*>(m_SkinItems[0]->Nod1.Get());
}

void CGameMenuSkinChooser::OnVehicleGridSelect()
{
    const CGameControlGridCard* const grid = GetVehicleGrid();
    const u32 index = grid ? grid->GetFocusedItemIndex() : kNoPlace;
    // A missing grid gives kNoPlace, which fails the first check. The vehicle on show is skipped,
    // because selecting it again would build its list and preview anew.
    if (index < m_Vehicles.size() && index != m_CurrentVehicle) SelectVehicle(index);
}

// Skins.

u32 CGameMenuSkinChooser::GetSkinIndex() const
{
    // Compares the skins themselves, not their names. The result is kNoPlace if the shown skin is
    // not in the list, as with a kept skin whose file is gone.
    const auto found = std::ranges::find_if(m_SkinItems, [&](const auto& item) { return item->Nod1 == m_Skin.Get(); });
    return found == m_SkinItems.end() ? kNoPlace : u32(found - m_SkinItems.begin());
}

// Stores the skin as the one on show and as the choice for this vehicle, so that it is still
// chosen after a visit to another vehicle. It also runs for a skin that is already selected, which
// reloads the preview.
void CGameMenuSkinChooser::SelectSkin(CSystemPackDesc* skin)
{
    if (m_CurrentVehicle >= m_Vehicles.size()) return;
    SVehicle& vehicle = m_Vehicles[m_CurrentVehicle];
    m_Skin = vehicle.ChosenSkin = skin;
    // GetSkinIndex looks for m_Skin, so m_Skin must be set before.
    ShowSelected(GetSkinGrid(), GetSkinIndex());
    Preview.Show(*vehicle.Info, skin);
    SetControlVisible(FindControlByName(m_Card.Get(), "CardApplyAll"),
                      !m_IsForPainter && IsAlsoOfferedToOtherVehicles(skin));
}

void CGameMenuSkinChooser::OnSkinGridSelect()
{
    const CGameControlGridCard* const grid = GetSkinGrid();
    const u32 index = grid ? grid->GetFocusedItemIndex() : kNoPlace;
    if (index < m_SkinItems.size()) SelectSkin(static_cast<CSystemPackDesc*>(m_SkinItems[index]->Nod1.Get()));
}

static bool IsOffered(const CGameCtnArticle& article, const CSystemPackDesc* skin)
{
    // No skin at all counts as not offered, so the button for all vehicles stays hidden then.
    return skin && article.IndexOfSkin(skin) != CGameCtnArticle::kNoSkin;
}

bool CGameMenuSkinChooser::IsAlsoOfferedToOtherVehicles(const CSystemPackDesc* skin) const
{
    return std::ranges::any_of(m_Vehicles, [&](const SVehicle& vehicle) {
        // The current vehicle is told apart by its address in m_Vehicles, so m_CurrentVehicle must
        // be in range here. SelectSkin checks this first.
        return &vehicle != &m_Vehicles[m_CurrentVehicle] && IsOffered(*vehicle.Article, skin);
    });
}

// Changes only the stored choices. Vehicles that are not offered this skin keep theirs, and the
// preview stays as it is.
void CGameMenuSkinChooser::ApplySkinToAll()
{
    for (SVehicle& vehicle : m_Vehicles)
        if (IsOffered(*vehicle.Article, m_Skin.Get())) vehicle.ChosenSkin = m_Skin;
}

// Returns an empty text if there is nothing to report. A draft whose archive cannot be opened gets
// the same message as one without pictures.
CFastStringInt CGameMenuSkinChooser::CheckSkinArchive(CSystemPackDesc* skin)
{
    CSystemFid* const file = skin ? skin->GetFid() : nullptr;
    if (!file || !IsSkinDraft(*file) || HasTgaPictures(*file)) return {};
    return Translated(u"Error. Skin starts with '#' but has no tga.");
}

// What happens in each frame.

void CGameMenuSkinChooser::Update(u32 timeMs)
{
    // Comes first, because a shortcut may change the settings that are read below, or replace the
    // model that Preview.Update moves.
    RunPressedShortcuts();
    // In debug mode, artists see the body that the skin has for the chosen quality, even if it is beyond the limits of
    // this quality.
    if (std::exchange(CPlugVehicleVisModel::s_WantsExactQuality, Preview.Settings.Debug) != Preview.Settings.Debug)
        SelectVehicle(m_CurrentVehicle);
    // The help is put together only while it is switched on. An empty text stands for no help.
    Preview.Update(timeMs, Preview.Settings.KeysHelp ? GetHelp() : CFastStringInt());
    const CFastStringInt name =
        m_CurrentVehicle < m_Vehicles.size() ? m_Vehicles[m_CurrentVehicle].Info->Name : CFastStringInt();
    const CFastStringInt text = Preview.GetText();
    CControlBase* const label = FindControlByName(m_Card.Get(), "LabelMessage");
    // For characters, the text of the preview starts on a line of its own. For vehicles, it
    // follows the name directly.
    SetControlText(label, Preview.GetCharacter() ? name + u"\r\n" + text : name + text);
    SetControlVisible(label, true);
}
