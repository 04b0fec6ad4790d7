#pragma once

#include <QDialog>
#include <QVBoxLayout>
#include <functional>
#include <optional>

class FieldGroup;
class QPushButton;

// A dialog as all of them are: its content, a line, the buttons in the middle, confirming at the left.
class Dialog : public QDialog
{
public:
    Dialog(QWidget *at, const QString &title);

    QVBoxLayout *content() const { return m_content; }
    void setEdges(int edge); // around the content; 0 for a grid that fills the dialog

    // The work may throw Refused; then the dialog stays open.
    QPushButton *addButton(const QString &caption, const std::function<void()> &work);
    // Closes the dialog with Accepted after the work. It is the one that Enter presses.
    QPushButton *addConfirm(
        const QString &caption = QStringLiteral("确定(&Z)"), const std::function<void()> &work = {});
    QPushButton *addCancel(const QString &caption = QStringLiteral("取消(&X)"));
    void addAtLeft(QWidget *widget); // a note beside the buttons
    void addAtRight(QWidget *widget);

    // Esc and the x ask before something typed gets lost that isn't there now. 取消 doesn't ask.
    void keepTyped(FieldGroup &fields);
    void keepTyped(const std::function<bool()> &hasChanges);

    int exec() override;
    void reject() override;

private:
    std::function<bool()> m_hasChanges;
    QVBoxLayout *m_content;
    QHBoxLayout *m_left;
    QHBoxLayout *m_middle;
    QHBoxLayout *m_right;
};

// One line of text. The check may throw Refused; then the dialog stays open. Nothing comes back when the user leaves.
std::optional<QString> askText(QWidget *at, const QString &title, const QString &label, const QString &text = {},
    const std::function<void(const QString &)> &check = {});
