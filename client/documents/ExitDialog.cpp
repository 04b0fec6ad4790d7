#include "client/documents/ExitDialog.h"

#include "client/shell/Session.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

Tdj_exit_frm::Tdj_exit_frm(QWidget *at, OpenDocument &document, const Grid *lines)
    : QDialog(at->window(), Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint)
    , m_document(document)
    , m_lines(lines)
{
    setObjectName(u"Tdj_exit_frm"_s);
    setWindowTitle(u"单据退出"_s);
    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins(look::dialogEdge, look::dialogEdge, look::dialogEdge, look::dialogEdge);
    all->setSpacing(look::buttonGap);

    add(u"预览打印"_s, [this] {
        documentReport(m_document.session(), printed(m_document, m_lines), Templates::Ordinary).preview(this);
    });
    QPushButton *const print = add(u"打印单据"_s, [this] {
        documentReport(m_document.session(), printed(m_document, m_lines), Templates::Ordinary).print(this);
    });
    if (lines)
        add(u"打印冷链单"_s, [this] { printColdChain(); });
    add(u"新开单据"_s, [this] { leave(NewDocument, u"新开单据"_s); });
    add(u"退出单据"_s, [this] { leave(Exit, u"退出单据"_s); });
    print->setDefault(true);
    print->setFocus();
}

QPushButton *Tdj_exit_frm::add(const QString &caption, const std::function<void()> &work)
{
    auto *const button = new QPushButton(caption);
    button->setMinimumSize(200, look::confirmButton);
    connect(button, &QPushButton::clicked, this, [this, work] { guarded(this, work); });
    layout()->addWidget(button);
    return button;
}

void Tdj_exit_frm::leave(Choice choice, const QString &caption)
{
    m_document.session().log(windowTitle(), caption);
    done(choice);
}

void Tdj_exit_frm::printColdChain()
{
    if (!hasColdLines(printed(m_document, m_lines)))
        throw Refused(u"此单无冷链商品,不能打印冷链单"_s);
    documentReport(m_document.session(), printed(m_document, m_lines), Templates::ColdChain).preview(this);
}
