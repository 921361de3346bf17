/*
 * Maps a Finish to its name, material, texture and glow, and a name back to its Finish. The table
 * is indexed directly by the enumerator, so its order ties all three functions together. Tile
 * sizes are not in the table but come from the texture recipes, and are collected once when first
 * needed. Rows that glow state their colour twice, as text for the material and as numbers, and
 * both must be changed together.
 */
#include "Tools/Places/Finish.h"

#include "Tools/Textures/Recipe.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace
{
using Data = FinishData;

// Shared by the two kinds of glass. Their rows have the same texture and mirror and differ only in
// name and surface.
constexpr const char* kNightMirror = "CubeMap=Textures/cubemaps/muse/cm_muse_night.dds";

// These rows have the order of the enumeration.
constexpr FinishData kFinishes[] = {
    {"parquet", "wood_hall_parq", "wood_hall_parq01"},
    {"oak_floor", "wood_hall_oak", "wood_hall_oak01"},
    {"marble", "conc_hall_marble", "conc_hall_marble01"},
    {"cobble", "conc_outs_cobble", "conc_outs_cobble01"},
    {"moss", "gras_room_moss", "gras_room_moss01"},
    {"gravel", "conc_room_gravel", "conc_room_gravel01"},
    {"runner", "clot_hall_carpet", "clot_hall_red01"},
    {"compass_rug", "clot_room_carpet", "clot_room_round01"},
    {"ashlar", "conc_outs_ashlar", "conc_outs_wall01"},
    {"stone", "conc_hall_stone", "conc_hall_stone01"},
    {"white_plaster", "simp_wall_plaster", "simp_wall_plaster01"},
    {"grey_plaster", "simp_wall_plaster", "simp_wall_plaster02"},
    {"teal_damask", "simp_wall_silk", "simp_wall_damask01"},
    {"red_damask", "simp_wall_silk", "simp_wall_damask02"},
    {"gold_stars", "simp_room_stars", "simp_room_stars01"},
    {"slate", "conc_outs_slate", "conc_outs_slate01"},

    {"oak", "wood_room_trim", "wood_trim_oak01"},
    {"walnut", "wood_room_trim", "wood_trim_walnut01"},
    {"crate_wood", "wood_outs_rough", "wood_outs_crate01"},
    {"bark", "wood_outs_bark", "wood_outs_bark01"},
    {"brass", "meta_room_brass", "meta_room_brass01"},
    {"gilt", "meta_room_gold", "meta_room_gilt01"},
    {"iron", "meta_stai_iron", "meta_stai_iron01"},
    {"grate", "meta_room_grate", "meta_room_grate01", "", {}, Data::CutOut},
    {"slats", "meta_hall_slats", "meta_hall_slats01"},
    {"dial", "meta_room_dial", "meta_room_dial01"},
    {"leather", "clot_room_leather", "clot_room_leather01"},
    {"velvet", "clot_room_velvet", "clot_room_velvet01"},
    {"books", "clot_room_leather", "clot_room_books01"},
    {"terracotta", "conc_room_terra", "conc_room_terra01"},
    {"paper", "simp_room_paper", "simp_room_paper01"},
    {"notices", "simp_wall_paper", "simp_wall_notice01"},
    {"paintings", "simp_wall_varnish", "simp_wall_paint01"},
    {"globe_map", "simp_room_varnish", "simp_room_globe01"},

    {"litter", "plan_outs_leaves", "plan_outs_leaves01", "", {}, Data::CutOut},
    {"palm_frond", "plan_room_bush", "plan_room_palm01", "", {}, Data::CutOut},
    {"fern_frond", "plan_room_bush", "plan_room_fern01", "", {}, Data::CutOut},
    {"ivy", "plan_wall_bush", "plan_wall_ivy01", "", {}, Data::CutOut},

    {"glass", "glas_room_pane", "glas_room_pane01", kNightMirror, {}, Data::Transparent},
    {"case_glass", "glasprop_room_pane", "glas_room_pane01", kNightMirror, {}, Data::Transparent},
    {"water", "wate_room_pond", "wate_room_pond01"},
    {"puddle", "wate_outs_puddle", "wate_outs_puddle01"},
    {"night_window", "emis_hall_window", "glas_hall_window01", "GlowColor=2.4,3.6,5.8", {2.4f, 3.6f, 5.8f}},
    {"warm_window", "emis_hall_window", "glas_hall_window01", "GlowColor=30,10,1.6", {30, 10, 1.6f}},
    {"bulb", "illu_room_bulb", "ligh_room_white01", "GlowColor=5.6,3.5,1.6", {5.6f, 3.5f, 1.6f}},
    {"green_bulb", "illu_room_bulb", "ligh_room_white01", "GlowColor=0.03,0.8,0.2", {0.03f, 0.8f, 0.2f}},
    {"violet_bulb", "illu_room_bulb", "ligh_room_white01", "GlowColor=3,2,8", {3, 2, 8}},
    {"red_bulb", "illu_room_bulb", "ligh_room_white01", "GlowColor=8,0.8,0.4", {8, 0.8f, 0.4f}},
    {"moon_glow", "emis_room_moon", "ligh_room_dark01", "GlowColor=1.2,2,4", {1.2f, 2, 4}},
    {"display", "emis_room_display", "ligh_screen_hours01", "GlowColor=1.4,1.4,1.4", {1.4f, 1.4f, 1.4f}},
    {"halo", "illu_halo", "effe_halo01", "", {}, Data::Effect},
    {"soft_shadow", "ulem_shade", "effe_softshadow01", "", {}, Data::Effect},
    {"shaft", "ulem_shaft", "ligh_room_white01", "", {}, Data::Effect},
};
// Catches a missing or an additional row. It can't notice two rows in the wrong order, which would
// silently swap their finishes.
static_assert(std::size(kFinishes) == static_cast<size_t>(Finish::Count));
}

const FinishData& GetFinishData(Finish finish)
{
  // The finish must be a real one. Finish::Count, which FindFinish returns for an unknown name,
  // would read past the table, so callers have to test for it first.
  return kFinishes[static_cast<size_t>(finish)];
}

Finish FindFinish(std::string_view name)
{
  // Compares whole names, with upper and lower case distinct. Without a match, the result is the
  // end of the table, whose distance from the start is the number of rows and thus Finish::Count.
  // This relies on the assertion above.
  const auto finish = std::ranges::find(kFinishes, name, &FinishData::name);
  return static_cast<Finish>(finish - std::begin(kFinishes));
}

hkvVec2 GetTileSize(Finish finish)
{
  // The lambda runs on the first call only, and the language makes this initialisation safe across
  // threads. Later calls just read the array, which matters because BoxMaker asks for a tile size
  // for each box.
  static const std::array<hkvVec2, std::size(kFinishes)> kSizes = [] {
    std::array<hkvVec2, std::size(kFinishes)> sizes;
    // The first call looks up the recipes of all finishes, not just the requested one. So each
    // texture in the table needs a recipe, even if its finish is not used.
    for (size_t i = 0; i < sizes.size(); ++i)
      sizes[i] = FindTextureRecipe(kFinishes[i].texture)->tileSize;
    return sizes;
  }();
  return kSizes[static_cast<size_t>(finish)];
}
