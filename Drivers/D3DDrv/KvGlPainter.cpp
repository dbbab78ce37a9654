#include "KvGlPainter.h"
#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>
#include <algorithm>
#include <cstddef>
#include <tuple>

// ---- Shaders -----------------------------------------------------------------------------------------------

static const char PointShader[] = R"(#version 330 core
layout(location = 0) in vec3 Position;
layout(location = 1) in vec2 TexturePlace;
layout(location = 2) in vec3 InShade;
uniform sampler2D Texture;
uniform vec4 Projection;  // xy: scale to OpenGL's range from -1 to 1; zw: the view's centre in this range
uniform float DepthScale; // 0: Position is in pixels of the picture, not in view space
uniform vec4 CutPlane;
out vec2 Place;
out vec3 Shade;
void main()
{
    if (DepthScale > 0.0)
    {
        gl_Position = vec4(Position.xy * Projection.xy + Position.z * Projection.zw, DepthScale, Position.z);
        gl_ClipDistance[0] = Position.z - 1.0;
        gl_ClipDistance[1] = dot(Position, CutPlane.xyz) - CutPlane.w;
    }
    else
    {
        gl_Position = vec4(Position.xy * Projection.xy - 1.0, Position.z, 1.0);
        gl_ClipDistance[0] = gl_ClipDistance[1] = 1.0;
    }
    Place = TexturePlace / vec2(textureSize(Texture, 0));
    Shade = InShade;
}
)";

static const char PixelShader[] = R"(#version 330 core
in vec2 Place;
in vec3 Shade;
uniform sampler2D Texture;
uniform sampler2D LightPage;
uniform int Mode; // 1: light map, 2: masked
uniform vec3 Add;
out vec4 Result;
void main()
{
    vec4 Texel = texture(Texture, Place);
    if ((Mode & 2) != 0 && Texel.a < 0.5)
        discard;
    vec3 Light = (Mode & 1) != 0 ? texture(LightPage, Shade.xy).rgb * (255.0 / 128.0) : Shade.bgr;
    Result = vec4(clamp(Texel.rgb * Light + Add, 0.0, 1.0), 1.0);
}
)";

static void AddShader(DWORD Program, DWORD Kind, const char* Text)
{
    const DWORD Shader = glCreateShader(Kind);
    glShaderSource(Shader, 1, &Text, nullptr);
    glCompileShader(Shader);
    glAttachShader(Program, Shader);
    glDeleteShader(Shader); // the linked program keeps its own reference to the shader
}

// ---- Construction and render target ------------------------------------------------------------------------

std::shared_ptr<FGlPainter> FGlPainter::Get(bool AllowsSoftware, std::string& Error)
{
    static std::weak_ptr<FGlPainter> SharedPainter;
    std::shared_ptr<FGlPainter> Painter = SharedPainter.lock();
    if (Painter)
        return Painter;
    std::shared_ptr<FGlContext> Context = FGlContext::Open(AllowsSoftware, Error);
    if (!Context)
        return nullptr;
    Painter = std::make_shared<FGlPainter>(std::move(Context));
    INT IsLinked = 0;
    glGetProgramiv(Painter->Program, GL_LINK_STATUS, &IsLinked);
    if (!IsLinked || glGetError() != GL_NO_ERROR)
    {
        Error = "the graphics card's driver refuses to draw";
        return nullptr;
    }
    SharedPainter = Painter;
    return Painter;
}

static DWORD MakeSampler(GLint Smaller, GLint Larger, GLint Wrap)
{
    DWORD Sampler;
    glGenSamplers(1, &Sampler);
    glSamplerParameteri(Sampler, GL_TEXTURE_MIN_FILTER, Smaller);
    glSamplerParameteri(Sampler, GL_TEXTURE_MAG_FILTER, Larger);
    glSamplerParameteri(Sampler, GL_TEXTURE_WRAP_S, Wrap);
    glSamplerParameteri(Sampler, GL_TEXTURE_WRAP_T, Wrap);
    return Sampler;
}

