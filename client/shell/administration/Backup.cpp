#include "client/shell/administration/Backup.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QCheckBox>
#include <QDateTime>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QScopeGuard>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"备份控制"_s, folderKey = u"备份路径"_s, offerKey = u"退出软件提示备份"_s;

// The newest one: an older one refuses a newer server.
QString dumpProgram()
{
    const QDir versions(u"/usr/lib/postgresql"_s);
    QStringList names = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    std::sort(names.begin(), names.end(), [](const QString &a, const QString &b) { return a.toInt() > b.toInt(); });
    for (const QString &name : std::as_const(names))
        if (const QString path = versions.filePath(name + u"/bin/pg_dump"_s); QFile::exists(path))
            return path;
    const QString path = QStandardPaths::findExecutable(u"pg_dump"_s);
    if (path.isEmpty())
        throw Refused(u"备份数据库失败!\n这台电脑上没有备份程序 pg_dump，请安装 PostgreSQL 客户端。"_s);
    return path;
}

} // namespace

QString backUp(const Connection &connection, const QString &folder, const std::function<void()> &whileWaiting)
{
    const QString path = QDir(folder).filePath(
        connection.database + u'_' + QDateTime::currentDateTime().toString(u"yyyyMMddHHmmss"_s) + u".backup"_s);
    if (!QFileInfo(folder).isWritable())
        throw Refused(u"备份数据库失败!\n不能写入文件夹："_s + folder);
    const QString unfinished = path + u".tmp"_s;
    if (QFile::exists(path) || QFile::exists(unfinished))
        throw Refused(u"备份数据库失败!\n刚才已经有一次备份，请稍后再试。"_s);

    const auto tidy = qScopeGuard([&] { QFile::remove(unfinished); });
    QFile(unfinished).open(QFile::WriteOnly, QFile::ReadOwner | QFile::WriteOwner); // the whole shop is in it
    QProcess dump; // its end kills the program
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"PGPASSWORD"_s, connection.password); // arguments can be read by everybody
    dump.setProcessEnvironment(environment);
    dump.start(dumpProgram(),
        { u"--format=custom"_s, u"--no-password"_s, u"--host"_s, connection.host, u"--port"_s,
            QString::number(connection.port), u"--username"_s, connection.user, u"--file"_s, unfinished,
            connection.database });
    while (dump.state() != QProcess::NotRunning && !dump.waitForFinished(50))
        if (whileWaiting)
            whileWaiting();
    if (dump.exitStatus() != QProcess::NormalExit || dump.exitCode() != 0 || !QFile::rename(unfinished, path))
        throw Refused(u"备份数据库失败!\n"_s + QString::fromUtf8(dump.readAllStandardError()).trimmed());
    return path;
}

TVZDataBackupForm::TVZDataBackupForm(Session &session, QWidget *at)
    : Dialog(at, u"数据备份"_s)
    , m_session(session)
{
    IniFile &ini = session.ini();
    auto *const caption = new QLabel(u"选择备份路径："_s);
    look::setText(caption, look::Text::Label);
    m_folder = new QLineEdit(ini.value(section, folderKey));
    m_folder->setReadOnly(true);
    m_folder->setMinimumSize(360, look::dialogField);
    const auto button = [this](const QString &caption, const std::function<void()> &work) {
        auto *const button = new QPushButton(caption);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, [this, work] { guarded(this, work); });
        return button;
    };
    auto *const row = new QHBoxLayout;
    row->addWidget(m_folder, 1);
    row->addWidget(button(u"选择路径"_s, [this] {
        const QString folder = QFileDialog::getExistingDirectory(this, u"选择路径"_s, m_folder->text());
        if (!folder.isEmpty())
            m_folder->setText(folder);
    }));
    row->addWidget(button(u"保存路径"_s, [this, &ini] {
        ini.set(section, folderKey, m_folder->text());
        ini.save();
        tell(this, u"保存成功"_s, Sign::Info);
    }));

    auto *const neverAgain = new QCheckBox(u"不再提醒"_s);
    neverAgain->setChecked(ini.value(section, offerKey) == u"否"_s);
    connect(neverAgain, &QCheckBox::toggled, this, [this, &ini](bool ticked) {
        guarded(this, [&] {
            ini.set(section, offerKey, ticked ? u"否"_s : u"是"_s);
            ini.save();
        });
    });

    content()->addWidget(caption);
    content()->addLayout(row);
    addAtLeft(neverAgain);
    addConfirm(u"开始备份"_s, [this] { start(); });
    addCancel(u"取消备份"_s);
}

void TVZDataBackupForm::start()
{
    if (m_folder->text().isEmpty())
        throw Refused(u"请先选择备份路径！"_s);
    QString path;
    {
        Progress progress(this, u"数据备份中,请勿关闭当前页面!!!"_s, Progress::CanCancel);
        path = backUp(m_session.database().connection(), m_folder->text(), [&] { progress.step(0, 0); });
    }
    m_session.log(windowTitle(), path);
    tell(this, u"数据备份成功!\n"_s + path, Sign::Info);
}
