#pragma once

#include "platform/reports/Design.h"
#include "platform/reports/FieldNames.h"

#include <QScrollArea>

class Field;

// What can be set of the chosen items, of a band or of the paper. Everything takes effect while it is typed.
class DesignProperties : public QScrollArea
{
public:
    DesignProperties(Design &design, const ReportData &data, QWidget *parent = nullptr);

    void refresh(); // the template or what is chosen has changed
    void editText();

    struct Property
    {
        enum Kind { Line, Lines, Choice, Check };

        QString name; // of the attribute
        QString caption;
        Kind kind = Line;
        bool isHalf = false; // two stand beside each other
        int part = -1; // of an attribute with several, separated by commas
        QList<std::pair<QString, QString>> values = {}; // as shown, as stored
    };

private:
    void build(const QList<Property> &properties);
    QString value(const Property &property) const;
    void take(const Property &property, Field &field);
    bool isCellWidth(const Property &property) const;
    bool set(const Property &property, const QString &value);

    Design &m_design;
    const FieldNames m_names;
    QList<std::pair<QString, QString>> m_sources; // title and name
    int m_builtFor = -1;
    QList<std::pair<Property, Field *>> m_fields;
};
