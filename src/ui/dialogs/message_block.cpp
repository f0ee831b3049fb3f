/*
 * Opens a window, writes the text into it and returns its component, which is null if none opened,
 * for later SetMsg or Close.
 */
#include "ui/dialogs/message_block.h"

#include "ui/dialogs/prompts.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(MessageBlock)

void MessageBlock::SetMsg(std::string_view msg) { myText->text = msg; }

Ptr<MessageBlock> MessageBlock::Popup(std::string_view msg) {
  auto block = WindowManager::Open<MessageBlock>();
  if (block) block->SetMsg(msg);
  return block;
}

void MessageBlock::Close() { Prompts::CloseWindowOf(*this); }
