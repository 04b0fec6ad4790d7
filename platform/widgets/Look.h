#pragma once

#include <QColor>
#include <QPalette>

class QApplication;
class QLabel;
class QWidget;

// Colours, sizes and text of every window. Windows set none of their own; they say what is special by a property:
//   invalid      a field whose value was refused
//   mainCommand  the one main command of a toolbar, on its action or button
//   field        a list that is filled in like a field, and framed like one
//   band         a dark strip with white text: top of the main window, title of a message, amounts at the till
namespace look {

// --- colours ---
inline constexpr QColor ink(0x18, 0x24, 0x28); // text, numbers
inline constexpr QColor inkSoft(0x51, 0x60, 0x68); // labels, column titles, shortcuts, status bar
inline constexpr QColor inkOff(0x7D, 0x8A, 0x90); // commands that can't be used now
inline constexpr QColor surface(0xFF, 0xFF, 0xFF); // fields, grids, trees, menus
inline constexpr QColor panel(0xEE, 0xF2, 0xF3); // windows, toolbars, read-only fields
inline constexpr QColor head(0xE3, 0xE9, 0xEB); // column titles, hover
inline constexpr QColor hair(0xE3, 0xE8, 0xEA); // between cells
inline constexpr QColor line(0xCB, 0xD4, 0xD7); // between areas, frame of a read-only field
inline constexpr QColor frame(0x7F, 0x8F, 0x96); // of a field or button
inline constexpr QColor accent(0x0A, 0x68, 0x73); // default button, focus, main command, links
inline constexpr QColor accentPressed(0x07, 0x4E, 0x57);
inline constexpr QColor current(0xD5, 0xEA, 0xEC); // the current row
inline constexpr QColor currentAway(0xE2, 0xE7, 0xE9); // the same while the focus is elsewhere
inline constexpr QColor band(0x12, 0x3E, 0x46);
inline constexpr QColor bandInk(0xFF, 0xFF, 0xFF);
inline constexpr QColor bandInkSoft(0xC3, 0xDA, 0xDD);
inline constexpr QColor wrong(0xB8, 0x26, 0x1B); // refused value, error; nothing else
inline constexpr QColor wrongBehind(0xFC, 0xEB, 0xE9);
inline constexpr QColor note(0x7A, 0x52, 0x00); // standing notes
inline constexpr QColor warning(0xB0, 0x76, 0x00); // the triangle

// A colour that comes with the data, as the grid shows it: it marks and doesn't shout.
QColor columnTint(const QColor &colour);
QColor rowTint(const QColor &colour); // wins over the column
QColor textInk(const QColor &colour, const QColor &background = surface);
// From a stored number with blue in the high byte; invalid for "as the system has it".
QColor colourOf(qint64 number);

// --- text, in pixels ---
inline constexpr int textSize = 14; // fields, cells, buttons, menus, trees
inline constexpr int labelSize = 13; // labels, column titles, notes
inline constexpr int smallSize = 12; // status bar, shortcut in a caption
inline constexpr int messageSize = 15;

// What a text is for decides its size and colour. On a band the colours change by themselves.
enum class Text {
    Value,
    Label,
    Note, // a standing note
    Small,
    Message,
    Heading, // of a window without a title bar
    Total, // below a document
    Wrong,
    TillLabel,
    TillValue,
    TillLine,
    Amount,
    AmountToCollect,
};
void setText(QWidget *widget, Text text);
QLabel *makeLabel(const QString &words, Text text = Text::Label);
QWidget *makeLine(Qt::Orientation orientation); // thin, between two areas

// --- heights ---
inline constexpr int gridRow = 26;
inline constexpr int pickerRow = 28;
inline constexpr int checkoutRow = 34;
inline constexpr int tillRow = 36;
inline constexpr int titleRow = 28;
inline constexpr int tillTitleRow = 30;
inline constexpr int footerRow = 26;
inline constexpr int menuTreeRow = 28;
inline constexpr int classTreeRow = 26;
inline constexpr int field = 28; // in a document or filter
inline constexpr int dialogField = 30;
inline constexpr int tillField = 42;
inline constexpr int button = 30;
inline constexpr int confirmButton = 32;
inline constexpr int checkoutButton = 42;
inline constexpr int toolbar = 34;
inline constexpr int bandHeight = 36;
inline constexpr int statusBar = 24;
inline constexpr int documentStep = 34; // from one row of fields to the next
inline constexpr int dialogStep = 35;

// --- widths and gaps ---
inline constexpr int buttonWidth = 88; // at least
inline constexpr int menuPanelWidth = 196;
inline constexpr int classTreeWidth = 176;
inline constexpr int treeIndent = 16;
inline constexpr int scrollBar = 13;
inline constexpr int radius = 3;
inline constexpr int cellPadding = 6;
inline constexpr int labelGap = 8; // from a label to its field
inline constexpr int buttonGap = 12;
inline constexpr int fieldGap = 16; // from a field to the next label, at least
inline constexpr int windowEdge = 12;
inline constexpr int dialogEdge = 16;
inline constexpr int currentBar = 3; // at the left of the current row

QPalette palette();
// Roles that Qt leaves unused; through them a text changes its colour with the place it stands in.
inline constexpr QPalette::ColorRole softRole = QPalette::BrightText;
inline constexpr QPalette::ColorRole noteRole = QPalette::LinkVisited;
inline constexpr QPalette::ColorRole wrongRole = QPalette::Shadow;

} // namespace look

// Style, palette and font of the whole program, and keys that mean the same everywhere. Call it once, at the start.
void applyLook(QApplication &application);
