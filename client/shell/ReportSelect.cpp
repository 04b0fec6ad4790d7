#include "client/shell/ReportSelect.h"

#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/reports/Template.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/FileChoice.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"

#include <QFileInfo>
#include <QPushButton>
#include <QToolBar>
#include <QUuid>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString templateFiles = u"打印文件 (*.frf)"_s;

// Under its name a template stays in the list where it was made: cold-chain sheets are told by how theirs begin.
QString listedName(const ReportCode &list, const QString &typed)
{
    const QString beginning = QString(list.nameLike).remove(u'%'), others = QString(list.nameUnlike).remove(u'%');
    if (!others.isEmpty() && typed.startsWith(others))
        throw Refused(u"名称以“%1”开头的是冷链单，请另起名称!"_s.arg(others));
    return typed.startsWith(beginning) ? typed : beginning + typed;
}

QByteArray checkedTemplate(const QString &file)
{
    const std::optional<QByteArray> text = readFile(file);
    if (!text)
        throw Refused(u"无法读取文件: "_s + file);
    ReportTemplate::parse(*text);
    return *text;
}

} // namespace

TFrmReportSelect::TFrmReportSelect(QWidget *at, Session &session, const ReportCode &code)
    : Dialog(at, u"报表选择"_s)
    , m_session(session)
    , m_code(code)
    , m_templates(session.database())
{
    m_templates.open(uR"(
        select ReportID, ReportName, ReportFileName, LastModifyDateTime from S_Report
        where ReportCode = :code and (:like = '' or ReportName like :like) and (:unlike = '' or ReportName not like :unlike)
        order by ReportName)"_s,
        { { u"code"_s, code.code }, { u"like"_s, code.nameLike }, { u"unlike"_s, code.nameUnlike } });

    const auto designing = [this](void (TFrmReportSelect::*work)()) {
        return [this, work] {
            checkMayDesign(m_session);
            (this->*work)();
        };
    };
    auto *const commands = new Commands(this);
    commands->add({ { .caption = u"新建(&A)"_s, .work = designing(&TFrmReportSelect::create) },
        { .caption = u"复制"_s, .name = u"copy"_s, .work = designing(&TFrmReportSelect::copy) },
        { .caption = u"编辑(&E)"_s, .name = u"rename"_s, .work = designing(&TFrmReportSelect::rename) },
        { .caption = u"删除(&D)"_s, .name = u"remove"_s, .work = designing(&TFrmReportSelect::remove) },
        { .caption = u"报表导入"_s, .work = designing(&TFrmReportSelect::importFile), .startsGroup = true },
        { .caption = u"报表导出"_s, .name = u"export"_s, .work = designing(&TFrmReportSelect::exportFile) },
        { .caption = u"退出(&Q)"_s, .work = [this] { reject(); }, .startsGroup = true } });

    needRow(m_templates, u"还没有打印文件"_s,
        { commands->action(u"copy"), commands->action(u"rename"), commands->action(u"remove"),
            commands->action(u"export") });

    setEdges(0);
    resize(800, 460);
    auto *const grid = new Grid;
    grid->setReadOnly(true);
    grid->setEmptyText(u"还没有打印文件，请新建或导入"_s);
    grid->setDataset(&m_templates);
    grid->setColumns({ { .field = u"ReportName"_s, .title = u"报表名称"_s, .width = 200 },
        { .field = u"ReportFileName"_s, .title = u"报表文件名"_s, .width = 200 },
        { .field = u"ReportID"_s, .title = u"报表ID"_s, .width = 160 },
        { .field = u"LastModifyDateTime"_s, .title = u"最后修改时间"_s, .width = 150 } });
    content()->setSpacing(0);
    content()->addWidget(commands->makeToolBar());
    content()->addWidget(grid);
    QPushButton *const confirm = addConfirm(u"确 定"_s, [this] { requireRow(); });
    addCancel(u"取 消"_s);
    grid->onTaken = [confirm] { confirm->click(); };
    grid->setFocus();
}

void TFrmReportSelect::log(const QString &what) const
{
    m_session.log(u"打印设计"_s, u"%1 (%2)"_s.arg(what, m_code.code));
}

