#pragma once

#include <QCalendarWidget>
#include <QDate>
#include <functional>
#include <optional>

// A month with Chinese names, Monday first.
class Calendar : public QCalendarWidget
{
public:
    explicit Calendar(QWidget *parent = nullptr);
};

// Asks for a date; a null date after 清空, nothing when the user leaves.
std::optional<QDate> pickDate(QWidget *at, const QDate &start = QDate::currentDate());

// A month below a field; goes away by itself.
void dropCalendar(QWidget *field, const QDate &start, const std::function<void(const QDate &)> &chosen);
