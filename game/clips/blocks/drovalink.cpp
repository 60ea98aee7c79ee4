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

// Returns false for addresses of files and of other programs, because clips may come from strangers. An address may
// lack its scheme, or be a name that is known in the game.
static bool MayShow(const CFastStringInt& url)
{
    const CFastString schemeWithSlashes = UrlSplit(ToUtf8(url)).SchemeWithSlashes;
    const bool isElsewhere = url.find(u':') < url.find_first_of(u"./") || url.find_first_of(u"#\\") == 0;
    return EqualsNoCase(schemeWithSlashes, "http://") || EqualsNoCase(schemeWithSlashes, "https://") ||
           (!url.empty() && schemeWithSlashes.empty() && !isElsewhere);
}

void CGameCtnMediaBlockDrovalink::OnSwitchOn()
{
    CScene2d* const scene = GetContext() ? GetContext()->Scene2d.Get() : nullptr;
    if (scene && MayShow(Url) && g_MediaBlockServices.ShowPage) m_Page = g_MediaBlockServices.ShowPage(Url, *scene);
}
