// The starter soldiers' faces in all their expressions.
#include "gfx/ghw/resource/target.h"
#include "gfx/text/gamefonts.h"
#include "render/faces/faces.h"
#include "render/faces/grm.h"
#include "render/scene.h"
#include "render/screen/screen.h"

// Draws faces by themselves and on the heads of people. The first shot renders one expression
// after another into a texture and lays it on a grid as a labelled quad. The others use Portraits,
// which attaches a face to a short-lived object, ticks it until the wanted expression shows,
// renders the face textures and draws the model with them bound. Each portrait takes the next cell
// of a shared sheet.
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
    // One pass more than there are expressions; the last wraps round to expression 0.
    for (int i = 0; i < FACE_EXPRESSIONS + 1; ++i) {
        const char* name = face_GetExpressionName(i % FACE_EXPRESSIONS);
        Ghw::SelectTarget(target, 0x808080, 1);
        Ghw::BeginScene();
        // Both ends of the blend get the same gesture, so the face shows it whole.
        grm_SelectGestures(&mesh, name, name);
        grm_SetEyeOffset(&mesh, i == 9 ? 0.02f : 0, 0);
        grm_SetDrawTarget(0, 0, FACE, FACE);
        grm_DrawFace(mesh, 1, false);
        Ghw::EndScene();
        // The target has to be let go before the next scene reads it as the material's texture.
        Ghw::DeselectTarget(target);

        Ghw::BeginScene();
        // Cell 7 lands at x = 2 * 256 = 512 and y = 1 * 256 = 256.
        int x = i % 5 * FACE, y = i / 5 * FACE;
        Ghw::SelectMaterial(material, MODE_NO_DEPTH_TEST);
        Ghw::SetColor(0xff808080);
        // Half a texel, 0.5 / 256, is added so that pixels with their centres on whole coordinates
        // read the middle of a texel.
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

namespace {

// People with their faces drawn into their pictures as the game does it, side by side.
struct Head {
    const char* model;
    float yaw;
    int expression;
};
class Portraits {
public:
    // The scene is a member and so is built before this body, which gives the face targets a
    // device to be made on.
    Portraits(int size, int columns, int rows) : size_(size), scene_(size, size), sheet_(columns * size, rows * size) {
        face_ResetInstances();
        face_CreateTargets();
        face_LoadMedia();
    }
    ~Portraits() {
        face_ReleaseTargets();
        face_ResetInstances();
    }
    void Add(const Head& head, float distance, const SceneLighting& light = ModelScene::Day()) {
        DCB person;
        person.face = face_AttachToObject(&person, head.model);
        FaceInstance* face = face_Get(person.face);
        // The high count holds the forced expression through the 20 ticks, which are more than the
        // blend into it takes.
        face->forced = head.expression, face->forcedCount = 100;
        for (int tick = 0; tick < 20; ++tick) face_TickAll();
        // Rendering faces opens scenes of its own, so it is done before Draw opens one.
        face_RenderAll();
        GpmModel* model = modelgpm_GetModel(head.model);
        scene_.LookAt({0, 1.62f, 0}, distance, 0, 2);
        Mat4 place = math_FloatRotationY(head.yaw * 3.14159265f / 180);
        Picture cell = scene_.Draw(
            [&] {
                // The bound face textures go into the render state that the queued model is drawn
                // with; push and pop keep them from what comes later.
                render_PushState();
                face_BindTextures(person.face);
                ModelScene::Submit(model, place);
                face_UnbindTextures();
                render_PopState();
            },
            0xff8fa3b3, light);
        // Multiplication and remainder go left to right. With cells of 320 on a sheet 960 wide,
        // portrait 4 gives 1280 % 960 = 320 for the left and 1280 / 960 * 320 = 320 for the top.
        int left = count_ * size_ % sheet_.width, top = count_ * size_ / sheet_.width * size_;
        for (int y = 0; y < size_; ++y)
            std::copy_n(&cell.pixels[static_cast<size_t>(y * size_)], size_,
                        &sheet_.pixels[static_cast<size_t>((top + y) * sheet_.width + left)]);
        ++count_;
        // The object lives on the stack, so its face must let go of it before it is gone.
        face_DetachObject(&person);
    }
    const Picture& Sheet() const { return sheet_; }

private:
    int size_, count_ = 0;
    ModelScene scene_;
    Picture sheet_;
};

}   // namespace

// Soldiers at arm's length.
SHOT(faces_soldiers) {
    Portraits portraits(320, 3, 2);
    for (const Head& head :
         {Head{"soldier", 180, FACE_HAPPY}, Head{"soldier", 200, FACE_FEAR}, Head{"soldier", 165, FACE_ANGRY},
          Head{"guard", 180, FACE_SURPRISE}, Head{"guard", 205, FACE_AGGRESSIVE}, Head{"guard", 160, FACE_SAD}})
        portraits.Add(head, 0.62f);
    return portraits.Sheet();
}

// Their skin, in the sun and in the shade.
SHOT(faces_skin) {
    Portraits portraits(640, 3, 2);
    SceneLighting shade = ModelScene::Day();
    // Three values clear the sun's colour; sky and ground light stay as by day.
    std::fill_n(shade.sun, 3, 0.0f);
    // Three heads fill a row, so the sunlit ones are above and the same heads in shade below.
    for (const SceneLighting& light : {ModelScene::Day(), shade})
        for (const Head& head :
             {Head{"soldier", 195, FACE_NORMAL}, Head{"guard", 165, FACE_NORMAL}, Head{"lark", 190, FACE_NORMAL}})
            portraits.Add(head, 0.42f, light);
    return portraits.Sheet();
}
