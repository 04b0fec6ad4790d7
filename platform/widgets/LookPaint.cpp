#include "platform/widgets/LookPaint.h"

#include <QAction>
#include <QFontMetrics>
#include <QPainter>
#include <QPainterPath>
#include <QRegularExpression>
#include <QTabBar>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int keyGap = 1;
constexpr int keyFirstGap = 8;
constexpr int menuEdge = 14;

QFont keyFont(QFont font)
{
    font.setPixelSize(std::max(look::smallSize, font.pixelSize() - 2));
    return font;
}

QString withoutMnemonic(QString text)
{
    for (qsizetype at = text.indexOf(u'&'); at >= 0; at = text.indexOf(u'&', at + 1))
        text.remove(at, 1);
    return text;
}

bool isEnabled(const QStyleOption &option) { return option.state.testFlag(QStyle::State_Enabled); }

bool isMainCommand(const QWidget *widget)
{
    const auto *button = qobject_cast<const QToolButton *>(widget);
    const QAction *action = button ? button->defaultAction() : nullptr;
    return widget && (widget->property("mainCommand").toBool() || (action && action->property("mainCommand").toBool()));
}

bool isOnBand(const QStyleOption &option) { return option.palette.color(QPalette::Window) == look::band; }

void drawStrokes(QPainter *painter, const QList<QPolygonF> &strokes, const QColor &ink, double width)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(ink, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    for (const QPolygonF &stroke : strokes)
        painter->drawPolyline(stroke);
    painter->restore();
}

} // namespace

Caption captionOf(const QString &text)
{
    if (const qsizetype tab = text.indexOf(u'\t'); tab >= 0)
        return { withoutMnemonic(text.left(tab)), text.mid(tab + 1), true };
    static const QRegularExpression key(uR"(^(.+?)\s*(\((?:&.|[A-Z]|F\d{1,2}|(?:Ctrl|Alt|Shift)\+[^()]+)\))[:：]?$)"_s);
    const auto match = key.match(text);
    if (!match.hasMatch())
        return { withoutMnemonic(text), {} };
    return { withoutMnemonic(match.captured(1)), withoutMnemonic(match.captured(2)) };
}

QSize captionSize(const QString &text, const QFont &font)
{
    const Caption caption = captionOf(text);
    const QFontMetrics metrics(font);
    const int gap = caption.key.isEmpty() ? 0 : caption.keyFirst ? keyFirstGap : keyGap;
    return { metrics.horizontalAdvance(caption.text) + gap + QFontMetrics(keyFont(font)).horizontalAdvance(caption.key),
        metrics.height() };
}

void paintCaption(QPainter *painter, const QRect &room, const QString &text, const QFont &font, const QColor &ink,
    const QColor &keyInk, Qt::Alignment alignment)
{
    const Caption caption = captionOf(text);
    const QFontMetrics metrics(font);
    const QSize size = captionSize(text, font);
    int left = room.left();
    if (alignment & Qt::AlignRight)
        left = room.right() + 1 - size.width();
    else if (alignment & Qt::AlignHCenter)
        left += (room.width() - size.width()) / 2;
    const int baseline = room.top() + (room.height() - metrics.height()) / 2 + metrics.ascent();
    const int textWidth = metrics.horizontalAdvance(caption.text);
    const int keyWidth = size.width() - textWidth - (caption.keyFirst ? keyFirstGap : keyGap);

    painter->setFont(font);
    painter->setPen(ink);
    painter->drawText(caption.keyFirst ? left + keyWidth + keyFirstGap : left, baseline, caption.text);
    if (caption.key.isEmpty())
        return;
    painter->setFont(keyFont(font));
    painter->setPen(keyInk);
    painter->drawText(caption.keyFirst ? left : left + textWidth + keyGap, baseline, caption.key);
}

static void drawBox(QPainter *painter, const QRect &rect, const QColor &fill, const QColor &frame, int frameWidth)
{
    const double half = frameWidth / 2.0;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(frame, frameWidth));
    painter->setBrush(fill.isValid() ? QBrush(fill) : QBrush());
    painter->drawRoundedRect(QRectF(rect).adjusted(half, half, -half, -half), look::radius, look::radius);
    painter->restore();
}

