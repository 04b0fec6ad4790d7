#pragma once

#include <QTabWidget>

// Several windows that are pages of one, each with its own commands. They are left together: each may ask, and stay.
class SheetPages : public QTabWidget
{
public:
    explicit SheetPages(QWidget *parent = nullptr)
        : QTabWidget(parent)
    {
        setDocumentMode(true);
    }

    // The one that closes when a page is left: the page itself where it stands alone.
    static QWidget *windowOf(QWidget *page);

protected:
    void closeEvent(QCloseEvent *event) override;
};
