#pragma once

#include <map>
#include <string>

namespace lumora_editing_collage {

// An XMP packet that holds these simple properties (values by their names) of one namespace. False, with lines in the
// log and `xmp` unchanged, when the toolkit fails or knows the namespace by another prefix. Any thread; one call at a
// time does the work.
bool SerializeXmpProperties(const std::string& namespace_uri, const std::string& desired_prefix,
                            const std::map<std::string, std::string>& properties, std::string* xmp);

}  // namespace lumora_editing_collage
