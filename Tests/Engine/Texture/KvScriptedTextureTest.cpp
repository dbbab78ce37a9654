// Tests textures that script draws into, and fonts.

#include "KvResourceFixture.h"
#include "Script/KvAssembler.h"

using testing::Each;
using testing::ElementsAre;

// The constructor leaves a finished picture in Drawn: the base texture, enlarged to twice its
// size. Tests that draw tiles therefore first overwrite the texels they look at. Texels are
// compared as palette indices, not as colours.
class FScriptedTextureTest : public FResourceTest
{
protected:
    static constexpr INT Side = 128;

    FScriptedTextureTest()
    {
        Base = new (Package, TEXT("Base"), RF_Public) UTexture;
        Base->Init(64, 64);
        Base->PostLoad();
        // Since 7 is odd, the values repeat only after 256 texels. Neighbours in a row differ by 7
        // and those in a column by 192 (64 * 7 = 448, less 256), so a shifted copy is noticed.
        for (INT i = 0; i < 64 * 64; i++)
            Base->Mips(0).DataArray(i) = BYTE(i * 7);
        Drawn = new (Package, TEXT("Drawn"), RF_Public) UScriptedTexture;
        Drawn->Init(Side, Side);
        Drawn->BaseTexture = Base;
        Drawn->PostLoad();
        // The time lies ahead of the clock. Later updates of this texture use larger offsets, 2 in
        // Paint and 3 or more in the animation test, so that time moves forward for the texture.
        Drawn->Update(appSeconds() + 1.);
    }
    BYTE GetTexel(INT U, INT V) const { return Drawn->Mips(0).DataArray(V * Side + U); }
    // The first four numbers are the target rectangle in Drawn, the next four the source rectangle
    // in Base. Base is locked anew for each tile, so changes that a test made to its texels or
    // size are seen.
    void DrawTile(FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL,
                  UBOOL Masked = 0) const
    {
        FTextureInfo Info;
        Base->Lock(Info, FTime(), 0, nullptr);
        Drawn->DrawTile(X, Y, XL, YL, U, V, UL, VL, Base, Info, Masked, 0, 0);
    }

    UTexture* Base;
    UScriptedTexture* Drawn;
};

TEST_F(FScriptedTextureTest, TheBaseIsEnlarged)
{
    // Counting the wrong texels gives one message instead of up to 16384. Each base texel covers 2
    // x 2 texels: (5, 3) must show base texel (2, 1), which has index 66.
    INT Wrong = 0;
    for (INT V = 0; V < Side; V++)
        for (INT U = 0; U < Side; U++)
            Wrong += GetTexel(U, V) != Base->Mips(0).DataArray(V / 2 * 64 + U / 2);
    EXPECT_EQ(Wrong, 0);
    // The indices are copied unchanged, so they only mean the same colours with the same palette.
    EXPECT_EQ(Drawn->Palette, Base->Palette);

    // A base texture larger than the scripted one is refused.
    UScriptedTexture* Small = new (Package) UScriptedTexture;
    // Only the width is too small, 32 against 64. One dimension is enough for the refusal.
    Small->Init(32, 64);
    Small->BaseTexture = Base;
    Small->PostLoad();
    EXPECT_EQ(Log.Of(NAME_Warning).size(), 1u);
    // An update after the refusal must not copy the base either, so the picture stays empty.
    Small->Update(appSeconds() + 1.);
    EXPECT_THAT(ItemsOf(Small->Mips(0).DataArray), Each(0));
}

// A damaged or hostile package can contain a scripted texture with too little data, or in a compressed format.
TEST_F(FScriptedTextureTest, ThePictureHasRoomForEachTexel)
{
    // DXT1 needs half a byte for each texel. Even complete data would have only 8192 bytes, while
    // drawing needs one byte for each of the 16384 texels.
    for (const ETextureFormat Format : {TEXFMT_Palette8, TEXFMT_DXT1})
    {
        UScriptedTexture* Damaged = new (Package) UScriptedTexture;
        Damaged->Format = Format;
        Damaged->Init(Side, Side);
        // Leaves 16 bytes of the picture. PostLoad has to make room again before anything is
        // drawn.
        Damaged->Mips(0).DataArray.Remove(16, Damaged->Mips(0).DataArray.Num() - 16);
        Damaged->BaseTexture = Base;
        Damaged->PostLoad();
        EXPECT_GE(Damaged->Mips(0).DataArray.Num(), Side * Side);
        // Nothing is expected of the result. A picture that is too small would show here as a
        // write beyond its end.
        Damaged->Get(appSeconds() + 1.);
    }
}

