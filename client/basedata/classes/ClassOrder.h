#pragma once

#include <QList>
#include <QString>

// A class and the one above it, or RootNode. Lists of them go from top to bottom, as the tree shows them.
struct ClassPlace
{
    QString id;
    QString parent;

    bool operator==(const ClassPlace &) const = default;
};

// Takes a class with all below it one row up or down. It comes to stand beside the class that it passes, so it can also
// get under another one, or out again. False when there is nowhere to go.
bool MoveFlfaNode(QList<ClassPlace> &places, const QString &id, bool up);
