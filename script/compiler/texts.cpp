// The texts of a script: its own, those that it extends and those that it includes, with their directives.
#include "script/compiler/compiler.h"

#include "core/class_registry.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "script/library.h"
#include "system/fid.h"

#include <algorithm>

using Node = EScriptNode;

// Returns null if the log holds an error at the end, whatever its source, so an error that was in
// it before the call counts too. Warnings alone still give a script.
std::unique_ptr<CScript> CompileScript(std::string_view text, const SScriptCompilationParams& params,
                                       SScriptCompilationLog* log)
{
    std::unique_ptr<CScriptParseTree> tree = ParseScriptText(text, params.ClassAliases, {}, *log);
    if (log->HasErrors()) return nullptr;
    auto script = std::make_unique<CScript>(params);
    try {
        CScriptCompiler(*script, *log).Compile(std::move(tree));
    } catch (const SScriptFailure&) { // the memory that all scripts share is full
        log->Messages.push_back({ {}, 1, 1, "memory exhausted", true });
    }
    if (params.KeepSource) script->KeptSource = FromUtf8OrLatin1(text);
    return log->HasErrors() ? nullptr : std::move(script);
}

// Lists the text itself first, at depth 0, then what it extends and includes. The script and the
// log serve this one call, so messages are lost: a text that does not parse gives just its own
// entry.
std::vector<SScriptDependency> ListScriptDependencies(std::string_view text, CSystemFid* file,
                                                      const SScriptCompilationParams& params)
{
    std::vector<SScriptDependency> dependencies = { { file ? file->FileName : u"Main", 0, file } };
    SScriptCompilationLog log;
    std::unique_ptr<CScriptParseTree> tree = ParseScriptText(text, params.ClassAliases, {}, log);
    CScript script(params);
    if (!log.HasErrors()) CScriptCompiler(script, log).ListDependencies(std::move(tree), dependencies);
    return dependencies;
}

namespace {

const std::vector<SScriptNode*>& ItemsOf(const SScriptNode* list)
{
    // Static, because the function returns a reference, which must outlive the call. A missing
    // list is thus walked like an empty one.
    static const std::vector<SScriptNode*> s_None;
    return list ? list->Items : s_None;
}

} // namespace

// Works in passes over the texts, the one that extends nothing first: directives, labels, globals
// and functions, and finally main. The labels of every text have to be known before a body is
// compiled, because a body in an extended text can insert labels that the extending text defines.
// Errors found so far end the work before the functions, and again before main.
void CScriptCompiler::Compile(std::unique_ptr<CScriptParseTree> tree)
{
    const size_t enough = tree->Nodes.size() / 2; // a guess; the lists grow if it is too low
    m_Script.Code.reserve(enough);
    m_Script.CodePlaces.reserve(enough);
    m_Script.Places.reserve(enough);
    // Kept for the message below, as the next line moves the tree away. The root stays valid,
    // since AddParsedText stores the tree in m_Trees.
    m_OwnTextRoot = tree->Root;
    const std::vector<SText> texts = ReadExtendedTexts(std::move(tree));
    if (m_Script.Params.RequireContextRequired && !m_RequiredContext) {
        // The script's own text is the first that ReadExtendedTexts adds, hence index 0. The
        // directive itself may stand in any text of the chain.
        m_File = 0;
        return AddError(m_OwnTextRoot, "You must add a \"#RequireContext \" directive at the begining of your script.");
    }
    // A root has directives at 0, chunks at 1, labels at 2 and main at 3. A chunk has globals at
    // 0, labels at 1 and its function at 2.
    for (const SText& text : texts) {
        AddLabels((*text.Root)[2], text.File);
        for (const SNode* chunk : ItemsOf((*text.Root)[1])) AddLabels((*chunk)[1], text.File);
    }
    if (m_HasErrors) return;
    for (const SText& text : texts) CompileGlobalsAndFunctions(text);
    if (m_HasErrors) return;
    m_File = texts[0].File;
    BeginFunction(0);
    if (const SNode* main = (*texts[0].Root)[3]) Body(main);
    Emit(EOp::End);
    // This check comes last, so warnings about the main that is allowed are logged before the
    // error.
    for (const SText& text : std::span(texts).subspan(1))
        if (const SNode* main = (*text.Root)[3]) {
            m_File = text.File;
            return AddError(main, "Having a main() function is forbidden in scripts using Extends.");
        }
}

