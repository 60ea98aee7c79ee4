#include "game/online/custom_files.h"

#include "net/http/client.h"
#include "system/paths.h"

#include <algorithm>

bool SGameCustomFile::IsAcceptable() const
{
    const auto hasEnd = [&](const CFastString& end) { return StringIntEndsWithNoCase(Path, end); };
    CFastStringInt path = Path;
    const CFastString folder = ToUtf8(PopFirstPathComponent(path));
    return IsWebUrl(Url) && Checksum != SSha256() && LeadsDown(Path) && IsLegalPath(Path) &&
           std::ranges::any_of(DownloadExtensions, hasEnd) && !EqualsNoCase(folder, "Config");
}

bool IsWebUrl(std::string_view url) { return !ParseHttpUrl(url).Server.empty(); }
