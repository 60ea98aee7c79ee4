/*
 * Measures how long advertising surfaces are seen, and switches the file that the owners of an
 * advertisement show. In each frame, AddMeasure gathers sizes for each instance and Update turns
 * them into runs; runs that last long enough wait for PopFinished. ShowContent and StoreContent
 * find or write a file in the pack cache, and both end in DisplayContent. That method closes the
 * open runs before it changes the content id, so that the time seen goes to the old content.
 */
#include "game/online/advertising/element.h"

#include "core/text/format.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_png.h"
#include "system/archive_nod.h"
#include "system/file_kinds.h"
#include "system/packs/fid_listener.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameAdvertisingElement) = {
    .ClassId = 0x0303E000,
    .Members = {
        VALUE(CFastString, Name, .Access = kRead, GET(GetIdName)),
        VALUE(u32, ContentDisplayed, .Access = kRead, GET(GetContentDisplayed)),
        NODE(OwnerNods, CMwNod, .Access = kRead),
        NODE(File, CSystemFid, .Access = kRead),
        ACTION(DisplayOrig),
        FIELD(Tavok_MaxImpression, .Access = kRead),
        FIELD(Tavok_ContentId, .Access = kRead),
    },
};
// clang-format on

void CImpressionCollector::AddMeasure(u32 instance, float size, float cosine)
{
    // A surface seen at too steep an angle is not measured at all, so it ends the run like a
    // hidden one.
    if (cosine < Limits.Cosine) return;
    SRun& run = m_Runs[instance];
    // Surfaces of the same instance add up within a frame: 0.2 and 0.3 give 0.5. The first measure
    // of a new frame replaces the old sum.
    run.FrameSize = run.IsMeasuredThisFrame ? run.FrameSize + size : size;
    run.IsMeasuredThisFrame = true;
}

// SmoothedSize grows at once with the surface, but shrinks only over several frames.
void CImpressionCollector::Update(u32 frameMs)
{
    for (auto& [instance, run] : m_Runs) {
        if (run.IsMeasuredThisFrame) {
            // If the size falls from 0.5 to 0.1, the smoothed size is 0.9 * 0.5 + 0.1 * 0.1 =
            // 0.46, and 0.424 after the next frame. A short dip therefore need not end the run.
            run.SmoothedSize = std::max(run.FrameSize, 0.9f * run.SmoothedSize + 0.1f * run.FrameSize);
            // From here on, the flag means that the frame counts as seen. SizeSum still takes the
            // size that was not smoothed.
            run.IsMeasuredThisFrame = run.SmoothedSize >= Limits.Size && run.SmoothedSize <= 1;
        }
        if (run.IsMeasuredThisFrame) {
            run.TimeMs += frameMs;
            ++run.FrameCount;
            run.SizeSum += run.FrameSize;
        } else if (run.TimeMs > 0) {
            // The id is noted when the run ends, not when it starts. Whoever changes ContentId
            // must therefore call EndRuns first.
            run.ContentId = ContentId;
            if (run.TimeMs >= Limits.Time) m_Finished.push_back(run);
            run = {};
        }
        run.IsMeasuredThisFrame = false;
    }
}

void CImpressionCollector::EndRuns()
{
    // The first Update counts the present frame. The second one ends all runs, because nothing was measured since the
    // first.
    Update(0);
    Update(0);
}

// Hands out the newest run first. An empty result tells the caller that nothing is left.
std::optional<CImpressionCollector::SRun> CImpressionCollector::PopFinished()
{
    if (m_Finished.empty()) return {};
    const SRun last = m_Finished.back();
    m_Finished.pop_back();
    return last;
}

void CImpressionCollector::Clear()
{
    m_Runs.clear();
    m_Finished.clear();
}

// Looks only at the run in progress. When that run ends, its time is reset and the answer is false
// again.
bool CImpressionCollector::IsSeenLongEnough(u32 instance) const
{
    const auto found = m_Runs.find(instance);
    return found != m_Runs.end() && found->second.TimeMs > Limits.Time;
}

static constexpr u64 kUnknownContent = ~u64();
static constexpr std::string_view kDynAd = "DynAd_";

// The classes of videos and pictures, in the order in which files for the advertisement are looked for.
static constexpr u32 kContentClasses[] = { ClassIdOf<CPlugFileDds>, 0x0905F000, ClassIdOf<CPlugFilePng>,
                                           ClassIdOf<CPlugFileJpg> };

CGameAdvertisingElement::CGameAdvertisingElement(std::string_view name, CSystemFid& baseFile, CSystemFid& shownFile,
                                                 const SImpressionLimits& limits)
    : BaseFile(&baseFile), File(&shownFile)
{
    // A file other than the base file is an advertisement from earlier whose id is not known here.
    // It must not pass for 0, the id of the original image.
    Impressions.ContentId = &baseFile == &shownFile ? 0 : kUnknownContent;
    Id.SetName(name);
    Impressions.Limits = limits;
}

