#pragma once

#include "tests/temporary_folder.h"

#include <initializer_list>

// The program as a user starts it: in a folder of its own, whose "home" is the user's.
class CProgram {
public:
    CProgram();
    ~CProgram();

    int Run(std::initializer_list<const char*> arguments); // gives the exit code

    CTemporaryFolder Folder;
    std::string Output, Errors;

private:
    const std::filesystem::path m_OldFolder;
    const std::string m_OldHome;
};