void CScriptCompiler::ListDependencies(std::unique_ptr<CScriptParseTree> tree,
                                       std::vector<SScriptDependency>& dependencies)
{
    // Also switches the other methods to listing: Directive then handles just #Include and
    // #Section, and CompileLibrary skips globals and functions.
    m_Dependencies = &dependencies;
    ReadExtendedTexts(std::move(tree));
}

// Handles the directives of the text and of all that it extends, and returns these texts. The one that extends nothing
// comes first.
std::vector<CScriptCompiler::SText> CScriptCompiler::ReadExtendedTexts(std::unique_ptr<CScriptParseTree> tree)
{
    // Reserves function 0 for main, which is compiled last. Named functions start at 1, and
    // CScriptEngine::CreateContextForFunction relies on that.
    m_Script.Functions.push_back({ {}, TypeOf(EScriptType::Void) });
    // One library serves the script and the texts that it extends, so they share constants,
    // globals and sections. Pointers to libraries are held while more are added, so m_Libraries
    // must not move its elements.
    m_Library = &m_Libraries.emplace_back();
    std::vector<SText> texts = { AddParsedText(std::move(tree)) };
    while (AddExtendedText(texts)) {
    }
    // A script that extends Middle, which extends Base, is read in that order but handled as Base,
    // Middle, script, so that what a text builds on exists before it.
    std::ranges::reverse(texts);
    for (const SText& text : texts) {
        m_File = text.File;
        for (const SNode* directive : ItemsOf((*text.Root)[0])) Directive(directive);
    }
    return texts;
}

// Takes over the tree, because texts and labels refer to its nodes by pointer until the compiler
// is done.
CScriptCompiler::SText CScriptCompiler::AddParsedText(std::unique_ptr<CScriptParseTree> tree)
{
    m_Script.Files.push_back(tree->FileName);
    m_Trees.push_back(std::move(tree));
    return { m_Trees.back()->Root, u32(m_Script.Files.size() - 1) };
}

void CScriptCompiler::AddDependency(const CFastStringInt& name, const SScriptSource& source)
{
    // The depth is the number of includes being compiled. Extended texts are read before any
    // include and get 0; if the script includes A and A includes B, A gets 1 and B gets 2.
    if (m_Dependencies) m_Dependencies->push_back({ name, u32(m_OpenIncludes.size()), source.File });
}

// If the last text has an #Extends directive, adds the text that the directive names. Returns false if it adds none.
bool CScriptCompiler::AddExtendedText(std::vector<SText>& texts)
{
    const SNode *extends = nullptr, *former = nullptr;
    m_File = texts.back().File;
    // With several #Extends, `former` ends up as the last but one: of three, the error points at
    // the second.
    for (const SNode* directive : ItemsOf((*texts.back().Root)[0]))
        if (directive->Kind == Node::Extends) former = std::exchange(extends, directive);
    if (former) return AddError(former, "A script file can only have one #Extends directive"), false;
    if (!extends) return false;
    const CFastStringInt& name = *(*extends)[0]->Text;
    // Skips the script's own text, which was parsed without a name. Refusing a name that is in the
    // chain already ends the loop in ReadExtendedTexts for texts that extend each other.
    for (const SText& text : std::span(texts).subspan(1))
        if (m_Script.Files[text.File] == name)
            return AddError(extends,
                            "Recursive #Extends directives : \"" + ToUtf8(name) + "\" has already been extended"),
                   false;
    SScriptSource source;
    if (!m_Script.Params.FindText || !m_Script.Params.FindText(name, &source))
        return AddError(extends, "Failed to find #Extends file"), false;
    // Noted before parsing, so an extended text with errors is still listed, unlike an included
    // one, which CompileLibrary notes after its checks.
    AddDependency(name, source);
    std::unique_ptr<CScriptParseTree> tree = Parse(source.Text, name);
    if (!tree) return false;
    texts.push_back(AddParsedText(std::move(tree)));
    return true;
}

// Returns null after errors.
std::unique_ptr<CScriptParseTree> CScriptCompiler::Parse(std::string_view source, const CFastStringInt& name)
{
    // A separate log shows whether this text has errors, whatever was logged before.
    SScriptCompilationLog log;
    auto tree = ParseScriptText(source, m_Script.Params.ClassAliases, name, log);
    Add(log.Messages);
    m_HasErrors |= log.HasErrors();
    return log.HasErrors() ? nullptr : std::move(tree);
}

