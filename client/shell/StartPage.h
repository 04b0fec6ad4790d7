#pragma once

#include <QWidget>

// The first tab: what the program is called and which keys work where.
class StartPage : public QWidget
{
public:
    explicit StartPage(const QString &program, QWidget *parent = nullptr);
};
