#pragma once

#include "importer/import_run.h"
#include "system/file_operations.h"

#include <cstdio>
#include <optional>

// What a command line leaves: the text for standard output, what came of each source file, and whether everything went
// well.
class CCommandResult {
public:
    explicit CCommandResult(std::FILE* output = nullptr);

    // Only the last message goes to standard output. Earlier ones go to standard error.
    void SetText(CFastStringInt message);
    void Fail(CFastStringInt message);
    void Append(std::u16string_view text); // adds the text to the end of the present message
    // Does one part of the work. An exception fails that part and leaves the others alone.
    template <class Work> void Try(Work work)
    {
        try {
            work();
        } catch (...) {
            Fail(u"Error : " + DescribeException());
        }
    }

    // Writes the present message to standard error, because that of the next file will take its place.
    void TellText();
    // Notes what came of one source file. `failure` is empty if the file was imported. `file` is empty if `failure`
    // names it.
    void AddOutcome(const CFastStringInt& file, std::u16string_view failure);
    void WriteText();          // writes the present message to standard output
    void TellOutcomes() const; // ends a run over several files: tells which of them failed, and why

    const CFastStringInt& GetText() const { return m_Text; }
    bool HasFailed() const { return m_HasFailed; }

private:
    // A fault or a flaw, and the files that have it.
    struct SFault {
        CFastString What, Files;
        bool HasFailed; // false for a flaw: the files were saved
        u32 FileCount = 0;
    };

    CFastString TakeText();

    std::FILE* const m_Output;
    const bool m_IsTerminal;
    CFastStringInt m_Text;
    bool m_HasFailed = false;
    u32 m_FileCount = 0;
    std::vector<SFault> m_Faults;
};

// Reads a path that a person has typed, or the shell has completed: from the first of `places`, from the current
// folder, from "~", or whole. It may lead through links. Returns the path from the first place, or a whole one if it
// leads into another place. Any other path stays as it is.
CFastStringInt ReadPath(CFastStringInt path, std::initializer_list<CFastStringInt> places);

// Returns the names, without the folder, of the files that a command is to import. `path` is what the artist has asked
// for, and may end with a pattern. `folder` is where these files have to lie. Tells the artist if there are none.
// Returns nothing if there is no such folder.
std::optional<std::vector<CFastStringInt>> ListSourceFiles(std::u16string_view folder, const CFastStringInt& path,
                                                           CCommandResult& result);

// The commands, each in a file of its own.
void RunCarSkinCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);
void RunSolidCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);
void RunObjectCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);

// Runs every command whose word stands in `commandsAndArguments` with enough arguments behind it.
void ImporterRunCommand(std::span<const CFastStringInt> commandsAndArguments, CCommandResult& result);