void CScriptCompiler::AddLabels(const SNode* labels, u32 file)
{
    // Blocks with the same name are collected, not replaced, in the order of the texts. The file
    // goes with each block, because it may be inserted into the body of another text.
    for (const SNode* label : ItemsOf(labels)) m_Labels[(*label)[0]->Name].push_back({ label, file });
}

void CScriptCompiler::CompileGlobalsAndFunctions(const SText& text)
{
    m_File = text.File;
    for (const SNode* chunk : ItemsOf((*text.Root)[1])) {
        for (const SNode* global : ItemsOf((*chunk)[0])) Global(global);
        Function((*chunk)[2]);
    }
}

void CScriptCompiler::Global(const SNode* node)
{
    if (node->Kind != EScriptNode::Declare) return AddError(node, "The global section can only contain declarations.");
    if ((*node)[3] || (*node)[4]) return AddError(node, "You can not declare traits as global variables.");
    if ((*node)[2]) return AddError(node, "You can not declare global variables with initial values.");
    const std::string_view name = (*node)[0]->Name;
    // Covers one library, that is the script with what it extends, or one included text. The same
    // name in another library is no error.
    if (m_Library->Globals.contains(name))
        return AddError(node, "Global variable " + CFastString(name) + " already declared.");
    if (!(*node)[1]) return AddError(node, "Global declaration must specify a type.");
    // The script and the texts that it includes share all global variables with the same name and type.
    const SScriptType* const type = ReadTypeOrVoid((*node)[1]);
    // The key holds the type's address, so equal types have to be one object. If an included text
    // declares the first global, Integer N, it gets slot 0; an Integer N in the script finds slot
    // 0 again, while a Text N gets slot 1.
    const auto [shared, isNew] = m_GlobalIndices.try_emplace({ name, type }, u32(m_Script.Globals.size()));
    if (isNew) m_Script.Globals.push_back(type);
    m_Library->Globals.emplace(name, shared->second);
}

void CScriptCompiler::Directive(const SNode* node)
{
    // Sections still count when dependencies are listed, because an #Include may name one.
    if (m_Dependencies && node->Kind != Node::Include && node->Kind != Node::Section) return;
    switch (node->Kind) {
    case Node::RequireContext: {
        const CMwClassInfo &written = *(*node)[0]->Class, *const context = ContextClass();
        if (m_RequiredContext) return AddError(node, "Multiple execution contexts required. You can only require one.");
        if (!context || !context->IsKindOf(written.ClassId))
            return AddError(node, CFastString("This script requires an execution context of type ") + written.Name);
        // Set before the version is checked, so that a wrong version does not also give the
        // message about a missing directive in Compile.
        m_RequiredContext = &written;
        if ((*node)[1] && (*node)[1]->Integer != 0)
            AddError(node, Format("The version number %d is no supported. Check your game for upgrades, or adapt the "
                                  "scrpit.",
                                  (*node)[1]->Integer));
        return;
    }
    case Node::Const:
    case Node::Setting: {
        const CFastString name((*node)[0]->Name);
        // Settings belong to the whole compilation and constants to one library, so a #Const in an
        // included text also collides with a #Setting handled before it.
        if (FindSetting(name) != kNone) return AddError(node, "A #Setting named " + name + " already exists.");
        if (m_Library->Constants.contains(name)) return AddError(node, "A #Const named " + name + " already exists.");
        if (node->Kind == Node::Setting) return Setting(node);
        SScriptSlot value{ .Integers = {} };
        const SScriptType* const type = ReadLiteralOrVoid((*node)[1], value);
        m_Library->Constants.emplace((*node)[0]->Name, SConstant{ type, value });
        return;
    }
    case Node::Include:
        return Include(node);
    case Node::Section:
        // Here Text is the section's name and Name its body. If a name occurs twice, the first
        // body stays. A section has to stand before the #Include that names it, since directives
        // are handled in order.
        m_Library->SectionTexts.try_emplace(*node->Text, node->Name);
        return;
    default:
        return;
    }
}

