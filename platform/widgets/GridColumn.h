#pragma once

#include <QColor>
#include <QString>
#include <functional>

// One column of a grid. All of it can be changed while the grid is shown.
struct GridColumn
{
    enum class Footer { None, Count, Sum, Average, Min, Max };

    QString field;
    QString title = {}; // "金额|含税": stands below 金额, which neighbours with the same beginning share
    int width = 100;
    QString format = {}; // "0.00", "#,##0.##"; see Format.h
    bool editable = false;
    bool visible = true;
    int fullWidth = 0; // no text of it is cut then; it grows to that as soon as there is room
    bool takesSpare = false; // width that is left; without such a column the widest text takes it
    QColor colour = {}; // as they stand in the data; the grid softens them
    QColor textColour = {};
    QString fontName = {}; // kept for the store that has it; all text is in the font of the program
    int fontSize = 0;
    QString fontStyle = {};
    Footer footer = Footer::None;

    // A box in place of these two texts, such as 是 and 否.
    QString ticked = {};
    QString unticked = {};
    // What can be chosen while editing; asked each time the editor opens.
    std::function<QStringList()> choices = {};
};
