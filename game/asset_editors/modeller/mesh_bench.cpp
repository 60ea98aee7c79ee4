#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/asset_editors/modeller/mesh_undo.h"
#include "tests/crystals.h"
#include "tests/growth.h"

// What the modeller does for each edit: it checks the mesh for errors, and keeps a state for undo.

struct SEditedMesh {
    explicit SEditedMesh(u32 vertexCount) { BuildGrid(Mesh, vertexCount / 100 - 1, 99); }

    CCrystal Mesh;
};

static void CheckMesh(benchmark::State& state)
{
    TellGrowth<SEditedMesh>(state, 40'000, 10, [](auto& meshes) {
        for (SEditedMesh& edited : meshes) CheckMeshErrors(edited.Mesh);
    });
}

struct SMeshWithUndo : SEditedMesh {
    explicit SMeshWithUndo(u32 vertexCount) : SEditedMesh(vertexCount)
    {
        for (u32 i = 0; i <= CMeshUndo::kMaxStates; ++i) Edit(); // from now on, each new state replaces the oldest
    }
    void Edit()
    {
        auto before = Undo.Keep(Mesh);
        benchmark::DoNotOptimize(before->HasSameElementsAs(Mesh));
        Undo.Push(std::move(before));
    }

    CMeshUndo Undo;
};

static void KeepUndoState(benchmark::State& state)
{
    TellGrowth<SMeshWithUndo>(state, 40'000, 10, [](auto& meshes) {
        for (SMeshWithUndo& edited : meshes) edited.Edit();
    });
}

static void Repeat(benchmark::internal::Benchmark* each)
{
    each->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(9)->ReportAggregatesOnly();
}
BENCHMARK(CheckMesh)->Apply(Repeat);
BENCHMARK(KeepUndoState)->Apply(Repeat);
