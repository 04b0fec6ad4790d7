#pragma once

class QString;
class QWidget;
class Session;

// Goods whose maintenance is due: planned, looked at in the warehouse, posted as a record.
QWidget *keyGoodsPreparation(Session &session, const QString &table);
QWidget *stockPreparation(Session &session, const QString &table);
