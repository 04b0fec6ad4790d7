#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QApplication>
#include <QDir>
#include <QTimer>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

QString folder;

// Saves the box that opens next, and leaves it.
void photographBox(const QString &name)
{
    QTimer::singleShot(50, qApp, [name] {
        QWidget *box = QApplication::activeModalWidget();
        box->grab().save(folder + u'/' + name + u".png"_s);
        box->close();
    });
}

void photographMessages()
{
    const QString longText = u"批号260811库存不足,请检查后重试! "_s;
    photographBox(u"message-info"_s);
    tell(nullptr, u"保存成功!"_s, Sign::Info);
    photographBox(u"message-warning"_s);
    tell(nullptr, u"没有发现报表文件，请在打印设计里增加!"_s);
    photographBox(u"message-error"_s);
    tell(nullptr, u"错误号：-3,错误提示:批号260811库存不足,请检查存储过程名:SBP_ls_rq_submit"_s, Sign::Error);
    photographBox(u"message-question"_s);
    ask(nullptr, u"您确定要退出单据吗?"_s);
    photographBox(u"message-long"_s);
    tell(nullptr, longText.repeated(14), Sign::Error);
    photographBox(u"message-huge"_s);
    tell(nullptr, longText.repeated(40000), Sign::Error);
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyLook(application);
    setMessageTitle(u"药品经营管理系统"_s);
    if (argc > 1) {
        folder = QString::fromLocal8Bit(argv[1]);
        QDir().mkpath(folder);
        photographMessages();
        return 0;
    }
    return 0;
}
