/*
 * Moves a class and the block of rows below it within a flat list that has each parent ahead of
 * its children. endOf() finds where that block stops, and MoveFlfaNode() rotates the block past a
 * neighbour.
 */
#include "client/basedata/classes/ClassOrder.h"

#include <QSet>
#include <algorithm>

namespace {

// Behind the last one below it.
qsizetype endOf(const QList<ClassPlace> &places, qsizetype at)
{
    QSet<QString> inside{ places.at(at).id };
    qsizetype end = at + 1;
    for (; end < places.size() && inside.contains(places.at(end).parent); ++end)
        inside += places.at(end).id;
    return end;
}

} // namespace

bool MoveFlfaNode(QList<ClassPlace> &places, const QString &id, bool up)
{
    const auto node = std::find_if(places.begin(), places.end(), [&](const ClassPlace &each) { return each.id == id; });
    if (node == places.end())
        return false;
    const qsizetype at = node - places.begin(), end = endOf(places, at), count = places.size();
    if (up) {
        if (at == 0)
            return false;
        // Set before the rotation, after which node points at another class. With A, B under A,
        // then C, moving C up gives A, C, B with C under A.
        node->parent = places.at(at - 1).parent;
        std::rotate(node - 1, node, places.begin() + end);
        return true;
    }

    if (end == count)
        return false;
    qsizetype passed = at + 1;
    while (passed + 1 < count && places.at(passed).parent == id)
        ++passed;
    const qsizetype to = passed + 1;
    if (to < end)
        return false; // below itself
    node->parent = places.at(to < count ? to : passed).parent;
    std::rotate(node, places.begin() + end, places.begin() + to);
    return true;
}
