#pragma once

#include "system/zip/zip_writer.h"

// Returns a zip archive of files with these names and contents.
inline std::string ZipOf(std::initializer_list<std::pair<std::string, std::string>> files, bool compress = true)
{
    CZipWriter zip;
    for (const auto& [name, content] : files)
        zip.AddFile(name, std::vector<u8>(content.begin(), content.end()), compress);
    std::vector<u8> archive;
    zip.Close(&archive);
    return { archive.begin(), archive.end() };
}
