#include "net/session/joining/joininfo.h"
#include "core/bytes/crc.h"
#include "core/files/files.h"
#include "core/text/names.h"
#include "game/game.h"
#include "vexa/np/connection.h"
#include <cstdlib>

namespace {

constexpr uint8_t JOIN_CHUNK = 2;
enum When { IF_SET, ALWAYS };

struct ChunkWriter {
    VexaNPConnection* connection;

    void Number(const char* tag, int32_t value, When when = IF_SET) const {
        if (value || when == ALWAYS) Text(tag, std::to_string(value), SIZE_MAX);
    }
    void Text(const char* tag, const std::string& text, size_t most) const {
        if (text.empty()) return;
        ByteWriter value;
        value.TextZ(text.substr(0, most));
        connection->AddChunk(JOIN_CHUNK, tag, value.Data());
    }
};

struct ChunkReader {
    const VexaNPConnection* connection;

    template <typename T> void Number(const char* tag, T& value, When = IF_SET) const {
        std::string text;
        Text(tag, text, 15);
        if (!text.empty()) value = static_cast<T>(std::strtoll(text.c_str(), nullptr, 10));
    }
    void Text(const char* tag, std::string& text, size_t most) const {
        for (const VexaNPChunk& chunk : connection->chunks)
            if (chunk.kind == JOIN_CHUNK && name_Same(chunk.name, tag))
                text = ByteReader(chunk.data).Text(std::min(chunk.data.size(), most));
    }
};

void Describe(const auto& chunks, NetJoinInfo& info) {
    chunks.Number("BT", info.build_type, ALWAYS);
    chunks.Number("VN", info.version, ALWAYS);
    chunks.Number("BN", info.build, ALWAYS);
    chunks.Number("DB", info.debug, ALWAYS);
    chunks.Number("MBN", info.protocol, ALWAYS);
    chunks.Number("SOPD", info.sub_protocol, ALWAYS);
    chunks.Text("VERSIONSTRING", info.version_text, 31);
    chunks.Text("COUNTRYCODE", info.country_code, 7);
    chunks.Number("APPID", info.app_id);
    chunks.Number("RID", info.rid);
    chunks.Number("FID", info.fid);
    chunks.Number("HID", info.hid);
    chunks.Text("JSP", info.password, 63);
    chunks.Number("CI0", info.skins[0]);
    chunks.Number("CI1", info.skins[1]);
    chunks.Number("TR", info.side);
    chunks.Number("CTA", info.classes[0]);
    chunks.Number("CTB", info.classes[1]);
    chunks.Number("VCA", info.voices[0]);
    chunks.Number("VCB", info.voices[1]);
    chunks.Number("JSR", info.spectator);
    chunks.Text("JSPP", info.spectator_password, 63);
    chunks.Text("CNT", info.country, 31);
    chunks.Text("LNG", info.language, 31);
    chunks.Number("TZB", info.time_zone_bias);
    chunks.Number("MPS", info.packet_size);
}

}   // namespace

void net_AttachJoinInfo(VexaNPConnection* connection, NetJoinInfo info) {
    connection->DropChunks(JOIN_CHUNK);
    Describe(ChunkWriter{connection}, info);
}

int32_t net_ExpansionCrc() {
    Bytes version;
    bool found = !game_Start.expansion.empty() &&
                 file_ReadDiskAll("expansion/" + game_Start.expansion + "/version.txt", &version);
    return found ? static_cast<int32_t>(crc_Compute(version.data(), version.size())) : 0;
}

NetJoinInfo net_ReadJoinInfo(const VexaNPConnection* connection) {
    NetJoinInfo info;
    Describe(ChunkReader{connection}, info);
    if (info.side != 0 && info.side != 1) info.side = -1;
    info.player_name = connection->name;
    return info;
}
