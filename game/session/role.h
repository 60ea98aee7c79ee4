#pragma once

#include "game/game_state.h"

class CGameNetwork;
class CGameNetServerInfo;
class CMwCmdBufferCore;

// Which ports the program opens. Routers and other players know the usual ones. A player who plays alone takes any
// others, and leaves the usual ones to a server on the same computer.
enum class EPorts { Any, Usual };
// Starts networking, or ends it. If networking is on already, opens the ports again, as before each visit to the
// network menus. In place of ports that are in use, takes the next free ones. Returns false if the ports cannot be
// opened. Networking that was on before then goes on with any other ports, if possible.
bool EnableNetwork(CGameNetwork& session, bool on, EPorts ports = EPorts::Usual);
void SetIsServer(CGameNetwork& session, bool on);
void SetHosting(CGameNetwork& session, bool on);
void LeaveHosting(CGameNetwork& session);
void EnsureEnoughPlayerIds(const CGameNetwork& session); // adds ids if there are too few for the server's places
void LeaveServer(CGameNetwork& session);
void ResetLocalPlayer(CGameNetwork& session); // drops what belongs to the last game from the player's record
void ApplyNetRates(CGameNetwork& session);
void PublishServerAddress(CGameNetwork& session);
// To be called each frame. Keeps this machine reachable when its address changes, when a host name leads elsewhere, or
// when the router forgets the ports.
void KeepReachable(CGameNetwork& session);

// Sets the state of the local player, and on a host also the state of the game. Tells the other machines.
void SetGameState(CGameNetwork& session, u32 localPlayerState, bool isRoundRunning);
bool IsServerStateIn(const CGameNetwork& session, u32 mask);
bool IsSyncState(u32 state); // whether this state counts as being on a map or in a game
bool IsInRoundOfServer(const CGameNetwork& session);

bool IsInGame(const CGameNetwork& session); // this machine hosts a networked game, or is connected to one
// this machine hosts a game, or is in one where `IsPlayingOrWatchingGuest` is true
bool IsPlaying(const CGameNetwork& session);
// Returns the id of the title that is running, or an empty text. Before the player can join a server with another
// title, the application has to change to that title.
CFastString GetCurrentTitleId();
bool IsLanMode(const CGameNetwork& session);
// Returns whether the player is on a server in the local network. Such a server may also make this machine load files
// and pages from that network.
bool IsServerInLocalNetwork(const CGameNetwork& session);
// Returns whether the session is for the internet, and not for the local network. Players then have to prove that their
// logins are theirs.
bool IsPlayingOnInternet(const CGameNetwork& session);
bool IsRelayReady(const CGameNetwork& session);

// Returns whether the program has just stood still for so long that messages about the time would set clocks wrong.
bool HasProgramStalled(const CMwCmdBufferCore& core);
void NoteTimeSync(CGameNetwork& session, u8 playerId);
