#pragma once

#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

class QWidget;

// Where a designed template goes. Each may throw Refused; the designer then stays open with everything in it.
struct TemplateStore
{
    std::function<void(const QByteArray &text)> save;
    std::function<void(const QByteArray &text)> saveAs; // empty: there is no such command
    QByteArray first = {}; // what 重新自动生成 makes; empty: a list of the rows
};

// Lets the user change a template while it shows real data. Returns when the window is closed.
void designReport(QWidget *at, const ReportTemplate &design, const ReportData &data, const TemplateStore &store);
