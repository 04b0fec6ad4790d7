#pragma once

#include "client/nodes/NodeDatabase.h"

// What the drug trace platform has for this shop. Whoever asks gets a refusal in words when nobody answers, when the
// platform refuses, or when its answer makes no sense; then all is as it was.

inline constexpr int traceCodeLength = 20;
QString productCode(const QString &traceCode); // the beginning that all codes of a product share

// What is behind a code, in the words of the platform: physic_name, drug_ent_base_info_id, batch_no ...
Values drugOf(QWidget *at, const Session &session, const QString &code);
Values drugIn(const TParcel &reply);

// A list that the platform gives for a period. It takes the place of the one that this workstation had.
struct TraceList
{
    QString function;
    QString rows; // their name in the answer
    QString table;
    QString columns;
    QString none; // told when there are none
    QString follows = {}; // what the shop learns from it, in the same step; such a list is kept by the shop itself
};
extern const TraceList shippedToUs, statesOfReports;
// begin_date, end_date, and what else the list is asked by. Without a page: all of them.
void fetch(QWidget *at, Session &session, const TraceList &list, const Values &question,
    NodeDatabase::Place place = NodeDatabase::Own);

// The drugs of one delivery with their codes, into msfx_temp_lsyd_listupout_detail of the shop.
void fetchDelivery(QWidget *at, Session &session, const QString &number, const QString &supplier);
