/*
 * Loads and saves the viewport settings and keeps the list of shadow groups, which OnCreate starts
 * with one group and SetShadowGroupCount grows or shrinks.
 */
#include "hms/config.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsConfig) = {
    .ClassId = 0x0601D000,
    .Factory = MwNew<CHmsConfig>,
    .Members = {
        FIELD(FreezeViewportRun),
        FIELD(ViewportRunFrameCount),
        FIELD(ViewportRunFrameRemaining, .Access = kRead),
        NODE(ShadowGroups, CHmsShadowGroup, .Access = kRead, .ElementName = "ShadowGroup"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& config, CClassicArchive& archive) { archive.DoUnversionedNodList(&config.ShadowGroups); }},
        {0x001, kReadOnly | kSkippable, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.FreezeViewportRun);
        }},
        {0x002, kSaved | kSkippable, [](Self& config, CClassicArchive& archive) {
            DoFields(archive, config.FreezeViewportRun, config.ViewportRunFrameCount);
        }},
    },
};
// clang-format on

void CHmsConfig::OnCreate()
{
    ShadowGroups = { new CHmsShadowGroup };
    // A group made by SetShadowGroupCount keeps its default size instead.
    ShadowGroups[0]->TexelCountX = ShadowGroups[0]->TexelCountY = 128;
}

void CHmsConfig::SetShadowGroupCount(u32 count)
{
    while (ShadowGroups.size() < count) ShadowGroups.push_back(new CHmsShadowGroup);
    // After the loop this can only shrink the list, so resize adds no null references. Going from
    // 3 groups to 1 drops the last two.
    ShadowGroups.resize(count);
}
