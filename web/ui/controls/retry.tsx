import { watchForRefresh } from "@ground/page";
import { onCleanup } from "solid-js";
import { Button, type ButtonVariants } from "../kit/button";

/**
 * The one way to try again. Where it stands something could not be had: it also tries by itself when the person comes
 * back to the page, when the connection does, and each minute meanwhile.
 */
export function RetryButton(props: {
  onRetry: () => void;
  /** It is being tried. */
  busy?: boolean;
  /** Says what is tried again, where that isn’t plain. */
  label?: string;
  variant?: ButtonVariants["variant"];
  class?: string;
}) {
  onCleanup(
    watchForRefresh(
      () => props.onRetry(),
      () => !props.busy,
    ),
  );
  return (
    <Button
      variant={props.variant ?? "secondary"}
      class={props.class}
      disabled={props.busy}
      onClick={() => props.onRetry()}
    >
      {props.label ?? "Try again"}
    </Button>
  );
}
