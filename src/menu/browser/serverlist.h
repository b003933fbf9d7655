// The global server list: every game that the online service knows of, with its players, as a document says that can
// still be on its way. It is read part by part; each is scrambled as a whole, which is why the end of one counts only
// once all of it is there.
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

struct ServerRecord {
    int id = 0;   // the service's, not its place in the list
    uint32_t address = 0;
    std::vector<std::string_view> values;   // by field; fewer when the fields have changed since
    std::vector<std::string_view> players;

    std::string_view Value(int field) const;   // empty: it has none
};

enum ServerListPart { LIST_WAITS, LIST_BEGINS, LIST_HAS_FIELDS, LIST_HAS_SERVERS, LIST_ENDS, LIST_HAS_OTHER };

// What a server's ping can be besides milliseconds.
enum ServerPing { PING_UNKNOWN = -1, PING_ERROR = -2, PING_TIMED_OUT = -3 };

class ServerList {
public:
    static constexpr size_t MOST_SERVERS = 50000, MOST_PLAYERS = 200000;   // the rest is passed over

    // Reads the next part of the document so far. LIST_WAITS: it is not whole yet, or the list has ended.
    ServerListPart ReadNext(std::string_view document);
    void Clear();     // the list; the reading goes on
    void Restart();   // for another document

    int FindField(std::string_view name) const;   // the last of that name, in any letter case; -1: there is none

    std::vector<std::string> fields;
    std::vector<ServerRecord> servers;
    int total_players = 0;

private:
    void ReadFields(const Bytes& body);
    void ReadServers(Bytes body);

    size_t position_ = 0;
    bool ended_ = false;
    std::vector<Bytes> texts_;   // what the records point into
};
