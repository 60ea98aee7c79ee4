#pragma once

#include "core/archive.h"
#include "plug/container/file_fid_container.h"
#include "system/crypto/digest.h"

// A pack: files that are published as a whole, such as a title, a skin or media. A pack file is
//
//     8 bytes    "CorvPack"
//     u32        version, 5
//     32 bytes   the pack's identifier: SHA-256 of all that follows
//     header     SHeader, in the order of its fields and as archives write them
//     u32 count  of included packs; for each its identifier, its header and its u32 level
//     the rest   a zip archive of the files
class CPlugFilePack : public CPlugFileFidContainer {
    MW_CLASS(CPlugFilePack, CPlugFileFidContainer)

    // The pack has only the description and the pictures of a title, to show it to players who do not have the title.
    static constexpr u32 kIsTitleStub = 8;

    struct SHeader {
        u32 Flags = 0;
        u64 CreationDate = 0; // a file time, in 100 ns since 1601
        CFastString AuthorLogin;
        CFastStringInt AuthorNickName, AuthorZone;
        CFastString AuthorExtraInfo;
        CFastStringInt Comment;
        CFastString Url;
        // The folder below the user's folder in which the pack's files are installed. The pack of a title has the word
        // "TitlePack" here instead of a folder. If the text begins with ":data:", the pack belongs to the game's own
        // data, and is not installed among the user's files.
        CFastString UsageSubDir;
        CFastString TitleId;

        void Archive(CClassicArchive& archive);
    };

    // The packs that a pack includes, because some of its files come from them. Each of them is listed once.
    struct SIncludedPacksHeaders {
        struct SRecord {
            SSha256 Checksum = {};
            SHeader Header;
            u32 Level = 0; // 0 if the pack itself includes this one, 1 if one of its included packs does, and so on

            void Archive(CClassicArchive& archive);
        };
        void AddPack(const CPlugFilePack& pack); // adds the packs that `pack` includes as well
        void Merge(std::span<const SRecord> records);

        std::vector<SRecord> Records;
    };

    SSha256 Checksum = {}; // the identifier that the file states; ReadPackHeaderChecksum also computes the true one
    SHeader Header;
    SIncludedPacksHeaders IncludedPacks;

private:
    bool OpenContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name) override;
    bool WriteContainer(CClassicBuffer& file, std::span<const u8> archive) override;
};

// Fills `computedFromContent` with the identifier that the content of a pack has, and `stated` with the one that the
// file states. Returns false if the file is no pack.
bool ReadPackHeaderChecksum(CClassicBuffer& buffer, SSha256* computedFromContent, SSha256* stated);
