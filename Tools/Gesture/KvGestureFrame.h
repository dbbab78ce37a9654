#pragma once

#include "KvGestureLines.h"

#include <QFileDialog>
#include <QKeySequence>
#include <QMainWindow>
#include <QMessageBox>

#include <functional>
#include <new>

// The main window of both gesture tools: a menu bar above a square drawing area. Each tool overrides what the
// area shows and how it reacts to the mouse.
class GestureFrame : public QMainWindow
{
public:
    GestureFrame();

protected:
    // Painting and mouse events of the drawing area. Points are relative to the area; during a drag they can
    // be outside of it.
    virtual void Paint(QPainter& Painter) = 0;
    virtual void LeftButtonDown(QPoint Point) = 0;
    virtual void MouseMove(QPoint Point) = 0;
    virtual void LeftButtonUp(QPoint Point) = 0;
    virtual void ContextMenu(QPoint ScreenPoint) {}
    void Repaint() { Area->update(); }

    // Creates a command with its shortcuts, for menus and keys. A menu shows the first shortcut, unless Text
    // ends with a tab.
    QAction* AddCommand(const QString& Text, const QList<QKeySequence>& Keys, std::function<void()> Handler);

    // Functions for files and messages. AskForFile returns an empty name if the user cancels the dialog.
    QString AskForFile(QFileDialog::AcceptMode Mode);
    static std::string ReadTemplate(const QString& Path);
    void ShowNoTemplate(const QString& Path); // tells that the file isn't a template, or can't be read
    void ShowMessage(QMessageBox::Icon Icon, const QString& Title, const QString& Text);

    // Appends an item to the drawing. If memory runs out, shows the message OutOfMemory and returns false.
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
