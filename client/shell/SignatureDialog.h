#pragma once

#include <QString>

class QWidget;
class Session;

// Lets somebody sign with a password of her own. Her name, or nothing when she leaves.
QString signature(QWidget *at, Session &session);
