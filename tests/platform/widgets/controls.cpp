/*
 * Builds sample windows from the platform's widgets, filled with fixed texts, and either shows
 * them or saves pictures of them. The run takes one of two paths in main(): without an argument
 * the windows stay open in the event loop, with a folder name each is shown, grabbed and written
 * as a PNG. Sheet lays single controls out by hand, while the free functions each build one larger
 * window and return it unshown. Popups, message boxes and the progress window exist only while
 * they are open, so they are opened, caught and closed one at a time. A window has to be shown and
 * active, with its events processed, before its picture can show the focus.
 */
#include "platform/widgets/CellDelegate.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/FinderStrip.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Progress.h"
#include "platform/widgets/TotalsPanel.h"
#include "platform/widgets/Tree.h"

#include <QApplication>
#include <QDir>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QStandardItemModel>
#include <QTabBar>
#include <QTableView>
#include <QThread>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

// Every control in every state, and the larger pieces that are made of them.

namespace {

// Written once, in main(), before the first save(), which reads it to form each file name.
QString folder; // for pictures; empty: show the windows

// The suffix decides the picture format. QPixmap::save() creates no directories, so main() has to
// make the folder first.
void save(const QPixmap &picture, const QString &name) { picture.save(folder + u'/' + name + u".png"_s); }

// --- the sheet of controls ---

class Sheet : public QWidget
{
public:
    // The order of these calls is also the order of m_focused: two buttons, one field, one grid.
    // photograph() paints them in that order.
    Sheet()
    {
        // The size follows from the lower right grid: it ends at 520 + 462 = 982 and 374 + 138 =
        // 512, and a margin of 24 gives 1006 by 536. Anything placed further out is cut off in the
        // picture.
        resize(1006, 536);
        addButtons();
        addFields();
        addToolBar();
        addTabs();
        addTexts();
        addMenu();
        addProgress();
        addGrids();
    }

    // Only one control at a time has the focus: those that shall show it are painted one after the other.
    QPixmap photograph()
    {
        // The first grab must show no sample with the focus, so the focus is parked on m_rest.
        // Without this the control that happened to have it would look focused in the base picture
        // too.
        m_rest->setFocus();
        QPixmap sheet = grab();
        QPainter painter(&sheet);
        for (QWidget *each : std::as_const(m_focused)) {
            // Each control takes the focus in turn, and only its own rectangle is grabbed again
            // and laid over the base picture. The rest of the sheet keeps the look it had without
            // focus. The sheet must be the active window by now, or setFocus() only notes the wish
            // and nothing is drawn as focused.
            each->setFocus();
            // mapTo() gives the corner in the sheet's coordinates, which grab() and the painter
            // both need. It would still be right for a control nested deeper than a direct child.
            const QRect place(each->mapTo(this, QPoint()), each->size());
            painter.drawPixmap(place.topLeft(), grab(place));
        }
        return sheet;
    }

private:
    // Hands the widget over to the sheet, which then deletes it, and places it in the sheet's
    // coordinates. The parent comes first because a position means something else for a widget
    // without one. The concrete type is returned so that callers can go on with its own methods,
    // such as setDown() or setReadOnly().
    template <class Widget> Widget *put(Widget *widget, int x, int y, int width, int height)
    {
        widget->setParent(this);
        widget->setGeometry(x, y, width, height);
        return widget;
    }

    // Every note is 460 wide whatever its text, so labels in one row lie over each other. The text
    // starts at the left edge, so a short note stays clear of the next; a long one would run into
    // it.
    void note(const QString &text, int x, int y)
    {
        look::setText(put(new QLabel(text), x, y, 460, 16), look::Text::Small);
    }

    // Draws the row of push buttons, one column for each state, and chooses the widget that holds
    // the focus while the base picture is taken.
    void addButtons()
    {
        // The two lists run in parallel: entry i of both belongs to column i, at x = 24 + 130 * i,
        // so column 3 starts at 414. A new state needs an entry in each, and the indexes used
        // below count from 0 in the same order.
        const QStringList notes{ u"button"_s, u"default"_s, u"focus"_s, u"default, focus"_s, u"pressed"_s,
            u"can't be used now"_s };
        const QStringList captions{ u"取消(&X)"_s, u"确定(&O)"_s, u"取消(&X)"_s, u"确定(&O)"_s, u"打印(&P)"_s,
            u"打印(&P)"_s };
        QList<QPushButton *> buttons;
        for (int i = 0; i < notes.size(); ++i) {
            note(notes.at(i), 24 + 130 * i, 16);
            buttons += put(new QPushButton(captions.at(i)), 24 + 130 * i, 36, 110, look::button);
        }
        // The default look is asked for with a dynamic property, not with
        // QPushButton::setDefault(). Columns 1 and 3 get it, so that it is seen both without and
        // with the focus.
        for (const int isDefault : { 1, 3 })
            buttons.at(isDefault)->setProperty("mainCommand", true);
        // setDown() only changes how the button is drawn. No click is made and no signal is sent.
        buttons.at(4)->setDown(true);
        buttons.at(5)->setEnabled(false);
        // Columns 2 and 3 are the plain and the default button with focus. They are only listed
        // here; the focus itself is given in photograph().
        m_focused << buttons.at(2) << buttons.at(3);
        m_rest = buttons.at(0);
        // A widget of one pixel in the corner takes the focus when no sample shall show it.
        m_rest = put(new QWidget, 0, 0, 1, 1);
        m_rest->setFocusPolicy(Qt::StrongFocus);
    }

