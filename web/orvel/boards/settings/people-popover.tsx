/*
 * Draws the people on one board and lets the owner remove them or, where invites are enabled,
 * search for others and add them. The rows come from the roster in `props.state`, while a removal
 * or an addition is a change held by `membership`; this component keeps only the wish to add, a
 * one-time search flag and references to elements. An effect joins the two sides: it watches the
 * kind of the open change, moves the focus when one ends and starts adding again while the invite
 * section is wanted. `membership.show` opens a change and `membership.submit` carries it out, and
 * switching between changes is refused while `membership.locked()` holds.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Avatar, Button, cn, Input, Skeleton, Spinner } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, Show, untrack } from "solid-js";
import { isPlainClick, useOrvel } from "../../app/context";
import { openProfile, profileHref } from "../../profile/address";
import { BOARD_INVITES_ENABLED, handleOf } from "../composer-form";
import type { OrvelPerson } from "../record";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";
import type { MembershipState } from "./membership";
import type { BoardMember, RosterState } from "./roster";
import { useBoardSettings } from "./state";

/**
 * Blank counts as missing: a display name of spaces falls through to the trimmed username, and
 * without either the result is "Member". It is therefore never empty.
 */
const memberDisplayName = ({ displayName, username }: OrvelPerson): string =>
  displayName.trim() || username?.trim() || "Member";
const memberLabel = (member: OrvelPerson): string =>
  member.username ? `@${member.username}` : memberDisplayName(member);
const MemberAvatar = (props: { person: OrvelPerson }) => (
  <Avatar
    name={memberDisplayName(props.person)}
    src={props.person.avatarUrl ?? null}
    class="size-7 text-2xs"
  />
);
/**
 * `min-w-0` lets this flex item shrink below the width of its text. Without it a long name would
 * push the button beside it out of the row instead of being cut by `truncate`.
 */
const Names = (props: { person: OrvelPerson; second: string | null }) => (
  <span class="min-w-0 flex-1 leading-4">
    <span class="block truncate font-medium text-sm">{memberLabel(props.person)}</span>
    <Show when={props.second}>
      <span class="block truncate text-muted-foreground">{props.second}</span>
    </Show>
  </span>
);

