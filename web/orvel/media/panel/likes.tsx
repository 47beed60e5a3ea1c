/*
 * Renders the like button of a picture with a popover of the people who like it, and the row that
 * appears when the like state has an error. The LikeEntry holds the count and whether the like is
 * known; LikeControl reads it and calls toggle() on a press. Hover, focus and presses elsewhere
 * drive isOpen, which createLikerPreview receives together with the entry's revision. From the
 * preview's state isShown then decides whether the popover is rendered.
 */
import { Icon } from "@ui/icons";
import { Avatar, Button, cn } from "@ui/kit";
import { createEffect, createSignal, createUniqueId, For, on, onCleanup, onMount, Show } from "solid-js";
import { safeAddress } from "../../boards/pictures";
import { PersonLink } from "../../profile/links";
import { useOrvel } from "../../root/context";
import { createLikerPreview, formatCompactCount, type MediaPerson } from "../../tiles/people";
import type { LikeEntry } from "../reactions/likes";
import { useReactions } from "../reactions/state";

/**
 * Bridges the gap between button and popover: a pointer crossing it leaves the control briefly,
 * and entering again within this time cancels the closing.
 */
const LEAVE_MS = 120;

export const popoverClass =
  "absolute bottom-full z-20 mb-2 flex w-60 flex-col overflow-hidden rounded-xl border border-border bg-background py-2 text-xs shadow-panel";

/** Somebody in a list, with a link to their profile. */
export function PersonRow(props: { person: MediaPerson; onFollow?: () => void }) {
  return (
    <PersonLink
      person={props.person}
      class="flex h-9 items-center gap-2 px-3 hover:bg-accent focus-visible:-outline-offset-2 max-md:h-11"
      onFollow={props.onFollow}
    >
      <Avatar
        name={props.person.displayName}
        initials={props.person.initials}
        src={safeAddress(props.person.avatarUrl)}
      />
      <span class="min-w-0 truncate font-medium">{props.person.displayName}</span>
      <Show when={props.person.username}>
        <span class="min-w-0 truncate text-muted-foreground">@{props.person.username}</span>
      </Show>
    </PersonLink>
  );
}

