#include "client/worksheet/SheetPages.h"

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

void SheetPages::closeEvent(QCloseEvent *event)
{
    for (int page = 0; page < m_pages->count() && event->isAccepted(); ++page) {
        m_pages->setCurrentIndex(page); // it may have a question
        QCloseEvent asked;
        QCoreApplication::sendEvent(m_pages->widget(page), &asked);
        event->setAccepted(asked.isAccepted());
    }
}
