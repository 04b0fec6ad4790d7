#pragma once

#include "platform/widgets/Dialog.h"

class Session;

class TFrmabout : public Dialog
{
public:
    explicit TFrmabout(Session &session, QWidget *at = nullptr);
};