// Round lines are slow, and there are many boxes: corners are drawn once for all that have these colours.
void paintBox(QPainter *painter, const QRect &rect, const QColor &fill, const QColor &frame, int frameWidth)
{
    const int corner = look::radius + frameWidth, width = rect.width() - 2 * corner,
              height = rect.height() - 2 * corner;
    if (width < 0 || height < 0 || painter->deviceTransform().type() > QTransform::TxTranslate)
        return drawBox(painter, rect, fill, frame, frameWidth);
    static std::map<std::tuple<QRgb, QRgb, int>, QImage> known;
    QImage &corners = known[{ fill.isValid() ? fill.rgba() : 0, frame.rgba(), frameWidth }];
    if (corners.isNull()) {
        corners = QImage(2 * corner, 2 * corner, QImage::Format_ARGB32_Premultiplied);
        corners.fill(Qt::transparent);
        QPainter once(&corners);
        drawBox(&once, corners.rect(), fill, frame, frameWidth);
    }
    const int left = rect.left(), top = rect.top(), right = left + corner + width, bottom = top + corner + height;
    for (const int x : { left, right })
        for (const int y : { top, bottom })
            painter->drawImage(x, y, corners, x == left ? 0 : corner, y == top ? 0 : corner, corner, corner);
    for (const int y : { top, rect.bottom() + 1 - frameWidth })
        painter->fillRect(left + corner, y, width, frameWidth, frame);
    for (const int x : { left, rect.right() + 1 - frameWidth })
        painter->fillRect(x, top + corner, frameWidth, height, frame);
    if (!fill.isValid())
        return;
    const int inside = corner - frameWidth;
    painter->fillRect(left + frameWidth, top + corner, rect.width() - 2 * frameWidth, height, fill);
    painter->fillRect(left + corner, top + frameWidth, width, inside, fill);
    painter->fillRect(left + corner, bottom, width, inside, fill);
}

void paintArrow(QPainter *painter, const QRect &rect, Qt::ArrowType direction, const QColor &ink)
{
    const QPointF middle = QRectF(rect).center();
    const auto at = [&](double along, double across) {
        switch (direction) {
        case Qt::UpArrow:
            return middle + QPointF(across, -along);
        case Qt::LeftArrow:
            return middle + QPointF(-along, across);
        case Qt::RightArrow:
            return middle + QPointF(along, across);
        default:
            return middle + QPointF(across, along);
        }
    };
    drawStrokes(painter, { { { at(-1.8, -3.6), at(1.8, 0), at(-1.8, 3.6) } } }, ink, 1.5);
}

void paintCross(QPainter *painter, const QRect &rect, const QColor &ink)
{
    const QPointF middle = QRectF(rect).center();
    const QPointF down(4, 4), up(4, -4);
    drawStrokes(painter, { { { middle - down, middle + down } }, { { middle - up, middle + up } } }, ink, 1.5);
}

void paintTick(QPainter *painter, const QRect &rect, const QColor &ink)
{
    const QPointF middle = QRectF(rect).center();
    drawStrokes(
        painter, { { { middle + QPointF(-4, 0), middle + QPointF(-1, 3), middle + QPointF(4, -3.5) } } }, ink, 2);
}

void paintField(QPainter *painter, const QStyleOption &option, const QWidget *widget)
{
    const bool canChange = isEnabled(option) && !option.state.testFlag(QStyle::State_ReadOnly);
    if (widget && widget->property("invalid").toBool())
        paintBox(painter, option.rect, look::wrongBehind, look::wrong, 2);
    else if (!canChange)
        paintBox(painter, option.rect, look::panel, look::line);
    else if (option.state.testFlag(QStyle::State_HasFocus))
        paintBox(painter, option.rect, look::surface, look::accent, 2);
    else
        paintBox(painter, option.rect, look::surface, look::frame);
}

