/*
 * Gives the importer a private current folder and home folder, runs it inside the test process,
 * and keeps what it prints and logs.
 */
#include "tests/program.h"

#include "core/log.h"
#include "importer/importer.h"

CImporterProgram::CImporterProgram()
    : m_OldFolder(std::filesystem::current_path()), m_OldHome(getenv("HOME") ? getenv("HOME") : "")
{
    std::filesystem::current_path(Folder.Host);
    setenv("HOME", (Folder.Host / "home").c_str(), 1);
    // Where these are set they take precedence over HOME, and files would land outside the
    // temporary folder.
    for (const char* variable : { "XDG_CONFIG_HOME", "XDG_DATA_HOME" }) unsetenv(variable);
}

CImporterProgram::~CImporterProgram()
{
    std::filesystem::current_path(m_OldFolder);
    setenv("HOME", m_OldHome.c_str(), 1);
}

int CImporterProgram::Run(std::initializer_list<const char*> arguments)
{
    char* text = nullptr;
    size_t size = 0;
    CLogCapture log;
    std::FILE* output = open_memstream(&text, &size);
    const int exitCode = ImporterMain(std::span(arguments.begin(), arguments.size()), output);
    // Closing the stream completes `text` and `size`; the buffer then belongs to the caller, who
    // frees it.
    std::fclose(output);
    Output.assign(text, size);
    free(text);
    Errors = log.Text;
    return exitCode;
}
