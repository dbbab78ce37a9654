/*
 * Copies texels to the graphics card when they are first needed, and keeps each copy in the
 * CardCopy of its FTexels. GetTexture gives an image its own OpenGL texture with its mip levels,
 * while GetLightMapPosition packs light maps into shared pages. BeginPicture must come before the
 * positions for a picture are requested, because it may delete the pages that earlier positions
 * refer to. The caller must have made the context current.
 */
#include "KvGlTextures.h"
#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

FGlTextures::FCopy::~FCopy()
{
    // Deletes the texture only if its OpenGL context still exists: destroying a context also destroys its
    // textures.
    const std::shared_ptr<FGlContext> Living = Context.lock();
    // OpenGL deletes textures of the current context, so the owner must become current first.
    // Pages of light maps are shared, so they aren't deleted here.
    if (Texture && Living && Living->MakeCurrent())
        glDeleteTextures(1, &Texture);
}

FGlTextures::FCopy& FGlTextures::GetCopy(const FTexels& Texels) const
{
    FCopy* Copy = static_cast<FCopy*>(Texels.CardCopy.get());
    // A copy from a destroyed context is replaced, because its texture name means nothing in
    // another context.
    if (!Copy || Copy->Context.expired())
    {
        auto NewCopy = std::make_shared<FCopy>();
        NewCopy->Context = Context;
        Copy = NewCopy.get();
        Texels.CardCopy = std::move(NewCopy);
    }
    return *Copy;
}

DWORD FGlTextures::GetTexture(const FTexels& Texels)
{
    FCopy& Copy = GetCopy(Texels);
    if (Copy.Texture)
        return Copy.Texture;
    glGenTextures(1, &Copy.Texture);
    glBindTexture(GL_TEXTURE_2D, Copy.Texture);
    // Without this limit, a chain that stops before 1 x 1 would be incomplete for mipmap filters.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, Texels.GetNumLevels() - 1);
    for (INT i = 0; i < Texels.GetNumLevels(); i++)
    {
        const FTexels::FLevel& Level = Texels.GetLevel(i);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, Level.RowTexels);
        // Max keeps the short side from reaching 0: 64 x 8 shrinks to 8 x 1, then to 4 x 1.
        glTexImage2D(GL_TEXTURE_2D, i, GL_RGBA8, Max(Texels.GetUSize() >> i, 1),
                     Max(Texels.GetVSize() >> i, 1), 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, Level.Texels);
    }
    // Light maps are uploaded from tightly packed rows, which need the default again.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    return Copy.Texture;
}

// ---- Light maps --------------------------------------------------------------------------------------------

// Discards all pages of light maps if there are too many. Each changed light map gets a new position, and its
// old one is never used again, so the pages fill up.
void FGlTextures::BeginPicture()
{
    constexpr size_t ManyPages = 4;
    if (Pages.size() < ManyPages)
        return;
    glDeleteTextures(INT(Pages.size()), Pages.data());
    Pages.clear();
    // Invalidates all stored positions at once. New copies start with version 0, so they don't
    // match either.
    LightPagesVersion++;
}

void FGlTextures::AddPage(INT Size)
{
    PageSize = Size;
    NextX = NextY = RowHeight = 0;
    glGenTextures(1, &Pages.emplace_back());
    glBindTexture(GL_TEXTURE_2D, Pages.back());
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, PageSize, PageSize, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                 nullptr);
}

FGlTextures::FLightMapPosition FGlTextures::GetLightMapPosition(const FTexels& Texels)
{
    FCopy& Copy = GetCopy(Texels);
    if (Copy.LightPagesVersion == LightPagesVersion)
        return Copy.LightMapPosition;

    // Adds a border that repeats the outermost texels, because coordinates can be slightly outside of the
    // light map.
    const INT USize = Texels.GetUSize(), VSize = Texels.GetVSize();
    const INT Columns = USize + 2, Rows = VSize + 2;
    const FTexels::FLevel& Level = Texels.GetLevel(0);
    BorderedTexels.clear();
    for (INT V = -1; V <= VSize; V++)
        for (INT U = -1; U <= USize; U++)
            BorderedTexels.push_back(
                Level.Texels[Clamp(V, 0, VSize - 1) * Level.RowTexels + Clamp(U, 0, USize - 1)]);

    constexpr INT UsualSize = 1024;
    if (NextX + Columns > PageSize)
    {
        NextX = 0;
        NextY += RowHeight;
        RowHeight = 0;
    }
    // AddPage also resets NextX and NextY, so the light map then goes to the new page's corner.
    if (Pages.empty() || Columns > PageSize || NextY + Rows > PageSize)
        AddPage(Max(UsualSize, Max(Columns, Rows)));
    glBindTexture(GL_TEXTURE_2D, Pages.back());
    glTexSubImage2D(GL_TEXTURE_2D, 0, NextX, NextY, Columns, Rows, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                    BorderedTexels.data());
    const FLOAT TexelSize = 1.f / FLOAT(PageSize);
    // Skips one border texel, then half a texel to reach the centre: at NextX = 0 on a page of
    // 1024, U is 1.5 / 1024.
    Copy.LightMapPosition = {Pages.back(), (FLOAT(NextX) + 1.5f) * TexelSize,
                             (FLOAT(NextY) + 1.5f) * TexelSize, TexelSize};
    Copy.LightPagesVersion = LightPagesVersion;
    NextX += Columns;
    RowHeight = Max(RowHeight, Rows);
    return Copy.LightMapPosition;
}