TEST_F(FScriptedTextureTest, TilesLeaveTheLastColumnAndRowAlone)
{
    // Removes the enlarged base that the constructor has drawn, so that untouched texels are 0.
    Drawn->Clear(TCLEAR_Bitmap);
    for (BYTE& Texel : Base->Mips(0).DataArray)
        Texel = 5;
    // The tile asks for all 128 columns and rows, but drawing stops after number 126.
    DrawTile(0, 0, Side, Side, 0, 0, 64, 64);
    EXPECT_EQ(GetTexel(126, 126), 5);
    EXPECT_EQ(GetTexel(127, 0), 0);
    EXPECT_EQ(GetTexel(0, 127), 0);
}

TEST_F(FScriptedTextureTest, SourcesWrapAround)
{
    // The first row of the base now holds the numbers 0 to 63, so each drawn texel tells the
    // column it came from.
    for (INT i = 0; i < 64; i++)
        Base->Mips(0).DataArray(i) = BYTE(i);
    const auto Draw = [&](FLOAT X, FLOAT XL, FLOAT U, FLOAT UL, UBOOL Masked = 0)
    {
        // Marks the first row, the only one that is drawn. The base's first row goes up to 63, so
        // 99 means that a texel was left alone.
        appMemset(Drawn->Mips(0).DataArray.GetData(), 99, Side);
        // The source row 64 lies just below the base and must wrap around to row 0.
        DrawTile(X, 0, XL, 1, U, 64, UL, 1, Masked);
        return std::vector{GetTexel(0, 0), GetTexel(1, 0), GetTexel(2, 0), GetTexel(3, 0), GetTexel(4, 0)};
    };
    // Columns 64 and 65 don't exist in the base and become 0 and 1.
    EXPECT_THAT(Draw(0, 4, 62, 4), ElementsAre(62, 63, 0, 1, 99));
    EXPECT_THAT(Draw(0, 4, 62, 4, 1), ElementsAre(62, 63, 99, 1, 99)); // masked: colour 0 is transparent
    // Six source columns are squeezed into three texels, so every second one is taken: 10, 12, 14.
    EXPECT_THAT(Draw(1, 3, 10, 6), ElementsAre(99, 10, 12, 14, 99));
    // Two columns lie left of the picture. They are cut off in the source too, so drawing starts
    // with column 8 + 2 = 10.
    EXPECT_THAT(Draw(-2, 4, 8, 4), ElementsAre(10, 11, 99, 99, 99));
    // 6400005 is 100000 * 64 + 5, so it wraps to column 5. A float still holds this number
    // exactly.
    EXPECT_THAT(Draw(0, 2, 6400005, 2), ElementsAre(5, 6, 99, 99, 99));
    EXPECT_THAT(Draw(std::nanf(""), 4, 8, 4), Each(99));
    // Invalid coordinates may draw anything, but must not cause a crash.
    EXPECT_THAT(Draw(-1e30f, 2e30f, std::nanf(""), 1e30f), testing::SizeIs(5));
}

// The garbage collector must keep textures that were drawn. Their converted colours are stored by the
// texture's address, so a new texture at this address would get the old colours.
TEST_F(FScriptedTextureTest, DrawnTexturesOutliveTheCollection)
{
    // The collection also destroys objects that the fixture still points to, so it happens in
    // another process.
    RunInChildProcess(
        [&]
        {
            // Drawn must itself survive the collection, since it is the object that has to keep
            // the tile.
            Drawn->AddToRoot();
            // The first round shows that nothing else keeps the tile alive. Only then does its
            // survival in the second round prove that drawing did. It also frees the name for the
            // second tile.
            for (const UBOOL IsDrawn : {0, 1})
            {
                Base = new (Package, TEXT("Tile")) UTexture;
                Base->Init(4, 4);
                Base->PostLoad();
                if (IsDrawn)
                    DrawTile(0, 0, 4, 4, 0, 0, 4, 4);
                UObject::CollectGarbage(0);
                // Searches by name, because Base may point to a destroyed object now. A C++
                // pointer in the test doesn't count as a reference.
                EXPECT_EQ(FindObject<UTexture>(Package, TEXT("Tile")) != nullptr, IsDrawn);
            }
        });
}

