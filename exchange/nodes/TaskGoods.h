#pragma once

#include "exchange/parcel/Parcel.h"

// One of the goods that a task tells the node.
struct TaskGoods
{
    enum Form { Plain, Ansi, Secret, Byte };

    QString name;
    QVariant value;
    Form form = Plain;
};

// In their order.
void put(TParcel &task, const QList<TaskGoods> &goods);

// What a task tells when it fails: 02, its number in three digits, a step in two.
QString taskCode(int task, int step);

// A text that the parcel holds enciphered.
QString secretText(const TParcel &parcel, QStringView name);
