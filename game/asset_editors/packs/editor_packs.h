#pragma once

#include "core/gm/gm.h"
#include "game/application/drova_sphere.h"
#include "game/asset_editors/packs/pack_requests.h"
#include "game/menus/dialog_answers.h"
#include "game/titles/pack_contents.h"

// Where a player makes a pack of his files: a skin, whatever he has, or a title with all that its descriptor names. The
// pack is registered with the master server, and installed.
class CGameEditorPacks : public CMwNod {
    MW_CLASS(CGameEditorPacks, CMwNod)

    explicit CGameEditorPacks(CGameDrovaSphere& app);
    ~CGameEditorPacks() override;

    using FTitle = CMwNodRef<CGameDrovaTitle>;
    // The title that the player wants to try; null when he leaves. In the card is the grid, set up for GetCardStyle.
    static constexpr const char *kCard = "FrameCreatePack", *kGrid = "GridCreditedPackagesGroups";
    static CFastString GetCardStyle(CMwNod* nod) { return nod ? "CreditedPackagesGroups" : ""; }
    CMwRoutineOf<FTitle> MenuCreatePack(CMwNodRef<CControlContainer> card);
    // Fetches the pack of a title as its author published it last, perhaps on another computer. Returns false if it
    // could not be fetched.
    std::function<CMwRoutineOf<bool>(CMwId title)> FetchLast;

private:
    enum class EAction { None, Leave, CreateNew, EditExisting, AddFile, Preview, ListContents, Create, Test };
    template <EAction Action> void Do() { m_Action = Action; }

    // The card.
    CControlBase* FindControl(const char* name) const;
    void ShowCard();
    void ShowFrames(std::initializer_list<std::string_view> shown);
    void StartNewPack();
    void ResetPackInfo();
    CMwRoutineOf<bool> AskForExistingPacks(); // false: the player was told why there is no answer
    void ShowExistingPacks();
    CMwRoutineOf<bool> MayLeavePack(); // before another card is shown

    // The title: edit_title.cpp
    bool GetIsTitlePack() const { return m_TitleFile && m_Contents.Desc.Id.IsAssigned(); }
    void LoadTitleDescription(CSystemFid& file);
    void SetTitleById(CMwId id);
    static CSystemFid* GetTitleFile(CMwId id); // null for a name that no folder can have
    bool IsTitleNameFree(const CFastString& name, std::u16string_view text) const;
    CFastString FindFreeTitleName(std::u16string_view text) const;
    bool UpdateTitleDescription();
    void GatherTitleContents();
    void PackInfo_EditTitle();
    void PackInfo_EditTitle_OnOk();
    void Title_ChooseBaseTitle();
    void ShowBaseTitle();
    void Title_OnOpenInExplorer();
    FTitle MakeTitle() const;
    CMwRoutine Preview();

    using FPath = CFastStringInt SDrovaTitleDesc::*;
    template <FPath Path, s32 Kind, u32 ClassId> void Choose() { AskForPath(Path, Kind, ClassId); }
    template <auto Path> void ClearPath() { (m_Contents.Desc.*Path).clear(); }
    void AskForPath(FPath path, s32 kind, u32 classId);
    void OpenDialogChooseName_Yes();
    void OpenDialogChooseFolder_Yes();
    void TitleMenu_ChooseDrovalinkName() {} // it is typed

    // The contents: edit_contents.cpp
    void PackInfo_EditContents();
    void ClearContents();
    void Contents_OnClear();
    CMwRoutine AddFile();
    CMwRoutine ListContents(); // with what they need besides

    // A pack that was published before: existing_pack.cpp
    void EditExistingPack(const SExistingPack& pack);
    SExistingPack FindPublished() const;
    CGamePacks::FPack ReadVersion(const SExistingPack& published, CSystemFid& file) const;
    CMwNodRef<CSystemFid> FindPackFile(const SExistingPack& published) const;
    void LookAtDiskFirst();
    CMwRoutineOf<bool> MayReplace(const SExistingPack& published, const class CPackFiles& files);

    // The pack: create_pack.cpp
    struct SPlace;
    static CFastStringInt GetFileName(const CFastStringInt& packName);
    const char16_t* FindFault();
    SPlace FindPlace() const;
    bool CollectFiles(const SPlace& place, CPackFiles* files) const;
    std::optional<SPackRegistration> WritePack(const SPlace& place, const CPackFiles& files, CSystemFid& target) const;
    CMwRoutine DoCreatePack();

    const CMwNodLink<CGameDrovaSphere> m_App;
    const CMwNodRef<CGameDialogs> m_Dialogs;
    CMwNodLink<CControlContainer> m_Card;
    EAction m_Action = EAction::None;
    FExistingPacks m_Existing;
    bool m_AreExistingKnown = false;        // as the master server has them now
    FPath m_ChosenPath = nullptr;           // that a dialog is open for
    std::optional<CShownDialog> m_Question; // of a button: it goes with the editor

    CFastString ExistingPackId;           // that the new one takes the place of
    bool PackInfo_IsCreditedPack = false; // these four are for tools: no screen shows a price
    u32 PackInfo_Price = 0, PackInfo_PriceIncluded = 0;
    u32 GetPriceTotal() const { return PackInfo_Price + PackInfo_PriceIncluded; }
    CFastStringInt Contents_Contents, Contents_IncludedContents, Title_BaseTitle;
    static constexpr std::u16string_view kIncomplete = u"$i$C40(Warning: Could not obtain all dependencies.)$z";
    GmColor TitleMenu_Color;
    CMwNodRef<CSystemFid> m_TitleFile;
    std::vector<CMwNodRef<CSystemFid>> m_PacksAside; // until he leaves
    STitleContents m_Contents;                       // the members show its descriptor
    struct {
        SDrovaTitleDesc Desc;
        CPackContents Files;
    } m_Stored;             // of these, when the pack or the title's file was last read or written
    CPackContents m_Needed; // that the contents depend on
    CPlugFilePack::SIncludedPacksHeaders m_IncludedPacks;
};
