#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sources/source_file_analyzer.h"

namespace sources {

/// One generated declaration.
struct UnusedCodeHelper {
  std::string Line;
  std::string SearchKey;  // a file that has this text uses it
  std::string SortKey;
  bool IsUsed = false;
};

/// A generated file: a type with declarations, or just these when the type has no name.
struct UnusedCodeStripperContext {
  std::string NameSpace, TypeName;
  std::string AbsolutePath;  // its own words are no use of them
  std::vector<UnusedCodeHelper> Codes;
  bool EmitEditorOnlyFields = true;  // keeps what is unused, for builds with NO_STRIP
  std::string SourceFileFilter;      // only files with this text are searched
};

/// Writes generated files in which only those declarations are alive that the program uses.
struct UnusedCodeStripper {
  static constexpr std::string_view DEFINE_NO_STRIP = "NO_STRIP";
  /// True when the file was written; one that wouldn't change is left alone. Throws when it can't be written.
  static bool Generate(UnusedCodeStripperContext context, SourceFileAnalyzer files);
  static std::string Write(const UnusedCodeStripperContext& context);
};

}  // namespace sources