/** Likes a picture, and shows who does. */
export function LikeControl(props: {
  mediaId: string;
  entry: LikeEntry;
  buttonRef(button: HTMLButtonElement): void;
  /** Something else is open. */
  blocked: boolean;
  onOpen(): void;
}) {
  const { client, viewer } = useOrvel();
  const { likes } = useReactions();
  // Read once, so the control stays with the entry it was mounted with. A different picture needs
  // a new control.
  const { entry } = props;
  const [isOpen, setOpen] = createSignal(false);
  // The picture and the viewer are read once here. Whether the popover is open and the entry's
  // revision go in as functions, so the preview can follow their changes.
  const preview = createLikerPreview(
    client,
    props.mediaId,
    viewer().id,
    isOpen,
    () => entry.state().revision,
  );
  const popoverId = createUniqueId();
  let control!: HTMLFieldSetElement;
  let button!: HTMLButtonElement;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    // Comes before the early return on purpose: when the popover is already open, a pointer coming
    // back must still stop the pending close.
    clearTimeout(leaving);
    if (isOpen() || props.blocked || entry.state().count === 0) return;
    setOpen(true);
    // Reached only when the popover goes from closed to open, so the parent isn't told again by
    // every focus or pointer event.
    props.onOpen();
  };
  // open() tests the same conditions only at the moment of opening. This closes a popover that is
  // already open when something else opens or the last like is taken back.
  createEffect(() => {
    if (props.blocked || entry.state().count === 0) setOpen(false);
  });
  const [motion, setMotion] = createSignal<"idle" | "increase" | "decrease">("idle");
  let settling: ReturnType<typeof setTimeout> | undefined;
  createEffect(
    on(
      () => entry.state().count,
      (count, before) => {
        // The first run has no earlier count, so the number doesn't move when it first appears.
        if (before === undefined || count === before) return;
        // Going from 4 to 5 gives "increase" for 320 ms, then "idle". A second change within that
        // time must cancel the first timer, or it would end the new motion early.
        clearTimeout(settling);
        setMotion(count > before ? "increase" : "decrease");
        settling = setTimeout(() => setMotion("idle"), 320);
      },
    ),
  );
  onMount(() => {
    const closeOutside = ({ target }: PointerEvent) => {
      if (!(target instanceof Node && control.contains(target))) setOpen(false);
    };
    // Listens in the capture phase, so a handler further down that stops the event can't keep the
    // popover open. Removing the listener needs the same function and the same flag.
    addEventListener("pointerdown", closeOutside, true);
    onCleanup(() => {
      removeEventListener("pointerdown", closeOutside, true);
      clearTimeout(leaving);
      clearTimeout(settling);
    });
  });

  const label = () => {
    const { known, liked, count } = entry.state();
    // An unknown state must not be read out as "Like" or "Unlike". For the same reason
    // aria-pressed is left out below while it is unknown.
    const what = known ? (liked ? "Unlike" : "Like") : "Like state unavailable";
    return `${what} (${formatCompactCount(count)} likes)`;
  };
  // Only announced through aria-disabled, so the button still receives clicks; the click handler
  // has to test this itself before it toggles.
  const isDisabled = () => likes.busy() || entry.state().refreshing || !entry.state().known;
  // Being open isn't enough: after an error, or when loading ends with nobody to list, nothing is
  // shown. Keyboard handling and aria-describedby use this too, so they never refer to a popover
  // that isn't there.
  const isShown = () => {
    const { pending, likers, error } = preview.state();
    return isOpen() && !error && (pending || likers.length > 0);
  };
  const total = () => preview.state().total;
  return (
    <fieldset
      ref={control}
      aria-label="Likes"
      class="relative"
      onFocusIn={open}
      onFocusOut={({ relatedTarget }) => {
        // Moving from the button to a link in the popover stays inside the control and keeps it
        // open. relatedTarget is null when the focus goes nowhere on the page, and that closes it.
        if (!(relatedTarget instanceof Node && control.contains(relatedTarget))) setOpen(false);
      }}
      onPointerEnter={({ pointerType }) => pointerType !== "touch" && open()}
      onPointerLeave={() => {
        // Restarts the delay, so that one timer at most is waiting.
        clearTimeout(leaving);
        leaving = setTimeout(() => setOpen(false), LEAVE_MS);
      }}
      onKeyDown={(event) => {
        if (event.key === "Escape" && isOpen()) {
          event.preventDefault();
          event.stopPropagation();
          setOpen(false);
          button.focus({ preventScroll: true });
        } else if (event.key === "ArrowDown" && isShown() && event.target === button) {
          event.preventDefault();
          // Goes to the first person in the list. While the list is loading the popover has no
          // links yet, and the press does nothing more than prevent scrolling.
          control.querySelector<HTMLElement>("[role=dialog] a")?.focus();
        }
      }}
    >
      <Button
        ref={(element) => {
          // The control needs the button for its keyboard handling, and the parent gets the same
          // element through buttonRef.
          button = element;
          props.buttonRef(element);
        }}
        variant="ghost"
        aria-label={label()}
        aria-pressed={entry.state().known ? entry.state().liked : undefined}
        // A button that is disabled for a moment would lose the focus.
        aria-disabled={isDisabled()}
        aria-busy={entry.state().pending || entry.state().refreshing}
        aria-describedby={isShown() ? popoverId : undefined}
        data-active={entry.state().liked || undefined}
        class="-ml-1 pr-2.5 pl-1 text-sm tabular-nums max-md:h-11 max-md:px-2"
        onClick={() => isDisabled() || void entry.toggle()}
      >
        <Icon name={entry.state().liked ? "favorited" : "favorite"} />
        <span
          data-count-motion={motion()}
          class="transition-transform duration-150 data-[count-motion=decrease]:translate-y-0.5 data-[count-motion=increase]:-translate-y-0.5 motion-reduce:transform-none"
        >
          {formatCompactCount(entry.state().count)}
        </span>
      </Button>
      <Show when={isShown()}>
        <div
          id={popoverId}
          role="dialog"
          aria-label="People who liked this"
          class={cn(popoverClass, "left-0")}
        >
          <p class="px-3 pb-1 text-muted-foreground">
            Liked by{" "}
            {preview.state().pending || total() === 0
              ? "Loading"
              : `${formatCompactCount(total())} ${total() === 1 ? "person" : "people"}`}
          </p>
          <Show
            when={!preview.state().pending}
            fallback={<For each={[0, 1, 2]}>{() => <div class="mx-3 my-2 h-5 rounded-sm bg-input" />}</For>}
          >
            <div class="max-h-60 overflow-y-auto">
              <For each={preview.state().likers}>{(person) => <PersonRow person={person} />}</For>
            </div>
            <Show when={total() > preview.state().likers.length}>
              <p class="px-3 pt-1 text-muted-foreground">
                {formatCompactCount(total() - preview.state().likers.length)} more liked this
              </p>
            </Show>
          </Show>
        </div>
      </Show>
    </fieldset>
  );
}

/** Says what isn't known of a picture's likes. */
export function LikeErrorRow(props: { entry: LikeEntry; likeButton(): HTMLElement | undefined }) {
  const state = () => props.entry.state();
  return (
    <Show when={state().error}>
      <p role="status" class="flex items-center gap-2 text-muted-foreground text-xs">
        {state().error}
        <Show when={!state().known}>
          <Button
            variant="secondary"
            disabled={state().refreshing}
            onClick={() => {
              // The pressed button is disabled during the refresh and vanishes once the likes are
              // known. The like button can hold the focus meanwhile, since it is never really
              // disabled, so the focus moves there first.
              props.likeButton()?.focus({ preventScroll: true });
              void props.entry.refresh();
            }}
          >
            {state().refreshing ? "Loading…" : "Try again"}
          </Button>
        </Show>
      </p>
    </Show>
  );
}
