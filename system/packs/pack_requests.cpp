// Requests for shared files, and for the files in shared archives. The shared file or archive may have to be downloaded
// first.
#include "core/class_registry.h"
#include "system/engine.h"
#include "system/file_kinds.h"
#include "system/nod_handles.h"
#include "system/packs/fid_listener.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"
#include "system/wanted_file.h"

#include <algorithm>

// Returns the first wanted file that is in the tree. A name is a path of the engine, or '@' and the handle of a Fid.
static CSystemFid* FindInTree(const SSystemWantedFile& wanted)
{
    // Names are tried in order and the first hit wins.
    for (const CFastStringInt& name : wanted.Names) {
        if (name.starts_with(u'@')) {
            // Base 0 accepts decimal and 0x notation. Text without a number gives 0 and ends the
            // whole search, while an unknown handle or one of another kind of object falls through
            // to the lines below.
            const u64 handle = std::strtoull(ToUtf8(name).c_str() + 1, nullptr, 0);
            if (handle == 0) return nullptr;
            if (auto* const fid = dynamic_cast<CSystemFid*>(FindNodByHandle(handle))) return fid;
        }
        CSystemFids* root;
        CFastStringInt path;
        if (!CSystemEngine::s_Instance->ResolveDrivePath(name, &root, &path)) continue;
        if (CSystemFid* const fid = wanted.FindByPathAndClass(*root, path)) return fid;
    }
    return nullptr;
}

// The second member of the result tells whether waiting is pointless: null with false means the
// content may still come. Without a desc the tree is searched, and a miss there is final.
CSystemPackManager::SResolved CSystemPackManager::ResolveFidFromNames(CSystemPackDesc* desc, std::string_view names,
                                                                      u32 classId, bool checkValid)
{
    const SSystemWantedFile wanted(names, classId);
    const auto answer = [&](CSystemFid* fid) -> SResolved {
        if (fid && desc) desc->MarkUsed();
        return { fid, !fid };
    };
    if (!desc) return answer(FindInTree(wanted));
    if (RequireValidation && checkValid && !desc->IsValid) return {};

    const auto [folder, singleFid] = desc->GetContainerFolder();
    if (folder) return answer(wanted.FindByPathAndClass(*folder));
    // A lone file can only be accepted or refused, and a refusal is final because the content is
    // already here.
    if (singleFid) return answer(wanted.AcceptsSingleFile(singleFid->GetContentClassId()) ? singleFid : nullptr);

    // The name of a file that is not here yet may already tell that its class is the wrong one.
    constexpr u32 kAnyClass = SSystemWantedFile::kAnyClass;
    const u32 coming = ClassIdFromFileName(desc->Name);
    // When text is wanted, f.dds is given up before it arrives, but g.zip stays open, since an
    // archive could hold a text file.
    const bool isSingleFile = coming != kAnyClass && !IsClassIdKindOf(coming, ClassIdOf<CPlugFileFidContainer>);
    return { nullptr,
             desc->WasUnreadable || (isSingleFile && classId != kAnyClass && !wanted.AcceptsSingleFile(coming)) };
}

void CSystemPackManager::ReportMissing(CSystemPackDesc& desc)
{
    if (OnContentMissing && desc.ReportsMissing && desc.Checksum != CSystemPackDesc::kAdImage) OnContentMissing(desc);
}

bool CSystemPackManager::IsWithheldFromRequests(const CSystemPackDesc& desc) const
{
    return RestrictRemoteOnly && desc.IsRemoteOnly && desc.Checksum != CSystemPackDesc::kAdImage;
}

// Unless the desc is withheld, the caller gets the best file available now: validated content,
// then unvalidated content, then the fallback. Without a fallback no request is stored, so the
// listener is not told of later content.
CSystemFid* CSystemPackManager::RequestFid(CSystemPackDesc* desc, std::string_view names, u32 classId,
                                           CSystemFid* fallback, CMwNod* listener)
{
    auto [fid, isMissing] = ResolveFidFromNames(desc, names, classId);
    if (!desc) return fid ? fid : fallback;
    if (!fid && !isMissing) ReportMissing(*desc);
    if (ContentHook && desc->Checksum == CSystemPackDesc::kAdImage) fid = ContentHook(*desc, listener, fid);
    // Comes after ReportMissing, so withheld content is still reported.
    if (IsWithheldFromRequests(*desc)) return fallback;
    if (fid || !fallback) return fid;

    const SResolved unchecked = ResolveFidFromNames(desc, names, classId, false);
    CSystemFid* const result = unchecked.Fid ? unchecked.Fid : fallback;
    if (listener && !isMissing && desc->m_Manager == this) {
        const CMwNodWatch<CMwNod> watch(MwBind<&CSystemPackManager::OnListenerEnds, CMwNod*>(*this), listener);
        // Result keeps what the caller was given, so that the listener can later be told which
        // file to replace. The last value tells UpdateRequests that unvalidated content was
        // already handed out.
        m_Requests.push_back({ desc, CFastString(names), classId, result, watch, unchecked.Fid != nullptr });
    }
    return result;
}

