/*
 * Allocates vectors, matrices and three-dimensional arrays whose indices start where the caller
 * wants, and makes views of elements that already exist. Templates do the work, and macros make
 * the exported functions for each element type from them. The elements form one block, whose
 * address is shifted down by the lowest index; matrices and tensors add blocks of pointers,
 * shifted the same way. Releasing undoes the shift before it frees. Views share their source's
 * elements, so releasing one frees only its pointers.
 */
#include "arrays.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>

namespace {

/// An address that may lie outside the array; only what the caller adds an index to is used.
template <typename T>
T* moved(T* pointer, long elements) {
    // Goes through integers because pointer arithmetic that leaves an array is undefined. A
    // negative count wraps as unsigned and still gives the right address: -1 with 4-byte elements
    // ends up 4 bytes lower.
    return reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(pointer) +
                                static_cast<std::uintptr_t>(elements) * sizeof(T));
}

/// The indices of one dimension.
struct Range {
    long lo, hi;
    /// Nothing is asked for where the indices run backwards.
    std::size_t count() const { return hi < lo ? 0 : static_cast<std::size_t>(hi - lo) + 1; }
};

// Overflow yields SIZE_MAX, which allocate refuses. The mark survives another multiplication, as
// SIZE_MAX times 2 overflows again; only a factor of 0 turns it into 0.
std::size_t product(std::size_t a, std::size_t b) {
    std::size_t result = 0;
    return __builtin_mul_overflow(a, b, &result) ? SIZE_MAX : result;
}

/// One element more than asked for, so that an empty array has an address, too; all are zero.
template <typename T>
T* allocate(std::size_t count, const char* message) {
    // SIZE_MAX is caught first because count + 1 would wrap to 0; calloc itself checks the
    // multiplication by the element size.
    void* const block = count == SIZE_MAX ? nullptr : std::calloc(count + 1, sizeof(T));
    if (!block) nrerror(message);
    return static_cast<T*>(block);
}

template <typename T>
T* newVector(Range range, const char* message) {
    // For indices 1 to 3 the result lies one element before the block, so that index 1 is its
    // first element.
    return moved(allocate<T>(range.count(), message), -range.lo);
}

// Shifts back to the address that calloc gave; with another lo than at creation, free would get a
// wrong one.
template <typename T>
void release(T* array, long lo) {
    std::free(moved(array, lo));
}

/// Pointers to rows that follow each other after so many elements.
template <typename T>
T** rowPointers(T* first, long distance, Range rows, const char* message) {
    T** const pointers = newVector<T*>(rows, message);
    // With rows 2 to 4 and a distance of 5, the rows start 0, 5 and 10 elements after first.
    for (long i = rows.lo; i <= rows.hi; ++i) pointers[i] = moved(first, (i - rows.lo) * distance);
    return pointers;
}

template <typename T>
T** newMatrix(Range rows, Range columns, const char* rowMessage, const char* elementMessage) {
    T* const elements = allocate<T>(product(rows.count(), columns.count()), elementMessage);
    return rowPointers(moved(elements, -columns.lo), static_cast<long>(columns.count()), rows,
                       rowMessage);
}

// The first row leads to the start of the element block, so it must still hold its original
// pointer and is read before the row pointers are freed.
template <typename T>
void releaseMatrix(T** matrix, long rlo, long clo) {
    release(matrix[rlo], clo);
    release(matrix, rlo);
}

// Copies no elements, so the source must outlive the result. With old rows 3 to 5, old column 2
// and new indices from 1, row 1 is a[3] moved by 1, and [1][1] is the old [3][2].
template <typename T>
T** newSubmatrix(T** a, Range oldRows, long oldColumn, long newRow, long newColumn,
                 const char* message) {
    const Range rows{newRow, newRow + (oldRows.hi - oldRows.lo)};
    T** const pointers = newVector<T*>(rows, message);
    for (long i = rows.lo; i <= rows.hi; ++i)
        pointers[i] = moved(a[oldRows.lo + (i - rows.lo)], oldColumn - newColumn);
    return pointers;
}

