#pragma once

#include "core/nod_link.h"
#include "core/text/xml_tree.h"
#include "system/crypto/digest.h"

#include <optional>

// What an updater list says of a file, and how its copy on this computer stands.
struct SUpdaterFileStatus {
    // LowDefinition and HighDefinition are also values of CSystemConfig::SkinTextureDefinitionMode.
    enum EQuality : u32 { LowDefinition = 1, HighDefinition, OnlyOne };
    enum ELevel : u32 { DontUpdate, CanBeOlder, CanBeNewer, Default, SameSizeAndDate, SameCheckSum };

    CFastStringInt Filename; // a path below `Folder`
    SSha256 Checksum = {};
    u32 Size = 0;
    u64 LastUpdate = 0;
    CFastStringInt DisplayName;
    EQuality Quality = OnlyOne;
    ELevel Level = Default;
    // a path for CreateFolderByPath: the folder into which the file is also unpacked; empty: none
    CFastStringInt UnzipTo;
    bool ForceNoRestart = false, DontInstall = false;
    bool Optional = false; // the game can do without the file
    bool UserData = false; // the file lies in the user's folder

    CMwNodRef<CSystemFids> Folder; // where the file belongs; a download waits there to be installed
    bool UpToDate = false;         // no download is needed
};

// The list of the files that make up the game and its titles. A newer list comes from the master server when the player
// logs in.
class CGameUpdaterList {
public:
    // loads `received` or, if that is no list, the one that was kept last or came with the program
    void LoadReceivedOrKeptList(const CFastString& received);
    bool IsEmpty() const { return !m_Document.RootElement(); }
    bool HasGroup(std::string_view name) const { return FindGroup(name); }
    void KeepReceived() const;              // saves the received list for the next start
    CFastStringInt GetDrovalinkUrl() const; // a Drovalink page to look at during the update
    struct SVersions {
        // Update: the version that the update brings. OldestAllowed: the oldest version that may go on without the
        // update.
        CFastString Update, OldestAllowed;
        CFastStringInt Description;
    };
    SVersions GetVersions() const;

    struct SWanted {
        std::vector<SUpdaterFileStatus> FilesToInstall;
        bool NeedsRestart = false;
    };
    SWanted CollectFilesToUpdate(std::span<const CFastString> groups, bool isFullCheck) const;

private:
    const TiXmlElement* FindGroup(std::string_view name) const;

    CXmlTree m_Document;
    CFastString m_Received; // the text of the list; empty if the list came from a file
};

// The checksum by which lists know a file. The checksum of a pack leaves out the pack's first bytes, which hold the
// checksum itself.
SSha256 ComputeUpdaterChecksum(std::u16string_view path);
CFastString ChecksumToHex(const SSha256& checksum);

CSystemFids& GetPacksCacheFolder(); // the folder of downloaded files of the game and its titles

// PublishFileForUpdater publishes a file: it copies the file to a folder, and enters it in the list there. Nothing
// happens if the folder has no list.
struct SUpdaterEntry {
    CFastStringInt Name;
    CFastString Group;
    CFastString Quality = {}; // "LD", "HD" or none
    // Only counts if `Group` is new. If true, players' programs do not compare the sizes of the group's files when they
    // look for outdated ones.
    bool NewGroupIgnoresSizes = false;
    std::optional<std::array<u64, 2>> PackageRegistrationKey = {}; // a number of 128 bits, the upper half first
};
inline CFastString g_PackageRegistrationHost; // empty: no packages are registered
bool PublishFileForUpdater(CSystemFid& file, const SUpdaterEntry& entry, CSystemFids& folder);
