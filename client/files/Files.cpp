#include "client/files/Files.h"

#include "client/files/FileStore.h"
#include "client/files/HeadOffice.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Modules.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/Files.h"
#include "platform/reports/Picture.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/FileChoice.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAction>
#include <QDir>
#include <QFileInfo>
#include <QLabel>
#include <QPushButton>
#include <QSplitter>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

// Business files of documents have a table of their own.
struct Shelf
{
    QString kind, table, key, place, order;
};

const Shelf &shelfOf(FiledObject::Kind kind)
{
    static const QString library = u"S_InfoFileLibrary"_s, guid = u"RowGuid"_s, place = u"InfoFileName"_s,
                         latest = u"LastModifyDateTime desc"_s;
    static const Shelf shelves[]
        = { { u"File"_s, u"S_PictureLibrary_File"_s, u"RowID"_s, u"PictureName"_s, u"CertificateName, RowID"_s },
              { u"DanWei"_s, library, guid, place, latest }, { u"ShangPin"_s, library, guid, place, latest },
              { u"Pihao"_s, library, guid, place, latest } };
    return shelves[kind];
}

// Business files have their folder in a column of its own.
QString placeIn(const QString &folder, const QString &name) { return folder.isEmpty() ? name : folder + u'/' + name; }

// A picture fills a sheet as long as nobody has designed another one.
void provideTemplate(const ReportFolder &templates)
{
    const QDir folder(dataFolder() + u'/' + templates.folder);
    if (!folder.entryList({ templates.beginning + u"*.frf"_s }).isEmpty())
        return;
    const QByteArray text = uR"(report title=业务文件 paper=210x297 margins=10,10,10,10

head height=270
text box=0,0,190,8 text="[ObjectName]　[CertificateName]"
picture box=0,10,190,258 name=picture1
)"_s.toUtf8();
    folder.mkpath(u"."_s);
    saveFile(folder.filePath(templates.beginning + u"1.frf"_s), text);
}

class TFrmInfoFile_ShangPin : public Dialog
{
public:
    enum Papers { Shared, OfTheShop }; // in a chain, the head office has them
    TFrmInfoFile_ShangPin(QWidget *at, Session &session, const FiledObject &object, Papers papers = Shared)
        : Dialog(at,
            object.kind == FiledObject::Document      ? u"单据业务文件管理"_s
                : object.kind == FiledObject::Partner ? u"单位证照图片管理"_s
                                                      : u"商品GSP文档图片管理"_s)
        , m_session(session)
        , m_object(object)
        , m_shelf(shelfOf(object.kind))
        , m_rows(session.database())
        , m_list(new Grid)
        , m_picture(look::makeLabel({}, look::Text::Note))
    {
        setObjectName(u"TFrmInfoFile_ShangPin"_s);
        setEdges(0);
        resize(980, 560);
        const QString batch = object.id.section(u'&', 1); // nobody knows the other ids
        content()->addWidget(look::makeLabel(u"  %1  %2"_s.arg(object.name, batch), look::Text::Value));
        auto *const both = new QSplitter;
        both->addWidget(m_list);
        both->addWidget(m_picture);
        both->setSizes({ 480, 500 });
        m_picture->setAlignment(Qt::AlignCenter);
        m_picture->setMinimumWidth(200);
        content()->addWidget(both, 1);

        QList<QObject *> ofOne;
        if (!object.readOnly) {
            addButton(u"添加资料(&A)"_s, [this] { add(); });
            ofOne += addButton(u"修改资料(&R)"_s, [this] { replace(); });
            ofOne += addButton(u"删除项目(&D)"_s, [this] { remove(); });
        }
        ofOne += addButton(u"查看(&V)"_s, [this] { look(); });
        ofOne += addButton(u"下载(&S)"_s, [this] { saveAs(); });
        if (object.kind == FiledObject::Document) {
            ofOne += addButton(u"打印图片(&P)"_s, [this] { report().preview(this); });
            auto *const design = new QAction(u"打印设计"_s, m_list);
            ofOne += design;
            connect(design, &QAction::triggered, this, [this] { commanded(this, [this] { report().design(this); }); });
            m_list->addAction(design);
        }
        openRows(papers);
        needRow(m_rows, u"还没有资料"_s, ofOne);
        if (m_headOffice && hasOwnPapers())
            addButton(
                u"本店原有资料(&L)"_s, [this] { TFrmInfoFile_ShangPin(this, m_session, m_object, OfTheShop).exec(); });
        addCancel(u"退出(&Q)"_s);

        m_list->setReadOnly(true);
        m_list->setEmptyText(u"还没有资料"_s);
        m_list->setDataset(&m_rows);
        m_list->onTaken = [this] { look(); };
        static const QStringList forTheProgram{ u"ObjectID"_s, u"ObjectName"_s, u"RowID"_s, u"PictureName"_s,
            u"PicturePath"_s };
        applyLayout(*m_list, session, { KeptLayout::Lists, m_shelf.table, {}, forTheProgram });
        connect(&m_rows, &Dataset::currentRowChanged, this, [this] { showPicture(); });
        showPicture();
        m_list->setFocus();
    }

private:
    void openRows(Papers papers)
    {
        const QString filed = u"select * from %1 where ObjectID = :id order by %2"_s.arg(m_shelf.table, m_shelf.order);
        if (papers == Shared && m_object.kind != FiledObject::Document && HeadOffice::isUsed(m_session)) {
            m_rows.open(filed, { { u"id"_s, QVariant() } });
            try {
                m_headOffice = std::make_unique<HeadOffice>(this, m_session);
                return m_headOffice->list(m_rows, m_object.id);
            } catch (const Refused &away) {
                m_headOffice.reset();
                if (away.text.isEmpty() || !hasOwnPapers())
                    throw;
                tell(this, away.text + u"\n下面是本店原有的资料"_s);
            }
        }
        m_rows.setTarget(m_shelf.table, { m_shelf.key });
        m_rows.open(filed, { { u"id"_s, m_object.id } });
    }

