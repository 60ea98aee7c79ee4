/*
 * Decides by address, checksum and path whether a custom file may be downloaded.
 */
#include "game/online/custom_files.h"

#include "net/http/client.h"
#include "system/paths.h"

#include <algorithm>

bool SGameCustomFile::IsAcceptable() const
{
    const auto hasEnd = [&](const CFastString& end) { return StringIntEndsWithNoCase(Path, end); };
    // Compared without regard to case, so "config\x.txt" is refused too, although .txt is an
    // accepted ending.
    constexpr std::string_view kSettings = "Config\\";
    return IsWebUrl(Url) && Checksum != SSha256() && LeadsDown(Path) && HasOnlyLegalChars(Path) &&
           std::ranges::any_of(g_DownloadExtensions, hasEnd) &&
           !EqualsNoCase(ToUtf8(Path.substr(0, kSettings.size())), kSettings);
}

bool IsWebUrl(std::string_view url) { return !ParseHttpUrl(url).Server.empty(); }
