#pragma once

#include "platform/reports/Pages.h"

#include <QAbstractScrollArea>

// The pages below each other, as on paper. Only what is in sight is painted, so thousands of pages open at once.
class PagesView : public QAbstractScrollArea
{
public:
    enum Zoom { FitWidth = 0, FitPage = -1 }; // or a percentage

    explicit PagesView(QWidget *parent = nullptr);

    void setReport(const PrintedReport &report);
    const PrintedReport &report() const { return m_report; }

    int page() const; // the one that fills most of the view, from 0
    void showPage(int page);
    void setZoom(int zoom);

    std::function<void()> onPageChanged;
    std::function<void(int percent)> onZoomed; // with Ctrl and the wheel

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    void arrange();
    int pageAt(int y) const; // from the top of the first page
    QRect rectOf(int page) const; // in the view

    PrintedReport m_report;
    int m_zoom = 100;
    double m_scale = 0; // dots for a hundredth of a millimetre
    QList<int> m_tops;
    int m_shownPage = -1;
};
