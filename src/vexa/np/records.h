// Handshake records: what two programs tell each other about themselves, and the fields in which it travels. Each
// Describe serves the writer and the reader alike (wire/fields.h).
#pragma once
#include "vexa/keys.h"
#include "vexa/wire/fields.h"
#include <array>

inline constexpr size_t NP_NAME = 64;    // characters of names and identity texts, with the NUL
inline constexpr size_t NP_TEXT = 512;   // of the longer ones

// Who speaks: programs see each other only when the protocol's name, identifier and first version are the same.
struct VexaNPIdentity {
    std::string company, application, build;   // for people
    int32_t number = 0;
    std::string name;
    VexaGuid guid;
    std::array<std::string, 3> versions;   // the second is compared when a client joins

    bool SpeaksWith(const VexaNPIdentity& other) const {
        return VexaStr::EqualNoCase(name, other.name) && guid == other.guid && versions[0] == other.versions[0];
    }
    // The library's own version, in a field of fixed width. Reading tells whether the peer's is the same.
    template <typename Fields> static bool DescribeLibrary(Fields& fields) {
        if constexpr (Fields::WRITES) {
            ByteWriter version;
            version.Text(VEXA_WIRE_VERSION, 76);
            fields.Put("NVS", version.Data());
            return true;
        } else {
            std::string version;
            fields.Text("NVS", version, 128);
            return VexaStr::EqualNoCase(version, VEXA_WIRE_VERSION);
        }
    }
    template <typename Fields> void DescribeProgram(Fields& fields) {
        fields.Text("CO", company, NP_NAME);
        fields.Text("AP", application, NP_NAME);
        fields.Text("BDAT", build, NP_NAME);
        fields.Number("DE", number);
    }
    template <typename Fields> void DescribeProtocol(Fields& fields) {
        fields.Text("PN", name, NP_NAME);
        fields.Guid("PG", guid);
        fields.Text("PV1", versions[0], NP_NAME);
        fields.Text("PV2", versions[1], NP_NAME);
        fields.Text("PV3", versions[2], NP_NAME);
    }
};

// Where an enumeration request was sent; the reply brings it back.
struct VexaNPDestination {
    uint32_t address = 0, port = 0, tag = 0;
    template <typename Fields> void Describe(Fields& fields) {
        fields.Number("EIP", address);
        fields.Number("EPN", port);
        fields.Number("ET", tag);
    }
};

// A session as its host advertises it. The owner of a hosting protocol sets what is marked.
struct VexaNPSessionInfo {
    VexaNPIdentity identity;
    uint32_t uptime = 0;             // milliseconds of hosting
    uint32_t hostKey = 0;            // of this hosting period
    std::string name;                // owner
    std::string country, language;   // in English
    int32_t timeZoneBias = 0;        // minutes
    uint32_t hasPassword = 0;
    std::array<int32_t, 8> numbers{};                 // owner
    int32_t players = 0, maxPlayers = 0, extra = 0;   // owner
    int32_t connections = 0;
    uint32_t reflectedAddress = 0, reflectedPort = 0;   // where the request came from
    std::array<std::string, 4> texts;                   // owner
    VexaNPDestination asked;

    template <typename Fields> void Describe(Fields& fields) {
        identity.DescribeProgram(fields);
        fields.Number("UT", uptime);
        identity.DescribeProtocol(fields);
        fields.Number("HK", hostKey, fields.ALWAYS);
        fields.Text("SN", name, NP_NAME, fields.ALWAYS);
        fields.Text("CN", country, NP_NAME);
        fields.Text("LNG", language, NP_NAME);
        fields.Number("TZB", timeZoneBias);
        fields.Number("SF", hasPassword, fields.ALWAYS);
        static constexpr const char* NUMBERS[] = {"P1", "P2", "P3", "P4", "P5", "P6", "P7", "P8"};
        for (size_t i = 0; i < numbers.size(); ++i) fields.Number(NUMBERS[i], numbers[i]);
        fields.Number("NP", players);
        fields.Number("MP", maxPlayers);
        fields.Number("NPW", extra);
        fields.Number("NC", connections);
        fields.Number("RIP", reflectedAddress);
        fields.Number("RPN", reflectedPort);
        static constexpr const char* TEXTS[] = {"SUS1", "SUS2", "SUS3", "SUS4"};
        for (size_t i = 0; i < texts.size(); ++i) fields.Text(TEXTS[i], texts[i], NP_TEXT);
        asked.Describe(fields);
    }
};

// Why a connection ended. The first reason that is known stays.
struct VexaNPDisconnectInfo {
    enum Side { HOST = 1, CLIENT = 2 };
    enum Code {
        GAME = 2,         // the owner's; secondCode says which
        TIMEOUT = 3,      // milliseconds of silence, the limit
        QUEUE_FULL = 4,   // messages, the limit
        NO_MEMORY = 5,
        REFUSED = 6,
        NO_ENUMERATOR = 7,
        REMOVED = 8,
        HOST_STOPPED = 9,
        TYPE_ENDED = 10,
        PROTOCOL_ENDED = 11,
    };
    int32_t valid = 0, side = 0, code = 0, number1 = 0, number2 = 0;
    std::string text;
    int32_t secondCode = 0;
    std::string reason;

    void Clear() { *this = {}; }
    template <typename Fields> void Describe(Fields& fields) {
        fields.Number("DS", side, fields.ALWAYS);
        fields.Number("DC", code, fields.ALWAYS);
        fields.Number("DP1", number1, fields.ALWAYS);
        fields.Number("DP2", number2, fields.ALWAYS);
        fields.Text("DSTR", text, 128, fields.ALWAYS);
        fields.Number("DPC", secondCode, fields.ALWAYS);
        fields.Text("DDSTR", reason, 32, fields.ALWAYS);
    }
};

// A named blob that goes with the handshake: the game's join information. Kinds 1 and 2 come from the client, kind 3
// from the host.
struct VexaNPChunk {
    uint8_t kind;
    std::string name;
    Bytes data;
};

// How a connection behaves. Negative switches a limit or a timer off. Times in milliseconds.
enum VexaNPParam {
    NP_SILENCE_LIMIT,       // without a packet from the peer: it is gone
    NP_PARAM_1,             // travels with the others; nothing reads it
    NP_FLUSH_INTERVAL,      // at least, between two flushes
    NP_SEND_HOLDOFF,        // ticks from one flush to the next
    NP_IDLE_PACKET,         // with nothing to send, one goes out all the same
    NP_RESEND_PROBE,        // with messages unacknowledged, one shows the peer what it misses
    NP_ACK_TIMER,           // with a gap in what came, it is asked for again
    NP_PEER_MAY_SET,        // a host takes changes of its own settings from the peer
    NP_SLOT_SIZE,           // bytes; messages up to this need no allocation ...
    NP_SLOT_COUNT,          // ... while no more than these are on their way
    NP_STORE_LIMIT,         // packets kept behind a gap
    NP_MESSAGE_LIMIT,       // queued and unacknowledged
    NP_LIMIT_DISCONNECTS,   // else the message is refused and that is all
    NP_PACKET_SIZE,         // bytes with the frame, without the system's heads
    NP_PACKETS_PER_FLUSH,
    NP_PARAM_COUNT,
};
using VexaNPParams = std::array<int32_t, NP_PARAM_COUNT>;
inline constexpr VexaNPParams NP_DEFAULT_PARAMS = {120000, 3, 0, 0, 10000, 1000, 1000, 0, 0, 0, -1, -1, 1, 16384, -1};
