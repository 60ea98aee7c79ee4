/*
 * Reads the text of a pixel program in assembly and gathers what it asks of the engine: samplers,
 * constants, parameters with default values and a version. Compile() feeds the lines to a
 * CDirectiveReader, whose Program grows while a stack of conditions switches directives on and
 * off. Register checks depend on the loads read so far, so the lines must be read in text order.
 * The conditions test defines held by the file object, which is why SetEngineDefinesFrom() sets
 * them before it compiles. The finished Program goes to the renderer, if there is one, and then to
 * TakeCompiled().
 */
#include "plug/shading/gpu/file_psh.h"

#include "core/log.h"
#include "core/text/format.h"
#include "plug/renderer.h"
#include "system/fid.h"

#include <algorithm>
#include <charconv>

MW_CLASS_TABLE(CPlugFilePsh) = {
    .ClassId = 0x09045000,
    .Factory = MwNew<CPlugFilePsh>,
};

namespace {

// Compares with case. On failure the text stays as it was, so callers can try one prefix after
// another.
bool Skip(std::string_view& text, std::string_view prefix)
{
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

// On failure the text still moves to where std::from_chars stopped: nowhere without a leading
// digit, past all the digits if the number overflows. `number` is written only on success.
bool SkipNumber(std::string_view& text, u32* number)
{
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *number);
    text.remove_prefix(size_t(end - text.data()));
    return error == std::errc();
}

// A text without blanks is taken whole, since find_first_of() then returns npos, and an empty rest
// remains.
std::string_view SkipWord(std::string_view& text)
{
    const std::string_view word = text.substr(0, text.find_first_of(kBlanks));
    text = Trim(text.substr(word.size()));
    return word;
}

// Reads a register such as "c12" or "T3".
bool ParseRegister(std::string_view text, std::string_view letter, u32* number)
{
    // An empty text gives an empty substr() and fails here, so remove_prefix(1) has a character to
    // remove.
    if (!EqualsNoCase(text.substr(0, 1), letter)) return false;
    text.remove_prefix(1);
    return SkipNumber(text, number) && text.empty();
}

// Reads a text line by line. The Read functions return false for a faulty line.
class CDirectiveReader {
public:
    explicit CDirectiveReader(const CPlugFilePsh& file) : m_File(file) {}

    bool ReadLine(std::string_view line);

    SGpuCompiledProgram Program;

private:
    using Arguments = std::vector<CFastString>;
    struct SCondition {
        // WasTaken stays true once a branch has held, which keeps the later #elif and #else
        // branches inactive.
        bool IsActive, WasTaken;
    };

    bool ReadComment(std::string_view comment);
    bool ReadDecl(const Arguments& arguments);
    bool ReadLoad(const Arguments& arguments);
    bool ReadLoadFx(const Arguments& arguments);
    bool ReadVersion(std::string_view version);
    bool ReadConditional(std::string_view keyword, std::string_view rest);
    std::optional<bool> TestDefined(std::string_view condition) const;

