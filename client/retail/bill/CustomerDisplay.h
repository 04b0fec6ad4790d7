#pragma once

#include <QString>
#include <functional>

struct TillSettings;

// The small display that the customer sees, if this workstation has one.
class CustomerDisplay
{
public:
    // What is wrong with it is said once, not with every article.
    CustomerDisplay(const TillSettings &settings, const std::function<void(const QString &text)> &complain);

    // Items: 初始 clears it; 单价, 应收 and 找零 show an amount.
    void show(QStringView item, const QString &value);

private:
    QString m_port; // empty: there is none
    std::function<void(const QString &text)> m_complain;
};

void ShowCustomerDisplay(const QString &port, QStringView item, const QString &value);
