/*
 * Collects the inputs below a form, checks them and turns their values into parameters. Each show
 * rebuilds the lists through findInputs(). Afterwards notifications lead through inputChanged() to
 * validateInput(), which keeps invalidInputs_, and updateInvalid() derives the button's state and
 * invalid_ from that list. submit() checks everything once more before it tells the owner. An
 * input is kept as a guarded widget pointer beside a bare ILQInput pointer, so a null view marks
 * one that has been deleted.
 */
#include "LQForm.h"
#include "LQRadio.h"
#include "LQSubmitButton.h"
#include "Widgets/Base/LQFocusOrder.h"
#include "platform/NotificationCenter.h"

#include <QButtonGroup>
#include <QDateTime>
#include <QKeyEvent>
#include <QPainter>

using namespace Qt::StringLiterals;
using platform::Notification;
using platform::NotificationCenter;

// The observers hear the inputs of other forms as well; inputOf() finds nothing for those and they
// are ignored.
LQForm::LQForm(QWidget* parent) : QWidget(parent) {
    NotificationCenter& center = NotificationCenter::defaultCenter();
    center.addObserver(this, LQInputValueDidChangeNotification,
                       [this](const Notification& note) { inputChanged(note.sender); });
    center.addObserver(this, LQInputDidEndEditingNotification, [this](const Notification& note) {
        if (const Input* input = inputOf(note.sender))
            presentedInput_ = input->view;
    });
}

// Must happen here: QWidget's destructor deletes the children only after this form's members are
// gone, and the lambdas above use those members.
LQForm::~LQForm() {
    // An input that loses the keyboard with the form still says so.
    NotificationCenter::defaultCenter().removeObserver(this);
}

void LQForm::setFormDelegate(const QObject* owner, LQFormDelegate functions) {
    delegate_.set(owner, std::move(functions));
}

// The inputs

void LQForm::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    findInputs();
}

void LQForm::findInputs() {
    inputs_.clear();
    // Deleting a QButtonGroup lets go of its radios without deleting them.
    radioGroups_.clear();
    invalidInputs_.clear();
    submitButton_ = nullptr;
    findInputsIn(*this);

    for (const Input& input : inputs_) {
        auto* radio = qobject_cast<LQRadio*>(input.view);
        if (!radio)
            continue;
        const QString name = radio->name();
        auto group = std::find_if(radioGroups_.begin(), radioGroups_.end(),
                                  [&](const auto& known) { return known->objectName() == name; });
        if (group == radioGroups_.end()) {
            group = radioGroups_.insert(group, std::make_unique<QButtonGroup>());
            (*group)->setObjectName(name);
        }
        (*group)->addButton(radio);
        radio->setAutoExclusive(true); // within the group now; assistive tools tell radios by it
    }
    if (inputs_.empty())
        return;
    if (submitButton_) {
        // Each show comes through here; without this a form shown twice would submit twice on one
        // click.
        submitButton_->disconnect(this);
        connect(submitButton_, &QAbstractButton::clicked, this, &LQForm::submit);
    }
    // Goes over a copy, because the owner's functions run within the loop and could cause inputs_
    // to be rebuilt.
    for (const Input& input : std::vector(inputs_))
        validateInput(*input.input, LQFormValidationStateInitial);
    // Once after all the first checks, so the owner hears of one change at most and a newly found
    // button gets its state.
    updateInvalid();
}

// Goes depth first in the order of the children, which makes inputs_.front() the input that
// focus() falls back to. With several submit buttons the last one found is used.
void LQForm::findInputsIn(QWidget& view) {
    for (QObject* child : view.children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        // A form within the form, or a window that only belongs to it, keeps its own.
        if (!widget || widget->isWindow() || qobject_cast<LQForm*>(widget))
            continue;
        // ILQInput is no QObject, so only dynamic_cast gets from the widget to it.
        if (auto* input = dynamic_cast<ILQInput*>(widget))
            inputs_.push_back({widget, input});
        else if (auto* button = qobject_cast<LQSubmitButton*>(widget))
            submitButton_ = button;
        findInputsIn(*widget);
    }
}

LQForm::Input* LQForm::inputOf(const QObject* view) {
    // The null check keeps a deleted input from matching a null sender.
    const auto found = std::find_if(inputs_.begin(), inputs_.end(),
                                    [&](const Input& input) { return input.view && input.view == view; });
    return found == inputs_.end() ? nullptr : &*found;
}

// Checks

void LQForm::inputChanged(const QObject* view) {
    if (const Input* input = inputOf(view))
        validateInput(*input->input, LQFormValidationStateValueChanged);
}

