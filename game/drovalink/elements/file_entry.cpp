/*
 * Turns the text entry into a read-only field that opens a file dialog when activated. The
 * constructor fixes the folder and the file classes from the attributes, OpenFileChooser passes
 * them to the dialog, and OnFileChoosen stores the result when the dialog is validated.
 * FullFileName is what a link sends, while Value holds only the name shown to the user.
 */
#include "game/drovalink/elements/file_entry.h"

#include "control/entry.h"
#include "core/text/i18n.h"
#include "game/current_game.h"
#include "game/menus/dialogs.h"
#include "game/user_folders.h"
#include "system/paths.h"

// clang-format off
MW_CLASS_TABLE(CGameDrovalinkFileEntry) = {
    .ClassId = 0x030E8000,
    .MemberTags = kForScripts,
    .Members = {
        ACTION(OnFileChoosen, .Tags = kForTools),
        FIELD(FullFileName, .Access = kRead),
    },
};
// clang-format on

// Returns which of the user's folders `path` names. Returns kRoots, which stands for all of them, if it names none.
static s32 FindFolderKind(const CFastStringInt& path)
{
    const s32 kind = UserFolders().FindKindOfPath(PathSanitize(path, kPathFolder | kPathSeparators), true);
    // An empty path is tested apart, so it gives kRoots whatever the lookup made of it.
    return path.empty() || kind == SSystemStdFolders::kNone ? SSystemStdFolders::kRoots : kind;
}

CGameDrovalinkFileEntry::CGameDrovalinkFileEntry(CGameDrovalinkPage& page, const TiXmlElement& node,
                                                 const SDrovalinkFormat& format, CGameDrovalinkFrame* parent)
    : CGameDrovalinkEntry(page, node, format, parent),
      m_FolderKind(FindFolderKind(FromUtf8(ReadPageText(node, "folder"))))
{
    SetFileType(ReadPageText(node, "type"));
    // The cast holds because the base constructor has just put a CControlEntry in Control.
    auto& entry = static_cast<CControlEntry&>(*Control);
    entry.IsEditable = false;
    SetPageCommand(&entry, kCommandAction, { *this, &CGameDrovalinkFileEntry::OpenFileChooser });
    entry.UpdateFromBoundValue();
}

void CGameDrovalinkFileEntry::SetFileType(std::string_view word)
{
    const struct {
        const char* Word;
        std::vector<u32> ClassIds;
    } kinds[] = {
        { "skin", { ClassIdOf<CPlugFileImg>, ClassIdOf<CPlugFileZip>, ClassIdOf<CPlugFilePack> } },
        { "challenge", { ClassIdOf<CGameCtnChallenge> } },
        { "map", { ClassIdOf<CGameCtnChallenge> } },
        { "replay", { ClassIdOf<CGameCtnReplayRecord> } },
        { "image", { ClassIdOf<CPlugFileImg> } },
        { "audio", { ClassIdOf<CPlugFileSnd> } },
        { "video", { ClassIdOf<CPlugFileVideo> } },
        { "text", { ClassIdOf<CPlugFileText> } },
        { "zip", { ClassIdOf<CPlugFileZip> } },
    };
    // Case is ignored, so "Skin" selects the three classes of "skin". An unknown word matches
    // nothing and leaves m_ClassIds empty.
    for (const auto& [name, classIds] : kinds)
        if (EqualsNoCase(word, name)) m_ClassIds = classIds;
}

void CGameDrovalinkFileEntry::OpenFileChooser()
{
    CGameDialogs* const dialogs = CurrentGame().Dialogs.Get();
    if (!dialogs || !GetPage()) return;
    CGameDialogs::SFiles files = { .Kind = m_FolderKind };
    // Both the first element and subspan(1) need a non-empty list. For "skin", ClassId is the
    // image class and the other two follow in the span, which refers to m_ClassIds without copying
    // it.
    if (!m_ClassIds.empty()) {
        files.ClassId = m_ClassIds[0];
        files.FurtherClassIds = std::span(m_ClassIds).subspan(1);
    }
    dialogs->DoDialogOpen(files, { .Message = CFastStringInt(CClassicI18n::s_Instance.Translate(u"Select a file:")),
                                   .OnValidate = { *this, &CGameDrovalinkFileEntry::OnFileChoosen } });
}

void CGameDrovalinkFileEntry::OnFileChoosen()
{
    const CGameDialogs* const dialogs = CurrentGame().Dialogs.Get();
    // Tested again because the element may have been unloaded while the dialog was open.
    if (!dialogs || !GetPage()) return;
    // The search must use the folder kind given to the dialog, since the chosen folder and name
    // are looked up within it. If nothing is found, FullFileName keeps the former choice.
    const CSystemFid* const file =
        UserFolders().FindFid(m_FolderKind, dialogs->GetChosenFolder() + dialogs->GetChosenName());
    if (file) FullFileName = file->GetFullFileName();
    Value = PathGetFileName(FullFileName);
}

// Tests FullFileName rather than Value, because Value may hold the "default" text before any file
// is chosen.
std::optional<CGameDrovalinkEntry::SPostData> CGameDrovalinkFileEntry::GetPostData() const
{
    if (FullFileName.empty()) return {};
    return SPostData{ FullFileName, true };
}
