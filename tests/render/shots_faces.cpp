// The starter soldiers' faces in all their expressions.
#include "gfx/ghw/resource/target.h"
#include "gfx/text/gamefonts.h"
#include "render/faces/faces.h"
#include "render/faces/grm.h"
#include "render/scene.h"
#include "render/screen/screen.h"

static constexpr int FACE = 256;

SHOT(faces_expressions) {
    RealGhw layer(5 * FACE, 2 * FACE);
    mem_Init();
    test_UseContent();
    scr_Main = {5 * FACE, 2 * FACE, 0, 0, 0, 0};
    scr_ResetClip(&scr_Main);
    text_LoadFonts(1024, 768);
    GrmMesh mesh;
    grm_Load(&mesh, "soldier.grm");
    grm_LoadMedia(&mesh);
    GTexRT* target = Ghw::CreateTargetEx(FACE, FACE, false);
    GMaterial* material = Ghw::CreateMaterial(target, 0x430);
    Ghw::BeginScene();
    Ghw::SetClearColor(0xff303840);
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    Ghw::EndScene();
    for (int i = 0; i < FACE_EXPRESSIONS + 1; ++i) {
        const char* name = face_GetExpressionName(i % FACE_EXPRESSIONS);
        Ghw::SelectTarget(target, 0x808080, 1);
        Ghw::BeginScene();
        grm_SelectGestures(&mesh, name, name);
        grm_SetEyeOffset(&mesh, i == 9 ? 0.02f : 0, 0);
        grm_SetDrawTarget(0, 0, FACE, FACE);
        grm_DrawFace(mesh, 1, false);
        Ghw::EndScene();
        Ghw::DeselectTarget(target);

        Ghw::BeginScene();
        int x = i % 5 * FACE, y = i / 5 * FACE;
        Ghw::SelectMaterial(material, MODE_NO_DEPTH_TEST);
        Ghw::SetColor(0xff808080);
        Ghw::DrawQuad(
            {0.5f / FACE, 0.5f / FACE, 1 + 0.5f / FACE, 1 + 0.5f / FACE},
            {static_cast<float>(x), static_cast<float>(y), static_cast<float>(x + FACE), static_cast<float>(y + FACE)});
        scr_DrawTextPx(x + 6, y + 4, name, text_Fonts.plain, 0xffffffff, ALIGN_LEFT);
        Ghw::EndScene();
    }
    Picture picture = TakePicture();
    grm_Free(&mesh);
    Ghw::FreeTarget(target);
    text_FreeFonts();
    return picture;
}

// Soldiers at arm's length, their faces drawn into their pictures as the game does it.
SHOT(faces_soldiers) {
    constexpr int EACH = 320;
    struct Head {
        const char* model;
        float yaw;
        int expression;
    };
    static constexpr Head HEADS[] = {{"soldier", 180, FACE_HAPPY},    {"soldier", 200, FACE_FEAR},
                                     {"soldier", 165, FACE_ANGRY},    {"guard", 180, FACE_SURPRISE},
                                     {"guard", 205, FACE_AGGRESSIVE}, {"guard", 160, FACE_SAD}};
    ModelScene scene(EACH, EACH);
    face_ResetInstances();
    face_CreateTargets();
    face_LoadMedia();
    Picture sheet(3 * EACH, 2 * EACH);
    for (int i = 0; i < 6; ++i) {
        const Head& head = HEADS[i];
        DCB person;
        person.face = face_AttachToObject(&person, head.model);
        FaceInstance* face = face_Get(person.face);
        face->forced = head.expression, face->forcedCount = 100;
        for (int tick = 0; tick < 20; ++tick) face_TickAll();
        face_RenderAll();
        GpmModel* model = modelgpm_GetModel(head.model);
        scene.LookAt({0, 1.62f, 0}, 0.62f, 0, 2);
        Mat4 place = math_FloatRotationY(head.yaw * 3.14159265f / 180);
        Picture cell = scene.Draw([&] {
            render_PushState();
            face_BindTextures(person.face);
            ModelScene::Submit(model, place);
            face_UnbindTextures();
            render_PopState();
        });
        for (int y = 0; y < EACH; ++y)
            std::copy_n(&cell.pixels[static_cast<size_t>(y * EACH)], EACH,
                        &sheet.pixels[static_cast<size_t>((i / 3 * EACH + y) * sheet.width + i % 3 * EACH)]);
        face_DetachObject(&person);
    }
    face_ReleaseTargets();
    face_ResetInstances();
    return sheet;
}
