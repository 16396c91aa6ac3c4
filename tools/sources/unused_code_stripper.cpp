#include "sources/unused_code_stripper.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "toolbox/text.h"

namespace sources {

namespace {

using Builder = toolbox::StringBuilderExtension;

void AddLines(Builder& text, const UnusedCodeStripperContext& context, bool areUsed) {
  std::vector<const UnusedCodeHelper*> group;
  for (const UnusedCodeHelper& code : context.Codes) {
    if (code.IsUsed == areUsed) group.push_back(&code);
  }
  std::ranges::stable_sort(group, {}, &UnusedCodeHelper::SortKey);
  for (const UnusedCodeHelper* code : group) text.IndentAppendLineWindows(code->Line);
}

}  // namespace

/// The text of a generated file. If its context asks for unused declarations, these are active with NO_STRIP. If none
/// is used at all, the condition encloses the complete type.
std::string UnusedCodeStripper::Write(const UnusedCodeStripperContext& context) {
  const bool isAnyUsed = std::ranges::any_of(context.Codes, &UnusedCodeHelper::IsUsed);
  const bool isType = !context.TypeName.empty();
  const std::string ifNoStrip = "#ifdef " + std::string(DEFINE_NO_STRIP);
  Builder text;
  if (context.EmitEditorOnlyFields) {
    text.AppendLineWindows("#ifdef DEVELOP").AppendLineWindows("#define " + std::string(DEFINE_NO_STRIP));
    text.AppendLineWindows("#endif").AppendLineWindows();
    if (!isAnyUsed) text.AppendLineWindows(ifNoStrip);
  }
  if (!context.NameSpace.empty()) {
    text.AppendLineWindows("namespace " + context.NameSpace).AppendLineWindows("{").AppendLineWindows();
    ++text.Indent;
  }
  if (isType) {
    text.IndentAppendLineWindows("struct " + context.TypeName).IndentAppendLineWindows("{").AppendLineWindows();
    ++text.Indent;
  }
  AddLines(text, context, true);
  if (context.EmitEditorOnlyFields) {
    if (isAnyUsed) text.AppendLineWindows().AppendLineWindows(ifNoStrip);
    AddLines(text, context, false);
    if (isAnyUsed) text.AppendLineWindows("#endif");
  }
  text.AppendLineWindows();
  if (isType) {
    --text.Indent;
    text.IndentAppendLineWindows("};");
  }
  if (!context.NameSpace.empty()) text.AppendLineWindows("}");
  if (context.EmitEditorOnlyFields && !isAnyUsed) text.Text += "#endif";
  return text.Text;
}

bool UnusedCodeStripper::Generate(UnusedCodeStripperContext context, SourceFileAnalyzer files) {
  if (!context.SourceFileFilter.empty()) files.Keep(context.SourceFileFilter);
  for (UnusedCodeHelper& code : context.Codes)
    code.IsUsed = code.IsUsed || files.IsStringUsedInFile(code.SearchKey, context.AbsolutePath);
  const std::string text = Write(context);
  if (std::ifstream old(context.AbsolutePath, std::ios::binary);
      old && std::string(std::istreambuf_iterator<char>(old), {}) == text)
    return false;  // so that nothing that includes the file is compiled again
  std::ofstream file(context.AbsolutePath, std::ios::binary);
  file << text;
  file.close();
  if (!file) throw std::runtime_error("can't write " + context.AbsolutePath);
  return true;
}

}  // namespace sources
