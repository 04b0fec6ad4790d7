#pragma once

class QWidget;
class Session;

// 促销方案监控大厅: the promotions that there are, and a page for each kind to make new ones.
QWidget *promotionHall(Session &session);
