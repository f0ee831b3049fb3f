#include "battle_ui/text_manager.h"

#include <map>

#include "core/config_steps.h"
#include "core/language_manager.h"
#include "core/table.h"

CONFIG_STEP(TextManager)

namespace {
struct ExpMessage {
  int32_t Exp = 0;
  Text Message;  // the key of its text
  DESCRIBE(ExpMessage, Exp, Message)
  COLUMN_NAMES(Message = text)
};
std::map<int32_t, Text> sExpMessages;  // keys of texts by the least experience for them
}  // namespace

void TextManager::Init() {
  std::map<int32_t, Text> messages;
  for (auto& row : ReadRows<ExpMessage>("AssetBundles/Config/exp_message.csv")) messages[row.Exp] = row.Message;
  sExpMessages = std::move(messages);
}

Text TextManager::GetExpMessage(int32_t exp) {
  auto next = sExpMessages.upper_bound(exp);  // the first threshold that isn't reached yet
  return next == sExpMessages.begin() ? Text(Empty) : LanguageManager::GetText(std::prev(next)->second);
}
