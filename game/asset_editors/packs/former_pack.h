#pragma once

#include "game/titles/packs.h"

// What its author has published, and where this computer has the files. They may have been mended at another one since.
class CFormerPack {
public:
    CFormerPack() = default; // it is not here
    // For a title: the descriptor's place.
    CFormerPack(CSystemFid& file, const CSystemFid* descriptor);

    bool IsHere() const { return m_Pack.Get(); }
    u64 GetPackDate() const { return m_Pack->Header.CreationDate; }
    bool IsNewer() const { return m_IsNewer; }        // than a file that is here
    u64 GetDateHere() const;                          // of what counts without that
    std::vector<CSystemFid*> ListFiles() const;       // where they are here
    std::vector<CSystemFid*> ListChangedHere() const; // after the pack was made, of other versions than it has
    // In place of the older ones, and of those if he wants it. These are copied below that folder of the user. False:
    // the disk does not take them.
    bool Unpack(const CFastStringInt& kept, bool replacesChanged) const;
    // What a title may need where all players have such files, or have from a folder of its own, is unpacked to both
    // places. These are the ones that it does not need.
    std::vector<CSystemFid*> ListSpare(const std::function<bool(const CSystemFid&)>& isNeeded) const;

private:
    struct SFile {
        CSystemFid* Packed; // null for a skin, which is packed anew
        CMwNodRef<CSystemFid> Here;
        CMwNodRef<CSystemFid> Unneeded = {}; // its place if the title does not need it there
        bool IsChangedHere = false;
    };
    static bool IsOther(const SFile& file); // than in the pack
    bool IsOutdated(const SFile& file) const;
    bool Unpack(const CSystemFid& packed, CSystemFid& here, const CFastStringInt& kept, bool replacesNewer) const;

    CGamePacks::FPack m_Pack;
    std::vector<SFile> m_Files;
    bool m_IsNewer = false;
};
