// What views show when the level under them is another one.

#include "KvEditorViewTest.h"
#include "KvMathTest.h"

using FMapViewsTest = FEditorViewTest;

TEST_F(FMapViewsTest, AMapIsSeenFromItsStartAndThenFromWhereOneWent)
{
    const FVector Start = FindActor(TEXT("PlayerStart"))->Location, Place(-40, 0, 90);
    View->Actor->Location = Place;
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAP NEW; MAP LOAD FILE=@Map.kvnr"));
    EXPECT_THAT(View->Actor->Location, IsNear(Start));
    View->Actor->Location = Place;
    Editor->WithoutLevel([] {}); // classes are compiled meanwhile
    EXPECT_THAT(View->Actor->Location, IsNear(Place));
}
