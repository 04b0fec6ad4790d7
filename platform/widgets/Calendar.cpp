/*
 * Sets up a month view and drops it below a field as a popup that lasts for one choice.
 * dropCalendar() returns at once; the date comes later through the callback, from a day, from
 * Enter or from one of the two buttons, and by then the popup is closed. A click elsewhere closes
 * it without a call. Closing deletes the popup with all that is in it.
 */
#include "platform/widgets/Calendar.h"

#include "platform/widgets/Look.h"

#include <QFrame>
#include <QHBoxLayout>
#include <QLocale>
#include <QPushButton>
#include <QScreen>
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
    // Set only now: the weekend formats above are copies and stay without this background.
    plain.setBackground(look::head);
    setHeaderTextFormat(plain);
    for (auto *button : findChildren<QToolButton *>())
        button->setFont(font()); // not bold
    const auto arrow = [this](const QString &name, Qt::ArrowType direction) {
        // The names are Qt's own; where one isn't found, the button keeps its usual icon.
        if (auto *button = findChild<QToolButton *>(name)) {
            button->setIcon({});
            button->setArrowType(direction);
        }
    };
    arrow(u"qt_calendar_prevmonth"_s, Qt::LeftArrow);
    arrow(u"qt_calendar_nextmonth"_s, Qt::RightArrow);
    setMinimumSize(300, 250);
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
        // The box is deleted later, from the event loop, so what this lambda holds is still there
        // for the call.
        box->close();
        chosen(date);
    };
    QObject::connect(calendar, &QCalendarWidget::clicked, box, take);
    QObject::connect(calendar, &QCalendarWidget::activated, box, take);
    auto *const buttons = new QHBoxLayout;
    buttons->setContentsMargins(look::labelGap, 0, look::labelGap, look::labelGap);
    for (const auto &[caption, date] : { std::pair(u"清空"_s, QDate()), std::pair(u"今天"_s, QDate::currentDate()) }) {
        auto *const button = new QPushButton(caption);
        QObject::connect(button, &QPushButton::clicked, box, [take, date = date] { take(date); });
        buttons->addWidget(button);
    }
    rows->addLayout(buttons);
    box->adjustSize();
    const QRect below(field->mapToGlobal(QPoint(0, field->height())), box->size()),
        screen = field->screen()->geometry();
    // A field 30 high at 900 on a screen of 1080 puts a box of 280 at 930; that would end at 1209,
    // so it goes to 620, just above the field.
    box->move(std::min(below.left(), screen.right() - below.width()),
        below.bottom() <= screen.bottom() ? below.top() : below.top() - field->height() - below.height());
    box->show();
    calendar->setFocus(Qt::PopupFocusReason); // the field is not left
}
