import { provide } from "@ground/basics";
import { type NoticeAction, notices } from "@ground/page";
import { toast, userFacingErrorMessage } from "@ui/kit";

// Every page shows what the engine has to tell: projects are also saved, merged and deleted where no editor is open.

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