FGlPainter::FGlPainter(std::shared_ptr<FGlContext> InContext)
    : Context(std::move(InContext))
    , Textures(Context)
{
    White.Init(1, 1, 1);
    *White.GetRow(0, 0) = 0xFFFFFFFF;
    White.Finish();

    Program = glCreateProgram();
    AddShader(Program, GL_VERTEX_SHADER, PointShader);
    AddShader(Program, GL_FRAGMENT_SHADER, PixelShader);
    glLinkProgram(Program);
    glUseProgram(Program);
    const auto Find = [this](const char* Name) { return glGetUniformLocation(Program, Name); };
    Uniforms = {Find("Projection"), Find("DepthScale"), Find("CutPlane"), Find("Mode"), Find("Add")};
    glUniform1i(Find("Texture"), 0);
    glUniform1i(Find("LightPage"), 1);

    glGenVertexArrays(1, &Layout);
    glGenBuffers(1, &PointBuffer);
    glGenBuffers(1, &IndexBuffer);
    glBindVertexArray(Layout);
    glBindBuffer(GL_ARRAY_BUFFER, PointBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, IndexBuffer);
    const auto SetAttribute = [](DWORD Index, INT Size, size_t Offset)
    {
        glEnableVertexAttribArray(Index);
        glVertexAttribPointer(Index, Size, GL_FLOAT, GL_FALSE, sizeof(FPicturePoint),
                              reinterpret_cast<void*>(Offset));
    };
    SetAttribute(0, 3, offsetof(FPicturePoint, X));
    SetAttribute(1, 2, offsetof(FPicturePoint, U));
    SetAttribute(2, 3, offsetof(FPicturePoint, Shade));

    Smooth = MakeSampler(GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR, GL_REPEAT);
    Coarse = MakeSampler(GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST, GL_REPEAT);
    Clamped = MakeSampler(GL_LINEAR, GL_LINEAR, GL_CLAMP_TO_EDGE);
    glGenTextures(1, &PictureCopy);
    glBindTexture(GL_TEXTURE_2D, PictureCopy);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glGenFramebuffers(1, &Framebuffer);
    glGenRenderbuffers(1, &Color);
    glGenRenderbuffers(1, &Depth);

    // Draws the picture upside down, because OpenGL reads rows from bottom to top. Depths range from 0 to 1.
    glClipControl(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    glEnable(GL_CLIP_DISTANCE0);
    glEnable(GL_CLIP_DISTANCE0 + 1);
    glEnable(GL_DEPTH_CLAMP); // the shader clips at the near plane, so OpenGL must not do it
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_SCISSOR_TEST);
}

void FGlPainter::PrepareTarget(INT SizeX, INT SizeY)
{
    glBindFramebuffer(GL_FRAMEBUFFER, Framebuffer);
    if (SizeX > TargetX || SizeY > TargetY)
    {
        TargetX = Max(TargetX, SizeX);
        TargetY = Max(TargetY, SizeY);
        glBindRenderbuffer(GL_RENDERBUFFER, Color);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, TargetX, TargetY);
        glBindRenderbuffer(GL_RENDERBUFFER, Depth);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH32F_STENCIL8, TargetX, TargetY);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, Color);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, Depth);
    }
    glViewport(0, 0, SizeX, SizeY);
}

// ---- Sorting of draw batches -------------------------------------------------------------------------------

static auto GetKey(const FPictureState& State)
{
    return std::tuple(State.Blend, State.IsTwoSided, State.IsSmooth);
}

// Returns whether these polygons may be drawn earlier or later than they were recorded. SortBatches uses this
// to draw polygons with the same texture together. Only opaque polygons may be moved, because the depth
// buffer gives the same picture in any order. Transparent polygons are blended with what was drawn before
// them, so their order matters.
bool FGlPainter::FDrawBatch::CanBeReordered() const
{
    return Draw->Kind == FPicture::DRAW_Polygons && Draw->State.Blend <= BLEND_Masked;
}

