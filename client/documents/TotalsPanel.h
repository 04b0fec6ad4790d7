#pragma once

#include "platform/data/Values.h"

#include <QHash>
#include <QWidget>

class Definition;
class QLabel;

// What stands below the lines of a document: the amount in words at the left, the totals at the right.
class TotalsPanel : public QWidget
{
public:
    explicit TotalsPanel(const Definition &definition);
    void show(const Values &totals);
    using QWidget::show;

private:
    struct Shown
    {
        QLabel *label;
        QString format;
    };
    QHash<QString, Shown> m_labels;
};