void paintButton(QPainter *painter, const QStyleOptionButton &option)
{
    const bool hasFocus = option.state.testFlag(QStyle::State_HasFocus);
    const bool isPressed = option.state & (QStyle::State_Sunken | QStyle::State_On);
    if (!isEnabled(option)) {
        paintBox(painter, option.rect, look::panel, look::line);
    } else if (option.features.testFlag(QStyleOptionButton::DefaultButton)) {
        const QColor fill = isPressed ? look::accentPressed : look::accent;
        paintBox(painter, option.rect, fill, fill);
        if (hasFocus)
            paintBox(painter, option.rect.adjusted(2, 2, -2, -2), fill, Qt::white);
    } else {
        const bool isHovered = option.state.testFlag(QStyle::State_MouseOver);
        const QColor fill = isPressed ? look::current : isHovered ? look::head : look::surface;
        paintBox(painter, option.rect, fill, hasFocus || isPressed ? look::accent : look::frame, hasFocus ? 2 : 1);
    }
}

void paintButtonLabel(QPainter *painter, const QStyleOptionButton &option)
{
    const bool isDefault = option.features.testFlag(QStyleOptionButton::DefaultButton);
    QColor ink = look::ink, keyInk = captionOf(option.text).keyFirst ? look::accent : look::inkSoft;
    if (!isEnabled(option))
        ink = keyInk = look::inkOff;
    else if (isDefault)
        ink = keyInk = Qt::white;
    QRect room = option.rect;
    if (option.features.testFlag(QStyleOptionButton::HasMenu)) {
        paintArrow(painter, QRect(room.right() - 20, room.top(), 16, room.height()), Qt::DownArrow, ink);
        room.adjust(0, 0, -16, 0);
    }
    if (!option.icon.isNull()) {
        const QSize size = option.iconSize;
        const int width
            = size.width() + (option.text.isEmpty() ? 0 : captionSize(option.text, painter->font()).width() + 6);
        const QRect place(QPoint(room.center().x() - width / 2, room.center().y() - size.height() / 2), size);
        option.icon.paint(painter, place, Qt::AlignCenter, isEnabled(option) ? QIcon::Normal : QIcon::Disabled);
        room.adjust(size.width() + 6, 0, 0, 0);
    }
    paintCaption(painter, room, option.text, painter->font(), ink, keyInk);
}

void paintCheckBox(QPainter *painter, const QStyleOption &option)
{
    const bool isOn = option.state.testFlag(QStyle::State_On);
    const bool hasFocus = option.state.testFlag(QStyle::State_HasFocus);
    const bool canChange = isEnabled(option) && !option.state.testFlag(QStyle::State_ReadOnly);
    const bool isPartly = option.state.testFlag(QStyle::State_NoChange);
    if (!canChange)
        paintBox(painter, option.rect, look::panel, look::line);
    else if (isOn && hasFocus) {
        paintBox(painter, option.rect, look::surface, look::accent, 2);
        painter->fillRect(option.rect.adjusted(3, 3, -3, -3), look::accent);
    } else if (isOn)
        paintBox(painter, option.rect, look::accent, look::accent);
    else
        paintBox(painter, option.rect, look::surface, hasFocus ? look::accent : look::frame, hasFocus ? 2 : 1);
    if (isOn)
        paintTick(painter, option.rect, canChange ? QColor(Qt::white) : look::inkSoft);
    else if (isPartly)
        painter->fillRect(option.rect.adjusted(4, 4, -4, -4), canChange ? look::accent : look::inkSoft);
}

void paintRadioButton(QPainter *painter, const QStyleOption &option)
{
    const bool hasFocus = option.state.testFlag(QStyle::State_HasFocus);
    const double half = hasFocus ? 1 : 0.5;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(hasFocus ? look::accent : isEnabled(option) ? look::frame : look::line, 2 * half));
    painter->setBrush(isEnabled(option) ? look::surface : look::panel);
    painter->drawEllipse(QRectF(option.rect).adjusted(half, half, -half, -half));
    if (option.state.testFlag(QStyle::State_On)) {
        painter->setPen(Qt::NoPen);
        painter->setBrush(isEnabled(option) ? look::accent : look::inkSoft);
        painter->drawEllipse(QRectF(option.rect).adjusted(4, 4, -4, -4));
    }
    painter->restore();
}

bool hasMenuArrow(const QStyleOptionToolButton &option)
{
    return option.features.testFlag(QStyleOptionToolButton::HasMenu) && !isOnBand(option);
}

