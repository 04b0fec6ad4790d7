/*
 * Makes the windows that change one card's money, points or password.
 */
#pragma once

class QWidget;
class Session;

QWidget *topUp(Session &session); // 储值卡充值管理
QWidget *changePoints(Session &session); // 会员卡积分管理
QWidget *changeCardPassword(Session &session); // 储值卡修改密码
