import { provide } from "@engine/basics";
import { type NoticeAction, notices } from "@engine/page";
import { registerKeyboardOwner } from "@engine/world/commands";
import { isFocusHeld, toast, userFacingErrorMessage } from "@ui/kit";

// What the engine needs of the page around it: a place to tell the person something, and to know when a menu or
// dialog has the keyboard.

const show =
  (kind: "success" | "info" | "warning" | "error") =>
  (title: string, description?: string, action?: NoticeAction): void =>
    void toast[kind](title, {
      description,
      ...(action && {
        duration: Number.POSITIVE_INFINITY,
        action: { label: action.label, onClick: action.perform },
      }),
    });

provide(notices, {
  success: show("success"),
  info: show("info"),
  warning: show("warning"),
  error: show("error"),
  explain: userFacingErrorMessage,
});
registerKeyboardOwner(isFocusHeld);