bool FGlPainter::FDrawBatch::HasSameState(const FDrawBatch& Other) const
{
    return Draw->Kind == Other.Draw->Kind && Draw->Kind <= FPicture::DRAW_Line &&
           Draw->View == Other.Draw->View && Texture == Other.Texture && LightPage == Other.LightPage &&
           GetKey(Draw->State) == GetKey(Other.Draw->State);
}

void FGlPainter::SortBatches()
{
    for (auto First = Batches.begin(); First != Batches.end();)
    {
        const auto End =
            std::find_if(First + 1, Batches.end(),
                         [First](const FDrawBatch& Batch)
                         { return !Batch.CanBeReordered() || Batch.Draw->View != First->Draw->View; });
        if (First->CanBeReordered())
            std::stable_sort(First, End,
                             [](const FDrawBatch& A, const FDrawBatch& B)
                             {
                                 return std::tuple(A.Texture, A.LightPage, GetKey(A.Draw->State)) <
                                        std::tuple(B.Texture, B.LightPage, GetKey(B.Draw->State));
                             });
        First = End;
    }
}

// ---- Drawing -----------------------------------------------------------------------------------------------

void FGlPainter::CopyPicture(const FPictureView& View) const
{
    glBindTexture(GL_TEXTURE_2D, PictureCopy);
    glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, View.Left, View.Top, View.Right - View.Left,
                     View.Bottom - View.Top, 0);
}

void FGlPainter::SetState(const FPicture& Picture, const FDrawBatch& Batch) const
{
    const FPicture::FDraw& Draw = *Batch.Draw;
    const FPictureState& State = Draw.State;
    const FPictureView& View = Picture.GetViews()[Draw.View];
    const FLOAT PixelX = 2.f / FLOAT(Picture.GetSizeX()), PixelY = 2.f / FLOAT(Picture.GetSizeY());
    const bool IsInSpace = Draw.Kind == FPicture::DRAW_Polygons;
    glScissor(View.Left, View.Top, View.Right - View.Left, View.Bottom - View.Top);
    if (IsInSpace)
    {
        glUniform4f(Uniforms.Projection, PixelX * View.ProjZ, PixelY * View.ProjZ,
                    PixelX * View.CenterX - 1.f, PixelY * View.CenterY - 1.f);
        glUniform4f(Uniforms.CutPlane, View.CutPlane[0], View.CutPlane[1], View.CutPlane[2],
                    View.HasCutPlane ? View.CutPlane[3] : -1.f);
    }
    else
        glUniform4f(Uniforms.Projection, PixelX, PixelY, 0.f, 0.f);
    glUniform1f(Uniforms.DepthScale, IsInSpace ? View.DepthScale : 0.f);
    glUniform1i(Uniforms.Mode, (Batch.LightPage ? 1 : 0) | (State.Blend == BLEND_Masked ? 2 : 0));

    const bool IsTint = Draw.Kind == FPicture::DRAW_Tint;
    const FLOAT* Add = IsTint ? Picture.GetPoints()[Draw.FirstPoint + 1].Shade : nullptr;
    glUniform3f(Uniforms.Add, Add ? Add[2] / 255.f : 0.f, Add ? Add[1] / 255.f : 0.f,
                Add ? Add[0] / 255.f : 0.f);

    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, Batch.LightPage);
    glBindSampler(1, Clamped);
    glActiveTexture(GL_TEXTURE0);
    if (IsTint)
        CopyPicture(View);
    glBindTexture(GL_TEXTURE_2D, Batch.Texture);
    glBindSampler(0, State.IsSmooth && !IsTint ? Smooth : Coarse);

    (IsInSpace && !State.IsTwoSided ? glEnable : glDisable)(GL_CULL_FACE);
    glFrontFace(View.IsMirrored ? GL_CW : GL_CCW); // the winding is reversed, as the picture is upside down
    const bool IsBlended = IsTransparent(State.Blend);
    (IsBlended ? glEnable : glDisable)(GL_BLEND);
    if (State.Blend == BLEND_Translucent)
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_COLOR);
    else
        glBlendFunc(GL_DST_COLOR, GL_ZERO);
    const bool WritesColor = State.Blend != BLEND_Depth;
    glColorMask(WritesColor, WritesColor, WritesColor, WritesColor);
    glDepthMask(!IsBlended && !IsTint);
}

