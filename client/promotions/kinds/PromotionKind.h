#pragma once

#include "client/promotions/kinds/Tariff.h"
#include "client/worksheet/WorkSheetKind.h"

#include <cmath>

// A kind of promotion: what it makes of a price at the till, and the sheet on which it is made. Each has a file of its
// own here, and its place in the list of Kinds.cpp. SPRetail_PromotionManage stores them all.
struct PromotionKind
{
    int kind; // youxj: of an article's promotions the lowest counts at the till

    // --- at the till ---
    void (*price)(Tariff &tariff, const Promotion &offer, const Taken &taken) = nullptr;
    bool isReward = false; // for what is spent on other goods
    bool mayBeFree = false; // as long as the rest of the bill earns it
    bool mayBeChanged = false; // the cashier is asked, and types another price

    // --- its sheet ---
    bool isWindow = false; // and no page of the hall
    QString series; // of their numbers
    QString page; // the caption
    QString save; // the command
    QString note = {}; // above the goods
    QList<FieldSpec> head = {}; // besides number, name, day and remark; named like the columns of the lines they fill
    Values initial = {};
    QStringList today = { QStringLiteral("rq") }; // fields that begin with the day
    QList<QPair<QString, QString>> needed; // fields without which nothing is stored, and what is told
    bool needsHeadFirst = true; // nor goods added
    bool startsAtListPrice = false;
    QString none; // told without goods
    QList<QPair<QString, QString>> notZero = {}; // columns, and what is told
    bool isWhole = false; // what stands there
    bool takes(double number) const { return number > 0 && (!isWhole || number == std::floor(number)); }
    QList<GridColumn> columns = {}; // besides those of the goods
    KeptLayout layout; // in place of the columns
    QStringList typed = {}; // of a new line
    void (*onTyped)(WorkSheet &sheet, const QString &column) = nullptr;
    QString done;
};

const QList<PromotionKind> &promotionKinds(); // in the order of their pages
const PromotionKind &promotionKind(int kind); // one that does nothing where the line's price comes from elsewhere
