#pragma once

#include "platform/reports/ReportData.h"

// Templates hold the names of columns and variables, which never change; people read and type their captions.
class FieldNames
{
public:
    explicit FieldNames(const ReportData &data);

    // Only what stands in [ ].
    QString shown(const QString &text) const { return replaced(text, m_captions); }
    QString stored(const QString &text) const { return replaced(text, m_names); }

private:
    void add(const QString &name, const QString &caption);
    static QString replaced(const QString &text, const QHash<QString, QString> &words);

    QHash<QString, QString> m_captions; // by name, in small letters
    QHash<QString, QString> m_names; // by caption
};
