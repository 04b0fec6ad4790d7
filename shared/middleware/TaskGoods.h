#pragma once

#include "shared/parcel/Parcel.h"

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

// A text that the parcel holds enciphered.
QString secretText(const TParcel &parcel, QStringView name);
