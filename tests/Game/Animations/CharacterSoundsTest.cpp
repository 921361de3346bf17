/*
 * Checks how clip names, spoken lines and kill placeholders are fitted to a character. A test
 * first writes the clips, models or text ids it needs and reloads what depends on them, because
 * the expected answers hang on which names are listed. It then runs a table of cases or compares
 * whole results, including cases where the input must come back unchanged or empty.
 */
#include "Game/Animations/Sounds/AnimationNames.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/Console/Texts/TextTable.h"
#include "tests/Support/CharacterTest.h"

#include <set>

namespace
{
class CharacterSoundsTest : public CharacterTest
{
protected:
  // The model file has to exist before the character is made from it. An empty override leaves the
  // choice of the voice to the model.
  GrannyEntity* MakeSpeaker(const std::string& model, const char* voiceOverride = "")
  {
    WriteModel(model);
    return MakeCharacter({}, (model + ".model").c_str(), {{"VoiceOverride", voiceOverride}});
  }
  // The ids alone matter to these tests, so each gets the same dummy text. The table is handed out
  // as const, hence the cast to reload it.
  void AddLines(std::initializer_list<const char*> ids)
  {
    std::string table;
    for (const char* id : ids)
      table += std::string(id) + ",text\n";
    m_Data.Write("texts.csv", table);
    const_cast<TextTable&>(m_Globals->GetTexts()).Load();
  }
};

TEST_F(CharacterSoundsTest, AnimationNamesAreAdaptedToListedFilesOnly)
{
  for (const char* name : {"foe_rif_walk", "foe_pis_shoot", "ziv_female_idle", "ziv_male_sit"})
    WriteClip({name});
  ReloadAnimations();
  // A name changes if its counterpart is among the four clips above: foe_pis_walk becomes
  // foe_rif_walk, but foe_pis_run stays, as there is no foe_rif_run. The last two rows are names
  // too short to hold a weapon part.
  const struct
  {
    const char* name;
    AnimationSet set;
    const char* adapted;
  } kCases[] = {{"foe_pis_walk", AnimationSet::Enemy, "foe_rif_walk"},
                {"foe_pis_run", AnimationSet::Enemy, "foe_pis_run"},
                {"foe_rif_shoot", AnimationSet::PistolEnemy, "foe_pis_shoot"},
                {"foe_pis_walk", AnimationSet::Ghoul, "foe_pis_walk"},
                {"ziv_male_idle", AnimationSet::Female, "ziv_female_idle"},
                {"ziv_female_sit", AnimationSet::Male, "ziv_male_sit"},
                {"mut_", AnimationSet::PistolEnemy, "mut_"},
                {"foe", AnimationSet::PistolEnemy, "foe"}};
  for (const auto& row : kCases)
    EXPECT_EQ(AdaptAnimationName(row.name, row.set), row.adapted);
}

TEST_F(CharacterSoundsTest, QuipsTakeTheVoiceOrTheBodyOfTheModel)
{
  AddLines({"quip_t_mguard1_v1", "quip_t_bram_v1", "quip_choke_ghoul_v1", "quip_hostile_see_corpse_m17h1_v1",
            "quip_scream_bram_v1"});
  // An empty line means that silence is expected; other lines are prefixes, so the variant number
  // may be left open. A voice override doesn't open up every quip: char_stranger with the voice of
  // bram may scream, but gets no quip_t although quip_t_bram_v1 is listed.
  const struct
  {
    const char *model, *voiceOverride, *quip, *line;
  } kCases[] = {{"char_museguard01", "", "quip_t", "quip_t_mguard1_v1"},
                {"char_museguard01", "bram", "quip_t", "quip_t_bram_v1"},
                {"char_museguard01", "", "t", ""},
                {"char_museguard02", "", "quip_t", ""},
                {"char_ghoul02", "", "quip_choke", "quip_choke_ghoul_v"},
                {"char_m17Heavy", "", "quip_guardkilled", "quip_hostile_see_corpse_m17h1_v"},
                {"char_stranger", "bram", "quip_t", ""},
                {"char_stranger", "bram", "quip_scream", "quip_scream_bram_v1"},
                {"char_museumdirector", "", "quip_t", "dlg_muse_catacombs_"},
                {"char_museumdirector", "", "quip_drain_loop", ""}};
  for (const auto& row : kCases)
  {
    QuipVariants variants;
    const VString line = BuildQuipEventName(MakeSpeaker(row.model, row.voiceOverride), variants, row.quip);
    // Every string begins with an empty one, so expected silence needs its own check.
    EXPECT_TRUE(*row.line ? line.BeginsWith(row.line) : line.IsEmpty())
        << row.model << " " << row.quip << ": " << line.AsChar();
  }
}

TEST_F(CharacterSoundsTest, NoVariantIsSaidTwiceInARow)
{
  AddLines({"quip_t_mguard1_v1", "quip_t_mguard1_v2", "quip_t_mguard1_v3"});
  const GrannyEntity* guard = MakeSpeaker("char_museguard01");
  // Lives outside the loop because it carries the memory of earlier picks from call to call.
  QuipVariants variants;
  std::set<VString> said;
  VString previous;
  for (int i = 0; i < 60; ++i)
  {
    const VString line = BuildQuipEventName(guard, variants, "quip_t");
    // Compares with the line before and stores the new one in the same step. In the first round
    // the line before is still empty.
    EXPECT_NE(line, std::exchange(previous, line));
    said.insert(line);
  }
  EXPECT_EQ(said.size(), 3u);
}

TEST_F(CharacterSoundsTest, PlaceholdersOfKillsSuitTheBody)
{
  using Parameters = std::map<VString, VString>;
  const Parameters event{{"Effect", "$IK_CONTACT"}, {"Other", "$IK_OTHER"}, {"Sound", "$IK_FALLSOFT"}};
  const auto resolve = [&](const char* model) {
    // The names are replaced in place, so each model starts from a fresh copy of the event.
    Parameters parameters = event;
    ResolveIkEventNames(MakeSpeaker(model), parameters);
    return parameters;
  };
  // $IK_OTHER is no known placeholder and has to survive as it is, next to two that are replaced.
  EXPECT_EQ(resolve("char_m17Medium"), (Parameters{{"Effect", "particles\\part_helmethit.xml"},
                                                   {"Other", "$IK_OTHER"},
                                                   {"Sound", "vael/sfx/character/bodyfall_armor_soft"}}));
  EXPECT_EQ(resolve("char_m17Light")["Effect"], "particles\\part_bloodsplatter.xml");
  EXPECT_EQ(resolve("char_stranger"), event);
}
}
