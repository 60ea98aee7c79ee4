#include "game/clips/blocks/drovalink.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "game/clips/block_services.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/paths.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockDrovalink) = {
    .ClassId = 0x0312A000,
    .Factory = MwNew<CGameCtnMediaBlockDrovalink>,
    .Chunks = {
        {0x000, kReadOnly, STORES(it.StartTime, it.EndTime, OldNod())},
        {0x001, kSaved, VERSIONED(0, DoFields(archive, it.StartTime, it.EndTime, it.Url))},
    },
};
// clang-format on

// Clips of strangers reach neither files nor other programs.
static bool IsWebAddress(const CFastStringInt& url)
{
    const CFastString scheme = UrlSplit(ToUtf8(url)).Scheme;
    return EqualsNoCase(scheme, "http://") || EqualsNoCase(scheme, "https://");
}

void CGameCtnMediaBlockDrovalink::OnSwitchOn()
{
    CScene2d* const scene = GetContext() ? GetContext()->Scene2d.Get() : nullptr;
    if (scene && IsWebAddress(Url) && MediaBlockServices.ShowPage) m_Page = MediaBlockServices.ShowPage(Url, *scene);
}