bool LQForm::validateInput(ILQInput& input, LQFormValidationState state) {
    QString tips;
    bool passed = true;
    if (input.isRequired() && input.isEmpty()) {
        passed = false;
        // Null means that no tips were ever set; tips set to an empty text are passed on as they
        // are.
        tips = input.requiredTips().isNull() ? u"必填"_s : input.requiredTips();
    } else if (delegate_->validateInput) {
        // The owner's rule may write tips and still let the input pass; they are cleared then, so
        // that nobody shows them.
        passed = delegate_.ask(true, &LQFormDelegate::validateInput, input, tips, state);
        if (passed)
            tips.clear();
    }
    // A submit reports what it finds, but leaves the button as it is.
    if (state != LQFormValidationStateSubmit) {
        // Removed first, so an input is listed once at most. The button is touched only when the
        // list becomes empty or stops being so: with two failing inputs, mending the first changes
        // nothing and mending the second enables the button.
        std::erase(invalidInputs_, &input);
        if (!passed)
            invalidInputs_.push_back(&input);
        // Unless that changes, the button stays as its owner has set it.
        if (state == LQFormValidationStateValueChanged && invalidInputs_.empty() == invalid_)
            updateInvalid();
    }
    delegate_.tell(&LQFormDelegate::didValidateInput, input, passed, tips, state);
    return passed;
}

void LQForm::updateInvalid() {
    const bool now = !invalidInputs_.empty();
    if (submitButton_)
        submitButton_->setEnabled(!now);
    // invalid_ has its new value before the owner is told, so isInvalid() is right within that
    // call.
    if (std::exchange(invalid_, now) != now)
        delegate_.tell(&LQFormDelegate::formDidInvalidChanged);
}

// A check that fails here doesn't set invalid_, so the user can submit again without editing
// anything.
void LQForm::submit() {
    if (invalid_)
        return;
    for (const Input& input : std::vector(inputs_))
        if (input.view && !validateInput(*input.input, LQFormValidationStateSubmit))
            return;
    delegate_.tell(&LQFormDelegate::formDidSubmit);
}

// Starts from the hidden parameters, so an input of the same name overwrites them.
QVariantMap LQForm::params() const {
    QVariantMap params = hidden_;
    for (const Input& each : inputs_) {
        if (!each.view || each.input->name().isEmpty() || each.input->isEmpty())
            continue;
        if (const auto* radio = qobject_cast<LQRadio*>(each.view); radio && !radio->isChecked())
            continue;
        const QString& name = each.input->name();
        const QVariant value = each.input->value();
        switch (value.typeId()) {
        case QMetaType::UnknownType:
            break;
        case QMetaType::QVariantList:
        case QMetaType::QStringList: {
            // The name "from,to" with the list 3, 9 gives from = 3 and to = 9. Surplus names or
            // values are dropped.
            const QStringList names = name.split(',');
            const QVariantList values = value.toList();
            for (int i = 0; i < std::min(names.size(), values.size()); ++i)
                params[names[i]] = values[i];
            break;
        }
        // The map's own keys become the parameters; the input's name isn't used, though it must
        // not be empty to get this far.
        case QMetaType::QVariantMap:
            params.insert(value.toMap());
            break;
        case QMetaType::QDateTime:
            // Cut toward zero, also before 1970.
            params[name] = value.toDateTime().toMSecsSinceEpoch() / 1000;
            break;
        default:
            params[name] = value;
        }
    }
    return params;
}

// Keyboard

int LQForm::focusedInput() const {
    // QWidget::focusWidget() also remembers the focus of an inactive window. The widget found may
    // lie inside an input, as the line edit does in LQInput.
    const QWidget* focus = focusWidget();
    for (size_t i = 0; i < inputs_.size(); ++i)
        if (focus && inputs_[i].view && (inputs_[i].view == focus || inputs_[i].view->isAncestorOf(focus)))
            return int(i);
    return -1;
}

// Leaves the keyboard alone if one of the inputs really has it, which takes an active window too,
// not just a remembered focus.
void LQForm::focus() {
    const int editing = focusedInput();
    if (inputs_.empty() || (editing >= 0 && inputs_[size_t(editing)].view->window()->isActiveWindow() &&
                            isAncestorOf(QApplication::focusWidget())))
        return;
    if (QWidget* view = presentedInput_ ? presentedInput_.data() : inputs_.front().view.data())
        view->setFocus(Qt::OtherFocusReason);
}

bool LQForm::focusNextPrevChild(bool next) {
    QWidget* const from = focusWidget();
    if (!from || !isAncestorOf(from))
        return QWidget::focusNextPrevChild(next);
    LQMoveFocus(from, next, [this](const QWidget* view) {
        while (view && !qobject_cast<const LQForm*>(view))
            view = view->parentWidget();
        return view == this; // and not a form within this one
    });
    return true;
}

// Outside the inputs Return is passed on to the parent. In an invalid form it is used up here
// without effect, as submit() returns at once.
void LQForm::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && focusedInput() >= 0)
        submit();
    else
        QWidget::keyPressEvent(event);
}

// Background

void LQForm::setBackgroundColor(const QColor& color) {
    background_ = color;
    update();
}

void LQForm::paintEvent(QPaintEvent* event) {
    if (background_.isValid())
        QPainter(this).fillRect(event->rect(), background_);
}

// Mouse events that a widget doesn't accept go on to its parent. A colour with alpha 0 doesn't
// stop them.
bool LQForm::event(QEvent* event) {
    const bool opaque = background_.isValid() && background_.alpha() > 0;
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        if (opaque) {
            event->accept();
            return true;
        }
        break;
    default:
        break;
    }
    return QWidget::event(event);
}
