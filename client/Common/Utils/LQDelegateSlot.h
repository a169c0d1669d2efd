#pragma once

#include <QPointer>
#include <functional>
#include <utility>

// Holds what a view's owner answers: a struct of functions, each of which may
// be empty, and the object that they speak for. Once that object is gone the
// slot is empty, as if no function had been given.
template <class Functions>
class LQDelegateSlot {
public:
    void set(const QObject* owner, Functions functions) {
        speaksFor = owner;
        answers = std::move(functions);
    }

    const Functions* operator->() const {
        static const Functions none;
        return speaksFor ? &answers : &none;
    }

    // Calls one of the functions, if there is one. The view and this slot may
    // be destroyed by it.
    template <class... Parameters, class... Arguments>
    void tell(std::function<void(Parameters...)> Functions::*which, Arguments&&... arguments) const {
        if (const auto function = (*this).operator->()->*which)
            function(std::forward<Arguments>(arguments)...);
    }

    // Likewise, with the answer that holds where no function is given.
    template <class Answer, class... Parameters, class... Arguments>
    Answer ask(std::type_identity_t<Answer> otherwise, std::function<Answer(Parameters...)> Functions::*which,
               Arguments&&... arguments) const {
        if (const auto function = (*this).operator->()->*which)
            return function(std::forward<Arguments>(arguments)...);
        return otherwise;
    }

private:
    QPointer<const QObject> speaksFor;
    Functions answers;
};
