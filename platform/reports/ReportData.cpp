/*
 * Keeps the rows and variables of a report and finds them by name, whatever the case of the
 * letters. Setting a known name replaces its content in place, so the order, and with it the main
 * source, stays.
 */
#include "platform/reports/ReportData.h"

namespace {

bool same(QStringView one, QStringView other) { return one.compare(other, Qt::CaseInsensitive) == 0; }

} // namespace

void ReportData::setRows(const QString &name, const RowSource &rows, const QString &title)
{
    const int at = source(name);
    // An empty name finds the main source, so it is appended instead of replacing that one. A
    // known source keeps its title.
    if (at < 0 || name.isEmpty())
        sources.append({ name, title.isEmpty() ? name : title, rows });
    else
        sources[at].rows = rows;
}

void ReportData::setVariable(const QString &category, const QString &name, const QVariant &value)
{
    const qsizetype hash = name.indexOf(u'#');
    Variable made{ category.trimmed(), hash < 0 ? name : name.first(hash), hash < 0 ? name : name.mid(hash + 1),
        value };
    for (Variable &each : variables)
        if (same(each.name, made.name)) {
            each = made;
            return;
        }
    variables.append(made);
}

int ReportData::source(QStringView name) const
{
    if (name.isEmpty())
        return sources.isEmpty() ? -1 : 0;
    for (qsizetype i = 0; i < sources.size(); ++i)
        if (same(sources.at(i).name, name))
            return int(i);
    return -1;
}

const ReportData::Variable *ReportData::variable(QStringView name) const
{
    const qsizetype hash = name.indexOf(u'#');
    const QStringView plain = hash < 0 ? name : name.first(hash);
    // All names come before any caption, so a caption can't hide a variable's name. The pointer
    // holds only until the list changes.
    for (const QString Variable::*key : { &Variable::name, &Variable::caption })
        for (const Variable &each : variables)
            if (same(each.*key, plain))
                return &each;
    return nullptr;
}
