#pragma once

class QString;
class QWidget;
class Session;

// 商品帐页: all movements of one goods, the newest first. Nothing happens without a goods.
void showGoodsLedger(QWidget *at, Session &session, const QString &article);
