#include "game/session/server_log.h"

#include "core/log.h"
#include "game/application/ctn_app.h"
#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_operations.h"
#include "system/packed_date_time.h"

#include <algorithm>

void OpenServerLog(CGameNetwork& session)
{
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    const CSystemFids* const folder = system ? system->GetUserFolder() : nullptr;
    if (!folder || (session.App && session.App->CommandLine.GetOptionBool("/nologs", false))) return;
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    const CFastString day = FormatPackedTimeSeparated(now, "_").substr(0, std::string_view("2012_12_27").size());
    const CFastStringInt path = folder->GetFullDirName() + u"Logs\\Server_" + Widen(day) + u".txt";
    CreateDirectoryRecursive(path);
    auto log = std::make_unique<CSystemFile>(path, CSystemFile::Appends);
    if (log->IsOpen())
        session.ServerLog = std::move(log);
    else // A former log stays, so that the next line tries again: the disk may only fail for a moment.
        Log("Cannot write file " + HostPath(path) + " : " + ToUtf8(log->Close().Why));
}

void LogServerLine(CGameNetwork& session, std::string_view prefix, std::string_view text,
                   const CGameNetPlayerInfo* player)
{
    // Opens the file anew for each line: a new day may have begun, and the file may have been deleted or made anew.
    if (session.ServerLog) OpenServerLog(session);
    if (!session.ServerLog) return;
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    CFastString line = FormatPackedTimeYmdHms(now, true).append(prefix);
    if (player) line += '[' + player->GetLogin() + " (" + ToUtf8(player->Name) + ")] ";
    line.append(text);
    std::ranges::replace_if(
        line, [](char c) { return u8(c) < u8(' '); }, ' ');
    line += '\n';
    // Another server of the same user may have written to the same file meanwhile.
    session.ServerLog->SetPosition(session.ServerLog->GetSize());
    // Calls no Flush, because a disk may take longer for that than a frame of the game lasts.
    session.ServerLog->WriteAll(line.data(), u32(line.size()));
}
