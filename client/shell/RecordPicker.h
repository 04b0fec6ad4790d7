#pragma once

#include "platform/widgets/RowPicker.h"

class Session;

// Lets the user choose a row of any rows that the caller has opened: a partner, a card, a location. The chosen row is
// then the dataset's current one.
//
//     Dataset staff(session.database());
//     staff.open(u"select * from S_Info_ZhiYuan where beactive = '是' order by ZhyName"_s);
//     if (pickRecord(this, session, staff, u"S_Info_ZhiYuan"_s, u"职员信息管理"_s))
//         ywy->setText(staff.text(u"ZhyName"));
//
// With `typed`, the code or scan by which the rows were found, a row that it alone means is taken without a list.
bool pickRecord(QWidget *at, Session &session, Dataset &rows, const QString &layoutName, const QString &title,
    const QString &typed = {});

struct RecordChoice
{
    bool several = false; // grid().eachSelectedRow() then has them
    QString tickKey = {}; // gives each row a box; grid().eachTickedRow()
    QString typed = {}; // what the rows were found by; a row that is meant by it alone is taken at once
    std::function<void()> check = {}; // of the chosen row; may throw Refused, then the dialog stays open
};

// The same for those who want more than one row, or colours.
class TFrmCommSelectDataSetRecord : public RowPicker
{
public:
    TFrmCommSelectDataSetRecord(QWidget *at, Session &session, Dataset &rows, const QString &layoutName,
        const QString &title, const RecordChoice &choice = {});
};
