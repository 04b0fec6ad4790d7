/*
 * Lets Word documents that are stored in a table be imported, edited or just read with the
 * desktop's own program. A Paper reads the document from its row, writes a working copy when it is
 * first opened, and brings a changed copy back into the row. The list of templates makes a Paper
 * for the current row for each import or edit. The single page makes one that lives as long as the
 * page and is only opened, never stored.
 */
#include "client/gsp/Papers.h"

#include "client/basedata/MasterList.h"
#include "client/gsp/Lines.h"
#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FileChoice.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QLabel>
#include <QTemporaryDir>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// One document of a table, and the copy of it that the desktop's program works on: in a folder of this user only, gone
// with this object.
class Paper
{
public:
    // Reads just the key and the document, and names the table and key to write back to. Without a
    // row or a document m_stored is empty; open() then refuses, and keep() refuses if the row
    // itself is missing.
    Paper(Session &session, const QString &table, const QString &key, const QVariant &id, const QString &name)
        : m_session(session)
        , m_row(session.database())
        , m_name(name)
    {
        m_row.setTarget(table, { key });
        m_row.open(u"select %2, DocData from %1 where %2 = :id"_s.arg(quotedName(table), quotedName(key)),
            { { u"id"_s, id } });
        m_stored = m_row.value(u"DocData").toByteArray();
    }

    // The first call writes the working copy, later ones open the same file again. So the preview
    // shows what was saved in the word processor, even before it is stored here.
    void open(QFileDevice::Permissions permissions = {})
    {
        if (m_stored.isEmpty())
            throw Refused(u"此记录还没有文档,请先导入模板：在“GSP文档模板列表”里选中它，再点“导入模板”"_s);
        if (m_path.isEmpty()) {
            // The ending decides which program the desktop starts. A .docx is a zip archive and
            // begins with PK; whatever else is stored is opened as .doc.
            const QString path = m_folder.filePath(m_stored.startsWith("PK") ? u"文档.docx"_s : u"文档.doc"_s);
            saveFile(path, m_stored, u"无法写入文件: "_s, permissions);
            // Set after the file is written, because a path that isn't empty tells the other
            // methods that a copy exists.
            m_path = path;
        }
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(m_path)))
            throw Refused(u"没有能打开此文档的程序,请先安装文字处理软件!"_s);
    }

    // A copy that was never made or can't be read counts as unchanged. store() treats an
    // unreadable copy differently: it passes on an empty document, which keep() refuses.
    bool hasChanged() const { return !m_path.isEmpty() && readFile(m_path).value_or(m_stored) != m_stored; }

    void store()
    {
        if (!m_path.isEmpty())
            keep(readFile(m_path).value_or(QByteArray()));
    }

    void keep(const QByteArray &document)
    {
        // Keeps a failed read from replacing the stored document with nothing.
        if (document.isEmpty())
            throw Refused(u"文件是空的或者无法读取,没有保存!"_s);
        if (m_row.isEmpty())
            throw Refused(u"这条资料已被别人删除，请刷新。"_s);
        m_row.set(u"DocData", document);
        m_row.post();
        // Follows the post, so hasChanged() compares with what was really stored last. If the post
        // throws, the copy still counts as changed.
        m_stored = document;
        m_session.log(u"GSP文档模板"_s, u"保存文档: "_s + m_name);
    }

private:
    Session &m_session;
    Dataset m_row; // which knows whether a colleague has changed it since
    const QString m_name;
    QByteArray m_stored;
    QTemporaryDir m_folder;
    // Empty until open() has written the copy.
    QString m_path;
};

Paper current(TPublicInfo &list)
{
    if (list.rows().isEmpty())
        throw Refused(u"没有记录被选择！"_s);
    const MasterTable &table = list.table();
    // Key and name are taken now, so the Paper stays with this document even if the list moves to
    // another row.
    return Paper(list.session(), table.name(), table.keyColumn(), list.rows().value(table.keyColumn()),
        list.rows().text(table.nameColumn()));
}

// By what is in it, whatever it is called: .docx, .doc, and texts that older programs have written under that name.
bool isWordFile(const QByteArray &file)
{
    // Names inside a .doc container are stored as UTF-16, so the 12 letters are searched for as 24
    // bytes. The name is needed because other office files begin with the same four bytes, just as
    // other zip archives begin like a .docx.
    static const QString name = u"WordDocument"_s; // of a part of .doc
    static const QByteArray part(reinterpret_cast<const char *>(name.utf16()), name.size() * 2);
    return file.startsWith("{\\rtf") || (file.startsWith("PK\x03\x04") && file.contains("word/document.xml"))
        || (file.startsWith("\xD0\xCF\x11\xE0") && file.contains(part));
}

