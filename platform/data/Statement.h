#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

// A statement with :names, as the server wants it: each occurrence of a name becomes a $n of its own, since the server
// gives each place its own type. Names may be Chinese. Literals, quoted names, comments and :: are left alone.
struct Statement
{
    QByteArray text;
    QStringList names; // of $1, $2 ...
};

Statement parsed(const QString &sql);

// What people type, as a part of a pattern for `like`: their % and _ are no wildcards.
QString likePart(const QString &typed);
