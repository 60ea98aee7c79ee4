#pragma once

#include "core/archive.h"
#include "core/text/text.h"
#include "system/crypto/digest.h"

#include <optional>

struct SGameSkinAttachment {
    CFastString Text;
    SSha256 Unnamed256Bits = {};
    std::array<u8, 16> Unnamed128Bits = {};
    bool operator==(const SGameSkinAttachment&) const = default;
};

// The name and checksum of a skin, horn or picture. In games on the Internet, a machine with an account only believes
// checksums that the master server has signed.
struct SGameSkinRef {
    void Archive(CClassicArchive& archive); // reads or writes the skin as messages carry it
    bool operator==(const SGameSkinRef&) const = default;

    // Set by the client of the master server, while there is one. Returns false if the master server has not signed the
    // checksum.
    static inline bool (*s_RecoverSignedChecksum)(const CFastString& signedChecksum, u8 key,
                                                  SSha256* checksum) = nullptr;
    static inline bool (*s_PlaysOnInternet)() = nullptr; // whether this machine plays on the Internet, with an account
    static bool MustBeSigned() { return s_PlaysOnInternet && s_PlaysOnInternet(); }

    CFastStringInt Name;
    SSha256 Checksum = {}; // all zeros if there is none
    CFastString SignedChecksum = {};
    u8 SignatureKeyIndex = 0;
    std::optional<SGameSkinAttachment> Attachment = {};
};
