import { MessageField, type MessageFieldProps } from "@ai/assistant/chat/panel/message-field";

/** Where the member writes about their boards. */
export function OrvelChatComposer(
  props: MessageFieldProps & { text: string; onText: (text: string) => void },
) {
  return <MessageField {...props} placeholder="Ask about your boards" focusCount={1} />;
}
