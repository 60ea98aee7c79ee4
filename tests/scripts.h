#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/members/member_path.h"
#include "script/execution_context.h"

enum class EWeather : u32 { Sunny, Rainy };
template <> inline constexpr SMwEnum EnumOf<EWeather> = { "Weather", { "Sunny", "Rainy" } };

// An object for scripts to work with: it has members of most kinds that scripts know, one that scripts may not see, and
// some that they may not write.
class CTestScripted : public CMwNod {
    MW_CLASS(CTestScripted, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    SScriptTraitsSet* GetScriptTraits() override { return &Traits; }

    void Reset() { Speed = 0; }
    EMwParamResult Save();
    EMwParamResult PartCreate(CTestScripted*& part, const CMwId& name); // fails if there are 3 parts already
    bool Describe(CFastStringInt& text, CFastBuffer<s32>& numbers, CTestScripted*& part) const;
    s32 Measure(const CFastStringInt& text, const GmVec3& pos, bool& isLong) const;
    bool Has(CTestScripted* part) const;
    CFastBuffer<CFastStringInt> Joined(const CFastBuffer<CFastStringInt>& texts, const CFastBuffer<s32>& numbers) const;

    SScriptTraitsSet Traits;
    CMwId Id;
    u32 Speed = 0; // scripts that set a number above 100 fail
    s32 Height = 0;
    float Weight = 0;
    bool IsOpen = false;
    EWeather Weather = EWeather::Sunny;
    GmVec3 Pos;
    GmInt3 Cell;
    CFastString Login;
    CFastStringInt Title;
    u32 Secret = 7;
    u32 Now = 12;
    CMwNodRef<CTestScripted> Next;
    CMwNodRef<CMwNod> Other;
    CFastBuffer<CMwNodRef<CTestScripted>> Parts, Fixed;
    CFastBuffer<float> Weights;
    // Scripts cannot use `Forecast` and `Color`, because they know neither lists of enumerations nor colours.
    CFastBuffer<EWeather> Forecast;
    GmColor Color;
};
template <> inline constexpr u32 ClassIdOf<CTestScripted> = 0x01FFC000;

// Compiles a script, and returns the messages of the compiler, one per line.
CFastString ScriptMessages(std::string_view text, SScriptCompilationParams params = { ClassIdOf<CTestScripted> });

// What a script has logged, and the error that has stopped it or kept it from being compiled.
struct SScriptResult {
    CFastString Log, Error;
};
// Runs a script as it would run in 1000 frames, each a millisecond long.
SScriptResult RunScript(std::string_view text, CMwNod* thisObject = nullptr, SScriptCompilationParams params = {});

// Returns the script with a pause after each statement. `text` must have no ';' before an "else".
CFastString WithPauses(std::string_view text);
