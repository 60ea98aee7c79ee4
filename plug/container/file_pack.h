#pragma once

#include "core/archive.h"
#include "plug/container/file_fid_container.h"
#include "system/crypto/digest.h"

// Files that somebody publishes as a whole: a title, a skin, media. A pack file is
//
//     8 bytes    "CorvPack"
//     u32        version, 5
//     32 bytes   the pack's identifier: SHA-256 of all that follows
//     header     SHeader, in the order of its fields and as archives write them
//     u32 count  of included packs; for each its identifier, its header and its u32 level
//     the rest   a zip archive of the files
class CPlugFilePack : public CPlugFileFidContainer {
    MW_CLASS(CPlugFilePack, CPlugFileFidContainer)

    static constexpr u32 kImpostor = 8; // tells of a title without holding it

    struct SHeader {
        u32 Flags = 0;
        u64 CreationDate = 0; // a file time
        CFastString AuthorLogin;
        CFastStringInt AuthorNickName, AuthorZone;
        CFastString AuthorExtraInfo;
        CFastStringInt Comment;
        CFastString Url;
        CFastString UsageSubDir; // where its files belong
        CFastString TitleId;

        void Archive(CClassicArchive& archive);
    };

    // The packs that another takes files from, each once.
    struct SIncludedPacksHeaders {
        struct SRecord {
            SSha256 Checksum = {};
            SHeader Header;
            u32 Level = 0; // how many packs stand between

            void Archive(CClassicArchive& archive);
        };
        void AddPack(const CPlugFilePack& pack); // and those that it includes
        void Merge(std::span<const SRecord> records);

        std::vector<SRecord> Records;
    };

    SSha256 Checksum = {}; // as the file states it; ReadPackHeaderChecksum tells whether it is true
    SHeader Header;
    SIncludedPacksHeaders IncludedPacks;

private:
    bool ReadContainer(std::unique_ptr<CClassicBuffer> stream, CFastStringInt name) override;
    bool WriteContainer(CClassicBuffer& file, std::span<const u8> archive) override;
};

// The identifier that a pack's content has, and the one that it states. False for what is no pack.
bool ReadPackHeaderChecksum(CClassicBuffer& buffer, SSha256* computed, SSha256* stated);