void import(TPublicInfo &list)
{
    // Made before the file is asked for, so that a missing selection is refused before the user
    // has searched for a file.
    Paper paper = current(list);
    const QString file = askFileToOpen(&list, u"导入模板"_s, u"WORD文档 (*.doc *.docx *.DOC *.DOCX)"_s);
    if (file.isEmpty())
        return;
    const QByteArray document = readFile(file).value_or(QByteArray());
    // An empty or unreadable file skips this test, because keep() refuses it with a message that
    // fits better.
    if (!document.isEmpty() && !isWordFile(document))
        throw Refused(u"“%1”不是WORD文档，没有导入。请用文字处理软件另存为 .docx 或 .doc，再导入"_s.arg(
            QFileInfo(file).fileName()));
    paper.keep(document);
    tell(&list, u"导入word.dot模板文件成功!"_s, Sign::Info);
}

// Leaving keeps the stored document; what was changed since is asked about.
class TFrmEditTemplateDoc : public Dialog
{
public:
    TFrmEditTemplateDoc(QWidget *at, Paper &paper, const QString &name)
        : Dialog(at, u"编辑模板文件"_s)
        , m_paper(paper)
    {
        setObjectName(u"TFrmEditTemplateDoc"_s);
        content()->addWidget(look::makeLabel(name, look::Text::Heading));
        content()->addWidget(look::makeLabel(
            u"文档已经在文字处理软件里打开。\n改好后先在那里保存，再回到这里点“保存”。"_s, look::Text::Value));
        addConfirm(u"保存(&S)"_s, [this] {
            m_paper.store();
            tell(this, u"*.dot文档模板保存成功!"_s, Sign::Info);
        });
        // Opens the working copy, not the stored document.
        addButton(u"打印预览(&V)"_s, [this] { m_paper.open(); });
        addCancel(u"退出(&Q)"_s);
    }

    // Escape and the close button of the window end here as well as the cancel button, so the
    // question can't be passed by. It reads the file and may throw, hence guarded().
    void reject() override
    {
        guarded(this, [this] {
            if (!m_paper.hasChanged() || ask(this, u"文档已经修改，还没有保存，确定要退出吗？"_s))
                Dialog::reject();
        });
    }

private:
    Paper &m_paper;
};

void edit(TPublicInfo &list)
{
    Paper paper = current(list);
    // Comes before the dialog: without a document or a program for it this throws, and no dialog
    // appears. The Paper and its folder last until exec() returns.
    paper.open();
    TFrmEditTemplateDoc(&list, paper, list.rows().text(list.table().nameColumn())).exec();
}

} // namespace

QWidget *papers(Session &session, const QString &table)
{
    requireRegistered(session, table);
    return new TPublicInfo(session,
        { .table = table,
            .first = MasterListKind::First::All,
            .codes = MasterListKind::Codes::Typed,
            .deletion = MasterListKind::Deletion::Remove,
            .prints = false,
            .onNewRow = [](Dataset &row) { row.set(u"DocCode", QString()); },
            .commands = [](TPublicInfo &list) -> QList<Command> {
                return { { .caption = u"导入模板(&V)"_s, .work = [&list] { import(list); } },
                    { .caption = u"编辑模板(&P)"_s, .work = [&list] { edit(list); } } };
            } });
}

QWidget *onePaper(Session &session, const QString &code)
{
    const Rows rows = session.database().run(
        u"select DocID, DocName from GSP_DocList where DocCode = :code"_s, { { u"code"_s, code } });
    const QString title = rows.first().text(u"DocName");
    // Shared, because the page's command and the delayed opening still use it after this function
    // has returned. The working copy goes with the last of them.
    const auto paper
        = std::make_shared<Paper>(session, u"GSP_DocList"_s, u"DocID"_s, rows.first().value(u"DocID"), title);
    auto *const page = new Page;
    page->setObjectName(u"TFrmGSP_DocDetailRecord"_s);
    const auto open = [page, paper] {
        guarded(page, [&] { paper->open(QFileDevice::ReadOwner); }); // nobody stores what is changed here
    };
    page->setCommands({ { .caption = u"打开文档(&O)"_s, .work = open, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [page] { page->close(); } } });
    QLabel *const name = look::makeLabel(title, look::Text::Heading);
    name->setAlignment(Qt::AlignCenter);
    page->setContent(name);
    // Put off until the page has been returned to the caller, so that a refusal is told over a
    // page that is there.
    soon(page, open);
    return page;
}
