/// Keywords as the header updates write them.
#pragma once

#include <fitsio.h>

#include <string>
#include <variant>
#include <vector>

namespace morquet {

std::string numbered(const std::string& root, int number);

struct HeaderKey {
    std::string name;
    std::variant<int, float, std::string> value;
    std::string comment;
};

/// A header with the status that ends all writing.
class HeaderWriter {
public:
    HeaderWriter(int unit, int decimals, int* status)
        : file_(CUnit2FITS(unit)), decimals_(decimals), status_(status) {}

    /// Changes the keywords with their comments, or adds them.
    void update(const std::vector<HeaderKey>& keys) const;
    /// The same, but a keyword that is there keeps its comment.
    void updateValues(const std::vector<HeaderKey>& keys) const;
    /// A text that goes on in further cards where it is too long for one.
    void updateText(const std::string& name, const std::string& text) const;
    /// Replaces the first of the cards that is there, or adds to the history.
    void fillReserve(const std::vector<int>& reserves, const std::string& text) const;
    void addHistory(const std::string& text) const;
    /// One that isn't there is no failure.
    void remove(const std::vector<std::string>& names) const;

    bool hasFailed() const { return *status_ != 0; }

private:
    bool modify(const HeaderKey& key, const std::string& comment) const;
    void add(const HeaderKey& key) const;

    fitsfile* file_;
    int decimals_;
    int* status_;
};

}  // namespace morquet
