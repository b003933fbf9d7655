#include "vexa/service/statement.h"
#include "core/text/format.h"
#include "vexa/files/file.h"
#include <algorithm>

enum Mark : uint8_t { STATEMENT_END = 1, OBJECT, OBJECT_END, PARAM, PARAM_END };

// ---- Building ----

static bool IsName(VexaText name) {
    return !name.empty() && name.size() <= STATEMENT_NAME_MOST && name.find('\0') == name.npos;
}

VexaStatementParam* VexaStatementParam::Create(VexaStatement* document, VexaStatementObject* object, VexaText name,
                                               VexaText value) {
    if (!object || !IsName(name) || value.size() > STATEMENT_VALUE_MOST) {
        document->failed = true;
        return nullptr;
    }
    return &object->params.emplace_back(VexaStatementParam{std::string(name), std::string(value)});
}

VexaStatementObject* VexaStatementObject::Create(VexaStatement* document, VexaStatementObject* parent, VexaText name) {
    if (!IsName(name) || (parent && parent->depth >= STATEMENT_DEPTH_MOST)) {
        document->failed = true;
        return nullptr;
    }
    auto& list = parent ? parent->children : document->objects;
    return &list.emplace_back(VexaStatementObject{std::string(name), {}, {}, parent ? parent->depth + 1 : 1});
}

const VexaStatementParam* VexaStatementObject::FindParam(VexaText wanted) const {
    auto found = std::find_if(params.begin(), params.end(),
                              [wanted](const auto& param) { return VexaStr::EqualNoCase(param.name, wanted); });
    return found == params.end() ? nullptr : &*found;
}

std::string VexaStatementObject::GetValue(VexaText wanted) const {
    const VexaStatementParam* param = FindParam(wanted);
    return param ? param->value : std::string();
}

int VexaStatementObject::GetValue(VexaText wanted, char* out, int size, int* length) const {
    if (wanted.Missing()) return STATEMENT_NO_NAME;
    if (!out) return STATEMENT_NO_OUTPUT;
    if (size < 1) return STATEMENT_NO_ROOM;
    const VexaStatementParam* param = FindParam(wanted);
    if (!param) return STATEMENT_NO_PARAM;
    if (param->value.size() >= static_cast<size_t>(size)) return STATEMENT_VALUE_TOO_LONG;
    VexaStr::CopyN(out, param->value, static_cast<size_t>(size));
    if (length) *length = static_cast<int>(param->value.size());
    return 0;
}

void VexaStatementParam::Release(VexaStatementObject* owner, VexaStatementParam** param) {
    owner->params.remove_if([gone = *param](const auto& other) { return &other == gone; });
    *param = nullptr;
}

static bool Remove(std::list<VexaStatementObject>* objects, const VexaStatementObject* gone) {
    if (objects->remove_if([gone](const auto& other) { return &other == gone; })) return true;
    return std::ranges::any_of(*objects, [gone](auto& object) { return Remove(&object.children, gone); });
}

void VexaStatementObject::Release(VexaStatement* document, VexaStatementObject** object) {
    Remove(&document->objects, *object);
    *object = nullptr;
}

// ---- Encoding ----

size_t VexaStatementObject::EncodedSize() const {
    size_t size = name.size() + 3;
    for (const VexaStatementParam& param : params) size += param.EncodedSize();
    for (const VexaStatementObject& child : children) size += child.EncodedSize();
    return size;
}

static void Write(VexaBuf* out, const VexaStatementObject& object) {
    out->Write(uint8_t{OBJECT});
    out->WriteString(object.name);
    for (const VexaStatementParam& param : object.params) {
        out->Write(uint8_t{PARAM});
        out->WriteString(param.name);
        out->Write(static_cast<uint16_t>(param.value.size()));
        out->WriteString(param.value);
        out->Write(uint8_t{PARAM_END});
    }
    for (const VexaStatementObject& child : object.children) Write(out, child);
    out->Write(uint8_t{OBJECT_END});
}

int VexaStatement::Encode(VexaBuf* buffer) {
    if (failed) return STATEMENT_HALF_BUILT;
    failed = !buffer;
    if (!buffer) return STATEMENT_NO_BUFFER;
    buffer->SetLength(0);
    for (const VexaStatementObject& object : objects) Write(buffer, object);
    buffer->Write(uint8_t{STATEMENT_END});
    return 0;
}

// ---- Decoding ----

// Behind the parameter's mark. Something must follow every part of it, since its object has an end too.
static int ReadParam(ByteReader* in, VexaStatement* document, VexaStatementObject* object) {
    if (in->Left() < 1) return -6;
    std::string name = in->TextZ();
    if (in->Left() < 1) return -7;
    uint16_t length = in->U16();
    if (in->Left() < 1) return -8;
    auto value = in->Take(length);
    if (in->Left() < 1) return -9;
    if (in->U8() != 0) return -10;
    if (in->Left() < 1) return -11;
    if (in->U8() != PARAM_END) return -12;
    if (in->Left() < 1) return -13;
    std::string_view text(reinterpret_cast<const char*>(value.data()), value.size());
    return VexaStatementParam::Create(document, object, name, text) ? 0 : -14;
}

// Behind the object's mark.
static int ReadObject(ByteReader* in, VexaStatement* document, VexaStatementObject* parent) {
    if (parent && parent->depth >= STATEMENT_DEPTH_MOST) return STATEMENT_TOO_DEEP;
    std::string name = in->TextZ();
    if (in->Left() < 1) return -18;
    VexaStatementObject* object = VexaStatementObject::Create(document, parent, name);
    if (!object) return STATEMENT_BAD_OBJECT_NAME;
    while (in->Left() > 0) {
        uint8_t mark = in->U8();
        if (mark == OBJECT_END) return 0;
        int result = mark == OBJECT  ? ReadObject(in, document, object)
                     : mark == PARAM ? ReadParam(in, document, object)
                                     : STATEMENT_BAD_OBJECT;
        if (result != 0) return result;
    }
    return STATEMENT_OPEN_OBJECT;
}

int VexaStatement::Decode(std::span<const uint8_t> bytes) {
    Clear();
    int result = 0;
    for (ByteReader in(bytes); result == 0 && in.Left() > 0;) {
        uint8_t mark = in.U8();
        if (mark == STATEMENT_END) return 0;
        result = mark == OBJECT ? ReadObject(&in, this, /*parent=*/nullptr) : STATEMENT_BAD_BYTE;
    }
    failed = result != 0;
    return result;
}

// ---- Dumps ----

static void Dump(const VexaStatementObject& object, std::string* out) {
    out->append(static_cast<size_t>(object.depth - 1) * 4, ' ');
    *out += text_Printable(object.name);
    for (const VexaStatementParam& param : object.params)
        *out += ' ' + text_Printable(param.name) + '=' +
                (param.value.size() > 1024 ? "<too big to show>" : text_Printable(param.value));
    *out += "\r\n";
    for (const VexaStatementObject& child : object.children) Dump(child, out);
}

void VexaStatement::DumpToBuffer(VexaBuf* buffer) const {
    std::string text;
    for (const VexaStatementObject& object : objects) Dump(object, &text);
    buffer->WriteText(text);
}

int VexaStatement::DumpToFile(VexaText path, bool append, VexaText header) const {
    std::string text = header.Missing() ? std::string() : std::string(header) + "\r\n";
    for (const VexaStatementObject& object : objects) Dump(object, &text);
    text += "\r\n";
    return append ? VexaFile::AppendText(path, text) : VexaFile::WriteAll(path, text);
}
