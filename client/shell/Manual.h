#pragma once

class QWidget;

void showManual(QWidget *at); // 帮助文件: the main roads by keyboard
