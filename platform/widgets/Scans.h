#pragma once

#include <QString>
#include <functional>

class QDialog;
class QWidget;

// What is scanned while a message or question is open belongs to the window below it. A scanner is told from people by
// its speed: its keys stay out of the box, which goes on waiting for its answer, and arrive when it has closed, one code
// after the other. Each may open a box again; the next ones wait for that one too.
//
// A window where goods are scanned whatever has the focus, as a till, takes the codes itself:
//
//     takeScans(this, [this](const QString &code) { enterGoods(code); });
//
// Then row pickers above it keep for it what they don't have themselves. In any other window nothing needs to be done:
// what a message has kept is typed into the field that has the focus afterwards.
void takeScans(QWidget *window, std::function<void(const QString &code)> take);
bool takesScans(const QWidget *at); // the window of this widget

constexpr qsizetype longestBarcode = 14; // of an article; what a phone shows is longer

// For a dialog that isn't to get them, but for those that it `wants`: any that may stand over a till. Message boxes, row
// pickers, choosers and askText do this by themselves.
void keepScansFrom(QDialog *box, std::function<bool(const QString &code)> wants = {});