    // Four text fields hold the same text, so that only their state differs. A drop-down and three
    // check boxes continue the row.
    void addFields()
    {
        const QStringList notes{ u"field"_s, u"focus"_s, u"read-only"_s, u"refused"_s };
        QList<TextField *> fields;
        for (int i = 0; i < notes.size(); ++i) {
            note(notes.at(i), 24 + 160 * i, 84);
            fields += put(new TextField({}), 24 + 160 * i, 104, 140, look::field);
            fields.last()->setText(u"布洛芬缓释胶囊"_s);
        }
        // The second field becomes the focus sample simply by being listed; nothing else sets it
        // apart from the first.
        m_focused << fields.at(1);
        fields.at(2)->setReadOnly(true);
        fields.at(3)->setRefused(true);
        // The step of the text fields goes on here: 24 + 160 * 4 = 664. A fifth text field would
        // land on the drop-down.
        note(u"drop-down"_s, 664, 84);
        auto *choice = put(new ChoiceField({}), 664, 104, 140, look::field);
        choice->setValues({ u"现金"_s, u"银行转账"_s });
        choice->setText(u"银行转账"_s);
        note(u"check boxes"_s, 824, 84);
        put(new CheckField({}, u"现结"_s), 824, 104, 60, look::field)->setText(u"是"_s);
        put(new CheckField({}, u"含税"_s), 890, 104, 60, look::field);
        auto *const fixed = put(new CheckField({}, u"已审核"_s), 824, 128, 90, look::field);
        fixed->setText(u"是"_s);
        fixed->setReadOnly(true);
    }

    // The toolbar is made from m_commands, a member and not a local, so the commands live on while
    // the bar is on show.
    void addToolBar()
    {
        note(u"toolbar: main command, command, can't be used now, menu"_s, 24, 150);
        // A command can be addressed by its name, which is why the one switched off below has one.
        // The entry for the preview gives the caption of the print command as its parent, since
        // that command has no name; changing that caption means changing both places.
        m_commands.add(
            { { .caption = u"保存单据(&S)"_s, .name = u"save"_s, .isMain = true }, { .caption = u"删除单据"_s },
                { .caption = u"历史进价"_s, .name = u"history"_s }, { .caption = u"打印"_s, .startsGroup = true },
                { .caption = u"打印预览"_s, .parent = u"打印"_s }, { .caption = u"退出(&Q)"_s } });
        m_commands.setAllowed(u"history", false);
        put(m_commands.makeToolBar(), 24, 170, 460, look::toolbar);
    }

    void addTabs()
    {
        note(u"tabs of the main window"_s, 24, 222);
        // setExpanding(false) keeps the tabs at the width of their texts instead of stretching
        // them over the 308 pixels.
        auto *tabs = put(new QTabBar, 24, 242, 308, look::toolbar);
        tabs->setDocumentMode(true);
        tabs->setTabsClosable(true);
        tabs->setExpanding(false);
        for (const QString &each : { u"起始页"_s, u"商品信息管理"_s, u"采购入库单"_s })
            tabs->addTab(each);
        // The first tab added becomes current by itself. Choosing the second afterwards shows a
        // current tab with a neighbour on either side.
        tabs->setCurrentIndex(1);
    }

    void addTexts()
    {
        note(u"standing note"_s, 24, 292);
        look::setText(put(new QLabel(u"注意:需在英文输入法下扫描"_s), 24, 310, 200, 18), look::Text::Note);
        note(u"a value that is wrong now"_s, 250, 292);
        look::setText(put(new QLabel(u"2026-12-20"_s), 250, 310, 200, 18), look::Text::Wrong);
    }

    // A QMenu is normally a popup window of its own and would be missing from a grab of the sheet.
    // Here it is turned into an ordinary child and shown in place.
    void addMenu()
    {
        note(u"menu"_s, 520, 150);
        auto *menu = new QMenu;
        menu->addAction(u"删除单品"_s)->setShortcut(u"Ctrl+Del"_s);
        menu->addAction(u"取消整单交易"_s)->setShortcut(u"Ctrl+F12"_s);
        menu->addSeparator();
        QAction *current = menu->addAction(u"零售挂账"_s);
        current->setShortcut(u"F10"_s);
        QAction *off = menu->addAction(u"整单折扣"_s);
        off->setShortcut(u"F7"_s);
        off->setEnabled(false);
        menu->addAction(u"收款"_s)->setShortcut(u"F12"_s);
        // Qt::Widget takes the popup window flag away. setParent() also hides a widget, so show()
        // has to come after it.
        menu->setParent(this, Qt::Widget);
        // The size is asked for only now, when all entries and their shortcuts are in; earlier the
        // hint would be too small.
        menu->setGeometry(QRect(QPoint(520, 170), menu->sizeHint()));
        // Marks the entry as if the pointer were on it, without triggering it.
        menu->setActiveAction(current);
        menu->show();
    }

