#pragma once

#include "game/asset_editors/skins/skin_chooser.h"
#include "game/menus/menu_input.h"
#include "game/menus/menus_part.h"

class CGameCtnPainter;

// The pages on which the player chooses skins for vehicles, and paints one. The pages are opened from the page of the
// editors or from that of the profile, and lead back there.
class CSkinPages : public CGameMenusPart, private SGameMenuInputWatcher {
    MW_PART(CSkinPages, CGameCtnMenus)
    explicit CSkinPages(CGameCtnMenus& menus);
    ~CSkinPages() override;

    static CMwRoutine MenuSkinEditor(CMwNodRef<CGameCtnMenus> menus);
    static CMwRoutine MenuProfile_ChooseSkin(CMwNodRef<CGameCtnMenus> menus);

    bool HoldsUnsavedSkin() const;
    CGameMenuSkinChooser* GetChooser() const { return m_Chooser.Get(); } // null unless the player is choosing a skin

private:
    void MenuSkinChooser();
    void MenuSkinChooser_OnPaint();
    void MenuSkinChooser_OnApplyAll();
    void MenuSkinChooser_OnBack();
    void MenuPaintVehicle(CGameCtnArticle& article, CSystemPackDesc& skin);
    void MenuPaintVehicle_OnBackConfirm();
    void MenuPaintVehicle_OnBack();
    void StayAndDropPendingActions();

    static CMwRoutine Run(CMwNodRef<CGameCtnMenus> menus, bool isOpenedFromProfile);
    void CloseChooser();
    void StoreInProfile() const;
    bool OnInputBefore(const SInputValue& event) override;
    bool OnInputAfter(const SInputValue& event) override;

    bool m_IsOpenedFromProfile = false;
    std::vector<SGameVehicleSkin> m_ChosenSkins;
    SGameCtnIdentifier m_FirstShownVehicle; // the vehicle that the chooser shows first
    CMwNodRef<CGameMenuSkinChooser> m_Chooser;
    CMwNodRef<CGameCtnPainter> m_Painter;
    CFastStringInt m_Message; // the message that `Run` shows next; empty: none
};
