#include "client/shell/Manual.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Look.h"

#include <QFile>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>

using namespace Qt::StringLiterals;

// Markdown says nothing of room and lines.
static void layOut(QTextDocument &manual)
{
    manual.setDocumentMargin(24);
    for (QTextBlock block = manual.begin(); block.isValid(); block = block.next()) {
        QTextBlockFormat room;
        const bool isHeading = block.blockFormat().headingLevel() > 0;
        room.setTopMargin(isHeading ? 18 : 4);
        room.setBottomMargin(isHeading ? 8 : 4);
        QTextCursor(block).mergeBlockFormat(room);
    }
    for (QTextFrame *const frame : manual.rootFrame()->childFrames()) {
        auto *const table = qobject_cast<QTextTable *>(frame);
        if (!table)
            continue;
        QTextTableFormat lines = table->format();
        lines.setBorder(1);
        lines.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
        lines.setBorderBrush(look::line);
        lines.setBorderCollapse(true);
        lines.setCellPadding(6);
        lines.setTopMargin(8);
        lines.setBottomMargin(12);
        table->setFormat(lines);
    }
}

void showManual(QWidget *at)
{
    QFile file(u":/manual.md"_s);
    if (!file.open(QFile::ReadOnly))
        throw Refused(u"无法打开文档: "_s + file.fileName());
    Dialog dialog(at, u"帮助文件"_s);
    auto *const text = new QTextBrowser;
    text->setMarkdown(QString::fromUtf8(file.readAll()));
    layOut(*text->document());
    dialog.setEdges(0);
    dialog.content()->addWidget(text);
    dialog.addCancel(u"关闭(&X)"_s);
    dialog.resize(820, 600);
    dialog.exec();
}
