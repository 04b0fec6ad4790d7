#pragma once

#include "platform/widgets/RowPicker.h"

class Session;

// Lets the user choose from goods that the caller has found. Its columns are kept by the name of a scheme.
//
//     if (Ttongy_sp(this, session, found, u"Info_shpchlsz_spmx"_s).pick())
class Ttongy_sp : public RowPicker
{
public:
    Ttongy_sp(QWidget *at, Session &session, Dataset &goods, const QString &scheme);
};
