// How fast texts are found, definitions read and checksums made.
#include "core/bytes/crc.h"
#include "core/text/ascii.h"
#include "core/text/textres.h"
#include "support/support.h"
#include <benchmark/benchmark.h>

// The HUD looks up dozens of texts for every frame.
static void FindAText(benchmark::State& state) {
    test_UseContent();
    TextResource* table = txt_LoadResource("gametext.bin");
    for (auto _ : state) benchmark::DoNotOptimize(txt_FindLabel(table, "overlays", "STROVER_RULES_CTF_B"));
    txt_FreeResource(table);
}
BENCHMARK(FindAText);

// Definition files are read at every mission start.
static void ReadDefinitions(benchmark::State& state) {
    std::string text;
    while (text.size() < 1 << 20) text += "keyword 12, 3.5 \"two words\" // of a comment\r\n";
    for (auto _ : state) ascii_ParseText(text, [](auto* line, int) { return line && line->count == 0; });
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(ReadDefinitions);

static void Checksum(benchmark::State& state) {
    Bytes data(1 << 20, 7);
    for (auto _ : state) benchmark::DoNotOptimize(crc_Compute(data.data(), data.size()));
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(data.size()));
}
BENCHMARK(Checksum);
