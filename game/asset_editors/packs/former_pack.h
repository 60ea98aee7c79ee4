#pragma once

#include "game/titles/packs.h"

// What its author has published, and where this computer has the files.
class CFormerPack {
public:
    CFormerPack() = default; // it is not here
    // For a title: the descriptor's place. Where its files are noted as here, its folder has all that its author wants.
    CFormerPack(CSystemFid& file, const CSystemFid* descriptor);

    std::vector<CSystemFid*> ListFiles() const;      // where they are, or will be
    std::vector<CSystemFid*> ListOthersHere() const; // than those that another computer has packed
    bool UnpackMissing() const;                      // false: the disk does not take them

private:
    struct SFile {
        CSystemFid* Packed; // null for a skin, which is packed anew
        CMwNodRef<CSystemFid> Here;
    };
    CGamePacks::FPack m_Pack;
    const CSystemFid* m_Descriptor = nullptr; // of a title
    std::vector<SFile> m_Files;
};

void NoteFilesAreHere(CSystemFid& file, const CSystemFid& descriptor); // of a title's pack: what goes now was deleted
