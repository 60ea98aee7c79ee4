#pragma once

#include <memory>
#include <string>
#include <string_view>

// When the program crashes from now on, a report goes to standard error and into a file "LogCrash_" + place + ".txt" of
// the folder; a program beside this one whose name ends in "Launcher" is told of it. The process then dies by the
// signal that stopped it, so that scripts see the failure.
void StartCrashReports(const std::string& folder);

// A stack for the report while one lives, for the threads that StartCrashReports does not know.
class CCrashStack {
public:
    CCrashStack();
    ~CCrashStack();
    CCrashStack(const CCrashStack&) = delete;

private:
    const std::unique_ptr<char[]> m_Stack;
};

// The report ends with the last lines of the log.
void KeepForCrashReport(std::string_view line);

// Work that a crash would interrupt: while one lives, the report names it. The innermost one may also leave a text in a
// file, for the next start. One thread at a time.
class CCrashNote {
public:
    explicit CCrashNote(std::string work, std::string file = {}, std::string text = {});
    ~CCrashNote();
    CCrashNote(const CCrashNote&) = delete;

    const std::string Work, File, Text;
    const CCrashNote* const Outer;
};
