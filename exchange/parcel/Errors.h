#pragma once

#include <QString>
#include <stdexcept>

// What a parcel, a table, a cipher or a JSON text can't do. The text says what.
class ParcelError : public std::runtime_error
{
public:
    explicit ParcelError(const QString &text)
        : std::runtime_error(text.toStdString())
    {
    }

    QString text() const { return QString::fromUtf8(what()); }
};
