/*
 * Tries the asked language first, then English, and loads the file through the redirects. A node
 * of another class also gives null.
 */
#include "game/application/content/credits.h"

#include "game/application/content/translations.h"
#include "plug/file/file_text.h"
#include "system/redirects.h"

CMwNodRef<CPlugFileText> LoadCreditsText(const CFastString& language)
{
    CSystemFid* file = FindTranslatedFile(language, u"Credits", u".txt");
    if (!file) file = FindTranslatedFile("en", u"Credits", u".txt");
    const CMwNodRef<CMwNod> text = file ? LoadNodFromFidWithRedirects(*file) : nullptr;
    return NodAs<CPlugFileText>(text.Get());
}
