#pragma once

#include "game/game_state.h"

class CGameNetwork;
class CGameNetServerInfo;
class CMwCmdBufferCore;

// From the program's start on, and anew before each visit to the network menus. Routers and other players know the
// usual ports: who plays alone leaves them to a server on his computer.
enum class EPorts { Any, Usual };
bool EnableNetwork(CGameNetwork& session, bool on, EPorts ports = EPorts::Usual); // false: no port is free
void SetIsServer(CGameNetwork& session, bool on);
void SetHosting(CGameNetwork& session, bool on);
void LeaveHosting(CGameNetwork& session);
void OfferPlayerIds(const CGameNetwork& session); // as many as the server has places by now
void LeaveServer(CGameNetwork& session);
void ResetLocalPlayer(CGameNetwork& session); // for another game
void ApplyNetRates(CGameNetwork& session);
void PublishServerAddress(CGameNetwork& session);
// Each frame: the line gets another address, a name leads elsewhere, and the router forgets the ports.
void StayReachable(CGameNetwork& session);

// What is played, as all machines know it.
void SetGameState(CGameNetwork& session, u32 state, bool isRunning);
bool IsServerStateIn(const CGameNetwork& session, u32 mask);
bool IsSyncState(u32 state); // its machine has loaded what is played
bool IsSynchronised(const CGameNetwork& session);

bool IsInGame(const CGameNetwork& session);  // hosts one, or is connected to one
bool IsPlaying(const CGameNetwork& session); // and may take part
CFastString GetCurrentTitleId();             // servers of others have to wait until the application has changed it
bool IsLanMode(const CGameNetwork& session);
bool IsServerPrivate(const CGameNetwork& session);     // it is in this network, and may name addresses there
bool IsPlayingOnInternet(const CGameNetwork& session); // logins are proven
bool IsRelayReady(const CGameNetwork& session);

// The program was busy for so long that the clocks of others would be set wrong by it.
bool IsLate(const CMwCmdBufferCore& core);
void NoteTimeSync(CGameNetwork& session, u8 playerId);
