#pragma once

#include "core/text/text.h"

#include <filesystem>

// An empty folder, which is deleted with this object.
class CTemporaryFolder {
public:
    CTemporaryFolder();
    CTemporaryFolder(const CTemporaryFolder&) = delete;
    ~CTemporaryFolder();

    void Write(const std::string& name, std::string_view content = "") const; // also makes the folders in `name`
    std::string Read(const std::string& name) const;
    // names of the files and folders that lie directly in this folder, spelled as on the disk, sorted
    std::vector<std::string> Names() const;

    std::filesystem::path Host;
    CFastStringInt Path; // the path of the folder as the engine writes it, with a separator at the end
};