// ---- Drawing from script -----------------------------------------------------------------------------------

class FPaintedTextureTest : public FScriptedTextureTest
{
protected:
    // Draws on the texture with script code, which MakeCode returns. The code becomes the event RenderTexture
    // of a new actor. It can use three variables of this actor: Ink is the colour for drawing, and Width and
    // Height can store the size of a text.
    template<class T>
    void Paint(T&& MakeCode)
    {
        using namespace KvCode;
        GIsScriptable = 1;
        // Variable looks these fields up by name, so MakeCode must use the same spelling.
        UClass* Painter = DeclareClass(Package, TEXT("Painter"), AActor::StaticClass(),
                                       {TEXT("Color Ink"), TEXT("float Width"), TEXT("float Height")});
        FFunctionBuilder Render(Painter, TEXT("void RenderTexture(ScriptedTexture Tex)"));
        const auto Variable = [&](const TCHAR* Name) { return Var(FindField(Painter, Name)); };
        // MakeCode gets the expression for the event's parameter and a function that makes the
        // expression for a variable. What it returns becomes the body of the event.
        Render.Finish(MakeCode(Render(TEXT("Tex")), Variable));
        Drawn->RenderActor = static_cast<AActor*>(UObject::StaticConstructObject(Painter, Package));
        // The actor wasn't spawned in a level, so it gets a bare level info of its own, marked as
        // playing.
        Drawn->RenderActor->Level = new (Package) ALevelInfo;
        Drawn->RenderActor->Level->bPlayStarted = 1;
        Field<FColor>(Drawn->RenderActor, TEXT("Ink")) = FColor(0, 0, 200);
        // Without a base, the picture holds only what the script draws. PostLoad runs again
        // because the constructor had set the texture up with the base, and Clear wipes the copy
        // of it.
        Drawn->BaseTexture = nullptr;
        Drawn->PostLoad();
        Drawn->Clear(TCLEAR_Bitmap);
        // This update runs the event, so everything it uses must be set before.
        Drawn->Update(appSeconds() + 2.);
    }
    static UFont* GetFont(const TCHAR* Name)
    {
        // FindObject doesn't load anything. The fonts must already be in memory, or the result is
        // null.
        return FindObject<UFont>(nullptr, *(FString(TEXT("Engine.")) + Name));
    }
};

