#pragma once

#include "tests/temporary_folder.h"

#include <initializer_list>

// Runs the program's main function within the test, with a temporary folder as the current one. The user's home folder
// lies in it, too.
class CProgram {
public:
    CProgram();
    ~CProgram();

    int Run(std::initializer_list<const char*> arguments); // returns the exit code

    CTemporaryFolder Folder;
    std::string Output, Errors;

private:
    const std::filesystem::path m_OldFolder;
    const std::string m_OldHome;
};
