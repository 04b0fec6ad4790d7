#pragma once

#include "client/worksheet/WorkSheetKind.h"

// How goods for a promotion are found by what is typed. Special prices aren't promoted.
struct GoodsSearch
{
    // Mnemonic, code, name, barcode or origin contains it; else the beginning of the code, a part of the mnemonic or
    // the whole barcode.
    bool anywhere = false;
    bool alsoSpecial = false;
    QString also = {}; // further columns for the line: g. are the goods, k. what is in stock
};

RowReader promotedGoods(Session &session, const GoodsSearch &search = {});

// Numbers that are hardly meant are asked about: those of an offer, unless they were there before, or a member's low
// price that has been typed.
void confirmOffer(QWidget *at, Session &session, const Values &offer, const Values &before = {});
void confirmPrice(WorkSheet &sheet, const QString &column);

// Before a line is stored: no price below zero, a period that ends after it begins, and its days in the form in which
// the till compares them.
void checkOffer(Dataset &line);
void checkPeriod(const Values &offer); // the same for what counts for all lines

QString filled(const Values &values); // as a row for the database, without what is empty
