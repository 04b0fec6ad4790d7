#pragma once

#include "client/shell/ReportSelect.h"
#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

class Grid;

// Templates that are kept as files, such as those of the till: pos_set/810mx_*.frf.
struct ReportFolder
{
    QString folder; // in the data folder of the client
    QString beginning; // of the names of the files
};

// What a window prints: its rows and variables, and the templates for them. With several templates the user chooses.
//
//     Report report(session, ReportCode { u"spkfk"_s, u"基础信息"_s });
//     report.addRows(u"goods"_s, *grid, u"商品信息"_s);
//     report.preview(this); // or print(this), or design(this)
//
// Rows print as a plain list as long as nobody has designed anything.
class Report
{
public:
    Report(Session &session, const ReportCode &templates);
    Report(Session &session, const ReportFolder &templates);

    void addRows(const QString &name, const Grid &grid, const QString &title, const QString &note = {});
    ReportData data; // further rows, variables and pictures
    QByteArray first = {}; // the template that the program comes with, where a list of the rows is none
    std::function<ReportTemplate(const ReportTemplate &design)> completed = {}; // before it is printed

    // False when the user has left without a template.
    bool preview(QWidget *at);
    bool print(QWidget *at, int copies = 1); // without asking for a printer
    void design(QWidget *at);

private:
    void nameColumns();
    void withholdPrices();
    struct Chosen
    {
        QByteArray text;
        QString name; // of its file
        std::function<void(const QByteArray &text)> save;
        QString title; // as people call it
    };
    std::optional<Chosen> choose(QWidget *at, bool toDesign);
    std::optional<Chosen> chooseCoded(QWidget *at, bool toDesign);
    std::optional<Chosen> chooseFile(QWidget *at, bool toDesign);
    Chosen file(const QString &path) const;
    std::optional<ReportTemplate> chosenDesign(QWidget *at);

    Session &m_session;
    ReportCode m_code;
    ReportFolder m_folder;
};
