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

    // Writes what was set since, and keeps what somebody else has changed in the file meanwhile. Whole or not at all,
    // in the encoding that the file had.
    void save();

private:
    struct Change
    {
        QString section, key, value;
    };
    void read();
    void put(const Change &change);
    qsizetype sectionStart(QStringView section) const; // the line behind its title, or -1
    qsizetype sectionEnd(qsizetype start) const;
    qsizetype keyLine(QStringView section, QStringView key) const;

    QString m_path;
    QStringList m_lines;
    QList<Change> m_changes; // since it was read or saved
    QString m_lineEnd;
    QByteArray m_encoding;
    bool m_marked = false; // begins with a byte order mark
};