void CScriptCompiler::Setting(const SNode* node)
{
    const SNode *const written = (*node)[1], *const description = (*node)[2];
    // A real is read through Integer as well, for its bits, so the two fields of the node must
    // share their storage.
    CScriptSetting::SValue value{ .Word = u32(written->Integer) };
    switch (written->Kind) {
    case Node::Integer:
        value.Type = EScriptType::Integer;
        break;
    case Node::Real:
        value.Type = EScriptType::Real;
        break;
    case Node::True:
    case Node::False:
        value.Type = EScriptType::Boolean;
        value.Word = written->Kind == Node::True;
        break;
    case Node::Text:
        value.Type = EScriptType::Text;
        value.Text = *written->Text;
        break;
    default:
        return AddError(node, "Invalid type of #Setting.");
    }
    m_Settings.emplace((*node)[0]->Name, u32(m_Script.Settings.size()));
    CScriptSetting& setting = *m_Script.Settings.emplace_back(new CScriptSetting);
    setting.Name = (*node)[0]->Name;
    setting.Value = setting.DefaultValue = value;
    if (description) setting.Desc = *description->Text;
}

u32 CScriptCompiler::FindSetting(std::string_view name) const
{
    const auto found = m_Settings.find(name);
    return found == m_Settings.end() ? kNone : found->second;
}

// Returns a library that is built into the program, or null if there is none of this name or the script may not include
// it.
CScriptCompiler::SLibrary* CScriptCompiler::FindNative(const CFastStringInt& name)
{
    const CFastString text = ToUtf8(name);
    const SScriptCompilationParams& params = m_Script.Params;
    // Being registered is not enough: the parameters must also allow the library by name.
    // Otherwise Include goes on to look for a text.
    if (!params.FindLibrary || std::ranges::count(params.EngineLibraries, text) == 0) return nullptr;
    const CScriptLibraryDefined* const library = params.FindLibrary(text);
    if (!library) return nullptr;
    SLibrary& included = m_Libraries.emplace_back();
    for (const auto& function : library->Functions) {
        std::vector<const SScriptType*> parameters;
        const SScriptType* const type = function->GetSignature(m_Script.Types, &parameters);
        // A name leads to a list of indices, because functions can be overloaded. Each include
        // adds the functions again. The script keeps raw pointers to them, which
        // CScriptEngine::UnregisterLibrary clears.
        included.Functions[function->Name].push_back(u32(m_Script.Functions.size()));
        m_Script.Functions.push_back({ function->Name, type, parameters, function.get(), true });
    }
    return &included;
}

// Returns null if the text cannot be included, for example because texts include each other without end.
CScriptCompiler::SLibrary* CScriptCompiler::FindText(const SNode* node)
{
    // The open names stop texts that include each other, the depth stops long chains, and the
    // count stops short chains that branch, since every include compiles its text anew.
    constexpr u32 kMaxDepth = 100, kMaxIncludes = 1000;
    const CFastStringInt& name = *(*node)[0]->Text;
    const bool isOpen = std::ranges::count(m_OpenIncludes, name) != 0;
    if (isOpen || m_OpenIncludes.size() >= kMaxDepth || ++m_IncludeCount > kMaxIncludes) return nullptr;
    SScriptSource source;
    // Sections of the including library win over texts from outside. The texts that it includes do
    // not see them, because CompileLibrary switches m_Library.
    if (const auto section = m_Library->SectionTexts.find(name); section != m_Library->SectionTexts.end())
        source.Text = section->second;
    else if (!m_Script.Params.FindText || !m_Script.Params.FindText(name, &source))
        return nullptr;
    // Open just while it is compiled, so a text may be included again beside itself, but not
    // within itself.
    m_OpenIncludes.push_back(name);
    SLibrary* const library = CompileLibrary(node, source);
    m_OpenIncludes.pop_back();
    return library;
}

void CScriptCompiler::Include(const SNode* node)
{
    const CFastStringInt& name = *(*node)[0]->Text;
    SLibrary* library = FindNative(name);
    if (!library) library = FindText(node);
    if (!library) return AddError(node, "Include \"" + ToUtf8(name) + "\" was not found, or failed to compile.");
    const SNode* const alias = (*node)[1];
    const std::string_view space = alias ? alias->Name : std::string_view();
    // Merging means a second entry with the same namespace. Includes without an alias share the
    // empty namespace and give no warning.
    if (alias && std::ranges::count(m_Library->Includes, space, &std::pair<std::string_view, SLibrary*>::first) != 0)
        AddWarning(alias, "Namespace " + CFastString(space) + " already exists : namespaces merged.");
    m_Library->Includes.push_back({ space, library });
}

