#pragma once

#include "game/cards/grid_card.h"
#include "game/map/catalog/article.h"
#include "game/menus/menus_part.h"

#include <functional>

// Lets the player pick one of the skins of an article, or add one from the web. While a skin is edited, the player can
// also name its file, and remove skins.
class CSkinDialog : public CGameMenusPart {
    MW_PART(CSkinDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Article = {}, m_EditedSkinToSave = {}, m_Preview = {}; }

    struct SQuestion {
        CMwNodRef<CGameCtnArticle> Article;
        // The checksum of the skin that is selected at first, unless `EditedSkinToSave` is set. Zeros stand for the
        // default skin, and no value for the article's current skin.
        std::optional<SSha256> SelectedSkin = {};
        CMwNodRef<CSystemPackDesc> EditedSkinToSave = {}; // if set, the player chooses a file for this skin
        bool AllowsAdd = true;
        // Whether to save the skin as DDS; the player can change this only if it has a value.
        std::optional<bool> SavesAsDds = {};
        // Shows the skin that has the index `skin` in the article's `SkinPackDescs`, or the default skin for kNoSkin.
        // Called when the dialog opens, when the selection or the list of skins changes, and with the former skin if
        // the player cancels.
        std::function<void(u32 skin)> Preview = {};
        // Returns true for extensions of files that the player may add. Without this function, all files may be added.
        std::function<bool(std::u16string_view extension)> AcceptsExtension = {};
    };
    struct SChoice {
        bool IsCancelled = true;
        u32 Skin = CGameCtnArticle::kNoSkin;
        // the file for the edited skin; it may exist already, and be replaced
        CMwNodRef<CSystemFid> EditedSkinFile = {};
        bool SavesAsDds = false;
    };
    static CMwRoutineOf<SChoice> DialogChooseSkin(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    CGameMenuFrame* SetUp(const SQuestion& question);
    void FillGrid(bool addsDefault);
    void OnPick();
    void ShowSelection();
    const CSystemPackDesc& GetSkinForFileName() const;
    CMwRoutineOf<CMwNodRef<CSystemFid>> ConfirmFile();
    CMwRoutine AddSkinFromWeb(std::function<bool(std::u16string_view)> acceptsExtension);
    CGameControlGridCard* FindGrid() const;

    u32 DialogChooseSkin_SelectIndex = CGameCtnArticle::kNoSkin;
    CFastStringInt DialogChooseSkin_Name;
    bool DialogChooseSkin_SaveAsDds = false;
    CMwNodRef<CGameCtnArticle> m_Article;
    CMwNodRef<CSystemPackDesc> m_EditedSkinToSave;
    std::function<void(u32 skin)> m_Preview;
};
