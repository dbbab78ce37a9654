/*
 * Shows the drawing window, a member of the application, as widgets need a QApplication while they
 * exist.
 */
#include "KvGestureDrawFrame.h"

#include <QApplication>

class GestureDrawApp : public QApplication
{
public:
    GestureDrawApp(int& ArgCount, char** Args) : QApplication(ArgCount, Args) { Frame.show(); }

private:
    GestureDrawFrame Frame;
};

int main(int ArgCount, char** Args)
{
    return GestureDrawApp(ArgCount, Args).exec();
}
