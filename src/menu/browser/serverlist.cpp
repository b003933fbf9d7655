// The document: parts of an identifier, the length of their body (both 4 bytes), and that body, scrambled.
//
//   "GSB "   version, 4 bytes                    the list begins anew
//   "FLDS"   count, 2 bytes; names               the fields of the servers that follow
//   "SVRS"   count, 2 bytes; servers, each: id, 4; address, 4; a text for each field; count of players, 2; their names
//   "XXXX"                                       the end
#include "menu/browser/serverlist.h"
#include "core/text/names.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include <algorithm>

static constexpr uint32_t VERSION = 0x10000;
static constexpr size_t PART_HEAD = 8;

std::string_view ServerRecord::Value(int field) const {
    return field >= 0 && static_cast<size_t>(field) < values.size() ? values[static_cast<size_t>(field)]
                                                                    : std::string_view();
}

int ServerList::FindField(std::string_view name) const {
    auto found = std::find_if(fields.rbegin(), fields.rend(), [name](auto& field) { return name_Same(field, name); });
    return static_cast<int>(fields.rend() - found) - 1;
}

void ServerList::Clear() {
    fields.clear();
    servers.clear();
    texts_.clear();
    total_players = 0;
}

void ServerList::Restart() { *this = {}; }

// Strangers write these texts, and every frame measures them.
static constexpr size_t LONGEST_TEXT = 255;
static constexpr std::string_view RESTRICTIONS = "FQStatRestrictArrayString";   // a list of up to 32: never shown

// A text where it lies. Without its end the reader fails.
static std::string_view TakeText(ByteReader* in, const Bytes& body, size_t longest = LONGEST_TEXT) {
    const std::string_view rest(reinterpret_cast<const char*>(body.data()) + in->Position(), in->Left());
    const size_t end = rest.find('\0');
    if (end == rest.npos) {
        in->Fail();
        return {};
    }
    in->Skip(end + 1);
    return rest.substr(0, std::min(end, longest));
}

void ServerList::ReadFields(const Bytes& body) {
    ByteReader in(body);
    const int count = in.U16();
    if (in.Failed()) return;
    fields.clear();
    for (int i = 0; i < count; ++i) {
        const std::string_view name = TakeText(&in, body);
        if (in.Failed()) return;
        fields.emplace_back(name);
    }
}

// A server that is cut off ends the reading.
void ServerList::ReadServers(Bytes owned) {
    const Bytes& body = texts_.emplace_back(std::move(owned));
    ByteReader in(body);
    const int count = in.U16(), restrictions = FindField(RESTRICTIONS);
    for (int i = 0; i < count && servers.size() < MOST_SERVERS; ++i) {
        ServerRecord server;
        server.id = in.I32();
        server.address = in.U32();
        if (!in.Fits(fields.size())) return;
        server.values.reserve(fields.size());
        for (int field = 0; field < std::ssize(fields) && !in.Failed(); ++field)
            server.values.push_back(TakeText(&in, body, field == restrictions ? body.size() : LONGEST_TEXT));
        const size_t players = in.U16();
        if (in.Failed() || !in.Fits(players) || total_players + players > MOST_PLAYERS) return;
        server.players.reserve(players);
        for (size_t player = 0; player < players && !in.Failed(); ++player)
            server.players.push_back(TakeText(&in, body));
        if (in.Failed()) return;
        total_players += static_cast<int>(players);
        servers.push_back(std::move(server));
    }
}

ServerListPart ServerList::ReadNext(std::string_view document) {
    if (ended_ || document.size() < position_) return LIST_WAITS;
    ByteReader in(document.data() + position_, document.size() - position_);
    const std::span<const uint8_t> tagBytes = in.Take(4);
    const size_t length = in.U32();
    if (in.Failed() || !in.Fits(length)) return LIST_WAITS;
    position_ += PART_HEAD + length;

    const std::string_view tag(reinterpret_cast<const char*>(tagBytes.data()), tagBytes.size());
    if (tag == "XXXX") {
        ended_ = true;
        return LIST_ENDS;
    }
    static const VexaScrambleKey KEY(VEXA_SERVER_LIST_KEY);
    const std::span<const uint8_t> scrambled = in.Take(length);
    Bytes body(scrambled.begin(), scrambled.end());
    KEY.Decode(body);
    if (tag == "GSB " && length >= 4 && ByteReader(body).U32() == VERSION) {
        Clear();
        return LIST_BEGINS;
    }
    if (length < 2) return LIST_HAS_OTHER;
    if (tag == "FLDS") {
        ReadFields(body);
        return LIST_HAS_FIELDS;
    }
    if (tag != "SVRS") return LIST_HAS_OTHER;
    ReadServers(std::move(body));
    return LIST_HAS_SERVERS;
}
