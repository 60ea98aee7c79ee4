/*
 * Runs the pages for choosing vehicle skins and for painting one. A routine gathers the title's
 * vehicles with their known skins, opens the chooser and then keeps going for as long as a chooser
 * or a painter exists. The button actions switch between the two by creating one object and
 * dropping the other. The choices survive these switches in `m_ChosenSkins`, which is read from a
 * chooser before it closes and given to the next one. Leaving drops both objects, which ends the
 * routine.
 */
#include "game/menu_pages/platform/skin_pages.h"

#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/pending_actions.h"
#include "game/application/translated.h"
#include "game/asset_editors/painter/painter.h"
#include "game/dialogs/editing/menu_background.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection_header.h"
#include "game/menu_pages/editing/editors_page.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/own_content.h"
#include "game/profile/profile.h"
#include "game/titles/title.h"
#include "input/desc.h"
#include "system/packs/pack_manager.h"
#include "system/read_header_chunk.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CSkinPages, MenusPart<CSkinPages>) = { 0x700, {
    MENU_RESULT(MenuProfile_ChooseSkin, ChooseSkins),
    ACTION(MenuSkinChooser_OnPaint),
    ACTION(MenuSkinChooser_OnApplyAll),
    ACTION(MenuSkinChooser_OnBack),
    ACTION(MenuPaintVehicle_OnBackConfirm),
    ACTION(MenuPaintVehicle_OnBack),
} };
// clang-format on

CSkinPages::CSkinPages(CGameCtnMenus& menus) : CGameMenusPart(menus) {}
// Withdraws this object as the watcher of input, so that `s_Current` does not point to a destroyed
// part.
CSkinPages::~CSkinPages() { CloseChooser(); }

// Returns the vehicles for maps that name none: the title's own one, or else those of the title's environments.
static std::vector<SGameCtnIdentifier> GetTitleVehicles()
{
    const CGameDrovaTitle* const title = CurrentGame().Title.Get();
    if (!title) return {};
    if (CurrentGame().DefaultVehicle.Id.IsAssigned()) return { CurrentGame().DefaultVehicle };
    std::vector<SGameCtnIdentifier> vehicles;
    for (const CGameDrovaTitle::FileRef& collection : title->CollectionFids) {
        SGameCtnCollectionHeader header;
        if (CSystemFid* const file = collection.Fid.Get()) ReadHeaderChunk(*file, 0x03033001, header);
        // Environments may share a vehicle. It is kept once, at the place of the first environment
        // that names it.
        if (std::ranges::find(vehicles, header.Vehicle) == vehicles.end()) vehicles.push_back(header.Vehicle);
    }
    return vehicles;
}

static std::vector<SGameVehicleSkin> GetSkinsOfProfile(const SGameCtnIdentifier& vehicle)
{
    std::vector<SGameVehicleSkin> skins;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return skins;
    // Only the id and the collection of a model are compared. If the profile has several matching
    // entries, the result has a skin for each of them.
    for (const auto& each : profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->Vehicles)
        if (each.Model.Id == vehicle.Id && each.Model.Collection == vehicle.Collection)
            skins.push_back({ each.Model, GetOrCreateOwnPackDesc(each.Skin.Checksum, each.Skin.Name) });
    return skins;
}

CMwRoutine CSkinPages::MenuSkinEditor(CMwNodRef<CGameCtnMenus> menus) { return Run(std::move(menus), false); }
CMwRoutine CSkinPages::MenuProfile_ChooseSkin(CMwNodRef<CGameCtnMenus> menus) { return Run(std::move(menus), true); }

