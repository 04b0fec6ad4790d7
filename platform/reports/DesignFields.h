#pragma once

#include "platform/reports/ReportData.h"

#include <QTreeWidget>

// What can be put on the paper: columns of the rows, variables, and what every report knows. Dragged onto the page, or
// taken with Enter or a double click.
class DesignFields : public QTreeWidget
{
public:
    struct Field
    {
        int source = -1; // of a column
        RowSource::Column column;
    };

    explicit DesignFields(const ReportData &data, QWidget *parent = nullptr);

    std::optional<Field> current() const;
    std::function<void()> onTaken;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QTreeWidgetItem *group(const QString &title);
    void add(QTreeWidgetItem *group, const Field &field);

    QList<Field> m_fields;
};
