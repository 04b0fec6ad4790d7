/*
 * Small helpers that split text, strip it and make keys.
 */
#include "client/shell/text/Pieces.h"

#include <QUuid>

using namespace Qt::StringLiterals;

QStringList SplitText(const QString &text, const QString &delimiter)
{
    QStringList pieces = text.split(delimiter);
    // Taken off first, so that an empty last piece survives the removal of the others.
    const QString last = pieces.takeLast();
    pieces.removeAll(QString());
    return pieces << last;
}

QString StripControlChars(const QString &text)
{
    QString rest = text;
    return rest.removeIf([](QChar letter) { return letter < u' '; });
}

QString NewGuid() { return QUuid::createUuid().toString().toUpper(); }
