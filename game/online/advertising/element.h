#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "game/nod.h"

#include <optional>
#include <unordered_map>

// The limits from which on a surface counts as seen.
struct SImpressionLimits {
    u32 Time = 1500;      // how long the surface must be in view without a break, in ms
    float Size = 0.01f;   // the surface's share of the screen
    float Cosine = 0.45f; // the cosine of the angle between the line of sight and the surface's normal
};

// Counts how long a surface is seen, and turns that into impressions. The surface may appear several times in a scene:
// each `instance` counts for itself. Parts that are measured with the same `instance` count as one.
class CImpressionCollector {
public:
    struct SRun {
        float FrameSize = 0, SmoothedSize = 0, SizeSum = 0;
        u32 TimeMs = 0, FrameCount = 0;
        u64 ContentId = 0;                // the content that was seen
        bool IsMeasuredThisFrame = false; // AddMeasure has set FrameSize in this frame
    };

    void AddMeasure(u32 instance, float size, float cosine);
    void Update(u32 frameMs); // to be called after each frame
    void EndRuns();
    // A run is a time in which an instance is in view without a break. PopFinished takes the last one that has ended,
    // but leaves out those that were shorter than Limits.Time.
    std::optional<SRun> PopFinished();
    void Clear();
    // whether the surface is in view, and has been without a break for longer than Limits.Time
    bool IsSeenLongEnough(u32 instance) const;

    SImpressionLimits Limits;
    u64 ContentId = 0; // the content that the surface shows; 0: its base image

private:
    std::unordered_map<u32, SRun> m_Runs;
    std::vector<SRun> m_Finished;
};

// An image of the game that can be replaced by advertising content from the cache of downloads.
class CGameAdvertisingElement : public CGameNod {
    MW_CLASS(CGameAdvertisingElement, CGameNod)

    static constexpr u32 kNotChosen = 0xFFFFFFFF;

    CGameAdvertisingElement(std::string_view name, CSystemFid& baseFile, CSystemFid& shownFile,
                            const SImpressionLimits& limits);

    // `owner`: a bitmap that shows the image, or a listener that is told which file is shown
    void AddOwner(CMwNod* owner);
    CSystemFid* GetShownFile() const { return File.Get(); }
    u64 GetContentId() const { return Impressions.ContentId; }

    void DisplayOrig() { DisplayContent(*BaseFile, 0); }
    bool ShowContent(u64 contentId); // returns false if the content is not in the cache
    // Stores the content in the cache, and shows it if it can be read. Returns false if it cannot be stored, or if
    // files with the ending of `sourceName` are not accepted.
    bool StoreContent(u64 contentId, std::string_view bytes, std::u16string_view sourceName);

    CImpressionCollector Impressions;
    float Tavok_MaxImpression = 0; // the image's average share of the screen during a recent impression
    u32 Tavok_ContentId = kNotChosen;

private:
    void DisplayContent(CSystemFid& file, u64 contentId);
    CFastStringInt MakeDynAdName(u64 contentId, u32 classId) const;
    u32 GetContentDisplayed() const { return u32(GetContentId()); }

    CFastBuffer<CMwNodLink<CMwNod>> OwnerNods;
    CMwNodRef<CSystemFid> BaseFile, File; // BaseFile: shown without advertising; File: shown now
};

// Returns the name of the advertising image that `cached` was downloaded for, or an empty text for other files.
CFastString GetReplacedImageName(const CSystemFid& cached);
