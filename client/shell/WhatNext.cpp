#include "client/shell/WhatNext.h"

#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

WhatNextDialog::WhatNextDialog(QWidget *at, const QString &title)
    : QDialog(at->window(), Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint)
{
    setWindowTitle(title);
    takeLetters(this);
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins(look::dialogEdge, look::dialogEdge, look::dialogEdge, look::dialogEdge);
    all->setSpacing(look::buttonGap);
    QLabel *const saved = look::makeLabel(u"已经保存"_s);
    all->addWidget(saved, 0, Qt::AlignCenter);
}

QPushButton *WhatNextDialog::add(const QString &caption, const std::function<void()> &work)
{
    auto *const button = new QPushButton(caption);
    button->setMinimumSize(200, look::confirmButton);
    connect(button, &QPushButton::clicked, this, [this, work] { guarded(this, work); });
    layout()->addWidget(button);
    return button;
}

void WhatNextDialog::reject()
{
    if (m_escape)
        m_escape->click();
}

WhatNext askWhatNext(QWidget *at, Report report, const QString &title)
{
    WhatNextDialog dialog(at, title);
    dialog.add(u"打印预览(&V)"_s, [&] { report.preview(&dialog); });
    QPushButton *const print = dialog.add(u"打印单据(&P)"_s, [&] { report.print(&dialog); });
    dialog.setEscape(dialog.add(u"新开单据(&N)"_s, [&] { dialog.leave(WhatNext::New); }));
    dialog.add(u"退出单据(&X)"_s, [&] { dialog.leave(WhatNext::Leave); });
    print->setDefault(true);
    print->setFocus();
    return WhatNext(answerOf(&dialog));
}
