#pragma once

#include "platform/widgets/Page.h"

#include <QTabWidget>

// Several windows that are pages of one, each with its own commands. They are left together: each may ask, and stay.
class SheetPages : public Page
{
public:
    SheetPages();

    void add(QWidget *page, const QString &caption) { m_pages->addTab(page, caption); }
    QTabWidget &pages() { return *m_pages; }

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    QTabWidget *m_pages;
};