    const CPlugFilePsh& m_File;
    std::vector<SCondition> m_Conditions; // where conditions are nested, only the innermost one counts
};

bool CDirectiveReader::ReadLine(std::string_view line)
{
    if (Skip(line, "//")) return ReadComment(TrimLeft(line));
    if (Skip(line, "ps.") || Skip(line, "ps_")) return ReadVersion(line);
    const std::string_view keyword = SkipWord(line);
    // Instructions and blank lines end up here too. They pass, because ReadConditional() accepts a
    // keyword it doesn't know.
    return ReadConditional(keyword, line);
}

bool CDirectiveReader::ReadComment(std::string_view comment)
{
    // Directives in an inactive branch aren't checked, so mistakes in them go unreported.
    if (!m_Conditions.empty() && !m_Conditions.back().IsActive) return true;
    // Captures `comment` by reference and so sees it after Skip() has removed the directive's
    // name. Takes the text up to the first ")", or all of it if there is none.
    const auto arguments = [&] {
        Arguments all = Split(comment.substr(0, comment.find(')')), ",", false);
        for (CFastString& argument : all) argument = CFastString(Trim(argument));
        return all;
    };
    if (Skip(comment, "Decl(")) return ReadDecl(arguments());
    if (Skip(comment, "Load(")) return ReadLoad(arguments());
    if (Skip(comment, "LoadFx(")) return ReadLoadFx(arguments());
    return true;
}

bool CDirectiveReader::ReadDecl(const Arguments& arguments)
{
    constexpr u32 kTextureRegisterCount = 8;
    u32 textureRegister;
    // The number of arguments is checked before they are indexed, and the range after parsing. The
    // last register accepted is t7.
    if (arguments.size() < 2 || !ParseRegister(arguments[0], "t", &textureRegister) ||
        textureRegister >= kTextureRegisterCount)
        return false;
    Program.SamplerDecls.push_back({ CMwId(arguments[1]), textureRegister });
    if (arguments.size() == 2) return true;
    // The optional third argument must be "Opacity", in exactly this case, and marks the sampler
    // as the OpacitySampler.
    if (arguments.size() > 3 || arguments[2] != "Opacity") return false;
    Program.OpacitySampler = textureRegister;
    return true;
}

// Reads a "Load" directive. Its register must come right after those of the loads before it.
bool CDirectiveReader::ReadLoad(const Arguments& arguments)
{
    u32 first;
    if (arguments.size() != 2 || !ParseRegister(arguments[0], "c", &first)) return false;
    const std::optional<EGpuConstant> constant = FindGpuConstant(arguments[1]);
    // The first load may start at any register, as there is nothing yet to follow.
    if (!constant || (!Program.Loads.empty() && first != Program.GetRegisterAfterLoads())) return false;
    // A constant of variable size counts as zero registers, so a load after it must name the same
    // register again.
    const u32 count = HasVariableSize(*constant) ? 0 : GetGpuConstantRegisterCount(*constant);
    Program.Loads.push_back({ .Constant = constant, .Register = first, .RegisterCount = count });
    return true;
}

SGpuParam::EConversion SkipConversion(std::string_view& name)
{
    // The first match wins, so "Rgba" must stand before "Rgb"; otherwise "RgbaSky" would become
    // "aSky" instead of "Sky". A name that merely happens to begin with a prefix is cut as well:
    // "Alphabet" becomes "bet".
    constexpr std::pair<std::string_view, SGpuParam::EConversion> kPrefixes[] = {
        { "Rgba", SGpuParam::Rgb },  { "Rgb", SGpuParam::Rgb },     { "Alpha", SGpuParam::Alpha },
        { "In01", SGpuParam::In01 }, { "Inv", SGpuParam::Inverse },
    };
    for (const auto& [prefix, conversion] : kPrefixes)
        if (Skip(name, prefix)) return conversion;
    return SGpuParam::None;
}

bool CDirectiveReader::ReadLoadFx(const Arguments& arguments)
{
    if (arguments.size() < 2) return false;
    constexpr std::string_view kComponents = "rgba";
    const std::string_view target = arguments[1];
    const size_t dot = target.find('.');
    const std::string_view mask = dot == target.npos ? kComponents : target.substr(dot + 1);
    const bool isAlphaOnly = EqualsNoCase(mask, "a");
    u32 first;
    // Unlike ReadLoad(), this checks the register even when there are no loads yet, so a program
    // that begins with a LoadFx must use c0.
    if (!ParseRegister(target.substr(0, dot), "c", &first) || first != Program.GetRegisterAfterLoads()) return false;
    // The mask is "a" alone or a beginning of "rgba", such as "rg". One of five letters fails too,
    // because substr() ends after four.
    if (mask.empty() || (!isAlphaOnly && !EqualsNoCase(mask, kComponents.substr(0, mask.size())))) return false;

    float value[4] = { 0, 0, 0, 1 }, number;
    // Stops at the first argument that isn't a number, and the remaining components keep their
    // defaults. "c0, 7, x, 9" gives 7, 0, 0, 1. Values beyond the mask are ignored.
    for (size_t i = 0; i < mask.size() && i + 2 < arguments.size() && ParseReal(arguments[i + 2], &number); ++i)
        value[isAlphaOnly ? 3 : i] = number;
    std::string_view name = arguments[0];
    const SGpuParam::EConversion conversion = SkipConversion(name);
    // Params and ParamValues grow together by one entry, so one index serves both as the load's
    // parameter and as the parameter's first value.
    const u32 index = u32(Program.Params.size());
    Program.Loads.push_back({ std::nullopt, index, first, 1 });
    // A lone alpha counts as four components because its value sits in the fourth.
    Program.Params.push_back({ CMwId(name), isAlphaOnly ? 4 : u32(mask.size()), 1, 1, index, conversion });
    Program.ParamValues.push_back({ value[0], value[1], value[2], value[3] });
    return true;
}

bool CDirectiveReader::ReadVersion(std::string_view version)
{
    u32 major, minor;
    if (!SkipNumber(version, &major) || !(Skip(version, ".") || Skip(version, "_")) || !SkipNumber(version, &minor))
        return false;
    // The major version goes above the low eight bits: 1.4 gives 1 << 8 | 4 = 260. Version 1.0 is
    // raised to 1.1.
    Program.VersionIdMin = major == 1 && minor == 0 ? SGpuCompiledProgram::kVersion1_1 : major << 8 | minor;
    return true;
}

// Returns nothing for a condition other than "defined(Name)".
std::optional<bool> CDirectiveReader::TestDefined(std::string_view condition) const
{
    // The bracket must be the last character, so a condition with more text behind it isn't
    // recognised.
    if (!Skip(condition, "defined(") || !condition.ends_with(')')) return std::nullopt;
    return m_File.FindDefine(Trim(condition.substr(0, condition.size() - 1))) != nullptr;
}

bool CDirectiveReader::ReadConditional(std::string_view keyword, std::string_view rest)
{
    const auto is = [&](std::string_view name) { return EqualsNoCase(keyword, name); };
    if (is("#ifdef") || is("#ifndef")) {
        if (rest.empty()) return false;
        const bool holds = (m_File.FindDefine(SkipWord(rest)) != nullptr) == is("#ifdef");
        m_Conditions.push_back({ holds, holds });
    } else if (is("#if")) {
        const std::optional<bool> holds = TestDefined(rest);
        // A faulty #if is pushed too, as a branch not taken, so that its #elif, #else and #endif
        // still find an open condition.
        m_Conditions.push_back({ holds == true, holds == true });
        return holds.has_value();
    } else if (is("#elif") || is("#else")) {
        const std::optional<bool> holds = is("#else") ? true : TestDefined(rest);
        if (m_Conditions.empty() || !holds.has_value()) return false;
        SCondition& condition = m_Conditions.back();
        // Both values are worked out from the old WasTaken before the assignment. If the tests
        // give false, true, true and an #else follows, IsActive/WasTaken run 0/0, 1/1, 0/1, 0/1,
        // so at most one branch is active.
        condition = { *holds && !condition.WasTaken, *holds || condition.WasTaken };
    } else if (is("#endif")) {
        if (m_Conditions.empty()) return false;
        m_Conditions.pop_back();
    }
    return true;
}

} // namespace

