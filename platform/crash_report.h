#pragma once

#include <memory>
#include <string>
#include <string_view>

// Makes a crash of the program write a report. The report goes to standard error and into a file of `folder` whose name
// is "LogCrash_", the place of the crash in the code, and ".txt". If there is a program beside this one with the same
// name and "Launcher" at its end, that program is started and told of the file. The process then dies by the signal
// that stopped it, so that scripts see the failure.
void StartCrashReports(const std::string& folder);

// Gives its thread a stack for crash reports, as long as this object lives. Without one, no report is made if the
// thread's own stack is full. The thread that called StartCrashReports already has one.
class CSpareCrashStack {
public:
    CSpareCrashStack();
    ~CSpareCrashStack();
    CSpareCrashStack(const CSpareCrashStack&) = delete;

private:
    const std::unique_ptr<char[]> m_Stack;
};

// Keeps a line of the log. The report in the file ends with the last of these lines.
void KeepForCrashReport(std::string_view line);

// Tells what the program is doing as long as this object lives. If the program crashes meanwhile, the report lists all
// such notes. The latest note also writes `textToWrite` into `fileToWrite`, if that is given, for the next start. Only
// one thread at a time may use notes.
class CCrashNote {
public:
    explicit CCrashNote(std::string work, std::string fileToWrite = {}, std::string textToWrite = {});
    ~CCrashNote();
    CCrashNote(const CCrashNote&) = delete;

    const std::string Work, FileToWrite, TextToWrite;
    const CCrashNote* const Outer;
};
