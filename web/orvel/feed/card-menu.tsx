import { ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import {
  buttonVariants,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { useOrvel } from "../app/context";
import type { FeedMediaEntry } from "./format";
import { useFeed } from "./state";
import type { FeedPreference } from "./store";
import type { FeedViewTracker } from "./view-tracker";

const PREFERENCES: readonly (readonly [FeedPreference, string])[] = [
  ["more_like_this", "More like this"],
  ["less_like_this", "Less like this"],
  ["not_now", "Not right now"],
  ["not_interested", "Not interested"],
];

/** What can be done with a picture of the feed. */
export function FeedCardMenu(props: { entry: FeedMediaEntry; tracker: FeedViewTracker }) {
  const { openMedia } = useOrvel();
  const { store } = useFeed();
  const [isOpen, setOpen] = createSignal(false);
  const [isBusy, setBusy] = createSignal(false);
  let button!: HTMLButtonElement;

  async function copyLink(): Promise<void> {
    const path = `${ORVEL_WEB_PATH_PREFIX}/media/${encodeURIComponent(props.entry.item.id)}`;
    try {
      await navigator.clipboard.writeText(location.origin + path);
      props.tracker.recordAction(props.entry, "feed.share");
      store.setNotice("Link copied.");
    } catch {
      store.setNotice("Could not copy the link.");
    }
  }
  async function prefer(preference: FeedPreference): Promise<void> {
    if (isBusy()) return;
    setBusy(true);
    const isDone = await store.preference(props.entry, preference);
    setBusy(false);
    if (isDone) setOpen(false);
  }

  return (
    <DropdownMenu open={isOpen()} onOpenChange={setOpen} placement="bottom-end">
      <DropdownMenuTrigger
        ref={button}
        aria-label="More options"
        class={buttonVariants({
          variant: "ghost",
          size: "icon-square",
          class: "-my-2 -mr-1 text-muted-foreground max-[820px]:size-11",
        })}
      >
        <Icon name="more-three-dots" />
      </DropdownMenuTrigger>
      <DropdownMenuContent aria-label="Feed options" aria-busy={isBusy()} class="orvel max-[820px]:text-sm">
        <DropdownMenuItem
          class={itemClass}
          onSelect={() => {
            props.tracker.recordAction(props.entry, "feed.open");
            openMedia(props.entry.item, button);
          }}
        >
          Open
        </DropdownMenuItem>
        <DropdownMenuItem class={itemClass} onSelect={() => void copyLink()}>
          Copy link
        </DropdownMenuItem>
        <Show when={props.entry.placement}>
          <DropdownMenuSeparator />
          <For each={PREFERENCES}>
            {([preference, label]) => (
              <DropdownMenuItem
                class={itemClass}
                closeOnSelect={false}
                aria-disabled={isBusy()}
                onSelect={() => void prefer(preference)}
              >
                {label}
              </DropdownMenuItem>
            )}
          </For>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
const itemClass = "max-[820px]:h-11";
