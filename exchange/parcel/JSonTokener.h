#pragma once

#include "exchange/parcel/JSon.h"

// Reads a JSON text from its start.
class TJSonTokener
{
public:
    explicit TJSonTokener(QStringView text)
        : m_text(text)
    {
    }

    TJSon object();
    TJSonArray array();

private:
    char16_t next(); // 0 behind the end
    void back() { --m_index; }
    char16_t nextClean(); // neither blank nor in a comment
    QString nextString(char16_t quote);
    char16_t nextEscaped();
    TJSonValue nextValue();
    [[noreturn]] void fail(const QString &message) const;

    QStringView m_text;
    qsizetype m_index = 0;
    int m_depth = 0;
};
