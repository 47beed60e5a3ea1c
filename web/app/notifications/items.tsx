/*
 * Draws the single entries of the notifications list, one kind for grouped notifications and one
 * for product updates, along with the short wording for people and times. Both items write their
 * content in an inner function and put it into a button, or into a plain box where there is
 * nothing to open. Opening is left to the caller through `onOpen`. The dot for news follows the
 * caller's `fresh`, and for a group also its own unread state.
 */
import { formatShortDay } from "@ground/basics";
import { APP_IDENTITY } from "@ground/settings";
import { Icon } from "@ui/icons";
import { Avatar, cn } from "@ui/kit";
import { createSignal, type JSX, Show } from "solid-js";
import type { NotificationGroup } from "./feed";
import type { ProductUpdate } from "./updates";

/** Who did it, in a few words. */
export function actorSummary({ actors, actorCount }: NotificationGroup): string | null {
  const [first, second] = actors;
  // The list holds only actors with a name, so this can be null though the count is above zero.
  if (!first) return null;
  if (actorCount <= 1) return first.name;
  if (actorCount === 2 && second) return `${first.name} and ${second.name}`;
  // Worked out from the count, as the list is cut short: a count of 5 gives "A and 4 others". A
  // count of 2 whose second actor has no name ends here too, as "A and 1 other".
  const others = actorCount - 1;
  return `${first.name} and ${others} other${others === 1 ? "" : "s"}`;
}

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/**
 * Rounds down to whole units: 150 seconds give `2m` and 7199 give `1h`, while from seven days on
 * the date is shown. A time ahead of `now`, as when two clocks differ, counts as 0 seconds.
 */
export function shortRelativeTime(time: string, now = Date.now()): string {
  const seconds = Math.max(0, (now - Date.parse(time)) / 1000);
  if (seconds < MINUTE) return "now";
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)}m`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)}h`;
  if (seconds < 7 * DAY) return `${Math.floor(seconds / DAY)}d`;
  return formatShortDay(time);
}

/** Marks news. It is neither a selection nor a fault, so it has no colour of its own. */
export const NewDot = (props: { label: string; class?: string }) => (
  <span
    role="img"
    aria-label={props.label}
    class={cn("size-1.5 shrink-0 rounded-full bg-foreground", props.class)}
  />
);

const row = "flex w-full gap-2 rounded-md p-2 text-left";

export function NotificationItem(props: {
  group: NotificationGroup;
  fresh: boolean;
  onOpen: (link: string) => void;
}) {
  // Undefined when no actor has a name; the bell icon then takes the place of the picture.
  const actor = () => props.group.actors[0];
  const Content = (): JSX.Element => (
    <>
      <Show
        when={actor()}
        fallback={
          <span class="grid size-8 shrink-0 place-items-center rounded-full bg-input text-muted-foreground">
            <Icon name="bell" />
          </span>
        }
      >
        {(actor) => <Avatar name={actor().name} src={actor().avatarUrl} class="size-8" />}
      </Show>
      <span class="min-w-0 flex-1">
        <Show when={actorSummary(props.group)}>{(who) => <b class="font-medium">{who()} </b>}</Show>
        {props.group.title}
        <Show when={props.group.body}>
          {/* What opens nothing has to say everything here. */}
          <span class={cn("block text-muted-foreground", props.group.link && "truncate")}>
            {props.group.body}
          </span>
        </Show>
      </span>
      <span class="flex h-4 shrink-0 items-center gap-1.5 text-muted-foreground">
        <time datetime={props.group.latestAt}>{shortRelativeTime(props.group.latestAt)}</time>
        <Show when={props.group.unread || props.fresh}>
          <NewDot label="New" />
        </Show>
      </span>
    </>
  );
  // Without a link the entry is no button, so that it can't be clicked or reached by keyboard as
  // if it led somewhere.
  return (
    <Show when={props.group.link} fallback={<div class={row}>{Content()}</div>}>
      {(link) => (
        <button type="button" class={cn(row, "hover:bg-accent")} onClick={() => props.onOpen(link())}>
          {Content()}
        </button>
      )}
    </Show>
  );
}

export function ProductUpdateItem(props: {
  update: ProductUpdate;
  fresh: boolean;
  onOpen: (address: string) => void;
}) {
  // Set when the picture fails to load; the entry then stands as text alone.
  const [isMissing, setMissing] = createSignal(false);
  // The slug becomes the fragment that points to this update on the common page. If the settings
  // name no such page the result is falsy, and the entry is drawn without a button.
  const address = () => APP_IDENTITY.updatesPage && `${APP_IDENTITY.updatesPage}#${props.update.slug}`;
  const Content = (): JSX.Element => (
    <>
      <Show when={!isMissing() && props.update.image}>
        {(image) => (
          <img
            src={image().src}
            alt={image().alt}
            loading="lazy"
            referrerpolicy="no-referrer"
            class="mb-2 aspect-video w-full rounded-md object-cover"
            onError={() => setMissing(true)}
          />
        )}
      </Show>
      <span class="flex items-center justify-between text-muted-foreground">
        <time datetime={props.update.date}>{props.update.dateLabel}</time>
        <Show when={props.fresh}>
          <NewDot label="New" />
        </Show>
      </span>
      <span class="block font-medium text-sm">{props.update.title}</span>
    </>
  );
  const box = "block w-full rounded-md p-2 text-left";
  return (
    <Show when={address()} fallback={<div class={box}>{Content()}</div>}>
      {(address) => (
        <button type="button" class={cn(box, "hover:bg-accent")} onClick={() => props.onOpen(address())}>
          {Content()}
          <span class="flex items-center text-muted-foreground">
            Read update
            <Icon name="chevron-right" />
          </span>
        </button>
      )}
    </Show>
  );
}
