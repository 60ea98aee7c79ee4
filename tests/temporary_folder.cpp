/*
 * Makes a uniquely named folder under the system's temporary directory, and reads, writes and
 * finally deletes files there through the host path.
 */
#include "tests/temporary_folder.h"

#include <algorithm>
#include <fstream>

CTemporaryFolder::CTemporaryFolder()
{
    std::string name = std::filesystem::temp_directory_path() / "tavok_XXXXXX";
    // mkdtemp replaces the six X in `name` itself, so `name` holds the real path only from here
    // on.
    Host = mkdtemp(name.data());
    Path = FromUtf8(name) + u'/';
    // "/tmp/tavok_a1b2c3/" becomes "\tmp\tavok_a1b2c3\".
    std::ranges::replace(Path, u'/', u'\\');
}

CTemporaryFolder::~CTemporaryFolder() { std::filesystem::remove_all(Host); }

void CTemporaryFolder::Write(const std::string& name, std::string_view content) const
{
    std::filesystem::create_directories((Host / name).parent_path());
    std::ofstream(Host / name, std::ios::binary) << content;
}

std::string CTemporaryFolder::Read(const std::string& name) const
{
    std::ifstream file(Host / name, std::ios::binary);
    return { std::istreambuf_iterator<char>(file), {} };
}

std::vector<std::string> CTemporaryFolder::Names() const
{
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(Host)) names.push_back(entry.path().filename());
    // The directory iterator promises no order.
    std::ranges::sort(names);
    return names;
}
