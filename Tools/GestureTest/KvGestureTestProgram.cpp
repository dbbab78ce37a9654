/*
 * Shows the test window, a member that is created after its QApplication base and destroyed before
 * it.
 */
#include "KvGestureTestFrame.h"

#include <QApplication>

class GestureTestApp : public QApplication
{
public:
    GestureTestApp(int& ArgCount, char** Args) : QApplication(ArgCount, Args) { Frame.show(); }

private:
    GestureTestFrame Frame;
};

int main(int ArgCount, char** Args)
{
    return GestureTestApp(ArgCount, Args).exec();
}
