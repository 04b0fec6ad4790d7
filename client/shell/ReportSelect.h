#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"

class Session;

// A group of templates in S_Report: those of a document type, a table or a query.
struct ReportCode
{
    QString code;
    QString type; // of new ones: 单据报表, 基础信息, 查询报表 ...
    QString nameLike = {}; // only those whose names are like this, as 冷链运输%
    QString nameUnlike = {};
};

// Lets the user choose a template; who may design can make, copy, name, delete, import and export them. The chosen one
// is then the current row.
class TFrmReportSelect : public Dialog
{
public:
    TFrmReportSelect(QWidget *at, Session &session, const ReportCode &code);

    Dataset &templates() { return m_templates; }

private:
    QString askName(const QString &title = QStringLiteral("添加报表"), const QString &first = {});
    void add(const QString &name, const QByteArray &text, const QString &fileName);
    void create();
    void copy();
    void rename();
    void remove();
    void importFile();
    void exportFile();
    void requireRow() const;
    void log(const QString &what) const;

    Session &m_session;
    ReportCode m_code;
    Dataset m_templates;
};

QByteArray reportText(Database &database, const QString &reportId);

// Lets the user write a template into a file, and tells where it is.
void exportTemplate(QWidget *at, const QByteArray &text, const QString &fileName);
