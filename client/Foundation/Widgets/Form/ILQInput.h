#pragma once

#include <QString>
#include <QVariant>

class QWidget;

// What a form asks of its inputs. Any widget that is one can lie in a form,
// which finds it by itself.
class ILQInput {
public:
    virtual ~ILQInput() = default;

    // The widget itself.
    virtual QWidget* inputView() = 0;

    virtual QVariant value() const = 0;
    virtual void setValue(const QVariant& value) = 0;
    virtual bool isEmpty() const { return !value().isValid(); }

    // The parameter that the form makes of the value. Several names parted by
    // "," take the elements of a list. Without a name there is no parameter.
    const QString& name() const { return parameterName_; }
    void setName(const QString& name) { parameterName_ = name; }

    // A required input must not be empty; else these tips are shown, or "必填".
    bool isRequired() const { return needed_; }
    void setRequired(bool required) { needed_ = required; }
    const QString& requiredTips() const { return neededTips_; }
    void setRequiredTips(const QString& tips) { neededTips_ = tips; }

private:
    QString parameterName_;
    QString neededTips_;
    bool needed_ = false;
};

// Posted with the input's widget as sender: it is being edited, its value was
// changed by the user or with LQInput::setText(), editing has ended.
inline const QString LQInputDidBeginEditingNotification =
    QStringLiteral("LQInputDidBeginEditingNotification");
inline const QString LQInputValueDidChangeNotification = QStringLiteral("LQInputValueDidChangeNotification");
inline const QString LQInputDidEndEditingNotification = QStringLiteral("LQInputDidEndEditingNotification");