// Splits polygons into triangles, and copies vertices and indices to the graphics card.
void FGlPainter::UploadPoints()
{
    Indices.clear();
    for (FDrawBatch& Batch : Batches)
    {
        Batch.FirstIndex = INT(Indices.size());
        for (INT Polygon = 0; Polygon < Batch.NumPoints; Polygon += Batch.PointsPerPolygon)
            for (INT i = 2; i < Batch.PointsPerPolygon; i++)
                for (const INT Corner : {0, i - 1, i})
                    Indices.push_back(Batch.FirstPoint + Polygon + Corner);
    }
    const auto Upload = [](DWORD Target, const auto& Values)
    { glBufferData(Target, GLsizeiptr(Values.size() * sizeof(Values[0])), Values.data(), GL_STREAM_DRAW); };
    Upload(GL_ARRAY_BUFFER, Points);
    Upload(GL_ELEMENT_ARRAY_BUFFER, Indices);
}

void FGlPainter::DrawBatches(const FPicture& Picture) const
{
    for (size_t i = 0; i < Batches.size();)
    {
        const FDrawBatch& First = Batches[i];
        while (++i < Batches.size() && First.HasSameState(Batches[i]))
        {
        }
        SetState(Picture, First);
        if (First.Draw->Kind == FPicture::DRAW_ClearDepth)
        {
            glClear(GL_DEPTH_BUFFER_BIT);
            continue;
        }
        const INT EndIndex = i < Batches.size() ? Batches[i].FirstIndex : INT(Indices.size());
        const auto Draw = [&]
        {
            glDrawElements(GL_TRIANGLES, EndIndex - First.FirstIndex, GL_UNSIGNED_INT,
                           reinterpret_cast<void*>(First.FirstIndex * sizeof(DWORD)));
        };
        if (First.Draw->State.Blend != BLEND_Hole)
        {
            Draw();
            continue;
        }
        // These polygons belong to a mirror, a warp zone or the sky. Where they are visible, another view is
        // drawn later. So their visible pixels must become black and get the depth 0, which is the farthest
        // value. This takes two passes, because the polygons' real depth decides which pixels are visible.
        // The first pass paints these pixels black and marks them in the stencil buffer. The second pass sets
        // the depth of the marked pixels to 0.
        glEnable(GL_STENCIL_TEST);
        glDepthMask(GL_FALSE);
        glEnable(GL_BLEND);
        glBlendFunc(GL_ZERO, GL_ZERO);
        glStencilFunc(GL_ALWAYS, 1, 255);
        glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
        Draw();
        glDepthMask(GL_TRUE);
        glDepthFunc(GL_ALWAYS);
        glDepthRange(0, 0);
        glStencilFunc(GL_EQUAL, 1, 255);
        glStencilOp(GL_KEEP, GL_KEEP, GL_ZERO);
        Draw();
        glDepthRange(0, 1);
        glDepthFunc(GL_GEQUAL);
        glDisable(GL_STENCIL_TEST);
    }
}

bool FGlPainter::Paint(const FPicture& Picture, DWORD* Pixels)
{
    const INT SizeX = Picture.GetSizeX(), SizeY = Picture.GetSizeY();
    if (SizeX <= 0 || SizeY <= 0)
        return true;
    if (!Context->MakeCurrent())
        return false;
    Textures.BeginPicture();
    Collect(Picture);
    SortBatches();

    PrepareTarget(SizeX, SizeY);
    UploadPoints();
    const auto Channel = [&](INT Shift) { return FLOAT(Picture.GetClearColor() >> Shift & 255) / 255.f; };
    glClearColor(Channel(16), Channel(8), Channel(0), 1.f);
    glClearDepth(FPicture::EmptyDepth);
    glDepthFunc(GL_GEQUAL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glScissor(0, 0, SizeX, SizeY);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    DrawBatches(Picture);

    glReadPixels(0, 0, SizeX, SizeY, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, Pixels);
    return glGetError() == GL_NO_ERROR;
}
