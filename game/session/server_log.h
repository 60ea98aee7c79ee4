#pragma once

#include <string_view>

class CGameNetPlayerInfo;
class CGameNetwork;

// Opens the log of today in the folder "Logs" of the user's folder. Does nothing if the program was started with
// "/nologs".
void OpenServerLog(CGameNetwork& session);
// Writes a line to the server's log. Does nothing if none is open.
void LogServerLine(CGameNetwork& session, std::string_view prefix, std::string_view text,
                   const CGameNetPlayerInfo* player = nullptr);
