#pragma once

#include "net/session/guesses.h"
#include "platform/sockets.h"
#include "system/crypto/digest.h"

#include <initializer_list>

class CGameNetPlayerInfo;
class CGameNetwork;
enum class EGameRole : u8;

// Guests need neither password nor a clean record. Their logins are no secret: who comes with one from another address
// is none.
bool IsGuestOfServer(const CGameNetwork& session, const CFastString& login, const SSockAddr& address);

bool HasPassword(const CGameNetwork& session, EGameRole role); // that others have to show

// Guests take no places from others. Where they show a password, that also holds by the login that they have at another
// address: one for each guest.
bool HasPlaceOfGuest(const CGameNetwork& session, const CFastString& login, EGameRole role);

// A player whose own login is taken here plays as `login.word`.
CFastString MakeOtherLogin(const CFastString& own, const CFastString& word);

inline constexpr const char* kAlreadyConnected = "You are already connected to this server.";

// Who has lost his line and comes back before the server knows it. Null: he is new, or somebody else has that login.
CGameNetPlayerInfo* FindFormerSelf(const CGameNetwork& session, const CFastString& login, const SSockAddr& address);

// One of these will do, and an empty one is none. Who types nothing has not guessed.
CNetGuesses::EResult TryServerPassword(const SSockAddr& from, const SMd5& proof,
                                       std::initializer_list<CFastString> passwords);
