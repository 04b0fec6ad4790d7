#pragma once

#include "platform/reports/Expression.h"
#include "platform/reports/Pages.h"

#include <QFont>

// One band, its texts read once and printed for any row.
class BandPrinter
{
public:
    BandPrinter(const ReportTemplate &design, const ReportBand &band, const ReportData &data, const ReportScope &scope,
        QStringList &problems);

    struct Printed
    {
        QList<PrintedItem> items; // from the top left of the band
        int height = 0;
    };

    const ReportBand &band() const { return m_band; }
    bool isWanted(const ReportScope &scope) const { return m_condition.holds(scope); }
    bool wantsPageCount() const { return m_condition.needsPageCount(); } // to know whether it is wanted
    bool showsPageCount() const;
    QString group(const ReportScope &scope) const { return m_by.value(scope).toString(); }

    Printed print(const ReportScope &scope);

private:
    struct Part
    {
        const ReportItem *look;
        TextTemplate text;
        Expression condition;
        QFont font;
    };
    PrintedItem printed(const Part &part, const ReportScope &scope);
    QImage picture(const Part &part, const ReportScope &scope);
    static void makeRoom(QList<PrintedItem> &items, int &height);

    const ReportBand &m_band;
    const ReportData &m_data;
    QStringList &m_problems;
    Expression m_condition;
    Expression m_by;
    QList<Part> m_parts; // from the top down
    QHash<QString, QImage> m_files;
};

// The source of each band's rows; -1 when there is none. A band before its data band has the rows of that one.
QList<int> sourcesOfBands(const ReportTemplate &design, const ReportData &data);
ReportScope scopeOfBand(ReportScope scope, const ReportBand &band, int source);

// White around a text, so that it never touches its frame.
constexpr int textMargin = 90;

QFont fontOf(const ReportTemplate &design, const ReportItem &item);
