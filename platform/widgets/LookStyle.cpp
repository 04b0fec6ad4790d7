#include "platform/widgets/LookStyle.h"

#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/LookPaint.h"

#include <QAbstractItemView>
#include <QDialog>
#include <QHeaderView>
#include <QListView>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStatusBar>
#include <QTabBar>
#include <QTextEdit>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int checkSize = 16;
constexpr int dropArrow = 22;
constexpr int menuRow = 28;
constexpr int separatorRow = 9;

// Something with scroll bars that is a field all the same.
bool isTallField(const QWidget *widget)
{
    return qobject_cast<const QTextEdit *>(widget) || qobject_cast<const QPlainTextEdit *>(widget)
        || (widget && widget->property("field").toBool());
}

// A line edit that belongs to a drop-down or a date field, which paints the frame.
bool isInsideField(const QStyleOption *option)
{
    const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
    return frame && frame->lineWidth <= 0;
}

bool isCellEditor(const QWidget *widget)
{
    const QWidget *parent = widget ? widget->parentWidget() : nullptr;
    const auto *view = parent ? qobject_cast<const QAbstractItemView *>(parent->parentWidget()) : nullptr;
    return view && view->viewport() == parent;
}

void paintCellEditor(QPainter *painter, const QStyleOption *option, const QWidget *widget)
{
    const bool isWrong = widget->property("invalid").toBool();
    painter->fillRect(option->rect, isWrong ? look::wrong : look::accent);
    painter->fillRect(option->rect.adjusted(2, 2, -2, -2), isWrong ? look::wrongBehind : look::surface);
}

void paintFrame(QPainter *painter, const QRect &rect, const QColor &colour)
{
    painter->setPen(colour);
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(rect.adjusted(0, 0, -1, -1));
}

void paintStyledPanel(QPainter *painter, const QStyleOption *option, const QWidget *widget)
{
    if (!isTallField(widget))
        return paintFrame(painter, option->rect, widget && widget->isWindow() ? look::frame : look::line);
    QStyleOption field(*option);
    field.state.setFlag(QStyle::State_ReadOnly, widget->property("readOnly").toBool());
    paintField(painter, field, widget);
}

// The branch in front of a tree's item, or an item that no delegate of ours paints.
void paintItemGround(QPainter *painter, const QStyleOptionViewItem *item, const QWidget *widget, bool withBar)
{
    if (item->state.testFlag(QStyle::State_Selected))
        paintRowMark(painter, item->rect,
            !widget || hasFocusInside(widget) || widget->window()->windowType() == Qt::Popup, withBar);
    else if (item->backgroundBrush.style() != Qt::NoBrush)
        painter->fillRect(item->rect, item->backgroundBrush);
    if (item->state.testFlag(QStyle::State_HasFocus)) // also where nothing is selected yet
        painter->fillRect(QRect(item->rect.topLeft(), QSize(look::currentBar, item->rect.height())), look::accent);
}

void paintDropPlace(QPainter *painter, const QRect &place, const QWidget *widget)
{
    const QRect row(0, place.top(), widget->width(), place.height());
    if (row.height() <= 1)
        painter->fillRect(row.adjusted(0, 0, 0, 1), look::accent);
    else
        paintBox(painter, row, {}, look::accent, 2);
}

void paintTabLabel(QPainter *painter, const QStyleOptionTab *tab, const QRect &room, const QWidget *widget)
{
    const bool isSelected = tab->state.testFlag(QStyle::State_Selected);
    painter->setPen(!tab->state.testFlag(QStyle::State_Enabled) ? look::inkOff
            : isSelected                                        ? look::ink
                                                                : look::inkSoft);
    painter->setFont(widget ? widget->font() : painter->font());
    painter->drawText(room, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextHideMnemonic | Qt::TextSingleLine, tab->text);
}

