import { onDemand } from "@ui/controls";
import { createEffect, createSignal, type JSX, on, Show } from "solid-js";
import type { OrganiseRelay } from "../assistant/relay";

// Agents and their transcripts are much code, which most people don't need here.
const OrvelChatPanel = onDemand(async () => (await import("../assistant/chat-panel")).OrvelChatPanel);

const LEAST_DOCK = { width: 160, height: 120 };
const LEAST_ACTIONS = { width: 40, height: 20 };

/** The chat about the person's boards: in the place that Orvel's page keeps for it, or at the side of the page. */
export function OrvelChatDock(props: {
  userId: string;
  link: OrganiseRelay;
  /** Orvel's page is there to be seen. */
  isShown: boolean;
}): JSX.Element {
  const { link } = props;
  const dock = () => {
    const rect = link.dock();
    return rect && rect.width >= LEAST_DOCK.width && rect.height >= LEAST_DOCK.height ? rect : null;
  };
  const actionsAt = () => {
    const [place, actions] = [dock(), link.dockActions()];
    if (!place || !actions) return undefined;
    if (actions.width < LEAST_ACTIONS.width || actions.height < LEAST_ACTIONS.height) return undefined;
    return { left: actions.x - place.x, top: actions.y - place.y };
  };
  const isDocked = () => dock() !== null && props.isShown;
  const [wasDocked, setWasDocked] = createSignal(false);
  const [isOpen, setOpen] = createSignal(false);
  createEffect(
    on(isDocked, (isNow) => {
      if (!isNow) return;
      setWasDocked(true);
      link.changed();
    }),
  );
  createEffect(on(link.openRequest, () => setOpen(true), { defer: true }));

  return (
    <>
      {/* What was said stays while the page keeps no place for it. */}
      <Show when={wasDocked()}>
        <div
          aria-hidden={!isDocked()}
          class="absolute"
          classList={{ hidden: !isDocked(), "overflow-hidden": !actionsAt() }}
          style={{
            left: `${dock()?.x ?? 0}px`,
            top: `${dock()?.y ?? 0}px`,
            width: `${dock()?.width ?? 0}px`,
            height: `${dock()?.height ?? 0}px`,
          }}
        >
          <OrvelChatPanel userId={props.userId} link={link} docked actionsAt={actionsAt()} />
        </div>
      </Show>
      <Show when={!dock() && !wasDocked() && isOpen() && props.isShown}>
        <div class="absolute inset-y-0 right-0">
          <OrvelChatPanel userId={props.userId} link={link} onClose={() => setOpen(false)} />
        </div>
      </Show>
    </>
  );
}
