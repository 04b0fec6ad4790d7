#include "client/shell/administration/About.h"

#include "client/shell/Emblem.h"
#include "client/shell/Session.h"
#include "platform/widgets/Look.h"

#include <QHBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

TFrmabout::TFrmabout(Session &session, QWidget *at)
    : Dialog(at, u"关于"_s)
{
    setEdges(0);
    auto *const emblem = new EmblemPanel(session.title(), session.branch().name);
    emblem->setFixedWidth(250);
    auto *const texts = new QVBoxLayout;
    texts->setContentsMargins(24, 20, 24, 20);
    const auto say = [&](const QString &title, const QStringList &lines) {
        if (lines.join(QString()).isEmpty())
            return;
        auto *const heading = new QLabel(title);
        look::setText(heading, look::Text::Label);
        texts->addWidget(heading);
        for (const QString &line : lines)
            if (!line.isEmpty())
                texts->addWidget(new QLabel(line));
        texts->addSpacing(12);
    };
    say(u"安装环境"_s, { u"运行环境： Windows 10/11、Linux    运行内存：>=4G"_s, u"版本号: V202411"_s });
    say(u"技术支持"_s, { session.setting(u"系统信息"_s, u"技术服务电话"_s, u"请联系系统管理员"_s) });
    say(u"出品公司"_s,
        { session.setting(u"系统信息"_s, u"版权说明"_s), session.setting(u"系统信息"_s, u"官方网址"_s) });
    texts->addStretch();

    auto *const row = new QHBoxLayout;
    row->setSpacing(0);
    row->addWidget(emblem);
    row->addLayout(texts, 1);
    content()->addLayout(row);
    setMinimumSize(616, 379);
    addConfirm();
}