QSize menuItemSize(const QStyleOptionMenuItem &item)
{
    if (item.menuItemType == QStyleOptionMenuItem::Separator)
        return { 10, separatorRow };
    const QSize caption = captionSize(item.text.section(u'\t', 0, 0), item.font);
    const int gaps = 2 * 14 + (item.menuHasCheckableItems ? 20 : 0);
    const bool hasMore = item.text.contains(u'\t') || item.menuItemType == QStyleOptionMenuItem::SubMenu;
    return { caption.width() + gaps + (hasMore ? 28 : 0), menuRow };
}

// The tab bar that a cross belongs to; null for any other widget.
QTabBar *tabOf(const QWidget *cross)
{
    return qobject_cast<const QAbstractButton *>(cross) && !qobject_cast<const QToolButton *>(cross)
        ? qobject_cast<QTabBar *>(cross->parentWidget())
        : nullptr;
}

bool isCrossOfActive(const QTabBar *bar, const QWidget *cross)
{
    return bar->tabButton(bar->currentIndex(), QTabBar::RightSide) == cross;
}

// Qt hands the default over to each button that gets the focus. The colour stays with the window's own.
QStyleOptionButton withMainCommand(const QStyleOptionButton &option, const QWidget *widget)
{
    QStyleOptionButton button(option);
    if (widget && widget->property("mainCommand").toBool())
        button.features |= QStyleOptionButton::DefaultButton;
    else if (option.state.testFlag(QStyle::State_HasFocus))
        button.features &= ~QStyleOptionButton::DefaultButton;
    return button;
}

QSize buttonSize(const QStyleOptionButton &button, const QWidget *widget)
{
    const QSize caption = captionSize(button.text, widget ? widget->font() : QFont());
    int width = caption.width() + 2 * look::buttonGap;
    if (!button.icon.isNull())
        width += button.iconSize.width() + 6;
    if (button.features.testFlag(QStyleOptionButton::HasMenu))
        width += 16;
    const int least = captionOf(button.text).keyFirst || button.text.isEmpty() ? 0 : look::buttonWidth;
    return { std::max(width, least), std::max(look::button, caption.height() + 8) };
}

QSize toolButtonSize(const QStyleOptionToolButton &button, const QSize &contents)
{
    if (button.text.isEmpty() || button.toolButtonStyle != Qt::ToolButtonTextOnly)
        return contents.expandedTo({ 20, 20 });
    const int menu = hasMenuArrow(button) ? 16 : 0;
    return { captionSize(button.text, button.font).width() + 16 + menu, look::toolbar - 8 };
}

QRect comboPart(const QRect &rect, QStyle::SubControl part)
{
    switch (part) {
    case QStyle::SC_ComboBoxEditField:
        return rect.adjusted(5, 2, -dropArrow, -2);
    case QStyle::SC_ComboBoxArrow:
        return { rect.right() + 1 - dropArrow, rect.top(), dropArrow, rect.height() };
    default:
        return rect;
    }
}

QRect spinBoxPart(const QRect &rect, QStyle::SubControl part)
{
    const int left = rect.right() - 20, half = rect.height() / 2;
    switch (part) {
    case QStyle::SC_SpinBoxUp:
        return { left, rect.top(), 20, half };
    case QStyle::SC_SpinBoxDown:
        return { left, rect.top() + half, 20, rect.height() - half };
    case QStyle::SC_SpinBoxEditField:
        return rect.adjusted(5, 2, -22, -2);
    default:
        return rect;
    }
}

QRect scrollBarPart(const QStyleOptionSlider &bar, QStyle::SubControl part)
{
    const bool isVertical = bar.orientation == Qt::Vertical;
    const int length = isVertical ? bar.rect.height() : bar.rect.width();
    const qint64 range = qint64(bar.maximum) - bar.minimum;
    const int slider = range <= 0
        ? length
        : std::min(
            length, std::max(32, int(qint64(length) * bar.pageStep / std::max<qint64>(1, range + bar.pageStep))));
    const int start = QStyle::sliderPositionFromValue(
        bar.minimum, bar.maximum, bar.sliderPosition, length - slider, bar.upsideDown);
    const auto piece = [&](int from, int size) {
        return isVertical ? QRect(0, from, bar.rect.width(), size) : QRect(from, 0, size, bar.rect.height());
    };
    switch (part) {
    case QStyle::SC_ScrollBarGroove:
        return bar.rect;
    case QStyle::SC_ScrollBarSlider:
        return piece(start, slider);
    case QStyle::SC_ScrollBarSubPage:
        return piece(0, start);
    case QStyle::SC_ScrollBarAddPage:
        return piece(start + slider, length - start - slider);
    default:
        return {};
    }
}

} // namespace

