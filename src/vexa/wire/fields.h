// Tagged fields: | tag, NUL | length, 16 bits | value |. Discovery, handshake, ping and disconnect packets are lists
// of them. The writer and the reader have the same functions, so that one description of a packet serves both ways:
//
//     template <typename Fields> void Describe(Fields& fields, Session& s) {
//         fields.Text("SN", s.name, 64);
//         fields.Number("NP", s.players);
//     }
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/text/guid.h"
#include "vexa/text/str.h"

// Leaves out what is zero or empty, unless it is to be sent always.
class VexaNPFieldWriter {
public:
    enum When { IF_SET, ALWAYS };
    static constexpr bool WRITES = true;

    explicit VexaNPFieldWriter(ByteWriter* out) : out_(out) {}
    void Text(VexaText tag, VexaText text, size_t size, When when = IF_SET);   // at most size - 1 characters and a NUL
    void Number(VexaText tag, uint32_t number, When when = IF_SET);
    void Number(VexaText tag, int32_t number, When when = IF_SET) { Number(tag, static_cast<uint32_t>(number), when); }
    void Guid(VexaText tag, const VexaGuid& guid);
    void Put(VexaText tag, std::span<const uint8_t> value);

private:
    ByteWriter* out_;
};

// Reads the whole list first. What it lacks stays as it was; of fields with the same tag the last one counts.
class VexaNPFieldReader {
public:
    using When = VexaNPFieldWriter::When;
    static constexpr bool WRITES = false;
    static constexpr When IF_SET = VexaNPFieldWriter::IF_SET, ALWAYS = VexaNPFieldWriter::ALWAYS;

    explicit VexaNPFieldReader(ByteReader in);
    void Text(VexaText tag, std::string& text, size_t size, When = IF_SET) const;
    void Number(VexaText tag, uint32_t& number, When = IF_SET) const;
    void Number(VexaText tag, int32_t& number, When = IF_SET) const;
    void Guid(VexaText tag, VexaGuid& guid) const;
    std::vector<ByteReader> All(VexaText tag) const;   // the values of a field that comes several times

private:
    struct Field {
        std::string tag;
        ByteReader value;
    };
    const Field* Find(VexaText tag) const;
    std::vector<Field> fields_;
};

namespace VexaNP {

void WriteField(ByteWriter* out, VexaText tag, std::span<const uint8_t> value);   // a missing tag ends the list
// False at the end of the list or the data.
bool ReadField(ByteReader* in, std::string* tag, ByteReader* value);

}   // namespace VexaNP
