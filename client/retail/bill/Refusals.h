#pragma once

#include "platform/data/Errors.h"

// The cashier can mend it in this field.
class FieldRefused : public Refused
{
public:
    FieldRefused(const QString &field, const QString &text)
        : Refused(text)
        , field(field)
    {
    }

    QString field;
};