CMwRoutine CSkinPages::Run(CMwNodRef<CGameCtnMenus> menus, bool isOpenedFromProfile)
{
    // The reference stays valid across the waits below because the routine holds `menus` by value.
    auto& self = menus->Part<CSkinPages>();
    {
        // The message stays up until the end of this block, by which time the chooser has been
        // built.
        const CShownDialog waiting(*menus->BasicDialogs,
                                   menus->BasicDialogs->DoMessage(Translated(u"Please wait..."), {}));
        // Gives the message a frame in which to appear. The rest of the block runs without another
        // wait, so nothing would be drawn until it is done.
        co_await NextFrame();
        menus->CurrentPage = isOpenedFromProfile ? EMenuPage::ProfileSkins : EMenuPage::SkinEditor;
        const std::vector<SGameCtnIdentifier> vehicles = GetTitleVehicles();
        self.m_IsOpenedFromProfile = isOpenedFromProfile;
        self.m_FirstShownVehicle = vehicles.empty() ? SGameCtnIdentifier() : vehicles[0];
        self.m_ChosenSkins.clear();
        for (const SGameCtnIdentifier& vehicle : vehicles) {
            // Each vehicle ends up with at least one entry. If the first of two vehicles has a
            // stored skin and the second has none, the list holds that skin and then the second
            // vehicle without a skin. From the editor, the profile is not asked, so all entries
            // start without one.
            const auto known = isOpenedFromProfile ? GetSkinsOfProfile(vehicle) : std::vector<SGameVehicleSkin>();
            self.m_ChosenSkins.insert(self.m_ChosenSkins.end(), known.begin(), known.end());
            if (known.empty()) self.m_ChosenSkins.push_back({ vehicle });
        }
        menus->MenuResult = EMenuResult::None;
        self.MenuSkinChooser();
    }
    // Cleans up however the routine ends, also when it is destroyed during a wait. `menus` is a
    // parameter and is released after the local variables, so `Pages` is still valid here.
    const struct SEnd {
        ~SEnd()
        {
            Pages.CloseChooser();
            Pages.m_Painter = nullptr;
        }
        CSkinPages& Pages;
    } end{ self };
    // If the page could not be shown, `MenuSkinChooser` has already gone back and dropped both
    // objects, and the loop does not start.
    for (; self.m_Chooser || self.m_Painter; co_await NextFrame()) {
        if (self.m_Chooser) self.m_Chooser->Update(MwGetTime(EMwClock::Computer));
        // A message of the chooser is fetched only when none is waiting, so it cannot overwrite
        // one left by `MenuPaintVehicle`.
        if (self.m_Chooser && self.m_Message.empty()) self.m_Message = self.m_Chooser->TakeMessage();
        // The exchange empties `m_Message` before the wait, so the message is shown once and one
        // that is set meanwhile is kept.
        if (!self.m_Message.empty()) co_await ShowMessage(menus->BasicDialogs, std::exchange(self.m_Message, {}));
        // The chooser is tested again because it may have closed during the wait above. Only the
        // chooser gives way to pending work by itself; the painter may hold unsaved changes.
        if (self.m_Chooser && HasPendingWork(*menus->App)) self.MenuSkinChooser_OnBack();
    }
}

// Choosing a skin.

void CSkinPages::MenuSkinChooser()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameVehicleProfile");
    if (!frame || !Menus.App) return MenuSkinChooser_OnBack();
    if (m_IsOpenedFromProfile)
        Menus.SetupCardHeader(frame, Translated(u"Profile"), Translated(u"Vehicles"), "Profile");
    else
        Menus.SetupCardHeader(frame, Translated(u"Editor"), Translated(u"Paint"), "Editor");
    // Painting is offered only when coming from the editors. From the profile the player just
    // chooses.
    const bool canPaint = !m_IsOpenedFromProfile && Menus.Part<CEditorsPage>().HasSkinEditor;
    BindMenuControls(Menus, frame,
                     { { "CardPaint", "MenuSkinChooser_OnPaint", { .IsHidden = !canPaint } },
                       { "CardApplyAll", "MenuSkinChooser_OnApplyAll" },
                       { "CardBack", "MenuSkinChooser_OnBack" } });
    for (const char* grids : { "FrameVehicles", "FrameSkins" })
        SetUpPageGrid(FindNamed<CGameControlGridCard>(FindControlByName(frame, grids), "GridCards"),
                      CGameMenuSkinChooser::GetCardStyle);
    const SMenuSceneContext context = { .Viewport = Menus.App->Viewport,
                                        .HideBackground = [&menus = Menus](bool isHidden) {
                                            menus.Part<CMenuBackground>().HideOrUndoHide(isHidden);
                                        } };
    // After painting, `m_FirstShownVehicle` is the vehicle that was painted, so the player returns
    // to where they left the chooser.
    m_Chooser = new CGameMenuSkinChooser(*Menus.App, context, frame,
                                         { .ChosenSkins = m_ChosenSkins,
                                           .FirstShownVehicle = m_FirstShownVehicle,
                                           .IsForPainter = !m_IsOpenedFromProfile });
    // From here on, input reaches `OnInputBefore` and `OnInputAfter`, until `CloseChooser`
    // withdraws the watcher.
    WatchedMenu = Menus.Menus.Get();
    s_Current = this;
    Menus.ShowPageFrame(frame);
    SetControlVisible(FindControlByName(frame, "QuadBg"), false); // the chooser shows a copy of it behind the vehicle
}

void CSkinPages::CloseChooser()
{
    // Another watcher may have registered since, and its registration must stay.
    if (s_Current == this) s_Current = nullptr;
    m_Chooser = nullptr;
}

// The chooser gets keys before the page does, for its shortcuts. The chooser gets other events only if the page has not
// used them, so that a click on a card does not also move the camera of the preview behind the card.
bool CSkinPages::OnInputBefore(const SInputValue& event)
{
    // The tests on `_TextChar` here and in `OnInputAfter` are opposites, so the chooser does not
    // get the same event in both calls.
    return event.Input == Input("_TextChar") && m_Chooser && m_Chooser->OnInputEvent(event);
}
bool CSkinPages::OnInputAfter(const SInputValue& event)
{
    return event.Input != Input("_TextChar") && m_Chooser && m_Chooser->OnInputEvent(event);
}

