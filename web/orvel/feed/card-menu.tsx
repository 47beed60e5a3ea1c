/*
 * Gives a picture of the feed its dropdown of actions: open, copy the link, say a preference,
 * report. Options and the list of report reasons are two panels of one menu, and the isReporting
 * signal decides which is drawn. Preferences and notices go to the feed store, reports to the
 * reactions' reports, and opens and shares to the view tracker. Whether the menu is open is kept
 * here, so that a preference can close it after its answer has come.
 */
import type { FeedPreference } from "@contracts/orvel-feed";
import { Icon } from "@ui/icons";
import {
  buttonVariants,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "@ui/kit";
import { createSignal, For, Show, untrack } from "solid-js";
import { createShareLink } from "../media/panel/share";
import type { ReportReason } from "../media/reactions/reports";
import { useReactions } from "../media/reactions/state";
import { useOrvel } from "../root/context";
import type { FeedMediaEntry } from "./format";
import { useFeed } from "./state";
import type { FeedViewTracker } from "./view-tracker";

const PREFERENCES: readonly (readonly [FeedPreference, string])[] = [
  ["more_like_this", "More like this"],
  ["less_like_this", "Less like this"],
  ["not_now", "Not right now"],
  ["not_interested", "Not interested"],
];

/**
 * Kept as literals, so that each reason fits ReportReason when it is handed to report.
 */
const REPORT_REASONS = [
  ["spam", "Spam"],
  ["unsafe", "Unsafe content"],
  ["copyright", "Copyright"],
  ["other", "Something else"],
] as const;

/** What can be done with a picture of the feed. */
export function FeedCardMenu(props: { entry: FeedMediaEntry; tracker: FeedViewTracker }) {
  const { client, openMedia } = useOrvel();
  // The id is read once and untracked, so the link stays with the entry that the menu was made
  // for.
  const link = createShareLink(
    client,
    untrack(() => props.entry.item.id),
  );
  const { reports } = useReactions();
  const { store, outcome } = useFeed();
  const [isOpen, setOpen] = createSignal(false);
  const [isReporting, setReporting] = createSignal(false);
  const [isBusy, setBusy] = createSignal(false);
  let button!: HTMLButtonElement;
  let menu!: HTMLDivElement;

  // Switching panels removes the item that had the focus. The new items are looked for in the next
  // frame, and the first one takes the focus, which is Back when turning to the reasons.
  function turn(toReport: boolean): void {
    setReporting(toReport);
    requestAnimationFrame(() => menu.querySelector<HTMLElement>("[role=menuitem]")?.focus());
  }
  async function report(reason: ReportReason): Promise<void> {
    try {
      // An entry without a placement has no outcome; its report goes out without a feedEvent.
      await reports.send(props.entry.item.id, { reason, feedEvent: outcome(props.entry) ?? undefined });
      store.setNotice("Thanks — reported.");
    } catch {
      store.setNotice("Could not send the report.");
    }
  }

  async function copyLink(): Promise<void> {
    // Only a share that went through is recorded, but the notice is set either way, from the
    // message that the link has after the attempt.
    if (await link.share()) props.tracker.recordAction(props.entry, "feed.share");
    store.setNotice(link.message());
  }
  async function prefer(preference: FeedPreference): Promise<void> {
    // The items stay in the menu while a preference is on its way, and aria-disabled only
    // announces that. This check is what stops a second choice.
    if (isBusy()) return;
    setBusy(true);
    const isDone = await store.preference(props.entry, preference);
    setBusy(false);
    // After a failure the menu stays open, so another try needs no reopening.
    if (isDone) setOpen(false);
  }

  const Options = () => (
    <>
      <DropdownMenuItem
        class={itemClass}
        onSelect={() => {
          props.tracker.recordAction(props.entry, "feed.open");
          // The trigger is given as the starting point, as the chosen item goes away with the
          // menu.
          openMedia(props.entry.item, { from: button });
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
      <DropdownMenuSeparator />
      <DropdownMenuItem danger class={itemClass} closeOnSelect={false} onSelect={() => turn(true)}>
        Report
      </DropdownMenuItem>
    </>
  );
  return (
    <DropdownMenu
      open={isOpen()}
      onOpenChange={(isOpening) => {
        // A menu that closes goes on showing what it showed.
        if (isOpening) setReporting(false);
        setOpen(isOpening);
      }}
      placement="bottom-end"
    >
      <DropdownMenuTrigger
        ref={button}
        aria-label="More options"
        class={buttonVariants({
          variant: "ghost",
          size: "icon-square",
          class: "-my-2 -mr-1 text-muted-foreground max-[821px]:size-11",
        })}
      >
        <Icon name="more-three-dots" class="max-[821px]:size-6 max-[821px]:p-0" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        ref={menu}
        aria-label={isReporting() ? "Choose a report reason" : "Feed options"}
        aria-busy={isBusy()}
        class="orvel max-[821px]:text-sm"
      >
        <Show when={isReporting()} fallback={<Options />}>
          <DropdownMenuItem class={itemClass} closeOnSelect={false} onSelect={() => turn(false)}>
            Back
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <For each={REPORT_REASONS}>
            {([reason, label]) => (
              <DropdownMenuItem class={itemClass} onSelect={() => void report(reason)}>
                {label}
              </DropdownMenuItem>
            )}
          </For>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
/**
 * Gives the items 44 px of height on narrow screens. It may stand below the component, as it is
 * read only when the menu is drawn.
 */
const itemClass = "max-[821px]:h-11";
