#pragma once

#include "core/gm/gm.h"
#include "game/application/drova_sphere.h"
#include "game/asset_editors/packs/pack_requests.h"
#include "game/menus/dialog_answers.h"
#include "game/titles/pack_contents.h"

// The editor in which a player makes a pack: of a skin, of any files, or of a title with the files that its descriptor
// names. The pack is registered with the master server, and installed.
class CGameEditorPacks : public CMwNod {
    MW_CLASS(CGameEditorPacks, CMwNod)

    explicit CGameEditorPacks(CGameDrovaSphere& app);
    ~CGameEditorPacks() override;

    using FTitle = CMwNodRef<CGameDrovaTitle>;
    // The names of the editor's card, and of the grid in it that lists published packs. GetCardStyle chooses the grid's
    // cards.
    static constexpr const char *kCard = "FrameCreatePack", *kExistingPacksGrid = "GridCreditedPackagesGroups";
    static CFastString GetCardStyle(CMwNod* nod) { return nod ? "CreditedPackagesGroups" : ""; }
    // Runs the editor on `card`. Returns the title that the player wants to test. Returns null if the player leaves, or
    // if the master server does not tell which packs exist.
    CMwRoutineOf<FTitle> MenuCreatePack(CMwNodRef<CControlContainer> card);
    // Fetches the last pack of an installed title if its author has published it on another computer. Returns false if
    // this fails.
    std::function<CMwRoutineOf<bool>(CMwId title)> FetchLastPack;

private:
    enum class EAction { None, Leave, CreateNew, EditExisting, AddFile, Clear, Preview, ListContents, Create, Test };
    template <EAction Action> void Do() { m_Action = Action; }

    // The card with the editor's controls, and questions to the player and the master server: defined in
    // editor_packs.cpp.
    CControlBase* FindControl(const char* name) const;
    void InitCard();
    void ShowFrames(std::initializer_list<std::string_view> shown);
    void StartNewPack();
    void ResetPackInfo();
    CMwRoutineOf<bool> AskForExistingPacks(); // if this fails, tells the player why, and returns false
    void ShowExistingPacks();
    // Saves the description of a title. For any other pack, asks whether its changes may be lost, and returns false if
    // the player wants to go on editing.
    CMwRoutineOf<bool> SaveIfTitleElseConfirmLeave();

    // The edited title: defined in edit_title.cpp.
    bool GetIsTitlePack() const { return m_DescriptorFile && m_Contents.Desc.Id.IsAssigned(); }
    void LoadTitleDescription(CSystemFid& file);
    void SetTitleById(CMwId id);
    static CSystemFid* GetDescriptorFile(CMwId id); // null if `id` gives no name for a folder
    bool IsTitleNameFree(const CFastString& name, std::u16string_view typedName) const;
    CFastString FindFreeTitleName(std::u16string_view typedName) const;
    SResult UpdateTitleDescription();
    void UpdateAndReloadDescription();
    void PackInfo_EditTitle();
    void PackInfo_EditTitle_OnOk();
    void Title_ChooseBaseTitle();
    void ShowBaseTitle();
    void Title_OnOpenInExplorer();
    FTitle MakeTitle() const;
    CMwRoutine Preview();

    using FPath = CFastStringInt SDrovaTitleDesc::*;
    template <FPath Path, s32 FolderKind, u32 ClassId> void Choose() { AskForPath(Path, FolderKind, ClassId); }
    template <auto Path> void ClearPath() { (m_Contents.Desc.*Path).clear(); }
    void AskForPath(FPath field, s32 folderKind, u32 classId);
    void OpenDialogChooseName_Yes();
    void OpenDialogChooseFolder_Yes();
    void TitleMenu_ChooseDrovalinkName() {} // does nothing, because the player types the address

    // The contents: edit_contents.cpp
    void PackInfo_EditContents();
    void ClearContents();
    void Contents_OnClear();
    CMwRoutine AddFile();
    CMwRoutine ListContents(); // lists the contents, and finds what they depend on

    // A pack that was published before: existing_pack.cpp
    void EditExistingPack(const SExistingPack& pack);
    SExistingPack FindPublishedToReplace() const;
    CGamePacks::FPack ReadIfVersionOf(const SExistingPack& published, CSystemFid& file) const;
    CMwNodRef<CSystemFid> FindPackFile(const SExistingPack& published) const;
    void PreferFilesOnDisk();
    CMwRoutineOf<bool> ConfirmReplacePack(const SExistingPack& published, const class CPackFiles& files);

    // Making the pack: defined in create_pack.cpp.
    struct SDestination;
    static CFastStringInt GetFileName(const CFastStringInt& packName);
    CFastStringInt SaveTitleAndFindFault();
    SDestination FindDestination() const;
    bool CollectExistingFiles(const SDestination& destination, CPackFiles* files) const;
    SResult WritePack(const CFastString& publishedId, const SDestination& destination, const CPackFiles& files,
                      CSystemFid& target, SPackRegistration* registration) const;
    CMwRoutine DoCreatePack();

    const CMwNodLink<CGameDrovaSphere> m_App;
    const CMwNodRef<CGameDialogs> m_Dialogs;
    CMwNodLink<CControlContainer> m_Card;
    EAction m_Action = EAction::None;
    FExistingPacks m_Existing;
    bool m_AreExistingUpToDate = false;
    FPath m_PathField = nullptr; // the field of the title's description for which the user is choosing a path
    std::optional<CShownDialog> m_Question; // the dialog that a button has opened; closed with the editor

    CFastString ExistingPackId;           // the id of the published pack that the player has chosen to edit, or empty
    bool PackInfo_IsCreditedPack = false; // the four members about prices are for tools: no screen shows them
    u32 PackInfo_Price = 0, PackInfo_PriceIncluded = 0;
    u32 GetPriceTotal() const { return PackInfo_Price + PackInfo_PriceIncluded; }
    CFastStringInt Contents_Contents, Contents_IncludedContents, Title_BaseTitle;
    static constexpr std::u16string_view kIncomplete = u"$i$C40(Warning: Could not obtain all dependencies.)$z";
    GmColor TitleMenu_Color;
    CMwNodRef<CSystemFid> m_DescriptorFile;
    std::vector<CMwNodRef<CSystemFid>> m_PacksAside; // packs that the editor uninstalls, and installs again at its end
    STitleContents m_Contents;                       // the class table lists fields of m_Contents.Desc as members
    struct {
        SDrovaTitleDesc Desc;
        CPackContents Extra;
    } m_Stored;             // `m_Contents` as it was when the pack or the descriptor was last read or written
    CPackContents m_Needed; // the files that the contents depend on
    CPlugFilePack::SIncludedPacksHeaders m_IncludedPacks;
};
