#pragma once

#include <QColor>
#include <QList>
#include <QMargins>
#include <QRect>
#include <QString>

// How a report looks: a paper, and on it bands with texts, lines, pictures and barcodes. Kept as readable text:
//
//   report paper=241x140 margins=8,6,8,6 size=10
//   pagehead height=16
//   text box=0,0,225,8 size=16 align=center text="[CompanyName] 采购入库单"
//   data height=6
//   text box=0,0,12,6 frame=all text="[行号]"
//
// Lengths are hundredths of a millimetre here and millimetres in the text.

inline constexpr Qt::Edges allSides = Qt::LeftEdge | Qt::TopEdge | Qt::RightEdge | Qt::BottomEdge;

struct ReportItem
{
    enum class Kind { Text, Line, Picture, Barcode };

    Kind kind = Kind::Text;
    QRect box = {}; // inside its band
    QString text = {}; // what is printed, with [expressions]; of a picture: its file, or the field that holds it
    QString name = {}; // of a picture that the program sets
    QString condition = {}; // printed only where this holds
    QString format = {}; // of numbers and dates, such as 0.00 or yyyy-MM-dd

    QString font = {}; // empty and 0: as the report has it
    double size = 0;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    QColor ink = Qt::black;
    QColor fill = {};
    Qt::Alignment across = Qt::AlignLeft;
    Qt::Alignment down = Qt::AlignVCenter;
    Qt::Edges frame = {};
    int lineWidth = 20;
    bool grows = false; // gets higher with its text; otherwise the text gets smaller until it fits

    QString symbology = {}; // of a barcode; empty: EAN where the digits allow it, else Code 128
    bool showsValue = true; // below the barcode

    bool operator==(const ReportItem &) const = default;
};

struct ReportBand
{
    // In the order in which they are printed. Titles and groups belong to the data band that follows, group ends and
    // totals to the one before. Titles come again on each page that its rows reach.
    enum class Kind { PageHead, Head, Titles, Group, Data, GroupEnd, Totals, Foot, PageFoot };

    Kind kind = Kind::Data;
    int height = 600;
    QString rows = {}; // data: the name of its rows; empty: the main ones
    QString within = {}; // data: printed once for each row of this one ...
    QString link = {}; // ... with the rows that have the same value in this column, or "own=other"
    QString by = {}; // group and group end: a new group begins when this changes
    QString condition = {};
    int across = 1; // data: so many beside each other, as labels are
    bool newPage = false; // begins on a new page

    QList<ReportItem> items = {};

    bool operator==(const ReportBand &) const = default;
};

struct ReportTemplate
{
    QString title = {};
    QSize paper = { 21000, 29700 }; // a height of 0: a roll, cut where the report ends
    QMargins margins = { 1000, 1000, 1000, 1000 };
    QString font = {};
    double size = 10;
    QString printer = {}; // empty: the default one

    QList<ReportBand> bands = {};

    // Refuses with the line and what is wrong there. No text at all is an empty page.
    static ReportTemplate parse(const QByteArray &text);
    QByteArray text() const;

    bool isRoll() const { return paper.height() == 0; }
    int printableWidth() const { return paper.width() - margins.left() - margins.right(); }

    bool operator==(const ReportTemplate &) const = default;
};

// One attribute by its name in the text above, as it stands there. Setting is false for a value that makes no sense;
// an empty one is that of a new item.
QString attribute(const ReportItem &item, QStringView name);
QString attribute(const ReportBand &band, QStringView name);
QString attribute(const ReportTemplate &report, QStringView name);
bool setAttribute(ReportItem &item, QStringView name, const QString &value);
bool setAttribute(ReportBand &band, QStringView name, const QString &value);
bool setAttribute(ReportTemplate &report, QStringView name, const QString &value);

// Names of bands as the user knows them.
QString bandName(ReportBand::Kind kind);