void CSkinPages::MenuSkinChooser_OnApplyAll()
{
    if (m_Chooser) m_Chooser->ApplySkinToAll();
}

void CSkinPages::MenuSkinChooser_OnBack()
{
    // The choices must be read before `CloseChooser` drops their owner. `StoreInProfile` then
    // works on `m_ChosenSkins` and no longer on the chooser.
    if (m_Chooser) m_ChosenSkins = m_Chooser->GetChosenSkins();
    if (m_Chooser && m_IsOpenedFromProfile) StoreInProfile();
    CloseChooser();
    m_Painter = nullptr; // the painter may still be open if a link has led here
    Menus.RunAction(m_IsOpenedFromProfile ? "MenuProfile_Launch" : "MenuEditors");
}

void CSkinPages::StoreInProfile() const
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return;
    // An entry without a skin leaves the profile's setting for that vehicle as it is. If a vehicle
    // has several entries, the last one with a skin wins.
    for (const auto& [vehicle, skin] : m_ChosenSkins)
        if (skin)
            profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(vehicle).Skin = { skin->Name,
                                                                                                   skin->Checksum };
    Menus.App->SaveCurrentProfile();
}

// The painter.

void CSkinPages::MenuSkinChooser_OnPaint()
{
    // Holds its own reference, as does `article` below, because the chooser is closed before the
    // painter takes both over.
    const CMwNodRef<CSystemPackDesc> skin = m_Chooser ? m_Chooser->GetSkin() : nullptr;
    if (!skin) return;
    // An empty text means that the archive can be painted. Otherwise the chooser stays open behind
    // the message.
    const CFastStringInt fault = CGameMenuSkinChooser::CheckSkinArchive(skin.Get());
    if (!fault.empty()) {
        Menus.BasicDialogs->DoMessage(fault, u"OK");
        return;
    }
    const CMwNodRef<CGameCtnArticle> article = m_Chooser->GetArticle();
    m_ChosenSkins = m_Chooser->GetChosenSkins();
    // `MenuPaintVehicle_OnBack` uses this to find the entry that the painted skin belongs to.
    m_FirstShownVehicle = article->Ident;
    CloseChooser();
    // Creates the painter, or the chooser again, in this same call, so the loop in `Run` does not
    // find both missing and end.
    MenuPaintVehicle(*article, *skin);
}

void CSkinPages::MenuPaintVehicle(CGameCtnArticle& article, CSystemPackDesc& skin)
{
    CGameMenuFrame* const frame = Menus.FindPage("FramePaintVehicle");
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame, { { "ButtonBack", "MenuPaintVehicle_OnBackConfirm" } });
    m_Painter = new CGameCtnPainter;
    // If the page is missing or the painter does not start, the painter is dropped and the chooser
    // comes back. The reason is left in `m_Message`, which `Run` shows on its next pass.
    if (frame && m_Painter->Start(Menus, *frame, article, skin)) return Menus.ShowPageFrame(frame);
    m_Painter = nullptr;
    m_Message =
        Translated(u"Your graphic card has not enough memory to run the painter.\nPlease try to launch the game "
                   u"in fullscreen, with a small resolution, no antialiasing and a 16b color buffer.");
    MenuSkinChooser();
}

bool CSkinPages::HoldsUnsavedSkin() const { return m_Painter && m_Painter->IsModified(); }

void CSkinPages::MenuPaintVehicle_OnBackConfirm()
{
    if (!HoldsUnsavedSkin()) return MenuPaintVehicle_OnBack();
    // The answer arrives later through one of the two callbacks. Staying also drops pending
    // actions, since they would otherwise go on waiting although the player has decided to stay.
    DoAskConsent(*Menus.BasicDialogs,
                 { .Message = Translated(u"You have modified this skin.\nDo you really want to exit without saving?"),
                   .OnYes = { *this, &CSkinPages::MenuPaintVehicle_OnBack },
                   .OnNo = { *this, &CSkinPages::StayAndDropPendingActions } });
}

void CSkinPages::StayAndDropPendingActions() { DropPendingActions(*Menus.App); }

// Shows the chooser again, with the painted skin, which may have been saved as a new one.
void CSkinPages::MenuPaintVehicle_OnBack()
{
    // The painter may already be gone when the action arrives, for instance after
    // `MenuSkinChooser_OnBack` has dropped it.
    if (!m_Painter) return;
    // The skin must be fetched before the painter is stopped and released.
    const CMwNodRef<CSystemPackDesc> skin = m_Painter->GetSkin();
    m_Painter->Stop();
    m_Painter = nullptr;
    // Replaces the first entry for the painted vehicle, so that the new chooser starts with the
    // painted skin instead of the earlier choice.
    const auto choice = std::ranges::find(m_ChosenSkins, m_FirstShownVehicle, &SGameVehicleSkin::Vehicle);
    if (choice != m_ChosenSkins.end())
        choice->Skin = skin;
    else
        m_ChosenSkins.push_back({ m_FirstShownVehicle, skin });
    MenuSkinChooser();
}