    // A still picture of work in progress: 40 in the default range of 0 to 100, which has to agree
    // with the 40% typed into the label below.
    void addProgress()
    {
        note(u"work that takes over a second"_s, 800, 150);
        auto *bar = put(new QProgressBar, 800, 174, 176, 12);
        bar->setTextVisible(false);
        bar->setValue(40);
        look::setText(put(new QLabel(u"正在保存单据 40%"_s), 800, 194, 176, 18), look::Text::Label);
    }

    // Two equal grids stand side by side and only the left one is put into m_focused. Any
    // difference between them in the picture therefore comes from the focus alone.
    void addGrids()
    {
        note(u"grid with focus: row 1 marked, row 2 current; coloured title = can be edited"_s, 24, 352);
        m_focused << put(makeGrid(), 24, 374, 462, 138);
        note(u"the same grid while the focus is elsewhere"_s, 520, 352);
        put(makeGrid(), 520, 374, 462, 138);
    }

    // Makes a grid of four rows and six columns. The caller has to give it a parent, which put()
    // does; the model already belongs to the sheet, because setModel() does not take it over.
    QTableView *makeGrid()
    {
        // The amounts are typed, not computed: 60 at 8.60 is written as 516.00. The last line has
        // only its number and stands for a row not filled in yet.
        const QList<QStringList> lines{ { u"1"_s, u"0101001"_s, u"阿莫西林胶囊"_s, u"60"_s, u"8.60"_s, u"516.00"_s },
            { u"2"_s, u"0102001"_s, u"布洛芬缓释胶囊"_s, u"50"_s, u"14.50"_s, u"725.00"_s },
            { u"3"_s, u"0103001"_s, u"感冒清热颗粒"_s, u"24"_s, u"10.40"_s, u"249.60"_s }, { u"4"_s } };
        const QStringList titles{ u"行号"_s, u"商品编号"_s, u"商品名称"_s, u"数量"_s, u"单价"_s, u"金额"_s };
        // The widths add up to 459, which stays within the 462 of the grid. Titles, widths and the
        // column count of the model must all stay at six.
        const QList<int> widths{ 44, 80, 126, 64, 70, 75 };
        auto *model = new QStandardItemModel(4, 6, this);
        auto *grid = new QTableView;
        grid->setModel(model);
        grid->setSelectionBehavior(QAbstractItemView::SelectRows);
        grid->verticalHeader()->hide();
        grid->verticalHeader()->setDefaultSectionSize(look::gridRow);
        for (int column = 0; column < 6; ++column) {
            // Column 0 is centred, 1 and 2 are left-aligned, and the numbers in 3 to 5 are
            // right-aligned. Title and cells share the value.
            const Qt::Alignment side = column == 0 ? Qt::AlignHCenter : column > 2 ? Qt::AlignRight : Qt::AlignLeft;
            model->setHeaderData(column, Qt::Horizontal, titles.at(column));
            model->setHeaderData(column, Qt::Horizontal, int(side | Qt::AlignVCenter), Qt::TextAlignmentRole);
            // The coloured titles must name the same columns as setEditable() below, since the
            // colour tells the user where typing is possible.
            if (column == 1 || column == 3)
                model->setHeaderData(column, Qt::Horizontal, look::accent, Qt::ForegroundRole);
            grid->setColumnWidth(column, widths.at(column));
            for (int row = 0; row < 4; ++row) {
                // value() returns an empty string past the end of a line, so the short last line
                // gives five empty cells; at() would not allow that.
                QStandardItem *item = new QStandardItem(lines.at(row).value(column));
                item->setTextAlignment(side | Qt::AlignVCenter);
                item->setEditable(column == 1 || column == 3);
                if (column == 4)
                    item->setForeground(Qt::blue);
                // Index 0 is what the note above the grid calls row 1. It is coloured through the
                // model, while the current row is set apart by the selection.
                if (row == 0)
                    item->setBackground(Qt::yellow);
                model->setItem(row, column, item);
            }
        }
        // Adds a column colour to what the base class finds out about a cell. The column colour is
        // no item role here, so it comes from the delegate and not from the model.
        struct Painter : CellDelegate
        {
            using CellDelegate::CellDelegate;
            Cell cell(const QAbstractItemView *view, const QModelIndex &index) const override
            {
                // The base result is taken first and only one member changed, so whatever else it
                // says about the cell stays as it was.
                Cell cell = CellDelegate::cell(view, index);
                if (index.column() == 3)
                    cell.columnColour = Qt::yellow;
                return cell;
            }
        };
        // setItemDelegate() does not take ownership, so the grid is also passed as the parent that
        // deletes the delegate.
        grid->setItemDelegate(new Painter(grid));
        // Row 2 of the note, in the quantity column. As whole rows are selected, this marks the
        // entire row and makes one cell of it current.
        grid->setCurrentIndex(model->index(1, 3));
        return grid;
    }

