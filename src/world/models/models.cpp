#include "world/models/models.h"
#include "core/files/files.h"
#include "core/text/names.h"
#include "render/models/materials.h"
#include "render/objects/transformtable.h"
#include "world/models/files/read3di.h"
#include <algorithm>
#include <memory>
#include <utility>

static struct {
    std::vector<std::unique_ptr<GpmModel>> models;
    uint32_t flags = 0, clearMask = ~0u;   // of the next load
    std::vector<int32_t> checksums;
} list;

static auto Find(std::string_view fileName) {
    return std::find_if(list.models.begin(), list.models.end(),
                        [&](const auto& model) { return name_Same(model->fileName, fileName); });
}

GpmModel* modelgpm_FindModel(std::string_view fileName) {
    auto found = Find(fileName);
    return found != list.models.end() ? found->get() : nullptr;
}

GpmModel* modelgpm_GetModel(std::string_view name, bool* newlyLoaded) {
    if (newlyLoaded) *newlyLoaded = false;
    std::string file = file_SetExtension(name, "3DI");
    if (GpmModel* model = modelgpm_FindModel(file)) return model;
    auto model = std::make_unique<GpmModel>();
    model->loadFlags = std::exchange(list.flags, 0);
    model->loadClearMask = std::exchange(list.clearMask, ~0u);
    if (!modelgpm_Read3DI(file, model.get())) return nullptr;
    RegisterFunction registers;
    for (RModel& level : model->levels) obj_FindTypeOps(level.transformTag, &level.draw, &registers);
    model->pose = obj_FindTypeOpC(model->levels[0].transformTag);
    modelgpm_ReloadMaterials(model.get());
    if (newlyLoaded) *newlyLoaded = true;
    return list.models.emplace_back(std::move(model)).get();
}

void modelgpm_UnloadModel(std::string_view name) {
    auto found = Find(file_SetExtension(name, "3DI"));
    if (found != list.models.end()) list.models.erase(found);
}

void modelgpm_FreeAll() { list.models.clear(); }

void modelgpm_ForEach(const std::function<void(GpmModel&)>& f) {
    for (size_t i = list.models.size(); i-- > 0;) f(*list.models[i]);
}

uint32_t modelgpm_SetLoadFlags(uint32_t flags, uint32_t clear) {
    list.clearMask = ~clear;
    return list.flags = flags;
}

const GpmUserpoint* modelgpm_GetUserpoint(const GpmModel* model, int number) {
    if (!model || number < 1 || static_cast<size_t>(number) > model->userpoints.size()) return nullptr;
    return &model->userpoints[static_cast<size_t>(number) - 1];
}

const GpmUserpoint* modelgpm_FindUserpointByName(const GpmModel* model, std::string_view name) {
    if (!model || name.empty()) return nullptr;
    for (const GpmUserpoint& point : model->userpoints)
        if (name_Same(point.name, name)) return &point;
    return nullptr;
}

int modelgpm_FindUserpointNumber(const GpmModel* model, std::string_view name) {
    const GpmUserpoint* point = modelgpm_FindUserpointByName(model, name);
    return point ? static_cast<int>(point - model->userpoints.data()) + 1 : 0;
}

void modelgpm_BuildChecksumList() {
    list.checksums.clear();
    modelgpm_ForEach([](GpmModel& model) {
        if (!model.noChecksum) list.checksums.push_back(model.checksum[0] + model.checksum[1]);
    });
}
void modelgpm_GetChecksumList(const int32_t** out, int* count) {
    if (out) *out = list.checksums.data();
    if (count) *count = static_cast<int>(list.checksums.size());
}
void modelgpm_FreeChecksumList() { list.checksums = {}; }
GpmModel* modelgpm_ExcludeFromChecksums(GpmModel* model) {
    if (model) model->noChecksum = true;
    return model;
}
