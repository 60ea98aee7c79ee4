#pragma once

#include "core/text/text.h"

#include <functional>

class CSystemFid;
struct CScriptLibraryDefined;

// A class that scripts know by another name than the program's.
struct SScriptClassAlias {
    const char* ClassName;
    const char* ScriptName;
};

// A text that scripts extend or include, with its file if it has one.
struct SScriptSource {
    CFastString Text;
    CSystemFid* File = nullptr;
};

// What a script may see and do. The code that runs the script decides this.
struct SScriptCompilationParams {
    u32 ContextClassId = 0;  // the class of the object that the script runs for
    u32 AccessMask = 0x4000; // the script sees members whose tags share a bit with this
    bool AllowSuspension = true;
    bool MetadataWritable = false;
    s32 MaxInstructions = 1'000'000; // how many instructions may run between two pauses of the script; -1: any number
    s32 MaxDepth = 800;              // how deep statements, values and calls may be nested; -1: any depth
    // All other scripts leave a quarter of the memory to the script of the game mode. If it had none, the game would
    // end for all players.
    bool IsGameMode = false;
    std::span<const SScriptClassAlias> ClassAliases = {};
    bool RequireContextRequired = false;
    bool DebuggerVisible = false;
    bool OpensDebuggerOnRunError = true; // whether a failure opens the debugger
    bool KeepSource = false;
    // The libraries of the program that the script may include.
    std::vector<CFastString> EngineLibraries = {};
    std::function<const CScriptLibraryDefined*(std::string_view name)> FindLibrary = {}; // CScriptEngine sets this
    // Finds a text that is extended or included, by the name that the script uses for it.
    std::function<bool(const CFastStringInt& name, SScriptSource* source)> FindText = {};
};

struct SScriptCompilationMessage {
    CFastStringInt FileName; // empty for the script's own text
    // A place near the end of the faulty element, or of one of its parts. Lines and columns count from 1.
    s32 Line, Column;
    CFastString Text;
    bool IsError;
};

struct SScriptCompilationLog {
    std::vector<SScriptCompilationMessage> Messages;

    const SScriptCompilationMessage* FirstError() const; // null if there is none
    bool HasErrors() const { return FirstError(); }
    // Returns one line for each message, and a last line. The last line says that the compilation has succeeded if
    // there are no messages, and that it has failed if there are any, even if all messages are warnings.
    CFastString GetText() const;
};

struct SScriptDependency {
    // the name by which the file is included or extended; for the script itself, the name of its file, or "Main"
    CFastStringInt FileName;
    u32 Depth; // how deep the include is nested; 0 for the script itself and for what it extends
    CSystemFid* File;
};
