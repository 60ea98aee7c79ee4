#pragma once

#include "tests/temporary_folder.h"

#include <initializer_list>

// Runs ImporterMain within the test. The current folder is a temporary one, and the user's home folder lies in it.
class CImporterProgram {
public:
    CImporterProgram();
    ~CImporterProgram();

    int Run(std::initializer_list<const char*> arguments); // returns the exit code

    CTemporaryFolder Folder;
    std::string Output, Errors;

private:
    const std::filesystem::path m_OldFolder;
    const std::string m_OldHome;
};
