#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "system/crypto/digest.h"

#include <optional>

class CClassicArchive;
class CGameCtnNetwork;
class CGameNetPayload;
class CSystemFid;

// A map that was read whole. If `Map` is null, `Error` says why.
struct SGameMapFile {
    std::vector<u8> Bytes = {};
    CMwNodRef<CGameCtnChallenge> Map = {};
    CFastStringInt Error = {};
};
std::vector<u8> ReadContent(const CSystemFid& file); // returns no bytes if the file cannot be read
SGameMapFile ReadMapFile(CSystemFid* file, u32 maxSize);
SGameMapFile ReadMapFile(std::vector<u8> bytes);

// Returns a number by which players and their server see that they have the same file.
u32 ComputeMapCheck(std::span<const u8> file, std::string_view uid);

// The file of the map that is played. Players who do not have exactly this file get it from the server.
class CGameMapExchange {
public:
    explicit CGameMapExchange(CGameCtnNetwork& session) : m_Session(session) {}

    void Take(SGameMapFile file, CMwId uid); // sets the map that will be played
    void Forget();
    bool SaveInCache();
    std::optional<SResult> SaveAmongDownloads(); // returns nothing if the player has the map already

    // For the machine of a player who asks the server for the map:
    enum class EAnswer { None, Received, Refused };
    void Request(CMwId uid);
    void EndRequest() { m_Requested = {}; }
    void OnAnswer(CClassicArchive& archive);
    EAnswer Answer = EAnswer::None;
    std::vector<u8> Received;

    // For the server, which sends maps to the players who ask for them:
    void OnRequest(CClassicArchive& archive, u8 player);
    void AnswerRequests(); // called in each frame

    CMwId Uid; // the map whose file is in `Bytes`; not assigned if there is none
    std::vector<u8> Bytes;
    CMwNodRef<CSystemFid> FileOnHost; // the file from which the host has read the bytes
    CMwNodRef<CGameCtnChallenge> Map; // null between two rounds
    u32 Check = 0;
    SSha256 Checksum = {};

private:
    void WriteMapOrRefusal(CGameNetPayload& payload, CMwId uid) const;

    CGameCtnNetwork& m_Session;
    CMwId m_Requested;
};