LookStyle::LookStyle()
    : QProxyStyle(u"Fusion"_s)
{
}

QPalette LookStyle::standardPalette() const { return look::palette(); }

void LookStyle::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    if (widget->property("band").toBool()) {
        QPalette palette = widget->palette();
        palette.setColor(QPalette::Window, look::band);
        palette.setColor(QPalette::WindowText, look::bandInk);
        palette.setColor(look::softRole, look::bandInkSoft);
        widget->setPalette(palette);
        widget->setAutoFillBackground(true);
    }
    if (auto *titles = qobject_cast<QHeaderView *>(widget)) {
        QPalette palette = titles->palette();
        palette.setColor(QPalette::ButtonText, look::inkSoft);
        titles->setPalette(palette);
        if (titles->font().pixelSize() == look::textSize)
            look::setText(titles, look::Text::Label);
    } else if (qobject_cast<QStatusBar *>(widget)) {
        look::setText(widget, look::Text::Small);
    } else if (auto *frame = qobject_cast<QFrame *>(widget); frame && isTallField(widget)) {
        frame->setFrameStyle(frame->frameStyle()); // its width was asked for before it was known what it is
    } else if (auto *button = qobject_cast<QPushButton *>(widget)) {
        if (button->isDefault())
            button->setProperty("mainCommand", true);
    } else if (tabOf(widget)) {
        widget->installEventFilter(this);
    }
}

// Only the active tab shows its cross. Elsewhere, a click on the place of the cross opens the tab like any other.
bool LookStyle::eventFilter(QObject *watched, QEvent *event)
{
    auto *cross = qobject_cast<QWidget *>(watched);
    QTabBar *bar = event->type() == QEvent::MouseButtonPress ? tabOf(cross) : nullptr;
    if (!bar || isCrossOfActive(bar, cross))
        return false;
    for (int i = 0; i < bar->count(); ++i)
        if (bar->tabButton(i, QTabBar::RightSide) == cross)
            bar->setCurrentIndex(i);
    return true;
}

void LookStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const QRect rect = option->rect;
    switch (element) {
    case PE_FrameFocusRect:
    case PE_FrameStatusBarItem:
    case PE_FrameLineEdit:
    case PE_IndicatorToolBarHandle:
    case PE_PanelMenuBar:
        return;
    case PE_PanelLineEdit:
        if (isInsideField(option))
            return;
        return isCellEditor(widget) ? paintCellEditor(painter, option, widget) : paintField(painter, *option, widget);
    case PE_Frame:
        return paintStyledPanel(painter, option, widget);
    case PE_PanelButtonCommand:
        if (const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option))
            paintButton(painter, *button);
        return;
    case PE_IndicatorCheckBox: {
        QStyleOption box(*option);
        box.state.setFlag(State_ReadOnly, widget && widget->property("readOnly").toBool());
        return paintCheckBox(painter, box);
    }
    case PE_IndicatorRadioButton:
        return paintRadioButton(painter, *option);
    case PE_IndicatorItemViewItemCheck: {
        QStyleOption box(*option);
        box.state &= ~State_HasFocus;
        return paintCheckBox(painter, box);
    }
    case PE_IndicatorArrowDown:
        return paintArrow(painter, rect, Qt::DownArrow, look::ink);
    case PE_IndicatorArrowUp:
        return paintArrow(painter, rect, Qt::UpArrow, look::ink);
    case PE_IndicatorArrowLeft:
        return paintArrow(painter, rect, Qt::LeftArrow, look::ink);
    case PE_IndicatorArrowRight:
        return paintArrow(painter, rect, Qt::RightArrow, look::ink);
    case PE_IndicatorBranch:
        if (option->state.testFlag(State_Children))
            paintArrow(
                painter, rect, option->state.testFlag(State_Open) ? Qt::DownArrow : Qt::RightArrow, look::inkSoft);
        return;
    case PE_PanelItemViewRow:
    case PE_PanelItemViewItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option)) {
            const bool isList = qobject_cast<const QListView *>(widget);
            paintItemGround(painter, item, widget, element == PE_PanelItemViewRow || isList);
        }
        return;
    case PE_IndicatorItemViewItemDrop:
        return paintDropPlace(painter, rect, widget);
    case PE_PanelMenu:
        return painter->fillRect(rect, look::surface);
    case PE_FrameMenu:
    case PE_FrameWindow:
        return paintFrame(painter, rect, look::frame);
    case PE_PanelTipLabel:
        painter->fillRect(rect, look::surface);
        return paintFrame(painter, rect, look::frame);
    case PE_FrameGroupBox:
    case PE_FrameDockWidget:
        return paintFrame(painter, rect, look::line);
    case PE_FrameTabWidget:
        painter->fillRect(rect, look::surface);
        return paintFrame(painter, rect, look::line);
    case PE_FrameTabBarBase:
        return painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::line);
    case PE_PanelStatusBar:
        return painter->fillRect(QRect(rect.topLeft(), QSize(rect.width(), 1)), look::line);
    case PE_IndicatorToolBarSeparator:
        return painter->fillRect(QRect(rect.center().x(), rect.center().y() - 7, 1, 16), look::line);
    case PE_IndicatorTabClose:
        if (const QTabBar *bar = tabOf(widget); bar && !isCrossOfActive(bar, widget))
            return;
        if (option->state.testFlag(State_MouseOver))
            paintBox(painter, rect, look::head, look::head);
        return paintCross(painter, rect, look::ink);
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void LookStyle::drawControl(
    ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const QRect rect = option->rect;
    const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
    const auto *title = qstyleoption_cast<const QStyleOptionHeader *>(option);
    const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
    const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
    switch (element) {
    case CE_PushButtonBevel:
        if (button && !button->features.testFlag(QStyleOptionButton::Flat))
            paintButton(painter, withMainCommand(*button, widget));
        return;
    case CE_PushButtonLabel:
        if (button)
            paintButtonLabel(painter, withMainCommand(*button, widget));
        return;
    case CE_TabBarTabShape:
        if (tab)
            paintTab(painter, *tab, widget);
        return;
    case CE_TabBarTabLabel:
        if (tab)
            paintTabLabel(painter, tab, subElementRect(SE_TabBarTabText, option, widget), widget);
        return;
    case CE_Header:
        if (title) {
            paintTitle(painter, *title);
            paintTitleLabel(painter, *title);
        }
        return;
    case CE_HeaderSection:
        if (title)
            paintTitle(painter, *title);
        return;
    case CE_HeaderLabel:
        if (title)
            paintTitleLabel(painter, *title);
        return;
    case CE_HeaderEmptyArea:
        painter->fillRect(rect, look::head);
        return painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::frame);
    case CE_MenuItem:
        if (item)
            paintMenuItem(painter, *item);
        return;
    case CE_MenuBarItem:
        if (item)
            paintMenuBarItem(painter, *item, widget);
        return;
    case CE_MenuEmptyArea:
        return;
    case CE_MenuBarEmptyArea:
        return painter->fillRect(rect, widget ? widget->palette().color(QPalette::Window) : look::panel);
    case CE_ToolBar:
        painter->fillRect(rect, look::panel);
        return painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), look::line);
    case CE_Splitter: {
        const bool isUpright = option->state.testFlag(State_Horizontal);
        return painter->fillRect(isUpright ? QRect(rect.center().x(), rect.top(), 1, rect.height())
                                           : QRect(rect.left(), rect.center().y(), rect.width(), 1),
            look::line);
    }
    case CE_ProgressBar:
        if (const auto *progress = qstyleoption_cast<const QStyleOptionProgressBar *>(option))
            paintProgress(painter, *progress);
        return;
    case CE_ComboBoxLabel:
        if (const auto *combo = qstyleoption_cast<const QStyleOptionComboBox *>(option); combo && !combo->editable) {
            const QRect room = comboPart(rect, SC_ComboBoxEditField).adjusted(2, 0, 0, 0);
            painter->setPen(option->palette.color(QPalette::Text));
            painter->drawText(room, Qt::AlignLeft | Qt::AlignVCenter,
                option->fontMetrics.elidedText(combo->currentText, Qt::ElideRight, room.width()));
        }
        return;
    case CE_ShapedFrame:
        if (const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option)) {
            if (frame->frameShape == QFrame::HLine)
                return painter->fillRect(QRect(rect.left(), rect.center().y(), rect.width(), 1), look::line);
            if (frame->frameShape == QFrame::VLine)
                return painter->fillRect(QRect(rect.center().x(), rect.top(), 1, rect.height()), look::line);
            if (frame->frameShape != QFrame::NoFrame)
                return paintStyledPanel(painter, option, widget);
        }
        return;
    case CE_SizeGrip:
        return;
    default:
        QProxyStyle::drawControl(element, option, painter, widget);
    }
}

void LookStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const
{
    const QColor arrowInk = option->state.testFlag(State_Enabled) ? look::ink : look::inkOff;
    switch (control) {
    case CC_ComboBox:
        if (widget && widget->property("readOnly").toBool()) { // as any other field that can't be changed
            QStyleOptionComplex field = *option;
            field.state.setFlag(State_ReadOnly);
            return paintField(painter, field, widget);
        }
        if (isCellEditor(widget))
            paintCellEditor(painter, option, widget);
        else
            paintField(painter, *option, widget);
        return paintArrow(painter, comboPart(option->rect, SC_ComboBoxArrow), Qt::DownArrow, arrowInk);
    case CC_SpinBox:
        if (isCellEditor(widget))
            paintCellEditor(painter, option, widget);
        else
            paintField(painter, *option, widget);
        if (option->subControls.testFlag(SC_SpinBoxUp)) {
            paintArrow(painter, spinBoxPart(option->rect, SC_SpinBoxUp), Qt::UpArrow, arrowInk);
            paintArrow(painter, spinBoxPart(option->rect, SC_SpinBoxDown), Qt::DownArrow, arrowInk);
        }
        return;
    case CC_ScrollBar:
        if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option))
            paintScrollBar(painter, *bar, scrollBarPart(*bar, SC_ScrollBarSlider));
        return;
    case CC_ToolButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option))
            paintToolButton(painter, *button, widget);
        return;
    default:
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }
}

int LookStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_DefaultFrameWidth:
        return isTallField(widget) ? 2 : 1;
    case PM_ScrollBarExtent:
        return look::scrollBar;
    case PM_ScrollBarSliderMin:
        return 32;
    case PM_ScrollView_ScrollBarSpacing:
    case PM_ButtonDefaultIndicator:
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
    case PM_MenuHMargin:
    case PM_MenuBarItemSpacing:
    case PM_MenuBarPanelWidth:
    case PM_MenuBarHMargin:
    case PM_MenuBarVMargin:
    case PM_ToolBarItemSpacing:
    case PM_ToolBarHandleExtent:
    case PM_TabBarTabOverlap:
    case PM_TabBarTabShiftHorizontal:
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabVSpace:
        return 0;
    case PM_SplitterWidth: // can be taken a little beside it
    case PM_MenuPanelWidth:
    case PM_ToolBarFrameWidth:
        return 1;
    case PM_MenuVMargin:
        return 4;
    case PM_MenuButtonIndicator:
        return 14;
    case PM_ToolBarItemMargin:
        return 3;
    case PM_ToolBarSeparatorExtent:
        return 13;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return checkSize;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return 6;
    case PM_FocusFrameHMargin:
        return look::cellPadding - 1;
    case PM_TabBarTabHSpace:
        return 2 * 12;
    case PM_TabCloseIndicatorWidth:
    case PM_TabCloseIndicatorHeight:
        return 16;
    case PM_HeaderMargin:
        return 2;
    case PM_TabBarBaseOverlap:
        return 1;
    case PM_HeaderDefaultSectionSizeVertical:
        return look::gridRow;
    case PM_TreeViewIndentation:
        return look::treeIndent;
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        return qobject_cast<const QDialog *>(widget) ? look::dialogEdge : look::windowEdge;
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
        return look::labelGap;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int LookStyle::styleHint(
    StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *returned) const
{
    switch (hint) {
    case SH_Widget_Animate:
    case SH_Widget_Animation_Duration:
    case SH_Menu_FlashTriggeredItem:
    case SH_Menu_FadeOutOnHide:
    case SH_UnderlineShortcut:
    case SH_EtchDisabledText:
    case SH_ComboBox_Popup:
    case SH_ItemView_ActivateItemOnSingleClick:
    case SH_Menu_SubMenuPopupDelay:
        return 0;
    case SH_ItemView_ShowDecorationSelected:
    case SH_ItemView_DrawDelegateFrame:
    case SH_TitleBar_NoBorder:
        return 1;
    case SH_TabBar_Alignment:
        return Qt::AlignLeft;
    case SH_Table_GridLineColor:
        return int(look::hair.rgb());
    case SH_ToolTipLabel_Opacity:
        return 255;
    default:
        return QProxyStyle::styleHint(hint, option, widget, returned);
    }
}

QSize LookStyle::sizeFromContents(
    ContentsType type, const QStyleOption *option, const QSize &contents, const QWidget *widget) const
{
    switch (type) {
    case CT_PushButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option))
            return buttonSize(*button, widget);
        break;
    case CT_ToolButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option))
            return toolButtonSize(*button, contents);
        break;
    case CT_LineEdit:
        return { contents.width() + 10, std::max(look::field, contents.height() + 4) };
    case CT_ComboBox:
    case CT_SpinBox:
        return { contents.width() + dropArrow + 10, std::max(look::field, contents.height() + 4) };
    case CT_MenuItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option))
            return menuItemSize(*item);
        break;
    case CT_MenuBarItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option))
            return { captionSize(item->text, item->font).width() + 20, look::toolbar };
        break;
    case CT_TabBarTab: {
        const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
        return { contents.width(), tab && tab->documentMode ? look::toolbar : 29 };
    }
    case CT_HeaderSection:
        if (const auto *title = qstyleoption_cast<const QStyleOptionHeader *>(option)) {
            const int arrow = title->sortIndicator == QStyleOptionHeader::None ? 0 : 14;
            const int width = title->fontMetrics.horizontalAdvance(title->text) + 2 * look::cellPadding + arrow + 2;
            const bool isForTill = title->fontMetrics.height() > 22;
            return { width,
                title->orientation == Qt::Vertical ? look::gridRow
                    : isForTill                    ? look::tillTitleRow
                                                   : look::titleRow };
        }
        break;
    case CT_ItemViewItem:
        return QProxyStyle::sizeFromContents(type, option, contents, widget).expandedTo({ 0, look::gridRow });
    default:
        break;
    }
    return QProxyStyle::sizeFromContents(type, option, contents, widget);
}

QRect LookStyle::subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    switch (element) {
    case SE_LineEditContents:
        if (isInsideField(option))
            return option->rect;
        return option->rect.adjusted(isCellEditor(widget) ? 4 : 5, 2, isCellEditor(widget) ? -4 : -5, -2);
    case SE_PushButtonContents:
    case SE_ProgressBarGroove:
    case SE_ProgressBarContents:
        return option->rect;
    default:
        return QProxyStyle::subElementRect(element, option, widget);
    }
}

QRect LookStyle::subControlRect(
    ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const
{
    switch (control) {
    case CC_ComboBox:
        return comboPart(option->rect, part);
    case CC_SpinBox:
        return spinBoxPart(option->rect, part);
    case CC_ScrollBar:
        if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option))
            return scrollBarPart(*bar, part);
        break;
    default:
        break;
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}