    // Filed before the head office could be reached.
    bool hasOwnPapers()
    {
        const Rows own = m_session.database().run(
            u"select RowGuid from S_InfoFileLibrary where ObjectID = :id"_s, { { u"id"_s, m_object.id } });
        bool has = false;
        for (const Rows::Row row : own)
            has = has || !m_rows.locate(row.values());
        m_rows.first();
        return has;
    }

    QString place() const
    {
        if (m_rows.isEmpty())
            throw Refused(u"没有记录被选择！"_s);
        return placeIn(m_rows.text(u"PicturePath"), m_rows.text(m_shelf.place));
    }

    QStringList certificates()
    {
        const QString field = u"CertificateName_"_s + m_shelf.kind;
        return m_headOffice ? m_headOffice->fieldValues(field) : fieldValues(m_session, field);
    }

    QString keep(const QString &path) { return m_headOffice ? m_headOffice->store(path) : storeFile(m_session, path); }

    QByteArray contentOf(const QString &place)
    {
        return m_headOffice ? m_headOffice->stored(place) : storedFile(m_session, place);
    }

    void discard(const QString &place)
    {
        if (!m_headOffice) // it keeps what was once filed
            removeFile(m_session, place);
    }

    // The kind of certificate, and its file.
    std::optional<std::pair<QString, QString>> ask(const QString &first)
    {
        Dialog dialog(this, u"添加资料文件"_s);
        dialog.setObjectName(u"TFrmInfoFile_add"_s);
        auto *const form = new FieldForm({ { .name = u"CertificateName"_s,
                                             .caption = u"证照名称"_s,
                                             .kind = FieldSpec::Choice,
                                             .width = 2,
                                             .required = true,
                                             .values = certificates() } },
            FieldForm::Dialog);
        dialog.content()->addWidget(form);
        form->fields().setText(u"CertificateName", first);
        form->fields().focusFirst();
        QString path;
        dialog.addConfirm(u"选择文件或图片(&Z)"_s, [&] {
            if (form->fields().text(u"CertificateName").isEmpty())
                throw Refused(u"证照名称不能为空!"_s);
            path = askFileToOpen(&dialog, u"选择文件或图片"_s, u"图片和文档 (*.*)"_s);
            if (path.isEmpty())
                throw Refused();
        });
        dialog.addCancel();
        dialog.resize(420, dialog.sizeHint().height());
        if (dialog.exec() != QDialog::Accepted)
            return {};
        return std::pair(form->fields().text(u"CertificateName"), path);
    }

    void store(const QString &certificate, const QString &path)
    {
        QString place;
        try {
            place = keep(path);
            m_rows.set({ { u"ObjectID"_s, m_object.id }, { u"ObjectName"_s, m_object.name },
                { u"CertificateName"_s, certificate }, { u"LastModifyDateTime"_s, m_session.now() } });
            const qsizetype name = m_rows.has(u"PicturePath") ? place.lastIndexOf(u'/') + 1 : 0;
            m_rows.set({ { u"PicturePath"_s, place.left(qMax(0, name - 1)) }, { m_shelf.place, place.mid(name) } });
            m_rows.post();
        } catch (...) {
            m_rows.cancel();
            throw;
        }
        showPicture();
    }

    void add()
    {
        const auto file = ask({});
        if (!file)
            return;
        m_rows.append();
        if (m_shelf.key == u"RowGuid")
            m_rows.set(m_shelf.key, QUuid::createUuid().toString(QUuid::WithoutBraces));
        store(file->first, file->second);
    }

    void replace()
    {
        const QString old = place();
        const auto file = ask(m_rows.text(u"CertificateName"));
        if (!file)
            return;
        store(file->first, file->second);
        discard(old);
    }