/** Who is on a board. Its owner adds and removes people here. */
export function BoardPeoplePopover(props: { state: RosterState; anchor: HTMLElement | undefined }) {
  const root = useOrvel();
  // `close` is renamed because the button reference below takes that name. `closeAll` goes to the
  // popover as its `onClose`, while `membership.close` ends just the change that is open.
  const { roster: loader, membership, options, open, close: closeAll } = useBoardSettings();
  const state = () => props.state;
  // Holds the wish to add, which outlasts a single change: after somebody is added or removed it
  // stays true, and the effect below opens the next addition from it.
  const [wantsInvite, setInviting] = createSignal(false);
  // Remove buttons by member id, so that a cancelled removal can hand the focus back to the row it
  // came from.
  const removeButtons = new Map<string, HTMLButtonElement>();
  let back: HTMLButtonElement | undefined;
  let close!: HTMLButtonElement;
  // `add` and `search` are drawn under conditions and may be unset, so whoever focuses them has to
  // allow for undefined.
  let add: HTMLButtonElement | undefined;
  let search: HTMLInputElement | undefined;
  // A plain variable and not a signal, because only `startAdding` reads it and nothing drawn
  // depends on it. It is set when a removal ends, passed on once and then cleared.
  let keepSearch = false;

  const roster = () => state().roster;
  // False until the roster has arrived, so neither the remove buttons nor the invite section shows
  // up while the role is unknown.
  const isOwner = () => roster()?.viewerRole === "owner";
  // `membership` may hold a change for another board or one that is no longer open. Both give
  // undefined here, so the code below reacts only to an open change of the board on display.
  const change = () => {
    const now = membership.state();
    return now?.open && now.board.id === state().board.id ? now : undefined;
  };
  // Matches by id, so the question appears under one row only. When it is drawn, its first button
  // takes the focus through `later`, which puts the keyboard on Cancel rather than on Remove.
  const removal = (member: BoardMember) => {
    const now = change();
    return now?.kind === "remove" && now.member?.id === member.id ? now : undefined;
  };
  const adding = () => (change()?.kind === "add" ? change() : undefined);
  /** Whoever goes on with adding somebody finds it open. */
  const isInviting = () => wantsInvite() || !!adding();
  // Falls back from the loaded list to the number on the board and then to 1. With `memberCount` 3
  // the title reads 3 while loading and follows the list once it is there. The same number
  // disables adding at the limit.
  const count = () => roster()?.members.length ?? state().board.memberCount ?? 1;
  // Waits for the next frame and looks the element up only then, so a target that the current
  // update is still drawing can be found. A missing element is skipped, and `preventScroll` keeps
  // the list from jumping.
  const later = (place: () => HTMLElement | undefined): void =>
    void requestAnimationFrame(() => place()?.focus({ preventScroll: true }));

  // Needs a loaded roster and the owner's role, and does nothing otherwise. The effect calls it
  // again when the roster arrives, so opening the section early loses nothing.
  function startAdding(): void {
    const now = roster();
    if (!now || !isOwner()) return;
    // The flag has to be read before the next line clears it. An addition that follows a removal
    // gets `keepSearch: true`, and a later one gets false.
    membership.show(state().board, now, "add", undefined, { keepSearch });
    keepSearch = false;
  }
  // A new person can be added as soon as the change before has ended.
  createEffect<MembershipState["kind"] | undefined>((before) => {
    // Only the kind is compared with the previous run, so progress inside one change, such as
    // `pending` turning true, moves no focus.
    const kind = change()?.kind;
    if (before === "remove" && kind !== "remove") {
      // Must be set before `startAdding` runs at the end of this same pass, or the addition that
      // follows the removal would be opened without it.
      keepSearch = true;
      // Not out of the hands of somebody who types the next name already.
      later(() => (document.activeElement === search ? search : add));
    } else if (before === "add" && !kind && isInviting()) later(() => search);
    // All four conditions are tracked, so the effect runs again when the roster loads or the lock
    // is lifted. `untrack` keeps what `startAdding` and `membership.show` read from becoming
    // further triggers.
    if (isInviting() && roster() && !kind && !membership.locked()) untrack(startAdding);
    // Becomes `before` in the next run. An addition started just above is not in it yet: this run
    // returns undefined, and the next one sees "add" follow undefined, which moves no focus.
    return kind;
  });
  // The memo reduces the roster to present or absent, so the focus moves when a list appears or
  // goes away, but not when a removal merely replaces it with a shorter one.
  createEffect(
    on(
      createMemo(() => !!roster()),
      () => later(() => back ?? close),
    ),
  );

  // Opening sets only the wish; the effect starts the addition. If a removal is open at that
  // moment, the addition waits until the removal has ended.
  function toggleInvite(): void {
    if (membership.locked()) return;
    const isOpen = !isInviting();
    // The wish has to change before `membership.close()` below. In the other order the effect
    // would find the section still wanted with no change open, and would start adding again at
    // once.
    setInviting(isOpen);
    if (isOpen) return void later(() => search);
    if (adding()) membership.close();
    later(() => add);
  }
  function cancelRemoval(member: BoardMember): void {
    if (membership.locked()) return;
    membership.close();
    // Asked for after the close, so this callback stands behind the one that the effect queues
    // when the removal ends. Both run in the same frame, and the row's own button gets the focus
    // last.
    later(() => removeButtons.get(member.id));
  }
  // Steps back one level per Escape. With the invite section and a removal both open, the first
  // press folds the section, the second cancels the removal, and the third returns to the menu or
  // closes the popover.
  function goBack(): void {
    const now = change();
    if (membership.locked()) return;
    if (isInviting()) return void toggleInvite();
    if (now?.kind === "remove" && now.member) return void cancelRemoval(now.member);
    if (options.state()) open("menu");
    else closeAll();
  }

  // The placeholder rows are held between 2 and 4: an unknown count or 1 gives 2, 3 gives 3, and 9
  // gives 4. The back button exists only when the options are open behind this view.
  return (
    <BoardSettingsPopover
      view="people"
      label="People"
      anchor={props.anchor}
      boardId={state().board.id}
      busy={state().pending}
      first={() => back ?? close}
      onEscape={goBack}
      onClose={closeAll}
      isNavigating={() => options.state() !== undefined}
    >
      <BoardSettingsHead
        title={`People | ${count()}`}
        onBack={options.state() && (() => open("menu"))}
        backRef={(button) => {
          back = button;
        }}
        closeRef={(button) => {
          close = button;
        }}
        onClose={closeAll}
      />
      <Show when={state().pending && !roster()}>
        <div role="status" aria-label="Loading people" class="flex flex-col gap-2 px-3 pb-3">
          <For each={Array.from({ length: Math.min(Math.max(state().board.memberCount ?? 2, 2), 4) })}>
            {() => <Skeleton class="h-9" />}
          </For>
        </div>
      </Show>
      <Show when={state().error}>
        <div class="flex flex-col items-start gap-2 px-3 pb-3">
          <p role="status" class="text-destructive-text">
            {state().error}
          </p>
          <Button
            variant="secondary"
            onClick={() => {
              // The focus leaves first because `load` clears the error, which removes the Retry
              // button; a focused button that vanishes would drop the keyboard to the page.
              (back ?? close).focus({ preventScroll: true });
              void loader.load();
            }}
          >
            Retry
          </Button>
        </div>
      </Show>
      <ul class="empty:hidden">
        <For each={roster()?.members}>
          {(member) => {
            // `||` and not `??`, so an empty username also falls back to the id and the link
            // always has an identifier.
            const person = { identifier: member.username || member.id, tab: "boards" } as const;
            const isViewer = () => member.id === root.viewer().id;
            return (
              <li>
                <div class="flex h-11 items-center pr-1.5 pl-3">
                  <a
                    href={profileHref(root.routes, person)}
                    class="flex min-w-0 flex-1 items-center gap-2.5"
                    onClick={(event) => {
                      // Other clicks, such as those that open a new tab, are left to the browser
                      // and the real `href`. Only a plain click closes the popover and moves
                      // within the app.
                      if (!isPlainClick(event)) return;
                      event.preventDefault();
                      closeAll();
                      openProfile(root, person);
                    }}
                  >
                    <MemberAvatar person={member} />
                    <Names person={member} second={member.username ? memberDisplayName(member) : null} />
                  </a>
                  <Show
                    when={isOwner() && member.role !== "owner"}
                    fallback={
                      <span class="pr-1.5 text-muted-foreground">
                        {member.role === "owner" ? "Owner" : isViewer() ? "You" : ""}
                      </span>
                    }
                  >
                    <Button
                      ref={(button) => removeButtons.set(member.id, button)}
                      variant="ghost"
                      size="icon"
                      aria-label={`Remove ${memberLabel(member)}`}
                      disabled={membership.locked()}
                      class="text-muted-foreground"
                      onClick={() => {
                        // The assertion holds because this row is drawn from `roster().members`.
                        // The member goes along by id, which `removal` compares to find the row
                        // that shows the question.
                        membership.show(state().board, roster()!, "remove", member.id, { keepSearch: true });
                      }}
                    >
                      <Icon name="close-remove-small" />
                    </Button>
                  </Show>
                </div>
                <Show when={removal(member)}>
                  {(now) => (
                    <fieldset
                      aria-label={`Remove ${memberLabel(member)}`}
                      class="flex items-center justify-end gap-2 px-3 pb-2"
                    >
                      <p role="status" class="flex-1">
                        Remove {memberLabel(member)}?
                      </p>
                      <Button
                        ref={(button) => later(() => button)}
                        variant="secondary"
                        disabled={now().pending}
                        onClick={() => cancelRemoval(member)}
                      >
                        {now().check ? "Close" : "Cancel"}
                      </Button>
                      <Button
                        variant="destructive"
                        disabled={now().pending}
                        onClick={() => void membership.submit()}
                      >
                        {now().pending ? "Removing" : now().check ? "Check people" : "Remove"}
                      </Button>
                    </fieldset>
                  )}
                </Show>
              </li>
            );
          }}
        </For>
      </ul>
      <Show when={isOwner() && BOARD_INVITES_ENABLED}>
        <div class="border-border border-t p-2">
          <button
            ref={add}
            type="button"
            aria-expanded={isInviting()}
            disabled={membership.locked() || count() >= ORVEL_BOARD_LIMITS.people}
            class="flex h-9 w-full items-center gap-1 rounded-md px-1 text-left text-sm hover:bg-accent disabled:opacity-50"
            onClick={toggleInvite}
          >
            <Icon name="plus-add" />
            <span class="flex-1">Add people</span>
            <Icon name="chevron-down" class={cn("transition-transform", isInviting() && "-scale-y-100")} />
          </button>
          <Show when={isInviting()}>
            <div class="flex flex-col gap-1 pt-1">
              <Input
                ref={search}
                type="search"
                aria-label="Search people"
                placeholder="Name or @handle"
                autocomplete="off"
                class="h-8 text-sm"
                value={membership.search().query}
                disabled={adding()?.pending}
                onInput={(event) => {
                  // Typing while a removal is open gives the removal up. Closing it runs the
                  // effect, which starts an addition since the section is open, so the next line
                  // can already find `adding()` and pass on the first letter typed.
                  if (change()?.kind === "remove" && !membership.locked()) membership.close();
                  if (adding()) membership.query(event.currentTarget.value);
                }}
              />
              <p role="status" class="px-1 text-muted-foreground empty:hidden">
                {membership.search().pending
                  ? "Searching"
                  : membership.search().error
                    ? "Could not search profiles."
                    : membership.search().query.trim().length >= 2 &&
                        membership.search().profiles.length === 0 &&
                        !adding()?.pending
                      ? "No matching profiles."
                      : ""}
              </p>
              <For each={membership.search().profiles}>
                {(person) => (
                  <button
                    type="button"
                    disabled={adding()?.pending}
                    class="flex h-11 items-center gap-2.5 rounded-md px-1 text-left hover:bg-accent"
                    onClick={() => void membership.submit(person)}
                  >
                    <MemberAvatar person={person} />
                    <Names
                      person={person}
                      second={person.username ? memberDisplayName(person) : handleOf(person)}
                    />
                    <Show
                      when={adding()?.pending && adding()?.member?.id === person.id}
                      fallback={<Icon name="plus-add" class="text-muted-foreground" />}
                    >
                      <Spinner label="Adding" />
                    </Show>
                  </button>
                )}
              </For>
              <Show when={adding()?.check}>
                <Button
                  variant="destructive"
                  disabled={adding()?.pending}
                  onClick={() => void membership.submit()}
                >
                  Check people
                </Button>
              </Show>
            </div>
          </Show>
        </div>
      </Show>
      <Show when={!state().error && change()?.error}>
        <p role="status" class="px-3 pb-3 text-destructive-text">
          {change()?.error}
        </p>
      </Show>
    </BoardSettingsPopover>
  );
}
