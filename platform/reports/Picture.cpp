/*
 * Decodes pictures held in memory and tells damaged ones from unsupported ones.
 */
#include "platform/reports/Picture.h"

#include <QBuffer>
#include <QImageReader>

QImage pictureIn(const QByteArray &file)
{
    QBuffer content;
    content.setData(file);
    QImageReader reader(&content);
    // Before read(), which then applies the rotation noted in the file.
    reader.setAutoTransform(true);
    return reader.read();
}

bool isBrokenPicture(const QByteArray &file, const QString &kind)
{
    return QImageReader::supportedImageFormats().contains(kind.toLatin1()) && pictureIn(file).isNull();
}
