#pragma once

#include "platform/data/Values.h"

#include <QHash>
#include <QWidget>

class QLabel;

struct Total
{
    QString name;
    QString caption;
    QString format = QStringLiteral("0.00");
    bool isText = false; // stands at the left, in the size of a text
};

// What stands below the lines of a window: texts at the left, as an amount in words, and totals at the right.
class TotalsPanel : public QWidget
{
public:
    explicit TotalsPanel(const QList<Total> &totals, QWidget *parent = nullptr);
    void show(const Values &values); // by their names
    using QWidget::show;

private:
    struct Shown
    {
        QLabel *label;
        QString format;
    };
    QHash<QString, Shown> m_labels;
};