void TFrmReportSelect::requireRow() const
{
    if (m_templates.isEmpty())
        throw Refused(u"没有发现报表文件，请在打印设计里增加!"_s);
}

QString TFrmReportSelect::askName(const QString &title, const QString &first)
{
    const std::optional<QString> name = askText(this, title, u"报表名称:"_s, first, [this](const QString &name) {
        if (name.isEmpty())
            throw Refused(u"报表名称不允许为空，请正确填写报表名称!"_s);
        listedName(m_code, name);
    });
    if (!name)
        throw Refused();
    return listedName(m_code, *name);
}

void TFrmReportSelect::add(const QString &name, const QByteArray &text, const QString &fileName)
{
    const QString id = QUuid::createUuid().toString().toUpper();
    m_session.database().run(uR"(
        insert into S_Report (ReportID, ReportCode, ReportName, ReportType, ReportFileName, ReportData, LastModifyDateTime)
        values (:id, :code, :name, :type, :file, :text, :now))"_s,
        { { u"id"_s, id }, { u"code"_s, m_code.code }, { u"name"_s, name }, { u"type"_s, m_code.type },
            { u"file"_s, fileName }, { u"text"_s, text },
            { u"now"_s, m_session.now().toString(u"yyyy-MM-dd HH:mm:ss"_s) } });
    log(u"增加 "_s + name);
    m_templates.reopen();
    m_templates.locate({ { u"ReportID"_s, id } });
}

void TFrmReportSelect::create()
{
    const QString name = askName();
    add(name, {}, m_code.code + u'_' + name + u".frf"_s);
}

void TFrmReportSelect::copy()
{
    requireRow();
    const QByteArray text = reportText(m_session.database(), m_templates.text(u"ReportID"));
    const QString name = askName();
    add(name, text, m_code.code + u'_' + name + u".frf"_s);
}

void TFrmReportSelect::rename()
{
    requireRow();
    const QString name = askName(u"修改报表名称"_s, m_templates.text(u"ReportName"));
    m_session.database().run(u"update S_Report set ReportName = :name, ReportFileName = :file where ReportID = :id"_s,
        { { u"name"_s, name }, { u"file"_s, m_code.code + u'_' + name + u".frf"_s },
            { u"id"_s, m_templates.text(u"ReportID") } });
    log(u"改名 %1 -> %2"_s.arg(m_templates.text(u"ReportName"), name));
    m_templates.refresh();
}

void TFrmReportSelect::remove()
{
    requireRow();
    if (!ask(this, u"确定要删除:"_s + m_templates.text(u"ReportName") + u"吗？"_s, { .buttons = Question::OkCancel }))
        return;
    m_session.database().run(
        u"delete from S_Report where ReportID = :id"_s, { { u"id"_s, m_templates.text(u"ReportID") } });
    log(u"删除 "_s + m_templates.text(u"ReportName"));
    m_templates.reopen();
}

void TFrmReportSelect::importFile()
{
    const QString file = askFileToOpen(this, u"报表导入"_s, templateFiles);
    if (file.isEmpty())
        return;
    const QString name = listedName(m_code, QFileInfo(file).baseName()); // up to the first point
    add(name, checkedTemplate(file), name + u".frf"_s);
}

void TFrmReportSelect::exportFile()
{
    requireRow();
    exportTemplate(
        this, reportText(m_session.database(), m_templates.text(u"ReportID")), m_templates.text(u"ReportFileName"));
}

void exportTemplate(QWidget *at, const QByteArray &text, const QString &fileName)
{
    const QString file = askFileToSave(at, u"报表导出"_s, fileName, templateFiles);
    if (file.isEmpty())
        return;
    saveFile(file, text);
    tell(at, u"文件已保存："_s + file, Sign::Info);
}

QByteArray reportText(Database &database, const QString &reportId)
{
    return database.run(u"select ReportData from S_Report where ReportID = :id"_s, { { u"id"_s, reportId } })
        .first()
        .value(u"ReportData")
        .toByteArray();
}