void CGameAdvertisingElement::AddOwner(CMwNod* owner)
{
    // Also drops owners that no longer exist. An owner that is already listed moves to the end, so
    // it is never listed twice.
    std::erase_if(OwnerNods, [=](const auto& each) { return !each || each.Get() == owner; });
    if (owner) OwnerNods.emplace_back(owner);
}

static void ShowFile(CMwNod& owner, CPlugFileImg& image, CSystemFid& old, CSystemFid& file)
{
    // Listeners are told even if they are no bitmap.
    if (auto* const listener = dynamic_cast<CSystemFidListener*>(&owner)) listener->OnFidReplaced(old, file);
    auto* const bitmap = NodAs<CPlugBitmap>(&owner);
    if (!bitmap) return;
    bitmap->SetImage(&image);
    bitmap->SetChanged();
}

// Does nothing if the file cannot be read, because a content that is not shown must not count as seen.
void CGameAdvertisingElement::DisplayContent(CSystemFid& file, u64 contentId)
{
    // Both must be equal: the same file under another id still has to end the runs and take the
    // new id.
    if (&file == File.Get() && contentId == GetContentId()) return;
    const auto image = LoadNodRefFromFid<CPlugFileImg>(file);
    if (!image) return;
    Impressions.EndRuns();
    const CMwNodRef<CSystemFid> old = std::exchange(File, &file);
    // Goes through a copy, because a listener may change OwnerNods while it is being told.
    for (const auto& owner : std::vector(OwnerNods.begin(), OwnerNods.end()))
        if (owner) ShowFile(*owner, *image, *old, file);
    Impressions.ContentId = contentId;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // Content 0 is the game's own image and not a cached advertisement, so it is not marked as
    // used.
    CSystemPackDesc* const desc = packs && contentId != 0 ? packs->FindByFid(&file) : nullptr;
    if (desc) desc->MarkUsed();
}

// For content 0x1F of RaceAd2x1A, the name is "DynAd_RaceAd2x1A_1f" with the extension of the
// class. GetReplacedImageName takes this form apart, so the two must change together.
CFastStringInt CGameAdvertisingElement::MakeDynAdName(u64 contentId, u32 classId) const
{
    return Widen(CFastString(kDynAd) + GetIdName() + Format("_%llx", static_cast<unsigned long long>(contentId)) +
                 CFastString(GetExtensionOfClass(classId)));
}

CFastString GetReplacedImageName(const CSystemFid& cached)
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CSystemPackDesc* const desc = packs ? packs->FindByFid(&cached) : nullptr;
    const CFastString name = desc && packs->IsInCacheFolder(*desc) ? ToUtf8(desc->Name) : CFastString();
    // The last underscore is the one before the id, so underscores within an image's name survive:
    // "DynAd_Big_Ad_1f.dds" gives "Big_Ad". In "DynAd_x.dds" it belongs to the prefix, and the
    // result is empty.
    const size_t end = name.rfind('_');
    if (!name.starts_with(kDynAd) || end < kDynAd.size()) return {};
    return name.substr(kDynAd.size(), end - kDynAd.size());
}

// True means that a cached file was found. DisplayContent may still keep the old image if that
// file cannot be read.
bool CGameAdvertisingElement::ShowContent(u64 contentId)
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs) return false;
    for (const u32 classId : kContentClasses) {
        const CSystemPackDesc* const desc = packs->FindByName(MakeDynAdName(contentId, classId), {}, false);
        if (!desc || !desc->GetFid()) continue;
        DisplayContent(*desc->GetFid(), contentId);
        return true;
    }
    return false;
}

bool CGameAdvertisingElement::StoreContent(u64 contentId, std::string_view bytes, std::u16string_view sourceName)
{
    const u32 classId = ClassIdFromFileName(sourceName);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // Only the extension of `sourceName` matters. A kind that ShowContent does not look for is
    // refused, since it would never be found again.
    if (!packs || std::ranges::find(kContentClasses, classId) == std::end(kContentClasses)) return false;
    const CFastStringInt name = MakeDynAdName(contentId, classId);
    // GetPackDescForNameAndUrl chooses the cache, because it gets no folder.
    CSystemPackDesc& desc = packs->GetPackDescForNameAndUrl(name, {});
    const SSha256 checksum = ComputeSha256(bytes);
    CSystemFid* const file =
        desc.Folder ? desc.Folder->GetOrCreateFidByPath(CSystemPackManager::MakeCacheFileName(name, checksum))
                    : nullptr;
    // The description is changed only after the file is written, so a failure leaves its former
    // file and checksum in place.
    if (!file || !file->WriteContent(bytes)) return false;
    desc.SetFid(file);
    desc.SetChecksum(checksum);
    packs->AddToCacheSize(*file);
    DisplayContent(*file, contentId);
    return true;
}
