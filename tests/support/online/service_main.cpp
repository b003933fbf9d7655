// The online service alone, where every program of this machine looks for one: start the game, choose the online
// screen, and read here what it says. ./check service
#include "core/text/format.h"
#include "support/online/servicepages.h"
#include <cstdio>
#include <iostream>
#include <poll.h>
#include <unistd.h>

// Used when the command line names no port.
static constexpr int GATEWAY_PORT = 7597;

static constexpr char HELP[] =
    "  refuse CODE     refuses to host, play and enter with this message code; 0: no more\n"
    "  tickets         players who join have to show a ticket, from the next game on; or again not\n"
    "  silent          answers no request; or again does\n"
    "  stop, start     the lobby\n"
    "  quit\n"
    "Anything else goes to all hosts as a command: Earthquake 20, PuntPlayerByName Vic ...\n";

// Works on the service's public switches directly, so a change holds from the next Tick on.
static void Obey(TestService* service, const std::string& line) {
    // Without a space `find` gives npos and `substr` the whole line, so a lone "silent" is matched
    // as well.
    std::string word = line.substr(0, line.find(' '));
    // atoi starts behind the word and skips the space: "refuse 12" sets all three to 12, a bare
    // "refuse" gives 0 and ends the refusals.
    if (word == "refuse")
        service->refuse_host = service->refuse_play = service->refuse_enter = std::atoi(line.c_str() + word.size());
    else if (word == "tickets")
        service->wants_tickets = !service->wants_tickets;
    else if (word == "silent")
        service->answers = !service->answers;
    else if (word == "stop")
        service->StopLobby();
    else if (word == "start")
        service->StartLobby();
    else
        for (const ServiceVisitor& visitor : service->visitors)
            if (visitor.hosts) TestService::Command(visitor, line);
}

// With another port it is for programs whose "_devzell.txt" names it.
int main(int count, char** arguments) {
    // Has to come before the first input or output. With a buffer of its own, cin can tell below
    // what it has read ahead.
    std::ios::sync_with_stdio(false);
    TestService service(count > 1 ? std::atoi(arguments[1]) : GATEWAY_PORT);
    ServicePages pages(&service);
    if (service.GatewayPlace().ends_with(":0")) {
        std::fprintf(stderr, "The port is taken: another one runs already\n");
        return 1;
    }
    std::printf("The online service runs at %s.\n%s", service.GatewayPlace().c_str(), HELP);
    // Both count what has been printed already, so each round prints just the new entries.
    for (size_t heard = 0, reports = 0;;) {
        service.Tick();
        pages.Tick();
        for (; heard < service.heard.size(); ++heard) std::printf("%s\n", text_Printable(service.heard[heard]).c_str());
        for (; reports < service.reports.size(); ++reports)
            std::printf("report: %s\n", text_Printable(service.reports[reports]).c_str());
        std::fflush(stdout);
        pollfd input{STDIN_FILENO, POLLIN, 0};
        std::string line;
        // Several lines pasted at once all go into cin's buffer with the first getline, where poll
        // no longer sees them; hence in_avail is asked first. The 10 ms of poll also pace the
        // ticks while nobody types.
        if (std::cin.rdbuf()->in_avail() <= 0 && poll(&input, 1, 10) <= 0) continue;
        // The end of the input counts as "quit".
        if (!std::getline(std::cin, line) || line == "quit") return 0;
        if (!line.empty()) Obey(&service, line);
    }
}
