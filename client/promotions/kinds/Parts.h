#pragma once

#include "client/promotions/kinds/PromotionKind.h"

// What the sheets of several kinds have.
namespace parts {

FieldSpec box(const QString &name, const QString &caption, FieldSpec::Kind kind = FieldSpec::Number);
GridColumn typed(const QString &field, const QString &title);
extern const GridColumn listPrice, rate, special;
extern const QList<FieldSpec> period;

// What is told when something is missing.
QPair<QString, QString> named(const QString &complaint);
extern const QPair<QString, QString> noPrice;
extern const QList<QPair<QString, QString>> neededPeriod;

} // namespace parts
