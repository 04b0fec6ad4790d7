#pragma once

#include "platform/widgets/Dialog.h"

class MemoField;
class Session;
class TextField;

// 录入UDI码: the codes of the pieces of one line or batch, one after the other. Each is checked against the database of
// medical devices, which says what a code of its product must have.
//
//     TRInputUDICodefrm dialog(this, session, { .name = ..., .model = ..., .quantity = 2, .codes = line.text(u"spbsm")
//     }); if (dialog.exec() == QDialog::Accepted)
//         store(dialog.EnteredCodes());
class TRInputUDICodefrm : public Dialog
{
public:
    struct Line
    {
        QString name, model;
        int quantity = 0; // for the eye only
        QString codes = {}; // those that it has, with commas between them
        QString identifier = {}; // of its article, when that is known
        QString batch = {}; // the same
    };

    TRInputUDICodefrm(QWidget *at, Session &session, const Line &line);
    QString EnteredCodes() const;

private:
    void scan();

    Session &m_session;
    const QString m_identifier, m_batch;
    TextField *m_code;
    MemoField *m_entered;
};