template <typename T>
T*** newTensor(Range rows, Range columns, Range depths, const char* rowMessage,
               const char* columnMessage, const char* elementMessage) {
    T* const elements = allocate<T>(product(product(rows.count(), columns.count()), depths.count()),
                                    elementMessage);
    // Cells are numbered from 0 across all rows. With 2 rows, 3 columns and 4 depths there are 24
    // elements and 6 cells; the second row begins at cell 3, whose elements start at 12.
    const Range all{0, static_cast<long>(product(rows.count(), columns.count())) - 1};
    T** const cells = rowPointers(moved(elements, -depths.lo), static_cast<long>(depths.count()),
                                  all, columnMessage);
    return rowPointers(moved(cells, -columns.lo), static_cast<long>(columns.count()), rows,
                       rowMessage);
}

template <typename T>
void releaseTensor(T*** tensor, long rlo, long clo, long dlo) {
    // tensor[rlo] moved by clo is cell 0, so cells and elements are released as a matrix whose
    // rows count from 0.
    releaseMatrix(moved(tensor[rlo], clo), 0, dlo);
    release(tensor, rlo);
}

}  // namespace

void nrerror(const char* message) {
    std::fprintf(stderr, "Numerical Recipes run-time error...\n%s\n...now exiting to system...\n",
                 message);
    std::exit(1);
}

#define VECTOR(T, name)                                                     \
    T* name(long lo, long hi) {                                             \
        return newVector<T>({lo, hi}, "allocation failure in " #name "()"); \
    }                                                                       \
    void free_##name(T* v, long lo, long) { release(v, lo); }
// The definitions take their C linkage and visibility from arrays.h, so a new line here needs its
// declarations there.
VECTOR(float, vector)
VECTOR(int, ivector)
VECTOR(unsigned char, cvector)
VECTOR(unsigned long, lvector)
VECTOR(double, dvector)

#define MATRIX(T, name, called)                                                        \
    T** name(long rlo, long rhi, long clo, long chi) {                                 \
        return newMatrix<T>({rlo, rhi}, {clo, chi}, "allocation failure 1 in " called, \
                            "allocation failure 2 in " called);                        \
    }                                                                                  \
    void free_##name(T** m, long rlo, long, long clo, long) { releaseMatrix(m, rlo, clo); }
MATRIX(float, matrix, "matrix()")
MATRIX(int, imatrix, "matrix()")
MATRIX(double, dmatrix, "dmatrix()")

#define VIEWS(T, sub, convert)                                                                     \
    T** sub(T** a, long oldrlo, long oldrhi, long oldclo, long, long newrlo, long newclo) {        \
        return newSubmatrix(a, {oldrlo, oldrhi}, oldclo, newrlo, newclo,                           \
                            "allocation failure in " #sub "()");                                   \
    }                                                                                              \
    void free_##sub(T** b, long rlo, long, long, long) { release(b, rlo); }                        \
    T** convert(T* a, long rlo, long rhi, long clo, long chi) {                                    \
        return rowPointers(moved(a, -clo), static_cast<long>(Range{clo, chi}.count()), {rlo, rhi}, \
                           "allocation failure in " #convert "()");                                \
    }                                                                                              \
    void free_##convert(T** b, long rlo, long, long, long) { release(b, rlo); }
VIEWS(float, submatrix, convert_matrix)
VIEWS(double, dsubmatrix, convert_dmatrix)

#define TENSOR(T, name)                                                                    \
    T*** name(long rlo, long rhi, long clo, long chi, long dlo, long dhi) {                \
        return newTensor<T>(                                                               \
            {rlo, rhi}, {clo, chi}, {dlo, dhi}, "allocation failure 1 in " #name "()",     \
            "allocation failure 2 in " #name "()", "allocation failure 3 in " #name "()"); \
    }                                                                                      \
    void free_##name(T*** t, long rlo, long, long clo, long, long dlo, long) {             \
        releaseTensor(t, rlo, clo, dlo);                                                   \
    }
TENSOR(float, f3tensor)
TENSOR(double, d3tensor)
