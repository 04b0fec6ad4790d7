#include "client/shell/Manual.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Dialog.h"

#include <QFile>
#include <QTextBrowser>

using namespace Qt::StringLiterals;

void showManual(QWidget *at)
{
    QFile file(u":/manual.md"_s);
    if (!file.open(QFile::ReadOnly))
        throw Refused(u"无法打开文档: "_s + file.fileName());
    Dialog dialog(at, u"帮助文件"_s);
    auto *const text = new QTextBrowser;
    text->setMarkdown(QString::fromUtf8(file.readAll()));
    dialog.setEdges(0);
    dialog.content()->addWidget(text);
    dialog.addCancel(u"关闭(&X)"_s);
    dialog.resize(820, 600);
    dialog.exec();
}
