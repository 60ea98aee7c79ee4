#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "plug/shading/gpu/constants.h"

// A parameter of a program: a value that the program takes by name. FirstValue is its place in ParamValues, not a
// register of the device.
struct SGpuParam {
    // what a renderer does with the value before the program gets it
    enum EConversion : u32 { None, In01, Inverse, Rgb, Alpha };

    CMwId Name;
    u32 ComponentCount = 0, ColumnCount = 0;
    u32 ValueCount = 0, FirstValue = 0;
    EConversion Conversion = None; // not in files

    bool HasSameNameAndSize(const SGpuParam& other) const
    {
        return Name == other.Name && ComponentCount == other.ComponentCount && ColumnCount == other.ColumnCount &&
               ValueCount == other.ValueCount;
    }
};

// The result of compiling a program: what the program needs, and the code for the device.
struct SGpuCompiledProgram {
    static constexpr u32 kVersion1_1 = 0x101, kVersion2_0 = 0x200;

    struct SSamplerDecl {
        CMwId Name;
        u32 TextureRegister = 0;
    };
    // Registers of the device that are filled before the program runs.
    struct SLoad {
        std::optional<EGpuConstant> Constant; // if empty, the parameter Params[ParamIndex] is loaded instead
        u32 ParamIndex = 0;
        u32 Register = 0, RegisterCount = 0;
    };

    const SGpuParam* FindParam(CMwId name) const;
    s32 IndexOfSamplerDecl(CMwId name) const; // returns -1 if no sampler has this name
    u32 GetRegisterAfterLoads() const { return Loads.empty() ? 0 : Loads.back().Register + Loads.back().RegisterCount; }

    // the lowest version of shaders that can run the program: the major number in the second byte, the minor one in the
    // first
    u32 VersionIdMin = kVersion1_1;
    u32 OpCountArith = 0, OpCountTexLd = 0;
    CFastArray<SSamplerDecl> SamplerDecls;
    CFastArray<SLoad> Loads;
    CFastArray<SGpuParam> Params;
    CFastBuffer<GmVec4> ParamValues; // the default values of the parameters, each from its FirstValue on
    u32 OpacitySampler = 0;          // for pixel programs: the number of the sampler with the opacity
    // For vertex programs, as masks of a vertex format: the vertex data that the program declares, and the data that
    // its mesh need not have.
    u32 DeclaredUsage = 0, RemovedUsage = 0;
    CFastArray<u8> ByteCode;
};
