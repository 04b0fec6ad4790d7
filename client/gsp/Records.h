#pragma once

class QString;
class QWidget;
class Session;

// Quality records: their heads at the left, the lines of the current one at the right, where the quality staff type in
// what they have found.
QWidget *displayRecords(Session &session, const QString &table);
QWidget *keyGoodsRecords(Session &session, const QString &table);
QWidget *stockRecords(Session &session, const QString &table);
QWidget *climateRecords(Session &session, const QString &table); // temperature and humidity, by day
QWidget *ownRecords(Session &session, const QString &scheme); // of a kind that the shop has added for itself
