// A list of 5,000 games with 20 fields and 40,000 players: read, put into a table, sorted, and given to the pings.
#include "support/menu.h"
#include "support/online/listdocument.h"
#include <benchmark/benchmark.h>

// Measures how long the menu takes to load a list of 5,000 games and update the table that shows
// it. BigList builds the document once, from 100 parts of 50 servers, and the benchmark writes it
// to games.lst and opens the screen before the timed loop starts. Each round then loads that file
// again into the same menu.
static std::string BigList() {
    std::vector<std::string> fields = {"ServerName", "MissionName", "Players", "MaxPlayers", "VER1", "Expbits"};
    while (fields.size() < 20) fields.push_back("Field" + std::to_string(fields.size()));
    ListDocument document;
    document.Begin().Fields(fields);
    for (int part = 0; part < 100; ++part) {
        std::vector<ListedServer> servers(50);
        for (ListedServer& server : servers) {
            const int number = server.id = static_cast<int>(&server - servers.data()) + part * 50;
            server.address = 0x7F | static_cast<uint32_t>(number) << 8;
            // 7919 and 5000 share no factor, so each name occurs once but out of order: 0, 2919,
            // 838. The sort has real work to do.
            server.values = {"Game " + std::to_string(number * 7919 % 5000), "Proving Ground", "8", "16", "3", "1"};
            while (server.values.size() < fields.size()) server.values.push_back(std::to_string(number));
            for (int player = 0; player < 8; ++player)
                server.players.push_back("Player " + std::to_string(number * 8 + player));
        }
        document.Servers(servers);
    }
    return document.End();
}

static void GameListOf5000(benchmark::State& state) {
    const std::string document = BigList();
    file_Replace("games.lst", document);
    TestMenu menu;
    menu.Open(ONLINE_SCREEN, test_GameTable("GAMES"));
    for (auto _ : state) {
        menu->LoadServerList("file://games.lst", /*ping=*/true);
        menu->Update();
    }
    if (menu->GetServerList().servers.size() != 5000) state.SkipWithError("the list is not whole");
    state.counters["KB"] = static_cast<double>(document.size()) / 1024;
}
// CPU time is taken for the whole process, so work on other threads counts too.
BENCHMARK(GameListOf5000)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
