#pragma once

#include "game/application/server_request.h"
#include "net/form/connection_admin.h"
#include "system/crypto/digest.h"

// A request to join a game: who wants to join, and the proofs for login and password.
struct SGameRequestData : CNetRequestData {
    static constexpr u8 kKind = 3; // marks requests to join, and the answers to them

    SGameRequestData() { Kind = kKind; }

    CFastString Login;
    SMd5 PasswordProof = {}; // proves that the player knows the password; made by MakeCheckValue
    EGameRole Role = EGameRole::Player;
    CFastString NetVersion, ExeBuild;
    std::vector<u8> PublicKey, LoginCertificate, CertificateSignature;
    SSha256 PlayerUid = {};
    u8 KeyId = 1; // the number of the master server's key that signed the certificate
};

struct SGameAnswerData : CNetAnswerData {
    SGameAnswerData() { Kind = SGameRequestData::kKind; }

    u8 PlayerId = 255;
    CFastString ExeBuild; // the server's build
};

// The server sends bytes that nobody can know beforehand, and the player signs them with a key of their own. The bytes
// also name the server. Otherwise, another server could pass the bytes on to its players, and use their signatures to
// join here in their names.
struct SGameSignatureChallenge : CNetConnectChallengeData {
    static constexpr u8 kKind = 1; // the Kind of these challenges, and of the responses to them
    static constexpr u32 kSize = 32;

    SGameSignatureChallenge() { Kind = kKind; }

    std::vector<u8> Challenge;

    void Make(const CFastString& server);          // fills Challenge; `server` is the login of the server
    bool MayBeOf(const CFastString& server) const; // true also for older programs, which do not name the server
};
struct SGameResponseData : CNetConnectResponseData {
    SGameResponseData() { Kind = SGameSignatureChallenge::kKind; }

    std::vector<u8> Response;
};

void InstallGameHandshake(); // lets connections use the requests, answers, challenges and responses of this file
