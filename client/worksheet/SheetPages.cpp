#include "client/worksheet/SheetPages.h"

#include "client/worksheet/WorkSheet.h"
#include "platform/widgets/Guard.h"

#include <QCloseEvent>
#include <QCoreApplication>

SheetPages::SheetPages()
    : m_pages(new QTabWidget)
{
    m_pages->setDocumentMode(true);
    setContent(m_pages);
    setFocusProxy(m_pages);
    // Who turns the page with the mouse types there, and not into the menu that had the focus.
    connect(
        m_pages, &QTabWidget::tabBarClicked, this, [this] { m_pages->currentWidget()->setFocus(); },
        Qt::QueuedConnection);
}

// None drops its lines before the last one may be left.
void SheetPages::closeEvent(QCloseEvent *event)
{
    QList<WorkSheet *> sheets;
    for (int page = 0; page < m_pages->count() && event->isAccepted(); ++page) {
        m_pages->setCurrentIndex(page); // it may have a question
        if (auto *const sheet = dynamic_cast<WorkSheet *>(m_pages->widget(page))) {
            sheets += sheet;
            event->setAccepted(sheet->mayLeave());
            continue;
        }
        QCloseEvent asked;
        QCoreApplication::sendEvent(m_pages->widget(page), &asked);
        event->setAccepted(asked.isAccepted());
    }
    if (event->isAccepted())
        event->setAccepted(guarded(this, [&] {
            for (WorkSheet *const sheet : std::as_const(sheets))
                sheet->drop();
        }));
}
