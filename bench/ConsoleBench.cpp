/*
 * Times a typed line on its way to one command among 400 other records, with different capitals
 * and a quoted argument.
 */
#include "Game/Console/ConsoleRecord.h"

#include <benchmark/benchmark.h>

static void RegisterManyRecords()
{
  static bool switches[400];
  // 7919 and 400 share no factor, so each number below 400 appears once, in scattered order: 0,
  // 319, 238.
  for (int i = 0; i < 400; ++i)
    new ConsoleBoolVariable(switches[i], FormatString("ai_showSomething%i", i * 7919 % 400).AsChar(), "");
}

// Measures the way of a typed line to its handler. At most 5 us.
static void BM_LineToHandler(benchmark::State& state)
{
  RegisterManyRecords();
  int damage = 0;
  new ConsoleCommand("Avatar_Damage", "", [&damage](const ConsoleArgs& args) { damage += args.GetInt(1); });
  for (auto _ : state)
    ExecuteCommandLine("avatar_damage 10 \"two hits\"");
  benchmark::DoNotOptimize(damage);
  DeleteAllConsoleRecords();
}
BENCHMARK(BM_LineToHandler);

BENCHMARK_MAIN();
