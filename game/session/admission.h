#pragma once

#include "net/session/guesses.h"
#include "platform/sockets.h"
#include "system/crypto/digest.h"

#include <initializer_list>

class CGameNetPlayerInfo;
class CGameNetwork;

// Guests need neither password nor a clean record. Their logins are no secret: who comes with one from another address
// is none.
bool IsGuestOfServer(const CGameNetwork& session, const CFastString& login, const SSockAddr& address);

inline constexpr const char* kAlreadyConnected = "You are already connected to this server.";

// Who has lost his line and comes back before the server knows it. Null: he is new, or somebody else has that login.
CGameNetPlayerInfo* FindFormerSelf(const CGameNetwork& session, const CFastString& login, const SSockAddr& address);

// One of these will do, and an empty one is none. Who types nothing has not guessed.
CNetGuesses::EResult TryServerPassword(const SSockAddr& from, const SMd5& proof,
                                       std::initializer_list<CFastString> passwords);
