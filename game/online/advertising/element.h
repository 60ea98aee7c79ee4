#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/nod.h"

#include <optional>
#include <unordered_map>

// From when on a surface counts as seen.
struct SImpressionLimits {
    u32 Time = 1500;      // ms without a break
    float Size = 0.01f;   // its share of the screen
    float Cosine = 0.45f; // between the view and its normal
};

// Turns what is seen of a surface in each frame into impressions. It may stand in several places of a scene: each is an
// instance, and counts for itself.
class CImpressionCollector {
public:
    struct SRun {
        float FrameSize = 0, SmoothedSize = 0, SizeSum = 0;
        u32 TimeMs = 0, FrameCount = 0;
        u64 ContentId = 0;       // that was seen
        bool IsMeasured = false; // in this frame
    };

    void AddMeasure(u32 instance, float size, float cosine);
    void Update(u32 frameMs); // after each frame
    void EndRuns();
    std::optional<SRun> PopFinished(); // the last one first
    void Clear();
    bool IsSeen(u32 instance) const; // for long enough

    SImpressionLimits Limits;
    u64 ContentId = 0; // that is shown; 0: the base image

private:
    std::unordered_map<u32, SRun> m_Runs;
    std::vector<SRun> m_Finished;
};

// An image of the game that may show something else: advertising content from the cache of downloads.
class CGameAdvertisingElement : public CGameNod {
    MW_CLASS(CGameAdvertisingElement, CGameNod)

    static constexpr u32 kNotChosen = 0xFFFFFFFF;

    CGameAdvertisingElement(std::string_view name, CSystemFid& baseFile, CSystemFid& shownFile,
                            const SImpressionLimits& limits);

    void AddOwner(CMwNod* owner); // what draws the image: a bitmap, or whoever waits for a file
    CSystemFid* GetFile() const { return File.Get(); }
    u64 GetContentId() const { return Impressions.ContentId; }

    void DisplayOrig() { DisplayContent(*BaseFile, 0); }
    bool ShowContent(u64 contentId); // false when it is not in the cache
    // Into the cache. False for what is no content, and where there is no room.
    bool StoreContent(u64 contentId, std::string_view bytes, std::u16string_view fileName);

    CImpressionCollector Impressions;
    float Tavok_MaxImpression = 0; // the share of the screen that the last impression had on average
    u32 Tavok_ContentId = kNotChosen;

private:
    void DisplayContent(CSystemFid& file, u64 contentId);
    CFastStringInt MakeDynAdName(u64 contentId, u32 classId) const;
    u32 GetContentDisplayed() const { return u32(GetContentId()); }

    CFastBuffer<CMwNodLink<CMwNod>> OwnerNods;
    CMwNodRef<CSystemFid> BaseFile, File; // as the game has it, and as it is shown
};

// Of the advertising image that a cached content was fetched for; empty for others.
CFastString GetNameOfDynAd(const CSystemFid& cached);