void paintToolButton(QPainter *painter, const QStyleOptionToolButton &option, const QWidget *widget)
{
    const bool onBand = isOnBand(option);
    const QRect ground = option.rect.adjusted(2, 0, -2, 0);
    if (option.state & (QStyle::State_Sunken | QStyle::State_On))
        paintBox(painter, ground, onBand ? look::accent : look::current, onBand ? look::accent : look::current);
    else if (isEnabled(option) && option.state.testFlag(QStyle::State_MouseOver))
        paintBox(painter, ground, onBand ? look::accent : look::head, onBand ? look::accent : look::head);
    if (option.state.testFlag(QStyle::State_HasFocus))
        paintBox(painter, ground, {}, look::accent, 2);

    QColor ink = onBand ? look::bandInk : isMainCommand(widget) ? look::accent : look::ink;
    QColor keyInk = onBand ? look::bandInkSoft : look::inkSoft;
    if (!isEnabled(option))
        ink = keyInk = look::inkOff;
    QRect room = option.rect;
    if (hasMenuArrow(option)) {
        paintArrow(painter, QRect(room.right() - 18, room.top(), 12, room.height()), Qt::DownArrow, ink);
        room.adjust(0, 0, -16, 0);
    }
    if (option.arrowType != Qt::NoArrow)
        paintArrow(painter, room, option.arrowType, ink);
    else if (!option.icon.isNull() && option.toolButtonStyle != Qt::ToolButtonTextOnly)
        option.icon.paint(painter, room, Qt::AlignCenter, isEnabled(option) ? QIcon::Normal : QIcon::Disabled);
    else
        paintCaption(painter, room, option.text, option.font, ink, keyInk);
}

void paintTab(QPainter *painter, const QStyleOptionTab &option, const QWidget *widget)
{
    const auto *bar = qobject_cast<const QTabBar *>(widget);
    const bool isInPage = !option.documentMode; // a framed page follows below, in the colour of a field
    const QRect rect = option.rect;
    if (option.state.testFlag(QStyle::State_Selected)) {
        painter->fillRect(rect, isInPage ? look::surface : look::panel);
        painter->fillRect(QRect(rect.topLeft(), QSize(rect.width(), 2)), look::accent);
        painter->fillRect(QRect(rect.left(), rect.top() + 2, 1, rect.height() - 2), look::line);
        painter->fillRect(QRect(rect.right(), rect.top() + 2, 1, rect.height() - 2), look::line);
        if (bar && bar->hasFocus())
            paintBox(painter, rect.adjusted(4, 5, -4, -4), {}, look::accent);
        return;
    }
    painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::line);
    const bool isBeforeSelected = option.selectedPosition == QStyleOptionTab::NextIsSelected;
    const bool isLast = option.position == QStyleOptionTab::End || option.position == QStyleOptionTab::OnlyOneTab;
    if (!isBeforeSelected && !isLast)
        painter->fillRect(QRect(rect.right(), rect.center().y() - 7, 1, 16), look::line);
}

void paintTitle(QPainter *painter, const QStyleOptionHeader &option)
{
    const QRect rect = option.rect;
    painter->fillRect(rect, look::head);
    if (option.orientation == Qt::Vertical) {
        painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::hair);
        painter->fillRect(QRect(rect.right(), rect.top(), 1, rect.height()), look::line);
        return;
    }
    painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::frame);
    if (option.position != QStyleOptionHeader::End && option.position != QStyleOptionHeader::OnlyOneSection)
        painter->fillRect(QRect(rect.right(), rect.top() + 5, 1, rect.height() - 11), look::line);
}

void paintTitleLabel(QPainter *painter, const QStyleOptionHeader &option)
{
    QRect room = option.rect.adjusted(look::cellPadding, 0, -look::cellPadding, 0);
    if (option.sortIndicator != QStyleOptionHeader::None) {
        const bool isUp = option.sortIndicator == QStyleOptionHeader::SortUp;
        paintArrow(painter, QRect(room.right() - 9, room.top(), 10, room.height()), isUp ? Qt::UpArrow : Qt::DownArrow,
            look::accent);
        room.adjust(0, 0, -14, 0);
    }
    painter->setPen(option.palette.color(QPalette::ButtonText));
    painter->drawText(room, int(option.textAlignment | Qt::AlignVCenter),
        option.fontMetrics.elidedText(option.text, Qt::ElideRight, room.width()));
}

