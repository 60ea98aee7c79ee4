#pragma once

#include "importer/texture_conversion.h"
#include "system/fid.h"

// What a command of the importer remembers of the files that it has read and written.
class CImportRun {
public:
    // Writes an object to a file, but never to one that an earlier source of the same command has written.
    SResult Save(CMwNod& nod, CSystemFid& target, CMwNodRef<CMwNod>* referenceToRelease = nullptr);
    void AllowReplacing(const CSystemFid& target); // by a later source of the same command
    // Converts a texture once, though several items may show it. If the conversion fails, it fails for all these items.
    SResult ConvertTexture(CSystemFid& source, CSystemFid& target, const STextureConversion& wanted);

private:
    struct STexture {
        CMwNodRef<CSystemFid> Source;
        EPlugImgFormat Format;
        SResult Converted;
        CFastString Fault; // what the end of the run tells of each item that shows the texture
    };
    std::vector<CMwNodRef<CSystemFid>> m_Written;
    std::vector<STexture> m_Textures;
};

inline constexpr const char16_t* kNothingToShow =
    u"Nothing is left to show: there are no faces, or vertices within 3 mm of each other became one.";

// Returns the text for the exception that is being handled.
CFastStringInt DescribeException();
