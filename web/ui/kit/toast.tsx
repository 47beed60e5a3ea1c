/*
 * Draws notices at the top center of a page and gives callers the means to raise them.
 * `tellFailure` takes a title first and the error later, so its result can serve directly as an
 * error handler; the error's text becomes the description. `Toaster` sets up the region with its
 * icons, spacing and class names. Nothing here hands a notice from one to the other: `toast` and
 * `ToastRegion` come from the same module.
 */
import { useColorMode } from "@kobalte/core/color-mode";
import { cn } from "../icons/classes";
import { Icon } from "../icons/icon";
import { buttonVariants } from "./button";
import { Spinner } from "./display";
import { userFacingErrorMessage } from "./error-message";
import { ToastRegion, toast } from "./sonner";

export { toast };

/** Says what didn't work, and why. */
export const tellFailure = (title: string) => (error: unknown) =>
  void toast.error(title, { description: userFacingErrorMessage(error) });

/**
 * Shared by the action and the cancel button. The notice is a flex row, so `order-1` puts them
 * after the icon and text, and before the close button with its `order-2`, whatever the order in
 * the markup.
 */
const action = cn(buttonVariants({ variant: "secondary" }), "order-1 ml-2 self-center");

/** Where the application's notices appear. One stands in each page. */
export function Toaster() {
  // Solid runs this body once. `colorMode` has to be called inside the JSX, as below, for the
  // theme to follow a later change.
  const { colorMode } = useColorMode();
  return (
    // An open dialog takes the pointer and screen readers from all else; a notice over it offers what to do next.
    <div data-kb-top-layer="" class="pointer-events-auto contents">
      <ToastRegion
        position="top-center"
        theme={colorMode()}
        closeButton
        class="font-sans!"
        style={{ "--width": "350px" }}
        offset={{ top: 56 }}
        gap={8}
        icons={{
          success: <Icon name="confirm-check" class="text-success" />,
          info: <Icon name="info" class="text-muted-foreground" />,
          warning: <Icon name="alert-warning" class="text-warning" />,
          error: <Icon name="alert-warning" class="text-destructive-text" />,
          loading: <Spinner class="text-muted-foreground" />,
          close: <Icon name="close-remove-small" />,
        }}
        toastOptions={{
          unstyled: true,
          classes: {
            toast:
              "velk-toast animate-untouchable! duration-open! data-[removed=true]:pointer-events-none flex w-(--width) items-start gap-1 rounded-xl border border-border bg-background py-[11px] pr-3 pl-3 text-foreground text-xs shadow-panel",
            icon: "-my-[3px] -ml-1 shrink-0",
            // Else it turns in the middle, over the words.
            loader: "static! transform-none!",
            content: "min-w-0 flex-1 pt-px",
            title: "font-medium text-sm",
            description: "whitespace-pre-line wrap-anywhere text-muted-foreground!",
            closeButton: cn(
              buttonVariants({ variant: "ghost", size: "icon" }),
              "-my-1 order-2 -mr-1.5 h-6 border-0! bg-transparent! text-muted-foreground! hover:bg-accent! hover:text-foreground!",
            ),
            actionButton: action,
            cancelButton: action,
          },
        }}
      />
    </div>
  );
}