// Returns null if the text does not parse, has a main or has a forbidden directive. Errors in its
// functions still give a library, so Include adds no second message; being logged, they make the
// compilation fail anyway.
CScriptCompiler::SLibrary* CScriptCompiler::CompileLibrary(const SNode* node, const SScriptSource& source)
{
    const CFastStringInt& name = *(*node)[0]->Text;
    std::unique_ptr<CScriptParseTree> tree = Parse(source.Text, name);
    if (!tree) return nullptr;
    const CFastString start = "Include \"" + ToUtf8(name) + "\" should not have ";
    if ((*tree->Root)[3]) return AddError(node, start + "a Main"), nullptr;
    const auto isWrong = [](const SNode* directive) {
        return directive->Kind != Node::Const && directive->Kind != Node::Include && directive->Kind != Node::Section;
    };
    if (std::ranges::any_of(ItemsOf((*tree->Root)[0]), isWrong))
        return AddError(node, start + "Directives except #Include or #Const"), nullptr;

    AddDependency(name, source);
    // From here on, declarations go to the new library. m_Library and m_File have to be set back
    // at the end, because the includer may have more directives to handle.
    SLibrary* const includer = std::exchange(m_Library, &m_Libraries.emplace_back());
    const u32 file = m_File;
    const SText text = AddParsedText(std::move(tree));
    m_File = text.File;
    const auto messages = CollectMessages([&] {
        for (const SNode* directive : ItemsOf((*text.Root)[0])) Directive(directive);
        if (!m_Dependencies) CompileGlobalsAndFunctions(text);
    });
    // Warnings in `messages` are only shown if there is an error, too, because they are for the library's author.
    if (std::ranges::any_of(messages, &SScriptCompilationMessage::IsError)) Add(messages);
    m_File = file;
    return std::exchange(m_Library, includer);
}

// Reads the value of a constant, and returns its type. Texts and arrays live as long as the script.
const SScriptType* CScriptCompiler::ReadLiteralOrVoid(const SNode* node, SScriptSlot& value)
{
    const auto word = [&](EScriptType kind, u32 word) {
        value.Word = word;
        return TypeOf(kind);
    };
    switch (node->Kind) {
    case Node::Integer:
        return word(EScriptType::Integer, u32(node->Integer));
    case Node::Real:
        return word(EScriptType::Real, u32(node->Integer));
    case Node::True:
        return word(EScriptType::Boolean, 1);
    case Node::False:
        return word(EScriptType::Boolean, 0);
    case Node::Vec2:
    case Node::Vec3:
        for (u32 i = 0; i < (node->Kind == Node::Vec2 ? 2 : 3); ++i) value.Reals[i] = (*node)[i]->Real;
        return TypeOf(node->Kind == Node::Vec2 ? EScriptType::Vec2 : EScriptType::Vec3);
    case Node::Text:
        value.Payload = Keep(new SScriptText(*node->Text));
        return TypeOf(EScriptType::Text);
    case Node::Array:
        break;
    default:
        return word(EScriptType::Void, 0);
    }
    SScriptArray* array = nullptr;
    // The first item fixes the types, and nothing is converted: [1, 2.] starts as an array of
    // Integer and fails at the Real. An item without a key has the key type Void, so [1 => 1, 2]
    // fails over its key.
    for (const SNode* item : (*node)[0]->Items) {
        const bool hasKey = item->Kind == Node::KeyValue;
        SScriptSlot one{ .Integers = {} }, key{ .Integers = {} };
        const SScriptType* const keyType = hasKey ? ReadLiteralOrVoid((*item)[0], key) : TypeOf(EScriptType::Void);
        const SScriptType* const type = ReadLiteralOrVoid(hasKey ? (*item)[1] : item, one);
        if (!array) value.Payload = Keep(array = new SScriptArray(*m_Script.Types.Array(type, keyType)));
        if (keyType != array->Type.Key || type != array->Type.Value) {
            AddError(node, CFastString("Every ") + (keyType != array->Type.Key ? "key" : "value") +
                               " of a literal-array has to be of same type");
            break;
        }
        array->Add(one, key);
    }
    return &array->Type;
}
