#include "game/application/content/credits.h"

#include "core/text/format.h"
#include "plug/file/file_text.h"
#include "system/engine.h"
#include "system/redirects.h"

CMwNodRef<CPlugFileText> LoadCreditsText(const CFastString& language)
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    for (const CFastStringInt& code : { Widen(language), CFastStringInt(u"en") })
        for (CSystemFids* const root : { system.GetUserFolder(), system.GetDataFolder() }) {
            const CFastStringInt path = FormatArgs(u"Translations\\%1\\Credits_%2.txt", { code, code });
            CSystemFid* const file = root ? root->GetFidByPath(path) : nullptr;
            if (!file) continue;
            const CMwNodRef<CMwNod> text = LoadNodFromFidWithRedirects(*file);
            return NodAs<CPlugFileText>(text.Get());
        }
    return {};
}
