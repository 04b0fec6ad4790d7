#include "client/shell/Report.h"

#include "client/shell/GridRows.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "client/shell/WithheldValues.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"
#include "platform/reports/ListTemplate.h"
#include "platform/reports/Printing.h"
#include "platform/reports/ReportDesigner.h"
#include "platform/reports/ReportPreview.h"
#include "platform/widgets/FileChoice.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Progress.h"

#include <QDir>
#include <QDirIterator>

using namespace Qt::StringLiterals;

// Whatever is printed may name the shop.
static void nameShop(ReportData &data, const Branch &own)
{
    data.setVariable(u"本店"_s, u"CompanyName#公司名称"_s, own.company);
    data.setVariable(u"本店"_s, u"CompanyAddress#公司地址"_s, own.address);
    data.setVariable(u"本店"_s, u"PhoneNumber#公司电话"_s, own.phone);
}

Report::Report(Session &session, const ReportCode &templates)
    : m_session(session)
    , m_code(templates)
{
    nameShop(data, session.branch());
}

Report::Report(Session &session, const ReportFolder &templates)
    : m_session(session)
    , m_folder{ dataFolder() + u'/' + templates.folder, templates.beginning }
{
    nameShop(data, session.branch());
}

void Report::addRows(const QString &name, const Grid &grid, const QString &title, const QString &note)
{
    const RowSource rows = rowsOf(grid);
    QStringList notes{ note, grid.remark() };
    notes.removeAll(QString());
    data.sources += { name, title, rows, notes.join(u"　"_s) };
}

bool Report::preview(QWidget *at)
{
    const std::optional<ReportTemplate> design = chosenDesign(at);
    if (design)
        previewReport(at, *design, data,
            [this](const QString &title, const QString &file) { m_session.log(title, u"导出: "_s + file); });
    return design.has_value();
}

bool Report::print(QWidget *at, int copies)
{
    const std::optional<ReportTemplate> design = chosenDesign(at);
    if (!design)
        return false;
    Progress progress(at, u"正在打印..."_s, Progress::CanCancel);
    const OnStep onStep = [&](int done, int of) { progress.step(done, of); };
    printReport(layOut(*design, data, onStep), { .copies = copies }, onStep);
    return true;
}

// People know the columns of a statement by their captions.
void Report::nameColumns()
{
    QHash<QString, QString> captions;
    for (const Rows known = m_session.database().run(u"select lower(fdname) as field, chnname from fldlist"_s);
         const Rows::Row row : known)
        captions.insert(row.text(u"field"), row.text(u"chnname").trimmed());
    for (ReportData::NamedRows &source : data.sources)
        for (RowSource::Column &column : source.rows.columns) {
            if (column.title.isEmpty()) {
                column.title = captions.value(column.name.toLower());
                column.hidden |= column.title.isEmpty() && column.name.at(0) < u'\x80'; // nobody knows what it is
            }
            column.hidden |= column.title.endsWith(u"内码"); // nobody reads it
        }
    for (ReportData::Variable &variable : data.variables)
        if (variable.caption == variable.name)
            variable.caption = captions.value(variable.name.toLower(), variable.name);
}

void Report::withholdPrices() { withhold(data, withheldPrices(m_session)); }

void Report::design(QWidget *at)
{
    checkMayDesign(m_session);
    nameColumns();
    const std::optional<Chosen> chosen = choose(at, true);
    if (!chosen)
        return;
    ReportTemplate design = ReportTemplate::parse(chosen->text);
    if (design.title.isEmpty())
        design.title = data.sources.isEmpty() ? chosen->title : data.sources.constFirst().title;
    designReport(at, design, data,
        { .save =
                [&](const QByteArray &text) {
                    checkMayDesign(m_session);
                    chosen->save(text);
                    m_session.log(u"打印设计"_s, u"修改 "_s + chosen->title);
                },
            .saveAs = [at, name = chosen->name](const QByteArray &text) { exportTemplate(at, text, name); },
            .first = first });
}

