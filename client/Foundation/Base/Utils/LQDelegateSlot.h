#pragma once

#include <QPointer>
#include <functional>
#include <memory>
#include <utility>

// Holds what a view's owner answers: a struct of functions, each of which may
// be empty, and the object that they speak for. Once that object is gone the
// slot is empty, as if no function had been given.
template <class Functions>
class LQDelegateSlot {
public:
    void set(const QObject* owner, Functions functions) {
        speaksFor_ = owner;
        answers_ = std::make_shared<const Functions>(std::move(functions));
    }

    const Functions* operator->() const { return current().get(); }

    // Calls one of the functions, if there is one. The view and this slot may
    // be destroyed by it.
    template <class... Parameters, class... Arguments>
    void tell(std::function<void(Parameters...)> Functions::*which, Arguments&&... arguments) const {
        const auto functions = current();
        if (const auto& function = *functions.*which)
            function(std::forward<Arguments>(arguments)...);
    }

    // Likewise, with the answer that holds where no function is given.
    template <class Answer, class... Parameters, class... Arguments>
    Answer ask(std::type_identity_t<Answer> otherwise, std::function<Answer(Parameters...)> Functions::*which,
               Arguments&&... arguments) const {
        const auto functions = current();
        if (const auto& function = *functions.*which)
            return function(std::forward<Arguments>(arguments)...);
        return otherwise;
    }

private:
    const std::shared_ptr<const Functions>& current() const {
        static const auto none = std::make_shared<const Functions>();
        return speaksFor_ ? answers_ : none;
    }

    QPointer<const QObject> speaksFor_;
    std::shared_ptr<const Functions> answers_;
};
