#pragma once

#include "client/documents/DocumentPrint.h"
#include "client/shell/WhatNext.h"

// Prints the stored document in each of its forms, and writes down how the user goes on.
class Tdj_exit_frm : public WhatNextDialog
{
public:
    Tdj_exit_frm(QWidget *at, OpenDocument &document, const Grid *lines);

private:
    void goOn(WhatNext choice, const QString &caption);
    void printColdChain();

    OpenDocument &m_document;
    const Grid *m_lines;
};
