/*
 * Writes a torus as COLLADA text. One grid of points gives the positions, normals and texture
 * coordinates, all in the same order, so that one index serves for all three. The grid is then cut
 * into four equal bands of columns, each with its own triangle list and material symbol, and the
 * ids in the text tie the parts together.
 */
#include "tests/write_collada.h"

#include "core/text/format.h"

#include <cmath>

std::string MakeColladaTorus(u32 triangleCount)
{
    constexpr u32 kMaterials = 4;
    // Rounds the columns down to a multiple of 4, so that the bands are equal and the counts
    // exact: 20,000 triangles give 68 columns and 147 rows, which makes 19,992. The count has to
    // be at least 64, or there are no columns to divide by.
    const u32 across = kMaterials * u32(std::sqrt(triangleCount / 4) / kMaterials), around = triangleCount / 2 / across;
    std::string positions, normals, uvs, parts;
    for (u32 i = 0; i < around; ++i)
        for (u32 j = 0; j < across; ++j) {
            const double a = i * 2 * M_PI / around, b = j * 2 * M_PI / across, radius = 3 + std::cos(b);
            positions += Format("%.6f %.6f %.6f ", radius * std::cos(a), radius * std::sin(a), std::sin(b));
            normals += Format("%.6f %.6f %.6f ", std::cos(b) * std::cos(a), std::cos(b) * std::sin(a), std::sin(b));
            uvs += Format("%.6f %.6f ", i / double(around), j / double(across));
        }
    for (u32 material = 0; material < kMaterials; ++material) {
        parts +=
            Format("<triangles material=\"M%u\" count=\"%u\"><input semantic=\"VERTEX\" source=\"#v\" offset=\"0\"/>"
                   "<input semantic=\"NORMAL\" source=\"#n\" offset=\"1\"/>"
                   "<input semantic=\"TEXCOORD\" source=\"#t\" offset=\"2\"/><p>",
                   material, around * across / kMaterials * 2);
        for (u32 i = 0; i < around; ++i)
            for (u32 j = material * across / kMaterials; j < (material + 1) * across / kMaterials; ++j) {
                // The last row and column join up with the first, so no point is stored twice.
                const u32 nextRow = (i + 1) % around * across, next = (j + 1) % across;
                // Two triangles per square. Each corner is written as three equal numbers, one for
                // each input offset.
                for (u32 k :
                     { i * across + j, nextRow + j, nextRow + next, i * across + j, nextRow + next, i * across + next })
                    parts += Format("%u %u %u ", k, k, k);
            }
        parts += "</p></triangles>";
    }
    const auto source = [&](const char* id, const std::string& numbers, u32 stride) {
        return Format("<source id=\"%s\"><float_array count=\"%u\">", id, around * across * stride) + numbers +
               "</float_array></source>";
    };
    return "<COLLADA><library_geometries><geometry id=\"g\"><mesh>" + source("p", positions, 3) +
           source("n", normals, 3) + source("t", uvs, 2) +
           "<vertices id=\"v\"><input semantic=\"POSITION\" source=\"#p\"/></vertices>" + parts +
           "</mesh></geometry></library_geometries><library_visual_scenes><visual_scene id=\"s\"><node name=\"Torus\">"
           "<instance_geometry url=\"#g\"/></node></visual_scene></library_visual_scenes>"
           "<scene><instance_visual_scene url=\"#s\"/></scene></COLLADA>";
}
