#pragma once

#include "platform/widgets/Dialog.h"

class ClassScheme;
class FieldForm;

// Asks for the code and name of a class. What is refused stays open as it was typed.
class TFrmInfo_Flfa_Add : public Dialog
{
public:
    using Store = std::function<void(const QString &code, const QString &name)>;

    TFrmInfo_Flfa_Add(QWidget *at, const ClassScheme &scheme, int level, const QString &code, const QString &name,
        const Store &store);

private:
    void check(int length);

    FieldForm *m_form;
};
