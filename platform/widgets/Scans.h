#pragma once

#include <QStringList>
#include <functional>

class QDialog;
class QLineEdit;
class QWidget;

// A scanner is told from people by the time between its keys, however late they arrive. What is scanned while a message
// or question is open belongs to the window below it: the box goes on waiting for its answer, and the codes arrive when
// it has closed, one after the other. Each may open a box again; the next ones wait for that one too. An open menu,
// list or calendar closes for a code.
//
// A window where goods are scanned whatever has the focus, as a till, takes the codes itself:
//
//     takeScans(
//         this, [this](const QString &code) { enterGoods(code); }, [this](const QString &code) { return has(code); });
//
// What it `knows` is taken out of the field that it was scanned into, and presses no button; a number that somebody has
// typed right before it stays. Every dialog above the window keeps such codes for it, and all other barcodes too: no
// name, password or amount gets one. While a password is asked for they are refused with a word.
//
// In any other window nothing needs to be done. What a message has kept is typed into the field that has the focus
// afterwards; and what is scanned where no text belongs, or has a name by nameScans(), is refused with a word.
void takeScans(QWidget *window, std::function<void(const QString &code)> take,
    std::function<bool(const QString &code)> knows = {});
// The same where numbers of papers are scanned, too: only what it knows.
void takeKnownScans(
    QWidget *window, std::function<void(const QString &code)> take, std::function<bool(const QString &code)> knows);

// A field of such a window, or of a dialog that may stand over it, that is to get codes itself while it has the focus:
// all, or those that it `wants`. Or a part of the window, with all its fields. Finders and filters do by themselves.
void acceptScans(QWidget *field, std::function<bool(const QString &code)> wants = {});

// What still waits for a window below a dialog, though what it was scanned for is over: it reaches nobody. Answers it.
QStringList dropScans(const std::function<bool(const QString &code)> &isOver);

// The character between the parts of a long code, which no line takes by itself. These do.
constexpr QChar separatorOfParts = u'\x1d';
void keepSeparators(QLineEdit *line);

// What a code stands for in all windows of the program, in a word for people; empty for one that it doesn't know. Such
// a code is never a text: only places that look codes up get it.
void nameScans(QWidget *window, std::function<QString(const QString &code)> name);

constexpr qsizetype longestBarcode = 14; // of an article; what a phone shows is longer
bool isBarcode(const QString &code); // its last digit follows from the others

// For a box that only says or asks something, over whatever window.
void keepScansFrom(QDialog *box);
