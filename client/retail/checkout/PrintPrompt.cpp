#include "client/retail/checkout/PrintPrompt.h"

#include "platform/widgets/Dialog.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

PrintAnswer askToPrint(QWidget *at, const QString &usual, bool hasDoses)
{
    Dialog dialog(at, u"零售打印提示"_s);
    dialog.content()->addWidget(look::makeLabel(u"是否打印电脑小票？"_s, look::Text::Message), 0, Qt::AlignCenter);
    PrintAnswer answer = PrintAnswer::None;
    QPushButton *proposed = nullptr;
    const auto add = [&](const QString &caption, PrintAnswer meaning) {
        QPushButton *const button = dialog.addButton(caption, [&answer, &dialog, meaning] {
            answer = meaning;
            dialog.accept();
        });
        button->setMinimumWidth(look::buttonWidth + 20);
        if (!proposed || caption == usual)
            proposed = button;
    };
    add(u"不打印"_s, PrintAnswer::None);
    add(u"打印小票"_s, PrintAnswer::Receipt);
    if (hasDoses) // it says how many, and nothing of boxes
        add(u"打印一批"_s, PrintAnswer::Batch);
    proposed->setDefault(true);
    proposed->setFocus();
    answerOf(&dialog);
    return answer;
}
