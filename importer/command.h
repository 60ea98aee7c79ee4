#pragma once

#include "importer/import_run.h"
#include "system/file_operations.h"

#include <optional>

// What a command line leaves: the text for standard output, and whether everything went well.
class CCommandResult {
public:
    // Only the last message goes to standard output. An earlier one goes to standard error if it was a failure.
    void SetText(CFastStringInt message) { LogOldFailureAndReplaceText(std::move(message), false); }
    void Fail(CFastStringInt message) { LogOldFailureAndReplaceText(std::move(message), true); }
    void Append(std::u16string_view text, bool isFailure); // adds the text to the end of the present message
    void WarnAndMarkAsFailed(std::u16string_view text);    // the text only goes to standard error
    // Does one part of the work. An exception fails that part and leaves the others alone.
    template <class Work> void Try(Work work)
    {
        try {
            work();
        } catch (...) {
            Fail(u"Error : " + DescribeException());
        }
    }

    const CFastStringInt& GetText() const { return m_Text; }
    bool HasFailed() const { return m_HasFailed; }

private:
    void LogOldFailureAndReplaceText(CFastStringInt message, bool isFailure);

    CFastStringInt m_Text;
    bool m_IsTextFailure = false;
    bool m_HasFailed = false;
};

// Returns the names, without the folder, of the files that a command is to import. Returns nothing if there is no such
// folder.
std::optional<std::vector<CFastStringInt>> ListSourceFiles(std::u16string_view folder, std::u16string_view pattern,
                                                           CCommandResult& result);

// The commands, each in a file of its own.
void RunCarSkinCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);
void RunSolidCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);
void RunObjectCommand(std::span<const CFastStringInt> arguments, CCommandResult& result);

// Runs every command whose word stands in `commandsAndArguments` with enough arguments behind it.
void ImporterRunCommand(std::span<const CFastStringInt> commandsAndArguments, CCommandResult& result);