TEST_F(FPaintedTextureTest, FontsPrintInTheNearestColour)
{
    using namespace KvCode;
    static constexpr const TCHAR* Names[] = {TEXT("SmallFont"), TEXT("MiddleFont"), TEXT("LargeFont"),
                                             TEXT("HugeFont")};
    // Close to Ink, (0, 0, 200), but not equal, so only a search for the nearest colour finds it.
    // The other entries are greys and much farther away.
    Drawn->Palette->Colors(77) = FColor(10, 10, 190, 255);
    // The character between "g" and "H" is a snowman. The fonts don't contain it, so the "H" must follow the
    // "g" without a gap.
    const TCHAR* Text = u"g\u2603H";
    Paint(
        [&](const FCode& Tex, auto Variable)
        {
            FCode Code = In(Tex, Native(UScriptedTexture::NATIVE_TextSize,
                                        {Str(Text), Variable(TEXT("Width")), Variable(TEXT("Height")),
                                         Object(GetFont(Names[3]))}));
            // The fonts are printed 30 rows apart, at rows 0, 30, 60 and 90, so that all four fit
            // into the 128 rows and each can be examined alone.
            for (INT i = 0; i < 4; i++)
                Code.Put(In(Tex, Native(UScriptedTexture::NATIVE_DrawColoredText,
                                        {Float(4), Float(30.f * i), Str(Text), Object(GetFont(Names[i])),
                                         Variable(TEXT("Ink"))})));
            return Code;
        });
    EXPECT_THAT(TakeWarnings(), testing::IsEmpty());
    EXPECT_THAT(ItemsOf(Drawn->Mips(0).DataArray), Each(testing::AnyOf(0, 77)));
    for (INT i = 0; i < 4; i++)
    {
        SCOPED_TRACE(i);
        INT Page;
        // If the snowman takes no room, the "H" starts at column 4 plus the width of the "g".
        const INT Advance = GetFont(Names[i])->GetCharacter('g', Page)->USize;
        const FFontCharacter H = *GetFont(Names[i])->GetCharacter('H', Page);
        // The printed text ends with the letter "H". Its two vertical strokes must have the same height.
        // Stems contains the height of each column of pixels in these strokes.
        std::vector<INT> Stems;
        for (INT U = 4 + Advance; U < 4 + Advance + H.USize; U++)
        {
            INT Height = 0;
            for (INT V = 30 * i; V < 30 * i + H.VSize; V++)
                Height += GetTexel(U, V) == 77;
            // The columns between the strokes contain only the thin crossbar, so a third of the
            // height tells them apart.
            if (Height > H.VSize / 3)
                Stems.push_back(Height);
        }
        // Stems[0] is used below, so an empty list must end the test here. An "H" has at least one
        // column for each of its two strokes.
        ASSERT_GE(Stems.size(), 2u);
        EXPECT_THAT(Stems, Each(Stems[0]));
        // Width was measured with the last font, Names[3], whichever font this round looks at. The
        // snowman must add nothing to it.
        EXPECT_EQ(Field<FLOAT>(Drawn->RenderActor, TEXT("Width")),
                  GetFont(Names[3])->GetCharacter('g', Page)->USize +
                      GetFont(Names[3])->GetCharacter('H', Page)->USize);
    }
}

TEST_F(FPaintedTextureTest, MistakesAreScriptWarnings)
{
    using namespace KvCode;
    // It has the size of Drawn, so that ReplaceTexture gets past the check of dimensions and
    // complains about the palette.
    UTexture* TrueColor = new (Package) UTexture;
    TrueColor->Format = TEXFMT_BGRA8;
    TrueColor->Init(Side, Side);
    const auto Tile = [](UTexture* Tex)
    {
        return Native(UScriptedTexture::NATIVE_DrawTile,
                      {Float(0), Float(0), Float(9), Float(9), Float(0), Float(0), Float(9), Float(9),
                       Object(Tex), Bool(0)});
    };
    Paint(
        [&](const FCode& Tex, auto Variable)
        {
            FCode Code;
            // The null texture gives two warnings, Base one (64 is not 128, but it can be drawn as
            // a tile) and TrueColor two. Drawn itself is accepted by both functions. The casts
            // give the list a single type.
            for (UTexture* Texture :
                 {static_cast<UTexture*>(nullptr), Base, TrueColor, static_cast<UTexture*>(Drawn)})
                Code.Put(In(Tex, Native(UScriptedTexture::NATIVE_ReplaceTexture, {Object(Texture)})))
                    .Put(In(Tex, Tile(Texture)));
            return Code.Put(In(Tex, Native(UScriptedTexture::NATIVE_DrawText,
                                           {Float(0), Float(0), Str(TEXT("x")), Object(nullptr)})));
        });
    const std::string NoPalette = " has no palette";
    EXPECT_THAT(TakeWarnings(),
                ElementsAre("ReplaceTexture: Missing Texture", "DrawTile: Missing Texture",
                            "ReplaceTexture: Dimensions are different", testing::EndsWith(NoPalette),
                            testing::EndsWith(NoPalette), "DrawText: No font"));
}

