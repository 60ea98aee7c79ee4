#pragma once

#include "core/text/text.h"

#include <filesystem>

// An empty folder, which is deleted with this object.
class CTemporaryFolder {
public:
    CTemporaryFolder();
    CTemporaryFolder(const CTemporaryFolder&) = delete;
    ~CTemporaryFolder();

    void Write(const std::string& name, std::string_view content = "") const; // creates the folders of the name
    std::string Read(const std::string& name) const;
    std::vector<std::string> Names() const; // everything in the folder, as the host spells it, sorted

    std::filesystem::path Host;
    CFastStringInt Path; // the same folder as the engine writes it, with a separator at the end
};
