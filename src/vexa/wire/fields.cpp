/*
 * Turns tagged fields into bytes and back. WriteField and ReadField fix the layout of one field,
 * and both classes go through them, so a change to one needs its counterpart in the other. The
 * writer appends straight to the caller's buffer; the reader parses the list once in its
 * constructor, and its lookups then search what was stored.
 */
#include "vexa/wire/fields.h"
#include <algorithm>

static constexpr size_t TAG_MOST = 511;      // characters
static constexpr size_t FIELDS_MOST = 256;   // of one packet; the longest real one has about 130

void VexaNP::WriteField(ByteWriter* out, VexaText tag, std::span<const uint8_t> value) {
    out->TextZ(tag);
    if (tag.Missing()) return;
    // The length has 16 bits: a value of 70000 bytes is cut to 65535, so that it matches what
    // follows.
    value = value.first(std::min<size_t>(value.size(), UINT16_MAX));
    out->U16(static_cast<uint32_t>(value.size()));
    out->Put(value);
}

bool VexaNP::ReadField(ByteReader* in, std::string* tag, ByteReader* value) {
    if (in->Left() == 0) return false;
    *tag = in->TextZ(TAG_MOST);
    // An empty tag is the end mark that WriteField leaves for a missing one.
    if (tag->empty()) return false;
    *value = in->Part(in->U16());
    return !in->Failed();
}

// ---- Writing ----

void VexaNPFieldWriter::Put(VexaText tag, std::span<const uint8_t> value) { VexaNP::WriteField(out_, tag, value); }

void VexaNPFieldWriter::Text(VexaText tag, VexaText text, size_t size, When when) {
    if (text.empty() && when != ALWAYS) return;
    ByteWriter value;
    // The size counts the NUL: with 64, at most 63 characters go out, and "abc" makes a value of 4
    // bytes.
    value.TextZ(text.substr(0, size - 1));
    Put(tag, value.Data());
}

void VexaNPFieldWriter::Number(VexaText tag, uint32_t number, When when) {
    // A zero that is left out does not reset the reader's variable; ALWAYS is for fields where it
    // must.
    if (number == 0 && when != ALWAYS) return;
    ByteWriter value;
    value.U32(number);
    Put(tag, value.Data());
}

void VexaNPFieldWriter::Guid(VexaText tag, const VexaGuid& guid) {
    if (!guid.IsNull()) Put(tag, guid.bytes);
}

// ---- Reading ----

VexaNPFieldReader::VexaNPFieldReader(ByteReader in) {
    // A damaged field ends the list, but those before it are kept.
    for (Field field; fields_.size() < FIELDS_MOST && VexaNP::ReadField(&in, &field.tag, &field.value);)
        fields_.push_back(field);
}

const VexaNPFieldReader::Field* VexaNPFieldReader::Find(VexaText tag) const {
    // Searches backwards, so that the last of several equal tags wins.
    auto found = std::find_if(fields_.rbegin(), fields_.rend(),
                              [tag](const Field& f) { return VexaStr::EqualNoCase(f.tag, tag); });
    return found == fields_.rend() ? nullptr : &*found;
}

void VexaNPFieldReader::Text(VexaText tag, std::string& text, size_t size, When) const {
    if (const Field* field = Find(tag)) text = ByteReader(field->value).Text(std::min(field->value.Size(), size - 1));
}

void VexaNPFieldReader::Number(VexaText tag, uint32_t& number, When) const {
    if (const Field* field = Find(tag)) number = ByteReader(field->value).U32();
}

void VexaNPFieldReader::Number(VexaText tag, int32_t& number, When) const {
    if (const Field* field = Find(tag)) number = ByteReader(field->value).I32();
}

void VexaNPFieldReader::Guid(VexaText tag, VexaGuid& guid) const {
    const Field* field = Find(tag);
    // A value of another size leaves the guid as it was.
    if (field && field->value.Size() == guid.bytes.size()) {
        auto bytes = ByteReader(field->value).Take(guid.bytes.size());
        std::copy(bytes.begin(), bytes.end(), guid.bytes.begin());
    }
}

std::vector<ByteReader> VexaNPFieldReader::All(VexaText tag) const {
    std::vector<ByteReader> values;
    for (const Field& field : fields_)
        if (VexaStr::EqualNoCase(field.tag, tag)) values.push_back(field.value);
    return values;
}