    // Controls that photograph() paints with the focus, in this order. They belong to the sheet as
    // its children, not to this list.
    QList<QWidget *> m_focused;
    // Takes the focus for the base picture. It has to be set before photograph() is called, which
    // uses it without a check.
    QWidget *m_rest = nullptr;
    Commands m_commands{ this };
};

// --- forms ---

FieldForm *goodsForm()
{
    // Each field names its page by text. Three different names occur: 16 fields on the first page,
    // two on the second and one on the third. The names are shared constants where they repeat,
    // since a slip in one of them would name another page.
    const QString first = u"基础资料"_s, prices = u"价格与税率"_s;
    auto *form = new FieldForm(
        {
            { .name = u"spid"_s, .caption = u"商品内码"_s, .readOnly = true, .page = first },
            { .name = u"spbh"_s, .caption = u"商品编号"_s, .required = true, .page = first },
            { .name = u"spmch"_s, .caption = u"商品名称"_s, .required = true, .page = first },
            { .name = u"suming"_s, .caption = u"通用名"_s, .required = true, .page = first },
            { .name = u"shpgg"_s, .caption = u"规格"_s, .required = true, .page = first },
            { .name = u"dw"_s, .caption = u"单位"_s, .kind = FieldSpec::Choice, .required = true, .page = first },
            { .name = u"jixing"_s, .caption = u"剂型"_s, .kind = FieldSpec::Choice, .page = first },
            { .name = u"zjm"_s, .caption = u"助记码"_s, .page = first },
            { .name = u"shengccj"_s, .caption = u"生产厂家"_s, .required = true, .page = first },
            { .name = u"zhucr"_s, .caption = u"上市许可持有人"_s, .page = first },
            { .name = u"pizhwh"_s, .caption = u"批准文号"_s, .required = true, .page = first },
            { .name = u"sptm"_s, .caption = u"条形码"_s, .page = first },
            { .name = u"yxq"_s, .caption = u"批准文号有效期至"_s, .kind = FieldSpec::Date, .page = first },
            { .name = u"ts"_s, .caption = u"效期预警天数"_s, .kind = FieldSpec::Number, .page = first },
            { .name = u"createtime"_s,
                .caption = u"建档时间"_s,
                .kind = FieldSpec::DateTime,
                .readOnly = true,
                .page = first },
            { .name = u"createuser"_s, .caption = u"建档人"_s, .readOnly = true, .page = first },
            { .name = u"lshj"_s, .caption = u"零售价"_s, .kind = FieldSpec::Number, .page = prices },
            { .name = u"beizhu"_s, .caption = u"备注"_s, .kind = FieldSpec::Memo, .page = prices },
            { .name = u"gsp"_s, .caption = u"经营范围"_s, .kind = FieldSpec::List, .page = u"GSP资料"_s },
        },
        FieldForm::Dialog);
    // Values are matched by field name, so their order is free. The manufacturer and the memo get
    // none and are shown empty.
    form->fields().setValues(
        { { u"spid"_s, u"{8D21F0C4-5B7E"_s }, { u"spbh"_s, u"0102004"_s }, { u"spmch"_s, u"布洛芬混悬液"_s },
            { u"suming"_s, u"布洛芬混悬液"_s }, { u"shpgg"_s, u"100ml:2g"_s }, { u"dw"_s, u"瓶"_s },
            { u"jixing"_s, u"口服混悬剂"_s }, { u"zjm"_s, u"blfhxy"_s }, { u"zhucr"_s, u"恒远药业有限公司"_s },
            { u"pizhwh"_s, u"国药准字H20230409"_s }, { u"sptm"_s, u"6900000010205"_s }, { u"yxq"_s, u"2028-05-31"_s },
            { u"ts"_s, u"180"_s }, { u"createtime"_s, u"2026-12-31 09:12:40"_s }, { u"createuser"_s, u"王丽华"_s },
            { u"lshj"_s, u"21.90"_s }, { u"gsp"_s, u"中成药&化学药制剂&抗生素"_s } });
    // The refused field is also a required one without a value, so the picture shows these states
    // together.
    form->field(u"shengccj")->setRefused(true);
    return form;
}

// Puts goodsForm() into a dialog, with a line above it that tells the category. The dialog is
// returned unshown, as main() shows and grabs it.
Dialog *recordDialog()
{
    auto *dialog = new Dialog(nullptr, u"信息快速录入维护"_s);
    auto *place = new QLabel(u"当前分类位置: <<->>0102:解热镇痛药"_s);
    look::setText(place, look::Text::Label);
    FieldForm *form = goodsForm();
    dialog->content()->addWidget(place);
    dialog->content()->addWidget(form);
    dialog->addConfirm(u"保  存"_s);
    dialog->addCancel(u"取  消"_s);
    dialog->resize(890, 600);
    // The focus is given to the product name, a field that can be edited, so that the picture has
    // a focused field as well as the refused one.
    form->fields().focus(*form->field(u"spmch"));
    return dialog;
}

// The head of a document. The order numbers form three groups, 11 to 14, 21 to 24 and 31 to 37,
// and the widths in each group add up to 12, as in 3 + 4 + 2 + 2 + 1 for the last. Changing one
// width means making up for it in the same group.
QWidget *documentHead()
{
    auto *form = new FieldForm(
        {
            { .name = u"danwbh"_s, .caption = u"供应商编号"_s, .width = 3, .required = true, .order = 11 },
            { .name = u"dwmch"_s, .caption = u"供应商名称"_s, .width = 4, .readOnly = true, .order = 12 },
            { .name = u"djbh"_s, .caption = u"单据编号"_s, .width = 3, .readOnly = true, .order = 13 },
            { .name = u"rq"_s, .caption = u"日期"_s, .kind = FieldSpec::Date, .width = 2, .order = 14 },
            { .name = u"ywy"_s, .caption = u"业务员"_s, .width = 3, .order = 21 },
            { .name = u"huowname"_s, .caption = u"入库货位"_s, .kind = FieldSpec::Choice, .width = 4, .order = 22 },
            { .name = u"bm"_s, .caption = u"部门"_s, .kind = FieldSpec::Choice, .width = 3, .order = 23 },
            { .name = u"username"_s, .caption = u"制单人"_s, .width = 2, .readOnly = true, .order = 24 },
            { .name = u"piaohao"_s, .caption = u"发票号"_s, .width = 3, .order = 31 },
            { .name = u"beizhu"_s, .caption = u"摘要"_s, .width = 4, .order = 32 },
            { .name = u"jsfsmch"_s, .caption = u"结算方式"_s, .width = 2, .order = 35 },
            { .name = u"sjsz"_s, .caption = u"实结金额"_s, .kind = FieldSpec::Number, .width = 2, .order = 36 },
            { .name = u"isjs"_s, .caption = u"现结"_s, .kind = FieldSpec::Check, .width = 1, .order = 37 },
        },
        FieldForm::Head);
    // The invoice number is left out on purpose of contrast: it is the one field of this head that
    // stays empty.
    form->fields().setValues(
        { { u"danwbh"_s, u"DW000126"_s }, { u"dwmch"_s, u"北岭药业股份有限公司"_s }, { u"djbh"_s, u"JHG草稿"_s },
            { u"rq"_s, u"2026-12-31"_s }, { u"ywy"_s, u"陈志远"_s }, { u"huowname"_s, u"合格品区 A-03"_s },
            { u"bm"_s, u"采购部"_s }, { u"username"_s, u"王丽华"_s }, { u"beizhu"_s, u"采购入库单"_s },
            { u"jsfsmch"_s, u"银行转账"_s }, { u"sjsz"_s, u"5110.60"_s }, { u"isjs"_s, u"是"_s } });
    // The width is fixed, and the height is taken from the form once its fields and values are in.
    form->resize(1169, form->sizeHint().height());
    return form;
}

// The boxes of the till. Taken in order, the widths again add up to 12 three times: 7 + 2 + 3,
// then 4 + 3 + 2 + 3 twice. Apart from the product number and the quantity, the fields are
// read-only.
QWidget *tillBoxes()
{
    auto *form = new FieldForm(
        {
            { .name = u"spbh"_s, .caption = u"商品编号"_s, .width = 7 },
            { .name = u"shl"_s, .caption = u"数量"_s, .kind = FieldSpec::Number, .width = 2 },
            { .name = u"dj"_s, .caption = u"单价"_s, .kind = FieldSpec::Number, .width = 3, .readOnly = true },
            { .name = u"spmch"_s, .caption = u"商品名称"_s, .width = 4, .readOnly = true },
            { .name = u"shpgg"_s, .caption = u"规格"_s, .width = 3, .readOnly = true },
            { .name = u"kcshl"_s, .caption = u"库存"_s, .kind = FieldSpec::Number, .width = 2, .readOnly = true },
            { .name = u"dw"_s, .caption = u"单位"_s, .width = 3, .readOnly = true },
            { .name = u"shengccj"_s, .caption = u"生产厂家"_s, .width = 4, .readOnly = true },
            { .name = u"pihao"_s, .caption = u"批号"_s, .width = 3, .readOnly = true },
            { .name = u"sxrq"_s, .caption = u"效期"_s, .width = 2, .readOnly = true },
            { .name = u"xshy"_s, .caption = u"销售员"_s, .width = 3, .readOnly = true },
        },
        FieldForm::Till);
    form->fields().setValues({ { u"spbh"_s, u"0105001"_s }, { u"shl"_s, u"1"_s }, { u"dj"_s, u"4.00"_s },
        { u"spmch"_s, u"维生素C片"_s }, { u"shpgg"_s, u"0.1g*100片"_s }, { u"kcshl"_s, u"128"_s }, { u"dw"_s, u"瓶"_s },
        { u"shengccj"_s, u"安和制药有限公司"_s }, { u"pihao"_s, u"260909"_s }, { u"sxrq"_s, u"2028-08"_s },
        { u"xshy"_s, u"刘敏"_s } });
    // Keeps the boxes at this width inside the till window, which is 1366 wide.
    form->setFixedWidth(846);
    return form;
}

// The lower half of the till: amounts on the band, the boxes, the strip of keys.
QWidget *till()
{
    auto *window = new QWidget;
    auto *band = new QWidget, *strip = new QWidget;
    // A dynamic property marks this widget as the band, so no class of its own is needed for it.
    band->setProperty("band", true);
    band->setFixedHeight(84);
    auto *amounts = new QHBoxLayout(band);
    amounts->addWidget(look::makeLabel(u"欢迎光临..."_s, look::Text::TillLabel));
    // The stretch takes up the free width, so the greeting stays at the left and the amounts move
    // to the right end.
    amounts->addStretch();
    amounts->addWidget(look::makeLabel(u"应收金额"_s, look::Text::TillLabel));
    amounts->addWidget(look::makeLabel(u"81.00"_s, look::Text::Amount));
    amounts->addWidget(look::makeLabel(u"实收金额"_s, look::Text::TillLabel));
    amounts->addWidget(look::makeLabel(u"77.50"_s, look::Text::AmountToCollect));

    auto *commands = new Commands(window);
    // The names serve only as keys within this function: setAllowed() and makeKeyButton() refer to
    // the commands by them.
    commands->add({ { .caption = u"班组(F1)"_s, .name = u"a"_s }, { .caption = u"选择销售员(F2)"_s, .name = u"b"_s },
        { .caption = u"整单折扣(F7)"_s, .name = u"c"_s }, { .caption = u"删除单品(Ctrl+Del)"_s, .name = u"d"_s },
        { .caption = u"收款(F12)"_s, .name = u"e"_s, .isMain = true } });
    commands->setAllowed(u"c", false);
    auto *keys = new QHBoxLayout(strip);
    keys->setContentsMargins(12, 6, 12, 6);
    keys->setSpacing(6);
    for (const QString &name : { u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s }) {
        // The stretch goes in just before the last key, which parts the main command from the
        // others and puts it at the right edge.
        if (name == u"e")
            keys->addStretch();
        keys->addWidget(commands->makeKeyButton(name));
    }

    auto *rows = new QVBoxLayout(window);
    // Without margins and spacing the band and the strip reach the edges of the window and the
    // parts touch each other.
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(band);
    rows->addWidget(tillBoxes());
    rows->addWidget(look::makeLine(Qt::Horizontal));
    rows->addWidget(strip);
    window->resize(1366, 290);
    return window;
}

// --- a page with filters, finders and totals, and one with texts of several lines ---

QWidget *page()
{
    // Puts a page together from its parts: commands, filter fields, finders, a list as the
    // content, and totals. The list has columns but no rows, as only the parts around it matter
    // here.
    auto *const page = new Page;
    page->setCommands({ { .caption = u"查询(&Z)"_s, .isMain = true }, { .caption = u"退出(&Q)"_s } });
    page->addFields({ { .name = u"from"_s, .caption = u"开始日期"_s, .kind = FieldSpec::Date },
        { .name = u"to"_s, .caption = u"结束日期"_s, .kind = FieldSpec::Date },
        { .name = u"dwmch"_s, .caption = u"客户(&K)："_s, .kind = FieldSpec::Picked },
        { .name = u"spmch"_s, .caption = u"商品"_s },
        { .name = u"shl"_s, .caption = u"数量"_s, .kind = FieldSpec::Number },
        { .name = u"ywy"_s, .caption = u"业务员"_s, .kind = FieldSpec::Choice },
        { .name = u"all"_s, .caption = u"含已结清"_s, .kind = FieldSpec::Check } });
    auto *const list = new ReportList({ { u"架位编号"_s, 90 }, { u"架位名称"_s, 150 } });
    // The strip is built on the list it belongs to, so the list must exist first, although the
    // page gets the finders before the content.
    auto *const finders = new FinderStrip(list);
    // The search functions do nothing. The number of rows found is therefore a fixed text, set
    // below.
    finders->add(u"助记码\\条码查找(&S)："_s, [](const QString &) {});
    finders->add(u"按商品编号左匹配(&D)："_s, [](const QString &) {});
    finders->setNote(u"需在英文输入法下扫描"_s);
    finders->setFound(u"找到 9 行"_s);
    auto *const totals = new TotalsPanel({ { .name = u"words"_s, .caption = u"大写金额"_s, .isText = true },
        { .name = u"shl"_s, .caption = u"盘点数量"_s, .format = u"0.##"_s }, { u"je"_s, u"盘点金额"_s } });
    // The amount in words is passed as text next to the number 4462.6 and is not derived from it
    // here, so the two have to be changed together.
    totals->show({ { u"words"_s, u"肆仟肆佰陆拾贰元陆角"_s }, { u"shl"_s, 102 }, { u"je"_s, 4462.6 } });
    page->add(finders);
    page->setContent(list);
    page->add(totals);
    page->resize(1170, 400);
    return page;
}

QWidget *texts()
{
    // The widths are chosen in runs of 12: 3 + 3 + 6, then the six memos in pairs of 6 + 6, then a
    // last field of 12.
    QList<FieldSpec> fields{ { .name = u"rq"_s, .caption = u"发病时间"_s, .kind = FieldSpec::Date, .width = 3 },
        { .name = u"new"_s, .caption = u"是否初诊"_s, .kind = FieldSpec::Choice, .width = 3 },
        { .name = u"blood"_s, .caption = u"血型"_s, .width = 6 } };
    // The caption doubles as the field name, which is why the text is set below under the caption.
    for (const QString &text : { u"主诉"_s, u"现病史"_s, u"既往史"_s, u"个人史"_s, u"临床诊断"_s, u"处理意见"_s })
        fields += { .name = text, .caption = text, .kind = FieldSpec::Memo, .width = 6 };
    fields += { .name = u"beizhu"_s, .caption = u"备注"_s, .width = 12 };
    auto *const form = new FieldForm(fields, FieldForm::Head);
    form->fields().setText(u"主诉", u"发热、咽痛、鼻塞两天"_s);
    form->resize(1030, 560);
    return form;
}

// --- trees ---

QWidget *trees()
{
    // Each row holds its own key, the key of its parent and a text. RootNode is no key in this
    // list but the parent given to the top rows, and each parent stands before its children.
    const QList<TreeRow> menu{ { u"1"_s, u"RootNode"_s, u"零售管理"_s }, { u"11"_s, u"1"_s, u"零售POS收款"_s },
        { u"12"_s, u"1"_s, u"零售划价"_s }, { u"13"_s, u"1"_s, u"会员卡管理"_s },
        { u"2"_s, u"RootNode"_s, u"采购管理"_s }, { u"21"_s, u"2"_s, u"采购订单"_s },
        { u"22"_s, u"2"_s, u"采购入库单"_s }, { u"3"_s, u"RootNode"_s, u"系统管理"_s },
        { u"31"_s, u"3"_s, u"参数设置"_s } };
    auto *window = new QWidget;
    auto *columns = new QHBoxLayout(window);
    // Both trees get the same rows, so the pictures differ only in row height, tick boxes and what
    // is open.
    auto *main = new Tree(look::menuTreeRow), *ticks = new Tree(look::classTreeRow);
    main->fill(menu);
    // Only this branch is opened, and it holds the row selected next; the other branches stay as
    // filled.
    main->item(u"1"_s)->setExpanded(true);
    main->select(u"12"_s);
    ticks->setCheckable(true);
    ticks->fill(menu);
    // The ticks cover three cases: one of three children under key 1, both children under key 2,
    // and none under key 3.
    ticks->setChecked({ u"11"_s, u"21"_s, u"22"_s });
    ticks->expandAll();
    ticks->select(u"12"_s);
    auto *list = new ReportList({ { u"架位编号"_s, 90 }, { u"架位名称"_s, 150 }, { u"数量"_s, 70, Qt::AlignRight } });
    list->add({ u"A-01"_s, u"阴凉库一排"_s, u"12"_s });
    list->add({ u"A-02"_s, u"阴凉库二排"_s, u"0"_s }, {}, Qt::yellow);
    list->add({ u"A-03"_s, u"冷藏柜"_s, u"8"_s });
    // The third row becomes current, so that the selection does not cover the yellow of the
    // second.
    list->setCurrentItem(list->topLevelItem(2));
    // The casts give the list one element type; without them the compiler could not deduce it from
    // three different pointers.
    for (QWidget *each : { static_cast<QWidget *>(main), static_cast<QWidget *>(ticks), static_cast<QWidget *>(list) })
        columns->addWidget(each);
    window->resize(1000, 280);
    // Only one of the three can have the focus. The other two show how a selected row looks
    // without it.
    main->setFocus();
    return window;
}

// --- what opens for a moment ---

void photographPopups()
{
    // Shows three fields in a small window, opens the popup of each in turn and saves the popup
    // alone.
    auto *window = new QWidget;
    window->resize(420, 200);
    auto *rows = new QVBoxLayout(window);
    auto *choice = new ChoiceField(u"jixing"_s);
    auto *date = new DateField(u"rq"_s);
    auto *lookup = new LookupField(u"jwh"_s);
    choice->setValues({ u"片剂"_s, u"胶囊剂"_s, u"颗粒剂"_s, u"口服混悬剂"_s });
    choice->setText(u"胶囊剂"_s);
    date->setText(u"2026-12-31"_s);
    lookup->setRows({ u"架位编号"_s, u"架位名称"_s },
        { { u"A-01"_s, u"阴凉库一排"_s }, { u"A-02"_s, u"阴凉库二排"_s }, { u"B-01"_s, u"冷藏柜"_s } });
    for (QWidget *each :
        { static_cast<QWidget *>(choice), static_cast<QWidget *>(date), static_cast<QWidget *>(lookup) })
        rows->addWidget(each);
    // The fields need a window that is shown and active before they can take the focus, and the
    // events that bring this about are processed before the first key.
    window->show();
    window->activateWindow();
    QApplication::processEvents();
    const auto photograph = [&](QWidget *field, const QString &name) {
        field->setFocus();
        // The key goes straight to the field with sendEvent(), which returns after the event is
        // handled and does not take it over, so it can live on the stack. The field has to answer
        // F4 by opening its popup, since the result of activePopupWidget() is used without a
        // check.
        QKeyEvent open(QEvent::KeyPress, Qt::Key_F4, Qt::NoModifier);
        QApplication::sendEvent(field, &open);
        QApplication::processEvents();
        QWidget *popup = QApplication::activePopupWidget();
        save(popup->grab(), name);
        // Closed before the next field is opened, so that activePopupWidget() finds the right
        // popup the next time.
        popup->close();
    };
    photograph(choice, u"popup-choice"_s);
    photograph(date, u"popup-date"_s);
    photograph(lookup, u"popup-lookup"_s);
    window->close();
}

// --- message boxes ---

// Saves the box that opens next, and leaves it.
void photographBox(const QString &name, const std::function<void()> &open)
{
    // The timer must be started before open(), which does not return while the box is up. It fires
    // from the event loop that the box itself runs, so time spent building the box before that
    // loop starts does not set it off early. Closing the box ends the loop and lets open() return.
    QTimer::singleShot(50, qApp, [name] {
        QWidget *box = QApplication::activeModalWidget();
        save(box->grab(), name);
        box->close();
    });
    open();
}

// Goes through the kinds of boxes one after the other. Each call returns only when its box is
// closed, so the lambdas may hold longText by reference.
void photographMessages()
{
    // One copy has 21 characters. Repeated 14 times that makes 294, and 40000 times makes 840000,
    // which tries the box with far more text than a screen can hold.
    const QString longText = u"批号260811库存不足,请检查后重试! "_s;
    photographBox(u"message-info"_s, [] { tell(nullptr, u"保存成功!"_s, Sign::Info); });
    photographBox(u"message-warning"_s, [] { tell(nullptr, u"没有发现报表文件，请在打印设计里增加!"_s); });
    photographBox(u"message-error"_s, [] {
        tell(nullptr, u"错误号：-3,错误提示:批号260811库存不足,请检查存储过程名:SBP_ls_rq_submit"_s, Sign::Error);
    });
    photographBox(u"message-question"_s, [] { ask(nullptr, u"您确定要退出单据吗?"_s); });
    photographBox(u"message-long"_s, [&] { tell(nullptr, longText.repeated(14), Sign::Error); });
    photographBox(
        u"dialog-text"_s, [] { askText(nullptr, u"单据整单折扣"_s, u"请填写折扣率(打八折 填写:80)："_s, u"80"_s); });
    photographBox(u"message-huge"_s, [&] { tell(nullptr, longText.repeated(40000), Sign::Error); });
}

} // namespace

