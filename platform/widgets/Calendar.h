#pragma once

#include <QCalendarWidget>
#include <QDate>
#include <functional>

// A month with Chinese names, Monday first.
class Calendar : public QCalendarWidget
{
public:
    explicit Calendar(QWidget *parent = nullptr);
};

// A month below a field; goes away by itself. After 清空 the date is null.
void dropCalendar(QWidget *field, const QDate &start, const std::function<void(const QDate &)> &chosen);
