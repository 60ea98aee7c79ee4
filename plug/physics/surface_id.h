#pragma once

#include "core/class_info.h"

// What a surface is made of, for things that touch it. Files hold the numbers.
// clang-format off
#define MW_SURFACES(X) \
    X(Concrete) X(Pavement) X(Grass) X(Ice) X(Metal) X(Sand) X(Dirt) X(Turbo) X(DirtRoad) X(Rubber) \
    X(SlidingRubber) X(Test) X(Rock) X(Water) X(Wood) X(Danger) X(Asphalt) X(WetDirtRoad) X(WetAsphalt) \
    X(WetPavement) X(WetGrass) X(Snow) X(ResonantMetal) X(GolfBall) X(GolfWall) X(GolfGround) X(Turbo2) \
    X(Bumper) X(NotCollidable) X(FreeWheeling) X(TurboRoulette) X(WallJump) X(MetalTrans) X(Stone) X(Player) \
    X(Trunk) X(TechLaser) X(SlidingWood) X(PlayerOnly) X(Tech) X(TechArmor) X(TechSafe) X(OffZone) X(Bullet) \
    X(TechHook)

#define MW_SURFACE_VALUE(name) name,
enum class ESurfaceId : u32 { MW_SURFACES(MW_SURFACE_VALUE) };
#define MW_SURFACE_NAME(name) #name,
inline constexpr std::initializer_list<const char*> kSurfaceNames = { MW_SURFACES(MW_SURFACE_NAME) };
// clang-format on
#undef MW_SURFACES
#undef MW_SURFACE_VALUE
#undef MW_SURFACE_NAME
