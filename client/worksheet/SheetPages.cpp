#include "client/worksheet/SheetPages.h"

#include <QCloseEvent>
#include <QCoreApplication>

QWidget *SheetPages::windowOf(QWidget *page)
{
    for (QWidget *each = page; each; each = each->isWindow() ? nullptr : each->parentWidget())
        if (dynamic_cast<SheetPages *>(each))
            return each;
    return page;
}

void SheetPages::closeEvent(QCloseEvent *event)
{
    for (int page = 0; page < count() && event->isAccepted(); ++page) {
        setCurrentIndex(page); // it may have a question
        QCloseEvent asked;
        QCoreApplication::sendEvent(widget(page), &asked);
        event->setAccepted(asked.isAccepted());
    }
}