// What nobody has designed prints as a list.
std::optional<ReportTemplate> Report::chosenDesign(QWidget *at)
{
    const std::optional<Chosen> chosen = choose(at, false);
    if (!chosen)
        return {};
    ReportTemplate design = ReportTemplate::parse(chosen->text);
    if (!design.bands.isEmpty() || data.sources.isEmpty())
        return completed ? completed(design) : design;
    nameColumns();
    const ReportData::NamedRows &rows = data.sources.constFirst();
    return listTemplate(design.title.isEmpty() ? rows.title : design.title, withEqualDecimals(rows.rows.listed()), {},
        rows.note, literal(m_session.branch().company));
}

std::optional<Report::Chosen> Report::choose(QWidget *at, bool toDesign)
{
    withholdPrices();
    return m_folder.folder.isEmpty() ? chooseCoded(at, toDesign) : chooseFile(at, toDesign);
}

std::optional<Report::Chosen> Report::chooseCoded(QWidget *at, bool toDesign)
{
    TFrmReportSelect select(at, m_session, m_code);
    Dataset &templates = select.templates();
    if (!toDesign && templates.isEmpty()) {
        if (data.sources.isEmpty() || !m_code.nameLike.isEmpty()) // a plain list is no sheet of that name
            throw Refused(u"没有发现报表文件，请在打印设计里增加!"_s);
        return Chosen{};
    }
    if ((toDesign || templates.count() > 1) && select.exec() != QDialog::Accepted)
        return {};
    const auto row = std::make_shared<Dataset>(m_session.database()); // which knows whether a colleague has changed it
    row->setTarget(u"S_Report"_s);
    const Query stored{ u"select ReportID, ReportData, LastModifyDateTime from S_Report where ReportID = :id"_s,
        { { u"id"_s, templates.text(u"ReportID") } } };
    row->open(stored.sql, stored.values);
    return Chosen{ row->value(u"ReportData").toByteArray(), templates.text(u"ReportFileName"),
        [this, row, stored](const QByteArray &text) {
            if (m_session.database().run(stored.sql, stored.values).isEmpty())
                throw Refused(u"这张报表已经被删除，请用“另存为”保存到文件。"_s);
            row->set({ { u"ReportData"_s, text },
                { u"LastModifyDateTime"_s, m_session.now().toString(u"yyyy-MM-dd HH:mm:ss"_s) } });
            row->post();
        },
        templates.text(u"ReportName") };
}

std::optional<Report::Chosen> Report::chooseFile(QWidget *at, bool toDesign)
{
    QStringList files;
    for (QDirIterator found(
             m_folder.folder, { m_folder.beginning + u"*.frf"_s }, QDir::Files, QDirIterator::Subdirectories);
         found.hasNext();)
        files += found.next();
    if (files.size() == 1)
        return file(files.constFirst());
    if (!files.isEmpty()) {
        const QString chosen
            = askFileIn(at, u"打印选择"_s, m_folder.folder, u"打印文件 (%1*.frf)"_s.arg(m_folder.beginning));
        return chosen.isEmpty() ? std::nullopt : std::optional(file(chosen));
    }
    if (toDesign || !first.isEmpty())
        return file(m_folder.folder + u'/' + m_folder.beginning + u"_1.frf"_s);
    if (data.sources.isEmpty())
        throw Refused(u"缺少打印文件，设计打印文件"_s + m_folder.folder + u'/' + m_folder.beginning + u"_*.frf"_s);
    return Chosen{};
}

Report::Chosen Report::file(const QString &path) const
{
    return { readFile(path).value_or(first), path,
        [path](const QByteArray &text) {
            QDir().mkpath(QFileInfo(path).path());
            saveFile(path, text);
        },
        QFileInfo(path).completeBaseName() };
}
