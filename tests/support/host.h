// A host for tests that build a world of their own: the session, the server and the client of a game for one player,
// without the rest of the program. And a record of what they say to each other.
#pragma once
#include <string>

class TestHost {
public:
    explicit TestHost(int players = 1);
    ~TestHost();

    // Starts the mission for the first person that is flagged as a player. False: they did not enter.
    static bool Enter();
    static void Tick();   // the network's share of a tick, which comes after the input
};

// From its construction on, in the order of handling: "r11" for a request, "m15" for a message, blanks between them.
class MessageTrace {
public:
    MessageTrace();
    ~MessageTrace();
    bool Has(const std::string& word) const { return (" " + text + " ").find(" " + word + " ") != std::string::npos; }

    std::string text;
};
