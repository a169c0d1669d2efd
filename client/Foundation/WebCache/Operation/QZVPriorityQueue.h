/*
 * Hands out elements in the order isBefore gives, from a std heap kept in a vector; ties come in
 * no set order.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

// A heap from which single elements can be taken out. `isBefore(a, b)`: a comes first.
template <class T>
class QZVPriorityQueue {
public:
    // The std algorithms keep the greatest element in front, so the arguments are swapped: with a
    // < b, queueing 3, 1, 2 yields 1 first.
    explicit QZVPriorityQueue(std::function<bool(const T&, const T&)> isBefore)
        : isAfter_([isBefore = std::move(isBefore)](const T& a, const T& b) { return isBefore(b, a); }) {}

    size_t count() const { return items_.size(); }
    const std::vector<T>& items() const { return items_; } // in no order

    void enqueue(T item) {
        items_.push_back(std::move(item));
        std::ranges::push_heap(items_, isAfter_);
    }
    std::optional<T> dequeue() {
        if (items_.empty())
            return {};
        std::ranges::pop_heap(items_, isAfter_);
        std::optional<T> first = std::move(items_.back());
        items_.pop_back();
        return first;
    }
    template <class Predicate>
    void removeByPredicate(Predicate isUnwanted) {
        // Erasing breaks the heap order that enqueue and dequeue rely on.
        std::erase_if(items_, isUnwanted);
        std::ranges::make_heap(items_, isAfter_);
    }

private:
    std::function<bool(const T&, const T&)> isAfter_;
    std::vector<T> items_;
};
