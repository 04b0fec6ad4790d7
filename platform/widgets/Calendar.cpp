#include "platform/widgets/Calendar.h"

#include "platform/widgets/Dialog.h"
#include "platform/widgets/Look.h"

#include <QFrame>
#include <QLocale>
#include <QPushButton>
#include <QTextCharFormat>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

Calendar::Calendar(QWidget *parent)
    : QCalendarWidget(parent)
{
    setLocale(QLocale(QLocale::Chinese, QLocale::China));
    setFirstDayOfWeek(Qt::Monday);
    setVerticalHeaderFormat(NoVerticalHeader);
    QTextCharFormat plain;
    plain.setForeground(look::ink);
    for (const Qt::DayOfWeek day : { Qt::Saturday, Qt::Sunday })
        setWeekdayTextFormat(day, plain);
    plain.setBackground(look::head);
    setHeaderTextFormat(plain);
    for (auto *button : findChildren<QToolButton *>())
        button->setFont(font()); // not bold
    const auto arrow = [this](const QString &name, Qt::ArrowType direction) {
        if (auto *button = findChild<QToolButton *>(name)) {
            button->setIcon({});
            button->setArrowType(direction);
        }
    };
    arrow(u"qt_calendar_prevmonth"_s, Qt::LeftArrow);
    arrow(u"qt_calendar_nextmonth"_s, Qt::RightArrow);
    setMinimumSize(300, 250);
}

std::optional<QDate> pickDate(QWidget *at, const QDate &start)
{
    Dialog dialog(at, u"日期选择"_s);
    auto *calendar = new Calendar;
    calendar->setSelectedDate(start.isValid() ? start : QDate::currentDate());
    dialog.content()->addWidget(calendar);
    std::optional<QDate> chosen;
    const auto finish = [&](const QDate &date) {
        chosen = date;
        dialog.accept();
    };
    QObject::connect(calendar, &QCalendarWidget::activated, &dialog, finish);

    dialog.addButton(u"清空"_s, [&] { finish({}); });
    dialog.addButton(u"今天"_s, [&] { calendar->setSelectedDate(QDate::currentDate()); });
    dialog.addConfirm(u"确定(&Z)"_s, [&] { chosen = calendar->selectedDate(); });
    dialog.addCancel();
    calendar->setFocus(Qt::PopupFocusReason); // the field is not left
    dialog.exec();
    return chosen;
}

void dropCalendar(QWidget *field, const QDate &start, const std::function<void(const QDate &)> &chosen)
{
    auto *box = new QFrame(field, Qt::Popup);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->setFrameShape(QFrame::StyledPanel);
    auto *calendar = new Calendar;
    calendar->setSelectedDate(start.isValid() ? start : QDate::currentDate());
    auto *rows = new QVBoxLayout(box);
    rows->setContentsMargins(1, 1, 1, 1);
    rows->addWidget(calendar);
    const auto take = [box, chosen](const QDate &date) {
        box->close();
        chosen(date);
    };
    QObject::connect(calendar, &QCalendarWidget::clicked, box, take);
    QObject::connect(calendar, &QCalendarWidget::activated, box, take);
    box->move(field->mapToGlobal(QPoint(0, field->height())));
    box->show();
    calendar->setFocus(Qt::PopupFocusReason); // the field is not left
}
