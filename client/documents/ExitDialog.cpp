#include "client/documents/ExitDialog.h"

#include "client/shell/Session.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

Tdj_exit_frm::Tdj_exit_frm(QWidget *at, OpenDocument &document, const Grid *lines)
    : WhatNextDialog(at, u"单据退出"_s)
    , m_document(document)
    , m_lines(lines)
{
    setObjectName(u"Tdj_exit_frm"_s);
    add(u"预览打印(&V)"_s, [this] {
        documentReport(m_document.session(), printed(m_document, m_lines), Templates::Ordinary).preview(this);
    });
    QPushButton *const print = add(u"打印单据(&P)"_s, [this] {
        documentReport(m_document.session(), printed(m_document, m_lines), Templates::Ordinary).print(this);
    });
    if (lines && hasColdSheet(document.session(), document.definition()))
        add(u"打印冷链单(&L)"_s, [this] { printColdChain(); });
    setEscape(add(u"新开单据(&N)"_s, [this] { goOn(WhatNext::New, u"新开单据"_s); }));
    add(u"退出单据(&X)"_s, [this] { goOn(WhatNext::Leave, u"退出单据"_s); });
    print->setDefault(true);
    print->setFocus();
}

void Tdj_exit_frm::goOn(WhatNext choice, const QString &caption)
{
    m_document.session().log(windowTitle(), caption);
    leave(choice);
}

void Tdj_exit_frm::printColdChain()
{
    if (!hasColdLines(m_lines))
        throw Refused(u"此单无冷链商品,不能打印冷链单"_s);
    documentReport(m_document.session(), printed(m_document, m_lines), Templates::ColdChain).preview(this);
}
