#include "memapi/parameternamed.h"

#include <map>
#include <string>

IMemAPI::TSingleBaseAddress parameterNamed(IMemAPI& api, const char* name) {
    static std::map<std::string, IMemAPI::TSingleBaseAddress, std::less<>> known;
    const auto found = known.find(std::string_view(name));
    if (found != known.end()) return found->second;
    TAddressTableRecord table[] = {{name}, {}};
    api.MAPI_resolveAddressTable(table);
    return known[name] = {table[0].element, -1, table[0].parameter};
}