    void remove()
    {
        const QString old = place();
        if (!::ask(this, m_list->naming(u"确定要删除吗？"_s), { .buttons = Question::OkCancel }))
            return;
        m_rows.remove();
        discard(old);
    }

    void look()
    {
        const QString from = place();
        const QByteArray content = contentOf(from);
        showPicture(); // it is at hand now
        openFile(content, from, m_object.name + m_rows.text(u"CertificateName"));
    }

    void saveAs()
    {
        const QString from = place(), kind = QFileInfo(from).suffix();
        const QString path = askFileToSave(this, u"保存文件路径"_s,
            m_object.name + m_rows.text(u"CertificateName") + u'.' + kind, u"%1 (*.%1)"_s.arg(kind));
        if (path.isEmpty())
            return;
        saveFile(path, contentOf(from), u"文件下载失败,请重新下载!"_s);
        tell(this, u"文件下载成功!"_s, Sign::Info);
    }

    Report report()
    {
        const QImage picture = pictureIn(contentOf(place()));
        if (picture.isNull())
            throw Refused(u"这个文件不是图片，请用“查看”打开后打印。"_s);
        const ReportFolder templates{ u"print_report/Other_Report"_s, u"Picture_DanWei_"_s };
        provideTemplate(templates);
        Report report(m_session, templates);
        report.data.pictures.insert(u"picture1"_s, picture);
        report.data.setVariable(u"文件"_s, u"ObjectName#名称"_s, m_object.name);
        report.data.setVariable(u"文件"_s, u"CertificateName#证照名称"_s, m_rows.text(u"CertificateName"));
        return report;
    }

    void showPicture()
    {
        QPixmap picture;
        const QString place = m_rows.isEmpty() ? QString() : this->place();
        const bool isAway = !place.isEmpty() && m_headOffice && !m_headOffice->isAtHand(place);
        if (!place.isEmpty() && !isAway)
            guarded(this, [&] { picture = QPixmap::fromImage(pictureIn(contentOf(place))); });
        if (picture.isNull())
            m_picture->setText(isAway ? u"文件在总店，按“查看”取来"_s : u"图片显示区域(非图片不显示)"_s);
        else
            m_picture->setPixmap(picture.scaled(480, 440, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    }

    Session &m_session;
    const FiledObject m_object;
    const Shelf &m_shelf;
    Dataset m_rows;
    std::unique_ptr<HeadOffice> m_headOffice; // else the shop's own files
    Grid *m_list;
    QLabel *m_picture;
};

} // namespace

void showFiles(QWidget *at, Session &session, const FiledObject &object)
{
    TFrmInfoFile_ShangPin(at, session, object).exec();
}

void showBatchFiles(QWidget *at, Session &session, const Dataset &line)
{
    if (line.text(u"spid").isEmpty())
        throw Refused(u"商品内码不能为空!请先选择商品。"_s);
    if (line.text(u"pihao").isEmpty())
        throw Refused(u"药品批号不能为空!"_s);
    showFiles(
        at, session, { FiledObject::Batch, line.text(u"spid") + u'&' + line.text(u"pihao"), line.text(u"spmch") });
}

// The rows stay while they are copied, so whoever deletes them meanwhile leaves the files.
void shareFiles(Session &session, const QString &from, const QString &to)
{
    session.database().run(uR"(
        with shared as (select * from S_PictureLibrary_File where ObjectID = :from order by RowID for share)
        insert into S_PictureLibrary_File (ObjectID, ObjectName, CertificateName, PictureName, PicturePath)
        select :to, ObjectName, CertificateName, PictureName, PicturePath from shared s
        where not exists (select from S_PictureLibrary_File f where f.ObjectID = :to and f.PictureName = s.PictureName))"_s,
        { { u"from"_s, from }, { u"to"_s, to } });
}

bool hasFiles(Session &session, const QString &document)
{
    return !session.database()
                .run(u"select from S_PictureLibrary_File where ObjectID = :id limit 1"_s, { { u"id"_s, document } })
                .isEmpty();
}

void removeFiles(Session &session, const QString &document)
{
    const Rows rows = session.database().run(
        u"delete from S_PictureLibrary_File where ObjectID = :id returning PicturePath, PictureName"_s,
        { { u"id"_s, document } });
    for (const Rows::Row row : rows)
        removeFile(session, placeIn(row.text(u"PicturePath"), row.text(u"PictureName")));
}

void registerFiles(Modules &modules)
{
    modules.add(
        u"FrmInfoFile_ShangPin"_s,
        [](Session &session, const ModuleCall &call) {
            const QString kind = call.parameter.section(u'&', 0, 0);
            return new TFrmInfoFile_ShangPin(nullptr, session,
                { .kind = kind == u"DanWei" ? FiledObject::Partner : FiledObject::Goods,
                    .id = call.parameter.section(u'&', 1, 1),
                    .name = call.parameter.section(u'&', 2) });
        },
        Opens::Modal);
}
