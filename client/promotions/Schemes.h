#pragma once

#include "client/worksheet/WorkSheetKind.h"

// A promotion is made on a sheet of its kind: a head, and the goods that it holds for. What differs between the kinds
// stands in one table; SPRetail_PromotionManage stores them all.
struct PromotionKind
{
    int kind; // youxj: of an article's promotions the lowest counts at the till
    QString series; // of their numbers
    QString page; // the caption
    QString save; // the command
    QString note = {}; // above the goods
    QList<FieldSpec> head = {}; // besides number, name, day and remark; named like the columns of the lines they fill
    Values initial = {};
    QStringList today = { QStringLiteral("rq") }; // fields that begin with the day
    QList<QPair<QString, QString>> needed; // fields without which nothing is stored, and what is told
    bool needsHeadFirst = true; // nor goods added
    QString none; // told without goods
    QList<QPair<QString, QString>> notZero = {}; // columns, and what is told
    bool isWhole = false; // the numbers of the head are
    QList<GridColumn> columns = {}; // besides those of the goods
    KeptLayout layout; // in place of the columns
    QStringList typed = {}; // of a new line
    QString done;
};

const QList<PromotionKind> &promotionKinds();
WorkSheetKind schemeSheet(Session &session, const PromotionKind &scheme);
WorkSheetKind manyBoxes(Session &session); // a window of its own, where promotions are changed, too
