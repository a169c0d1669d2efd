/*
 * Keeps marked symbols visible outside the library under GCC and Clang.
 */
#pragma once

#define TONVALE_EXPORT __attribute__((visibility("default")))
