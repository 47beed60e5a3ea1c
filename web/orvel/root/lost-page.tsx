import { Button, EmptyState } from "@ui/kit";
import { Show } from "solid-js";
import { openProfile } from "./address";
import { useOrvel } from "./context";

/** Says why a page can't be shown. Where trying again is of no use, it leads to one's own boards. */
export function LostPage(props: {
  title: string;
  text: string;
  onRetry: (() => void) | undefined;
  class?: string;
}) {
  const root = useOrvel();
  const openOwn = () => openProfile(root, { identifier: null, tab: "boards" });
  return (
    <EmptyState
      page
      class={props.class}
      title={props.title}
      action={
        <Show when={props.onRetry} fallback={<Button onClick={openOwn}>Show your boards</Button>}>
          {(retry) => (
            <Button variant="secondary" onClick={() => retry()()}>
              Try again
            </Button>
          )}
        </Show>
      }
    >
      {props.text}
    </EmptyState>
  );
}
