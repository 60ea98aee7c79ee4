// What goes into the pack.
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/asset_editors/packs/editor_packs.h"
#include "game/asset_editors/packs/pack_dependencies.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>
#include <set>

void CGameEditorPacks::PackInfo_EditContents()
{
    ShowFrames({ "FramePackInfo", "FrameContents" });
    m_Action = EAction::ListContents;
}

// Empties what the user added and everything ListContents derived from it. The files in
// `m_Contents.OfTitle` stay, because they come from the descriptor's own fields and not from the
// user's list.
void CGameEditorPacks::ClearContents()
{
    Contents_Contents.clear();
    Contents_IncludedContents.clear();
    m_Contents.Extra.Clear();
    m_Needed.Clear();
    m_IncludedPacks = {};
}

void CGameEditorPacks::Contents_OnClear()
{
    // This has to come first. For a title, it merges changes made by hand in the descriptor into
    // `m_Contents.Desc`; without it, the write below would replace them with the editor's older
    // values.
    UpdateTitleDescription();
    ClearContents();
    // The empty span writes a descriptor that lists no files. `m_Stored.Extra` is cleared only if
    // that succeeds: UpdateTitleDescription skips files held there, so a file that is added again
    // later would otherwise never get back into the descriptor.
    if (GetIsTitlePack() && WriteTitleDescXml(*m_DescriptorFile, m_Contents.Desc, std::span<const STitlePackItem>()))
        m_Stored.Extra.Clear();
    m_Action = EAction::ListContents;
}

// Returns the name of what the file contains: "GT-1.2" for "GT-1.2.zip" and "GT-1.2.Map.Kvz".
static CFastStringInt GetOwnName(const CSystemFid& file)
{
    CFastStringInt name = file.FileName;
    PathRemoveLastExtension(name);
    if (IsKvzFileName(file.FileName) || StringIntEndsWithNoCase(file.FileName, ".Script.txt"))
        PathRemoveLastExtension(name);
    return name;
}

CMwRoutine CGameEditorPacks::AddFile()
{
    constexpr u32 kKinds[] = { ClassIdOf<CGameCtnChallenge>,  ClassIdOf<CGameCtnReplayRecord>,
                               ClassIdOf<CGameCtnObjectInfo>, ClassIdOf<CPlugFileImg>,
                               ClassIdOf<CPlugFileSnd>,       ClassIdOf<CPlugFileText> };
    const auto answer = m_Dialogs->DoDialogOpen(
        { .Kind = SSystemStdFolders::kRoots, .ClassId = ClassIdOf<CPlugFileZip>, .FurtherClassIds = kKinds },
        { .Message = Translated(u"Select a skin or a map to pack") });
    if (co_await WaitForAnswer(m_Dialogs, answer) != EDialogAnswer::Yes) co_return;
    CSystemFid* const file = CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(m_Dialogs->GetChosenFolder() +
                                                                                      m_Dialogs->GetChosenName());
    if (!file) co_return;
    // A descriptor is opened as the title to edit, not packed as an ordinary file. Files added
    // before are carried over by LoadTitleDescription.
    if (EqualsNoCase(file->FileName, u"DrovaSphereTitle.xml"))
        LoadTitleDescription(*file);
    else
        m_Contents.Extra.AddIfAllowed(file, false, true);
    // Only fills an empty name, so a name that was typed or loaded from a descriptor stays.
    if (m_Contents.Desc.Name.empty()) m_Contents.Desc.Name = GetOwnName(*file);
    co_await ListContents();
}

CMwRoutine CGameEditorPacks::ListContents()
{
    PreferFilesOnDisk();
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    const auto toSet = [](const std::vector<CFastStringInt>& paths) { return std::set(paths.begin(), paths.end()); };
    // Copies the list of files that `AddIfAllowed` has refused, because UpdateAndReloadDescription clears this list.
    std::set<CFastStringInt> refused = toSet(m_Contents.Extra.GetRefused());
    UpdateAndReloadDescription();
    // Read after the reload, which replaces `m_Contents` as a whole for a title.
    std::set<CFastStringInt> missing = toSet(m_Contents.Missing);
    std::vector<CMwNodRef<CSystemFid>> files;
    CFastStringInt hidden;
    // Returns the text for the visible entries. As side effects it fills `files`, `hidden`,
    // `missing` and `refused`, which both calls below share, so those may be printed only after
    // both calls.
    const auto list = [&](const CPackContents& contents) {
        CFastStringInt shown;
        for (const CPackContents::SEntry& entry : contents.Get()) {
            CFastStringInt path;
            entry.File->GetRelativePath(user, &path);
            if (!entry.File->Exists()) { // the entry stays in `contents`, because the file may come back
                missing.insert(path);
                continue;
            }
            // The descriptor is added here too, so its dependencies are searched although its path
            // is not shown among the visible entries.
            files.push_back(entry.File);
            if (!entry.IsVisible)
                hidden += u"$<" + path + u"$>\n";
            else if (entry.File != m_DescriptorFile)
                shown += u"$<" + path + u"$>\n";
        }
        refused.merge(toSet(contents.GetRefused()));
        return shown;
    };
    const CFastStringInt ofTitle = list(m_Contents.OfTitle);
    // `text` refers to the displayed field itself, so everything appended below appears there.
    CFastStringInt& text = Contents_Contents = list(m_Contents.Extra);
    if (!text.empty()) text += u'\n';
    if (!ofTitle.empty())
        text +=
            FormatArgs(u"$<$o====  Title data for %1 ====$>\n", { FromUtf8(m_Contents.Desc.Id.GetText()) }) + ofTitle;
    if (!text.empty()) text += u'\n';
    text += hidden;
    if (!refused.empty()) text += Translated(u"Private files, which are left out:\n");
    for (const CFastStringInt& path : refused) text += path + u'\n';
    if (!missing.empty()) text += Translated(u"Missing files:\n");
    for (const CFastStringInt& path : missing) text += u"$<" + path + u"$>\n";

    m_Needed.Clear();
    Contents_IncludedContents.clear();
    SPackDependencies needed = co_await ComputeDependencies(
        m_App.Get(), std::move(files), GetIsTitlePack() ? nullptr : FindPackFile(FindPublishedToReplace()));
    m_IncludedPacks = std::move(needed.Packs);
    // The warning must stay at the very beginning, because DoCreatePack recognises an incomplete
    // pack by this prefix.
    if (!needed.AreAllThere || !missing.empty()) Contents_IncludedContents = CFastStringInt(kIncomplete) + u"\n\n";
    CFastStringInt names;
    for (const auto& file : needed.Files)
        if (m_Needed.AddIfAllowed(file.Get(), false, false)) names += file->FileName + u'\n';
    if (!names.empty()) Contents_IncludedContents += u"Files:\n" + names;
}
