#pragma once

#include "game/application/server_request.h"
#include "net/form/connection_admin.h"
#include "system/crypto/digest.h"

// Who wants to join, and how he proves it.
struct SGameRequestData : CNetRequestData {
    static constexpr u8 kKind = 3; // also of the answer

    SGameRequestData() { Kind = kKind; }

    CFastString Login;
    SMd5 PasswordProof = {}; // MakeCheckValue
    EGameRole Role = EGameRole::Player;
    CFastString NetVersion, ExeBuild;
    std::vector<u8> PublicKey, LoginCertificate, CertificateSignature;
    SSha256 PlayerUid = {};
    u8 KeyId = 1; // of the master server's key that signed the certificate
};

struct SGameAnswerData : CNetAnswerData {
    SGameAnswerData() { Kind = SGameRequestData::kKind; }

    u8 PlayerId = 255;
    CFastString ExeBuild; // of the server
};

// The server gives bytes that nobody can know beforehand; they come back signed by the player's own key. They also tell
// whose server asks: else another one could hand them on to its guests, and be there in their place.
struct SGameChallengeData : CNetConnectChallengeData {
    static constexpr u8 kKind = 1; // also of the response
    static constexpr u32 kSize = 32;

    SGameChallengeData() { Kind = kKind; }

    std::vector<u8> Challenge;

    void Make(const CFastString& server);          // its login
    bool MayBeOf(const CFastString& server) const; // also where nothing tells: by older programs
};
struct SGameResponseData : CNetConnectResponseData {
    SGameResponseData() { Kind = SGameChallengeData::kKind; }

    std::vector<u8> Response;
};

void InstallGameHandshake(); // beside the data of plain connections