void paintMenuItem(QPainter *painter, const QStyleOptionMenuItem &option)
{
    const QRect rect = option.rect;
    if (option.menuItemType == QStyleOptionMenuItem::Separator) {
        painter->fillRect(QRect(rect.left() + 10, rect.center().y(), rect.width() - 20, 1), look::line);
        return;
    }
    if (isEnabled(option) && option.state.testFlag(QStyle::State_Selected))
        paintRowMark(painter, rect, true, true);
    const QColor ink = isEnabled(option) ? look::ink : look::inkOff;
    QRect room = rect.adjusted(menuEdge, 0, -menuEdge, 0);
    if (option.menuHasCheckableItems) {
        if (option.checked)
            paintTick(painter, QRect(room.left(), room.top(), 12, room.height()), ink);
        room.adjust(20, 0, 0, 0);
    }
    const qsizetype tab = option.text.indexOf(u'\t');
    paintCaption(painter, room, option.text.left(tab), option.font, ink,
        isEnabled(option) ? look::inkSoft : look::inkOff, Qt::AlignLeft);
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu)
        paintArrow(painter, QRect(room.right() - 8, room.top(), 10, room.height()), Qt::RightArrow, ink);
    if (tab < 0)
        return;
    painter->setFont(keyFont(option.font));
    painter->setPen(isEnabled(option) ? look::inkSoft : look::inkOff);
    painter->drawText(room, Qt::AlignRight | Qt::AlignVCenter, option.text.mid(tab + 1));
}

void paintMenuBarItem(QPainter *painter, const QStyleOptionMenuItem &option, const QWidget *widget)
{
    const bool onBand = widget && widget->palette().color(QPalette::Window) == look::band;
    painter->fillRect(option.rect, onBand ? look::band : look::panel);
    if (isEnabled(option) && option.state & (QStyle::State_Selected | QStyle::State_Sunken))
        painter->fillRect(option.rect, onBand ? look::accent : look::current);
    const QColor ink = onBand ? look::bandInk : look::ink, keyInk = onBand ? look::bandInkSoft : look::inkSoft;
    paintCaption(painter, option.rect, option.text, option.font, isEnabled(option) ? ink : look::inkOff, keyInk);
}

void paintScrollBar(QPainter *painter, const QStyleOptionSlider &option, const QRect &slider)
{
    painter->fillRect(option.rect, look::panel);
    if (slider.isEmpty() || option.minimum == option.maximum)
        return;
    const bool isHeld = option.state & (QStyle::State_Sunken | QStyle::State_MouseOver);
    const QRect handle
        = option.orientation == Qt::Vertical ? slider.adjusted(3, 2, -3, -2) : slider.adjusted(2, 3, -2, -3);
    const QColor fill = isHeld ? look::inkSoft : look::frame;
    paintBox(painter, handle, fill, fill);
}

void paintProgress(QPainter *painter, const QStyleOptionProgressBar &option)
{
    paintBox(painter, option.rect, look::surface, look::frame);
    const QRect room = option.rect.adjusted(2, 2, -2, -2);
    const double range = double(option.maximum) - option.minimum;
    if (range <= 0) { // nobody knows how long it takes: a piece that moves on
        const int piece = room.width() / 10;
        painter->fillRect(
            QRect(room.left() + piece * (option.progress % 10), room.top(), piece, room.height()), look::accent);
        return;
    }
    const double done = std::clamp((double(option.progress) - option.minimum) / range, 0.0, 1.0);
    painter->fillRect(QRect(room.topLeft(), QSize(qRound(room.width() * done), room.height())), look::accent);
}

void paintRowMark(QPainter *painter, const QRect &rect, bool hasFocus, bool withBar)
{
    painter->fillRect(rect, hasFocus ? look::current : look::currentAway);
    if (hasFocus && withBar)
        painter->fillRect(QRect(rect.topLeft(), QSize(look::currentBar, rect.height())), look::accent);
}
