/*
 * Ties a caller's variables to the columns of an open file. A Router owns one list of bindings,
 * registers it with the file on construction and takes it off again on destruction. The connect
 * methods only describe a request and hand it, with that list, to the file's bind.
 */
#include "errors.h"
#include "file.h"

namespace qorfits {

struct Router::Bindings : BindingList {};

Router::Router(FilePtr file, int) : bindings_(new Bindings) {
    bindings_->file = file;
    opened(file).add(bindings_);
}

Router::~Router() {
    // The file pointer can be null by now, and then there is nothing to take off. Otherwise this
    // comes before the delete, or the file would keep a dangling pointer.
    if (bindings_->file) bindings_->file->remove(bindings_);
    delete bindings_;
}

void Router::clearConnections() {
    // Emptied first, so that the file finds no bindings here when it is told of the change.
    bindings_->bindings.clear();
    if (bindings_->file) bindings_->file->bindingsChanged();
}

void Router::connect(int mode, const std::string& column, ValueType type, void* values,
                     long long capacity, long long* count, const NullMark& nulls) {
    opened(bindings_->file)
        .bind(*bindings_, {.mode = mode,
                           .column = column,
                           .type = type,
                           .values = values,
                           .capacity = capacity,
                           .count = count,
                           .nulls = nulls});
}

void Router::connectBit(int mode, const std::string& column, char* bits, long long& count,
                        char* null) {
    // On entry count is the capacity, on return the number of elements: 8 sets a limit of 8, while
    // 0 or less sets none.
    count = opened(bindings_->file)
                .bind(*bindings_, {.mode = mode,
                                   .column = column,
                                   .values = bits,
                                   .capacity = count > 0 ? count : unlimited,
                                   .nulls = null,
                                   .bits = true})
                .elements;
}

void Router::connectBits(int mode, const std::string& column, std::span<char> bits) {
    opened(bindings_->file)
        .bind(*bindings_, {.mode = mode,
                           .column = column,
                           .values = bits.data(),
                           .capacity = static_cast<long long>(bits.size()),
                           .bits = true});
}

}  // namespace qorfits
