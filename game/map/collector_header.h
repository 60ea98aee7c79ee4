#pragma once

#include "game/identifier.h"

class CGameCtnCollector;

// What a catalogue shows of a collector without loading it. The file's header holds this description and the icon
// below.
struct SGameCtnCollectorDesc {
    void SetFromCollector(const CGameCtnCollector& collector);
    void Archive(CClassicArchive& archive);

    SGameCtnIdentifier Ident;
    CFastString PageName;
    CFastStringInt Name;
    u32 Version = 7;
    u16 CatalogPosition = 1;
    CMwId AuxiliaryId;
    bool IsInternal = true;
};

struct SGameCtnCollectorIcon {
    bool LoadFromHeader(CSystemFid& fid);                        // false for a file without icon
    bool BuildFromCollector(const CGameCtnCollector& collector); // false if the collector has no usable icon
    void Archive(CClassicArchive& archive);

    u16 Width = 0, Height = 0;
    std::vector<u32> Pixels; // 0xAARRGGBB

private:
    void Shrink();
};
