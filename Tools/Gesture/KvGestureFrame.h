#pragma once

#include "KvGestureLines.h"

#include <QFileDialog>
#include <QKeySequence>
#include <QMainWindow>
#include <QMessageBox>

#include <functional>
#include <new>

// The window that both gesture tools share: a menu bar over a square drawing area. A tool fills in
// what the area shows and what the mouse does there.
class GestureFrame : public QMainWindow
{
public:
    GestureFrame();

protected:
    // The drawing area. Points are in its coordinates; while a button is held they may lie outside.
    virtual void Paint(QPainter& Painter) = 0;
    virtual void LeftButtonDown(QPoint Point) = 0;
    virtual void MouseMove(QPoint Point) = 0;
    virtual void LeftButtonUp(QPoint Point) = 0;
    virtual void ContextMenu(QPoint ScreenPoint) {}
    void Repaint() { Area->update(); }

    // Commands. Menus show the first key, or none when the text ends in a tab.
    QAction* AddCommand(const QString& Text, const QList<QKeySequence>& Keys, std::function<void()> Handler);

    // Files and messages. A file name is empty when the user cancelled.
    QString AskForFile(QFileDialog::AcceptMode Mode);
    static std::string ReadTemplate(const QString& Path);
    void ShowMessage(QMessageBox::Icon Icon, const QString& Title, const QString& Text);

    // Appends to what is drawn, or tells the user that there is no room left.
    template<class T>
    bool Append(std::vector<T>& Drawing, const T& Item, const char* OutOfMemory)
    {
        try
        {
            Drawing.push_back(Item);
            return true;
        }
        catch (const std::bad_alloc&)
        {
            ShowMessage(QMessageBox::Warning, "Error", OutOfMemory);
            return false;
        }
    }

private:
    bool eventFilter(QObject* Object, QEvent* Event) override;

    QWidget* Area;
};

void DrawLines(QPainter& Painter, std::span<const GestureLine> Lines, QColor Colour);
