#!/bin/sh
# What a host gets with the shared library: the namespace KovaRaw, and no library that a decode has no use for.
set -e
symbols=$(nm -DC --defined-only "$1" | cut -d' ' -f3-)
libraries=$(ldd "$1")
echo "$symbols" | grep -q '^KovaRaw::KovaRawImageDecoder::setup'
if echo "$symbols" | grep -vE '^((typeinfo|typeinfo name|vtable) for )?KovaRaw::'; then
    echo "The library exports more than its namespace."
    exit 1
fi
if echo "$libraries" | grep -E 'lib(tiff|z|bz2|ftp|GL|EGL|OpenGL)\.so'; then
    echo "The library loads what a decode has no use for."
    exit 1
fi