std::span<const CPlugFileGPU::SEngineDefine> CPlugFilePsh::GetEngineDefines() const
{
    static constexpr SEngineDefine kDefines[] = {
        { "DKvzPDefinedPC2_RenderPath_Opacity", "Opacity" },
        { "DKvzPDefinedPC2_LightOcc", "LightOcc" },
    };
    return kDefines;
}

// Returns false for the reserved defines, such as "DKvzVersion", unlike the function of CPlugFileGPU.
bool CPlugFilePsh::IsEngineDefine(std::string_view name) const
{
    return std::ranges::count(GetEngineDefines(), name, &SEngineDefine::Name);
}

void CPlugFilePsh::SetEngineDefinesFrom(CPlugParameterReader& parameters)
{
    for (const SEngineDefine& define : GetEngineDefines())
        if (ReadUsedParamOrZero(parameters, define.LoadParameter)) SetDefine(define.Name, "1");
    Compile();
}

bool CPlugFilePsh::Compile()
{
    if (Text.empty()) return false;
    CDirectiveReader reader(*this);
    bool isInOrder = true;
    // Reading goes on after a bad line, so one run logs them all.
    for (const CFastString& line : Split(Text, "\r\n", true)) {
        if (reader.ReadLine(TrimLeft(line))) continue;
        isInOrder = false;
        Log("Bad line in pixel program " + (Fid ? ToUtf8(Fid->GetMaster().FileName) + " " : "") + ": " + line);
    }
    CPlugRenderer* const renderer = CPlugRenderer::Get();
    // The renderer is asked even after a bad line, since its call stands first. A bad line then
    // refuses the program; without a renderer it is just logged.
    if (renderer && !(renderer->Compile(*this, &reader.Program) && isInOrder)) return false;
    TakeCompiled(std::move(reader.Program));
    return true;
}