// Creates the application, then the look, then the widgets; QApplication has to exist before any
// of them.
int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    applyLook(application);
    setMessageTitle(u"药品经营管理系统"_s);
    Sheet sheet;
    // All windows are built up front for both ways of running. The text in each pair is the file
    // name and is not shown anywhere.
    const QList<QPair<QString, QWidget *>> windows{ { u"record-dialog"_s, recordDialog() },
        { u"document-head"_s, documentHead() }, { u"till"_s, till() }, { u"trees"_s, trees() }, { u"page"_s, page() },
        { u"texts"_s, texts() } };
    // No folder was given: show everything at once and stay until the last window is closed.
    if (argc < 2) {
        sheet.show();
        for (const auto &[name, window] : windows)
            window->show();
        return application.exec();
    }

    folder = QString::fromLocal8Bit(argv[1]);
    // Makes missing parent folders as well, and does no harm if the folder is there already.
    QDir().mkpath(folder);
    sheet.show();
    sheet.activateWindow();
    // No event loop is running on this path, so events have to be processed by hand for the window
    // to become active before the grab.
    QApplication::processEvents();
    save(sheet.photograph(), u"controls"_s);
    for (const auto &[name, window] : windows) {
        window->show();
        window->activateWindow();
        QApplication::processEvents();
        save(window->grab(), name);
        // The picture just saved shows the first tab, so the loop starts at 1 and adds the number
        // counted from one. A window with three tabs gives name.png, name2.png and name3.png; one
        // without a QTabWidget is done after the first picture.
        if (auto *tabs = window->findChild<QTabWidget *>())
            for (int i = 1; i < tabs->count(); ++i) {
                tabs->setCurrentIndex(i);
                save(window->grab(), name + QString::number(i + 1));
            }
        window->close();
    }
    photographPopups();
    photographMessages();
    Progress progress(nullptr, u"正在重算库存..."_s, Progress::CanCancel);
    // Lets more than a second pass before the first step, in line with the note on the sheet about
    // work that takes over a second. msleep() handles no events, so the window has to be up by the
    // time step() returns.
    QThread::msleep(1050);
    progress.step(40, 100);
    save(QApplication::activeModalWidget()->grab(), u"progress"_s);
    return 0;
}
