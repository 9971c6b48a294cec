/*
 * Marks the symbols that the library exports while it is built.
 */
#pragma once

#if defined(KOVARAW_BUILDING)
#define KOVARAW_API __attribute__((visibility("default")))
#else
#define KOVARAW_API
#endif