void CSystemPackManager::UpdateRequests(bool releaseUnusedArchives)
{
    for (size_t i = 0; i < m_Requests.size();) {
        const SPackRequest request = m_Requests[i]; // a copy, because its listener may change the list
        auto [fid, isMissing] = ResolveFidFromNames(request.PackDesc, request.Names, request.ClassId);
        // The request is dropped before its listener is called, so the callback sees a list
        // without it. The index stays, because the next entry moves into its place.
        if (fid || isMissing)
            DropRequest(i);
        else {
            // Unvalidated content is offered once: Retried stops the next update from announcing
            // it again, while the request stays open for the validated file.
            if (!request.Retried)
                fid = ResolveFidFromNames(request.PackDesc, request.Names, request.ClassId, false).Fid;
            if (fid) {
                m_Requests[i].Result = fid;
                m_Requests[i].Retried = true;
            }
            ++i;
        }
        auto* const listener = dynamic_cast<CSystemFidListener*>(request.Listener.Get());
        // The copy still holds the former Result, which is the file to be replaced.
        if (fid && listener) listener->OnFidReplaced(*request.Result, *fid);
    }
    if (!releaseUnusedArchives) return;
    // Loops over a copy, so OnPackDescUnused may change PackDescs.
    for (const auto& desc : std::vector(PackDescs)) {
        if (!desc->m_LoadedArchive || desc->IsInUse()) continue;
        desc->m_LoadedArchive = nullptr;
        if (OnPackDescUnused) OnPackDescUnused(*desc);
    }
}

CSystemFids* CSystemPackManager::ResolveFolderInPack(CSystemPackDesc* desc, std::string_view path,
                                                     CSystemFids* defaultFolder)
{
    // Only a plain folder path goes further; lists, names with '*', "." and paths ending in a
    // backslash give the default folder.
    if (!desc || desc->Checksum == CSystemPackDesc::kAdImage || path.starts_with('*') || path == "." ||
        path.find(';') != path.npos || path.ends_with('\\'))
        return defaultFolder;
    const auto [root, singleFid] = desc->GetContainerFolder();
    if ((RequireValidation && !desc->IsValid) || (!root && !singleFid)) ReportMissing(*desc);
    CSystemFids* const folder = root ? root->GetFolderByPath(Widen(path)) : nullptr;
    if (folder) desc->MarkUsed();
    return folder && !IsWithheldFromRequests(*desc) ? folder : defaultFolder;
}

bool CSystemPackManager::HasPendingRequest(const CSystemPackDesc& desc) const
{
    return std::ranges::count(m_Requests, &desc, &SPackRequest::PackDesc) != 0;
}

CSystemPackDesc& CSystemPackManager::DropRequest(size_t index)
{
    // Read before the erase, which destroys the entry holding the pointer.
    CSystemPackDesc& desc = *m_Requests[index].PackDesc;
    m_Requests.erase(m_Requests.begin() + std::ptrdiff_t(index));
    return desc;
}

void CSystemPackManager::RemoveRequestsOf(const CSystemPackDesc& desc)
{
    // Runs backwards, so an erase only shifts entries already checked; with three entries it
    // visits 2, 1, 0.
    for (size_t i = m_Requests.size(); i-- != 0;)
        if (m_Requests[i].PackDesc == &desc) DropRequest(i);
}

void CSystemPackManager::RemoveAllRequests()
{
    while (!m_Requests.empty()) {
        CSystemPackDesc& desc = DropRequest(m_Requests.size() - 1);
        if (OnPackDescUnused) OnPackDescUnused(desc);
    }
}

// Finds the ended listener's requests by their watches, which must read null by now. The search
// restarts after each drop, because the callback may change the list.
void CSystemPackManager::OnListenerEnds(CMwNod*)
{
    for (;;) {
        const auto request =
            std::ranges::find(m_Requests, nullptr, [](const auto& each) { return each.Listener.Get(); });
        if (request == m_Requests.end()) return;
        CSystemPackDesc& desc = DropRequest(size_t(request - m_Requests.begin()));
        // Only the last request of a desc announces it, so two requests of one listener give a
        // single call.
        if (OnPackDescUnused && !HasPendingRequest(desc)) OnPackDescUnused(desc);
    }
}
