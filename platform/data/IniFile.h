#pragma once

#include "platform/data/Values.h"

// A settings file as people and other programs write it: lines `key=value` in `[sections]`, names in any letter case,
// in UTF-8 or GBK. What isn't changed stays as it is, comments and order too.
class IniFile
{
public:
    // A file that isn't there reads as empty; save() makes it.
    explicit IniFile(const QString &path);

    QString value(QStringView section, QStringView key, const QString &fallback = {}) const;
    Values section(QStringView section) const; // in their order
    void set(const QString &section, const QString &key, const QString &value);

    // Whole or not at all, in the encoding that the file had.
    void save() const;

private:
    qsizetype sectionStart(QStringView section) const; // the line behind its title, or -1
    qsizetype sectionEnd(qsizetype start) const;
    qsizetype keyLine(QStringView section, QStringView key) const;

    QString m_path;
    QStringList m_lines;
    QString m_lineEnd;
    QByteArray m_encoding;
    bool m_marked = false; // begins with a byte order mark
};
