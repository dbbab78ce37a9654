/*
 * Checks how FURL reads addresses from text, combines them with a base address, writes them back
 * and exchanges options with the settings. The fixture first sets up small settings files, whose
 * defaults fill the parts that a text leaves out. Most tests flatten the result with Describe and
 * compare whole strings, so a mistake in any part shows.
 */
#include "KvHostedFixture.h"
#include "Net/KvURL.h"

class FURLTest : public FHostedTest
{
protected:
    FURLTest()
    {
        WriteFile("Test.ini", "[URL]\nProtocol=vt\nMap= Entry.kvnr\nMapExt=kvnr \nSaveExt=kvsa\nPort=7777\n");
        WriteFile("TestUser.ini", "[DefaultPlayer]\nClass= Game.Runner \n");
        // The defaults come from the files above, so they must be written before this.
        StartConfig();
        FURL::StaticInit();
    }

    // Returns protocol, host, port, map, options and portal as text.
    static std::string Describe(const FURL& URL)
    {
        if (!URL.Valid)
            return "invalid";
        FString Text = FString::Printf(TEXT("%s [%s:%i] %s"), *URL.Protocol, *URL.Host, URL.Port, *URL.Map);
        for (const FString& Option : URL.Op)
            Text += FString(TEXT(" ?")) + Option;
        // The # is added even without a portal, so such texts end in " #".
        return appToUtf8(*(Text + TEXT(" #") + URL.Portal));
    }
};

// A repeated option replaces the earlier one in its place: ?A=1?B?A=2 becomes ?A=2 ?B. Of two
// portals, the last one counts. An address with a foreign protocol gets the default port but no
// default map, hence the two blanks in its row.
TEST_F(FURLTest, AddressesAreRead)
{
    static constexpr struct
    {
        const TCHAR* Text;
        const char* Expected;
    } Cases[] = {
        {TEXT("127.0.0.1:7777/Room?Name=Ann#Gate"), "vt [127.0.0.1:7777] Room ?Name=Ann #Gate"},
        {TEXT("  Room "), "vt [:7777] Room #"},
        {TEXT("10.0.0.1?Name=Ann "), "vt [10.0.0.1:7777] Entry.kvnr ?Name=Ann #"},
        {TEXT("Room/Gate"), "vt [:7777] Room #Gate"},
        {TEXT("Room/Gate/Cellar"), "invalid"},
        {TEXT("Room.kvnr"), "vt [:7777] Room.kvnr #"},
        // The extension of maps is ".kvnr". "Room.kvnrs" ends differently, so it is read as the name of a
        // host.
        {TEXT("Room.kvnrs"), "vt [Room.kvnrs:7777] Entry.kvnr #"},
        {TEXT("www.host.net"), "vt [www.host.net:7777] Entry.kvnr #"},
        {TEXT("vt://www.host.net:80/Room"), "vt [www.host.net:80] Room #"},
        {TEXT("http://www.host.net"), "http [www.host.net:7777]  #"},
        {TEXT("/Room"), "invalid"},
        {TEXT("Room?a b"), "invalid"},
        {TEXT("Room?A=1?B?A=2#X#Y"), "vt [:7777] Room ?A=2 ?B #Y"},
        {TEXT("\\home\\a.b\\Save\\Game1.kvsa"), "vt [:7777] \\home\\a.b\\Save\\Game1.kvsa #"},
        {TEXT("..\\Maps\\Room.kvnr?load"), "vt [:7777] ..\\Maps\\Room.kvnr ?load #"},
        {TEXT("C:\\Room.x"), "vt [:7777] C:\\Room.x #"},
        {TEXT(""), "invalid"},
    };
    for (const auto& [Text, Expected] : Cases)
        EXPECT_EQ(Describe(FURL(nullptr, Text, TRAVEL_Absolute)), Expected) << appToUtf8(Text);
}

TEST_F(FURLTest, TheTravelTypeDecidesWhatIsKept)
{
    // The option push appears in none of the results below, whatever the travel type.
    FURL Base(nullptr, TEXT("10.0.0.1:99/Hall?Name=Ann?Team=2?push#East"), TRAVEL_Absolute);
    EXPECT_EQ(Describe(FURL(&Base, TEXT("?Team=3"), TRAVEL_Relative)),
              "vt [10.0.0.1:99] Hall ?Name=Ann ?Team=3 #East");
    EXPECT_EQ(Describe(FURL(&Base, TEXT("Cellar"), TRAVEL_Partial)), "vt [:7777] Cellar ?Name=Ann ?Team=2 #");
    // The text's own options come first. Name=Ann follows from the base, but Team=2 doesn't
    // replace Team=3.
    EXPECT_EQ(Describe(FURL(&Base, TEXT("Cellar?Team=3"), TRAVEL_Absolute)),
              "vt [:7777] Cellar ?Team=3 ?Name=Ann #");
    // Empty text is valid here because there is a base. Without one, the table above expects
    // "invalid".
    EXPECT_EQ(Describe(FURL(&Base, TEXT(""), TRAVEL_Partial)), "vt [:7777] Entry.kvnr ?Name=Ann ?Team=2 #");
}

TEST_F(FURLTest, TextLeadsBackToTheSameAddress)
{
    for (const TCHAR* Text : {TEXT("Room?A=1#Gate"), TEXT("10.0.0.1/Room"), TEXT("10.0.0.1:80/Room")})
    {
        const FURL URL(nullptr, Text, TRAVEL_Absolute);
        EXPECT_EQ(appToUtf8(*URL.String()), appToUtf8(Text));
        EXPECT_EQ(Describe(FURL(nullptr, *URL.String(1), TRAVEL_Absolute)), Describe(URL));
    }
    FURL URL(nullptr, TEXT("Room"), TRAVEL_Absolute);
    URL.AddOption(TEXT("Name=Ann Lee")); // a player's name from the settings may hold a space
    // A blank would make the text invalid, as in "Room?a b", so it comes back as an underscore.
    EXPECT_EQ(Describe(FURL(nullptr, *URL.String(), TRAVEL_Absolute)), "vt [:7777] Room ?Name=Ann_Lee #");
}

TEST_F(FURLTest, APlayersNameIsSavedInTheLettersThatHeTypes)
{
    // The second name differs from the saved one only in case, so a save that ignores case would
    // leave "max" behind.
    for (const TCHAR* Name : {TEXT("max"), TEXT("Max")})
    {
        FURL URL(nullptr, TEXT("Room"), TRAVEL_Absolute);
        URL.AddOption(*(FString(TEXT("Name=")) + Name));
        URL.SaveURLConfig(TEXT("DefaultPlayer"), TEXT("Name"), TEXT("User"));
        GConfig->Flush(1);
        FURL Saved(nullptr, TEXT("Room"), TRAVEL_Absolute);
        Saved.LoadURLConfig(TEXT("DefaultPlayer"), TEXT("User"));
        EXPECT_STREQ(appToAnsi(Saved.GetOption(TEXT("Name="), TEXT(""))), appToAnsi(Name));
    }
}

TEST_F(FURLTest, PeopleMayTypeBlanksInSettings)
{
    FURL URL(nullptr);
    URL.LoadURLConfig(TEXT("DefaultPlayer"), TEXT("User"));
    EXPECT_EQ(Describe(URL), "vt [:7777] Entry.kvnr ?Class=Game.Runner #");
}
