#include "importer/command.h"
#include "importer/material_libraries.h"

static void ImportObjectCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    if (EqualsNoCase(ToUtf8(arguments[0]), "/MaterialList"))
        result.Append(Widen(ListMaterials()), false);
    else
        result.Fail(u"This version cannot make items.");
}

static const CImporterCommand s_Command("Object", ImportObjectCommand);
