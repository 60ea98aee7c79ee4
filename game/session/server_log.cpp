#include "game/session/server_log.h"

#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "system/file.h"
#include "system/packed_date_time.h"

#include <algorithm>

void LogServerLine(CGameNetwork& session, std::string_view prefix, std::string_view text,
                   const CGameNetPlayerInfo* player)
{
    if (!session.ServerLog) return;
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    CFastString line = FormatPackedTimeYmdHms(now, true).append(prefix);
    if (player) line += '[' + player->GetLogin() + " (" + ToUtf8(player->Name) + ")] ";
    line.append(text);
    std::ranges::replace_if(
        line, [](char c) { return c == '\n' || c == '\r'; }, ' ');
    line += '\n';
    session.ServerLog->WriteAll(line.data(), u32(line.size()));
    session.ServerLog->Flush();
}
