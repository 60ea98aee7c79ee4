#pragma once

#include "platform/types.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

// Functions that find the source files that the tests were built from, and read them.
namespace fs = std::filesystem;

inline fs::path FindSources()
{
    fs::path top = fs::read_symlink("/proc/self/exe").parent_path();
    while (!fs::exists(top / "core/class_ids.h")) {
        if (top == top.parent_path()) throw std::runtime_error("the tests run outside their sources");
        top = top.parent_path();
    }
    return top;
}

void ForEachSource(const fs::path& top, auto take)
{
    for (fs::recursive_directory_iterator entry(top), end; entry != end; ++entry) {
        const fs::path& path = entry->path();
        if (path.filename() == "build" || path.filename().native()[0] == '.') entry.disable_recursion_pending();
        if (path.extension() == ".cpp" || path.extension() == ".h") take(path);
    }
}

// Calls `take` for each line that begins in the form `format`, which is written as for sscanf. `take` gets the name in
// the line, and the number if the form has one.
void ForEachLine(const fs::path& path, const char* format, auto take)
{
    std::ifstream file(path);
    char name[200];
    u32 id = 0;
    for (std::string line; std::getline(file, line);)
        if (std::sscanf(line.c_str(), format, name, &id) > 0) take(std::string(name), id);
}
