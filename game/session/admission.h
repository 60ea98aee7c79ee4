#pragma once

#include "net/session/password_throttle.h"
#include "platform/sockets.h"
#include "system/crypto/digest.h"

#include <initializer_list>

class CGameNetPlayerInfo;
class CGameNetwork;
enum class EGameRole : u8;

// Whether a player is on the server's guest list. Guests need no password, and bans of their logins do not count. As
// everybody can learn their logins, a login counts only from an address that it belongs to.
bool IsGuestOfServer(const CGameNetwork& session, const CFastString& login, const SSockAddr& from);

bool IsPasswordNeeded(const CGameNetwork& session, EGameRole role); // whether players who are no guests need a password

// Returns true if the player takes none of the server's places. Players on the guest list take none. Neither does a
// player whose login MakeSubstituteLogin has made from that of a guest, if the game is not on the Internet, if `role`
// needs a password, and if no other player is here with such a login of the same guest.
bool TakesNoPlaceAsGuest(const CGameNetwork& session, const CFastString& login, EGameRole role);

// A player whose own login is taken on a server plays there as `login.word`.
CFastString MakeSubstituteLogin(const CFastString& own, const CFastString& suffix);

inline constexpr const char* kLoginIsTaken = "You are already connected to this server.";

// Finds the record of a player who has lost the connection and comes back before the server has noticed. Null if the
// player is new, or if somebody else has that login.
CGameNetPlayerInfo* FindStillListedPlayer(const CGameNetwork& session, const CFastString& login,
                                          const SSockAddr& address);

// Checks a password against those that are accepted. If an accepted password is empty, every password is right. An
// empty attempt does not count as a guess.
CNetPasswordThrottle::EResult TryServerPassword(const SSockAddr& from, const SMd5& proof,
                                                std::initializer_list<CFastString> passwords);
