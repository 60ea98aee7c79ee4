#pragma once

#include "importer/texture_conversion.h"
#include "system/fid.h"

// What a command remembers of the files that it has dealt with.
class CImportRun {
public:
    // Writes an object, but never in place of one that an earlier source has given. False, and why, when it fails.
    bool Save(CMwNod& nod, CSystemFid& target, CFastStringInt* error, CMwNodRef<CMwNod>* lastOwner = nullptr);
    // Several items may show a texture: it is converted once, and fails all of them or none.
    bool ConvertTexture(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted,
                        CFastStringInt* error);

private:
    struct STexture {
        CMwNodRef<CSystemFid> Source;
        EPlugImgFormat Format;
        bool IsDone;
        CFastStringInt Error;
    };
    std::vector<CMwNodRef<CSystemFid>> m_Written;
    std::vector<STexture> m_Textures;
};

inline constexpr const char16_t* kNothingToShow =
    u"Nothing is left to show: there are no faces, or vertices within 3 mm of each other became one.";

// The text for the exception that is being handled.
CFastStringInt DescribeException();
