/*
 * Registers the script blocks with chunks that can be read but not written. Only the last chunk of
 * CMwCmdBlockMain has a handler here, which fills the block's fields.
 */
#include "core/commands/cmd_block.h"

#include "core/archive.h"

MW_CLASS_TABLE(CMwCmdBlock) = {
    .ClassId = 0x01030000,
    .Factory = MwNew<CMwCmdBlock>,
    .Chunks = { { 0, kReadOnly }, { 1, kReadOnly }, { 2, kReadOnly }, { 3, kReadOnly }, { 4, kReadOnly } },
};

MW_CLASS_TABLE(CMwCmdBlockMain) = {
    .ClassId = 0x01067000,
    .ChunksInheritedFrom = &CMwNod::ClassInfo,
    .Factory = MwNew<CMwCmdBlockMain>,
    .Members = {
        FIELD(ScriptText),
        NODE(ThisClass, CMwNod),
    },
    .Chunks = {
        {0, kReadOnly}, {1, kReadOnly}, {2, kReadOnly}, {3, kReadOnly}, {4, kReadOnly},
        {5, kReadOnly, [](Self& block, CClassicArchive& archive) {
            block.Id.Archive(archive);
            archive.DoNat32(&block.TargetClassId);
            // For this audience the chunk ends here, and ScriptText keeps its former value.
            if (archive.ChunkAudience == CClassicArchive::R) return;
            archive.DoString(&block.ScriptText);
            // Read only to move past it in the archive.
            bool unused = false;
            archive.DoBool(&unused);
        }},
    },
};
