#include "client/shell/administration/Backup.h"

#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/FileChoice.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"备份控制"_s, folderKey = u"备份路径"_s, offerKey = u"退出软件提示备份"_s;

} // namespace

TVZDataBackupForm::TVZDataBackupForm(Session &session, QWidget *at)
    : Dialog(at, u"数据备份"_s)
    , m_session(session)
{
    if (!mayBackUp(session))
        throw Refused(u"对不起，你没有数据备份权限"_s);
    IniFile &ini = session.ini();
    auto *const caption = new QLabel(u"选择备份路径："_s);
    look::setText(caption, look::Text::Label);
    m_folder = new QLineEdit(ini.value(section, folderKey));
    m_folder->setReadOnly(true);
    m_folder->setMinimumSize(360, look::dialogField);
    const auto button = [this](const QString &caption, const std::function<void()> &work) {
        auto *const button = new QPushButton(caption);
        connect(button, &QPushButton::clicked, this, [this, work] { commanded(this, work); });
        return button;
    };
    auto *const row = new QHBoxLayout;
    row->addWidget(m_folder, 1);
    row->addWidget(m_choose = button(u"选择路径"_s, [this] {
        const QString folder = askFolder(this, u"选择路径"_s, m_folder->text());
        if (folder.isEmpty())
            return;
        m_folder->setText(folder);
        m_start->setFocus();
    }));
    row->addWidget(button(u"保存路径"_s, [this, &ini] {
        checkFolder();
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
    m_start = addConfirm(u"开始备份"_s, [this] { start(); });
    addCancel(u"取消备份"_s);
}

void TVZDataBackupForm::checkFolder() const
{
    if (!m_folder->text().isEmpty())
        return;
    m_choose->setFocus();
    throw Refused(u"请先选择备份路径！"_s);
}

void TVZDataBackupForm::start()
{
    checkFolder();
    const QString path = backUp(this, m_session, m_folder->text());
    tell(this, u"数据备份成功!\n"_s + path, Sign::Info);
}