// An animated texture is drawn in its next frame each time. The processor's clock counts from the computer's start,
// so its values are large.
TEST_F(FPaintedTextureTest, AnimationsMoveInThePicture)
{
    using namespace KvCode;
    GTimestamp = 1;
    GSecondsPerCycle = 1e-9f;
    UTexture* Frames[2];
    for (INT i = 0; i < 2; i++)
    {
        // Each frame is filled with one value, 50 or 51, so a single texel tells which one was
        // drawn.
        Frames[i] = new (Package) UTexture;
        Frames[i]->Init(8, 8);
        Frames[i]->PostLoad();
        for (BYTE& Texel : Frames[i]->Mips(0).DataArray)
            Texel = BYTE(50 + i);
    }
    // The second frame has no successor, so the animation returns to the first one.
    Frames[0]->NextFrame = Frames[1];
    Frames[0]->MaxFrameRate = 0; // shows the next frame at each update
    Paint(
        [&](const FCode& Tex, auto)
        {
            return In(Tex, Native(UScriptedTexture::NATIVE_DrawTile,
                                  {Float(0), Float(0), Float(8), Float(8), Float(0), Float(0), Float(8),
                                   Float(8), Object(Frames[0]), Bool(0)}));
        });
    INT NumChanges = 0;
    for (INT i = 0; i < 20; i++)
    {
        const BYTE Before = GetTexel(0, 0);
        // Each update comes a second after the one before, and the first comes a second after that
        // of Paint. Each must therefore swap the two frames.
        Drawn->Update(appSeconds() + 3. + i);
        NumChanges += GetTexel(0, 0) != Before;
    }
    EXPECT_EQ(NumChanges, 20);
}

// ---- Fonts -------------------------------------------------------------------------------------------------

TEST_F(FScriptedTextureTest, CharactersAreRemapped)
{
    UFont* Font = new (Package) UFont;
    INT Page;
    EXPECT_FALSE(Font->GetCharacter('a', Page)); // the font contains no characters yet
    Font->CharactersPerPage = 64;
    Font->Pages.Add(2);
    // The pages hold codes 0 to 63 and 64 to 103. A code is divided by CharactersPerPage: the
    // quotient is the page, the remainder the position in it.
    Font->Pages(0).Characters.Add(64);
    Font->Pages(1).Characters.Add(40);
    Font->CharacterRemap.Set('A', 'a');
    // The remap table is ignored while IsRemapped is 0, so code 65 is position 1 of page 1.
    EXPECT_EQ(Font->GetCharacter('A', Page), &Font->Pages(1).Characters(1));
    Font->IsRemapped = 1;
    // Now "A" becomes "a", which is 97 = 64 + 33.
    EXPECT_EQ(Font->GetCharacter('A', Page), &Font->Pages(1).Characters(33));
    // In a remapped font, a character without an entry in the table is shown as a space.
    EXPECT_EQ(Font->GetCharacter('B', Page), &Font->Pages(0).Characters(' '));
    EXPECT_EQ(Page, 0);
    Font->IsRemapped = 0;
    // 104 is the first code after the last character, on a page that exists. 0xFFFF would be on
    // page 1023, which doesn't.
    EXPECT_FALSE(Font->GetCharacter(104, Page));
    EXPECT_FALSE(Font->GetCharacter(0xFFFF, Page));
}

TEST_F(FScriptedTextureTest, FontsAreSavedAndLoaded)
{
    // Saving in another process makes sure that the fonts below come from the file and not from
    // memory.
    RunInChildProcess(
        []
        {
            UPackage* Out = NewPackage(TEXT("Fonts"));
            UFont* Native = new (Out, TEXT("Native"), RF_Public | RF_KeepUnref) UFont;
            Native->NativeFontName = TEXT("Sans");
            Native->NativeFontSize = 12;
            UFont* Pages = new (Out, TEXT("Pages"), RF_Public | RF_KeepUnref) UFont;
            Pages->CharactersPerPage = 4;
            Pages->Pages.Add();
            Pages->Pages(0).Characters.AddItem({1, 2, 3, 4});
            Pages->CharacterRemap.Set(700, 0);
            Pages->IsRemapped = 1;
            EXPECT_TRUE(Save(Out));
        });
    const UFont* Native = LoadObject<UFont>(nullptr, TEXT("Fonts.Native"));
    EXPECT_EQ(Native->NativeFontName, TEXT("Sans"));
    EXPECT_EQ(Native->NativeFontSize, 12);
    INT Page;
    const FFontCharacter* Character =
        LoadObject<UFont>(nullptr, TEXT("Fonts.Pages"))->GetCharacter(700, Page);
    ASSERT_TRUE(Character);
    // 4 is the last of the four numbers that were saved for the character, so all fields before it
    // were read in step.
    EXPECT_EQ(Character->VSize, 4);
}
