import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Avatar, Button, CloseButton, cn, Input, Spinner } from "@ui/kit";
import { createEffect, createUniqueId, For, type JSX, on, onMount, Show } from "solid-js";
import type { BoardComposer } from "./composer";
import { safeAddress } from "./pictures";
import { NAME_TAKEN, type OrvelPerson } from "./record";
import { RowText } from "./row-text";

/** Whether people can be invited to boards. */
export const BOARD_INVITES_ENABLED = true;

const rowClass =
  "flex h-9 w-full items-center gap-1 rounded-md px-1 text-left text-sm text-muted-foreground hover:bg-accent hover:text-foreground disabled:pointer-events-none disabled:opacity-50 aria-checked:text-foreground aria-expanded:text-foreground";

export const handleOf = ({ username }: Pick<OrvelPerson, "username">): string =>
  username ? `@${username}` : "Velk profile";

function Person(props: { person: OrvelPerson; children?: JSX.Element }) {
  return (
    <>
      <Avatar name={props.person.displayName} src={safeAddress(props.person.avatarUrl)} />
      <RowText title={props.person.displayName} meta={handleOf(props.person)} />
      {props.children}
    </>
  );
}

const SEARCH_STATUS = {
  ...{ loading: "Searching…", error: "Could not search people. Try again.", idle: "", ready: "" },
};

/** Looks for people who may add to the new board. */
function Invitation(props: { composer: BoardComposer }) {
  const { composer } = props;
  const { state } = composer;
  let field!: HTMLInputElement;
  const { search } = composer;
  const found = search.state;
  const status = () => {
    if (found().status !== "ready") return SEARCH_STATUS[found().status];
    return found().people.length === 0 ? "Nobody found." : "";
  };
  const add = (person: OrvelPerson) => {
    composer.add(person);
    field.focus({ preventScroll: true });
  };
  return (
    <section aria-label="Invite people" class="flex flex-col gap-1 pb-1">
      <Input
        ref={field}
        type="search"
        aria-label="Search people"
        placeholder="Search people"
        autocomplete="off"
        class="h-8 text-sm"
        value={found().text}
        disabled={state.creating}
        onInput={(event) => search.find(event.currentTarget.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter") return;
          event.preventDefault();
          const firstMatch = found().status === "ready" && found().people[0];
          if (firstMatch) add(firstMatch);
        }}
      />
      <ul class="empty:hidden">
        <For each={state.collaborators}>
          {(person) => (
            <li class="flex h-10 items-center gap-2 px-1">
              <Person person={person}>
                <CloseButton
                  aria-label={`Remove ${person.displayName}`}
                  disabled={state.creating}
                  onClick={() => {
                    composer.remove(person.id);
                    field.focus({ preventScroll: true });
                  }}
                />
              </Person>
            </li>
          )}
        </For>
      </ul>
      <p
        role="status"
        class={cn(
          "px-1 text-muted-foreground empty:hidden",
          found().status === "error" && "text-destructive-text",
        )}
      >
        {status()}
      </p>
      <For each={found().people}>
        {(person) => (
          <button
            type="button"
            disabled={state.creating}
            class="flex h-10 items-center gap-2 rounded-md px-1 text-left hover:bg-accent"
            onClick={() => add(person)}
          >
            <Person person={person}>
              <Icon name="plus-add" class="text-muted-foreground" />
            </Person>
          </button>
        )}
      </For>
    </section>
  );
}

/** Asks for a new board's name, who may see it and who may add to it, within another list. */
export function BoardComposerForm(props: {
  composer: BoardComposer;
  inviteRef?: (toggle: HTMLButtonElement) => void;
}) {
  const { composer } = props;
  const { state } = composer;
  const errorId = createUniqueId();
  let name!: HTMLInputElement;
  let invite: HTMLButtonElement | undefined;
  onMount(() => requestAnimationFrame(() => name.focus({ preventScroll: true })));
  createEffect(
    on(
      () => state.creating,
      (isCreating) => {
        // While the board was made, the field was disabled and lost the keyboard.
        if (!isCreating && state.error && document.activeElement === document.body) name.focus();
      },
      { defer: true },
    ),
  );

  const error = () => state.error ?? (composer.nameTaken() ? NAME_TAKEN : null);
  const isReady = () => state.name.trim() !== "" && !composer.nameTaken();
  const invited = () => {
    const { length } = state.collaborators;
    if (length === 0) return "People who can add to it";
    return `${length} ${length === 1 ? "person" : "people"} invited`;
  };

  return (
    <form
      aria-label="New board"
      aria-busy={state.creating}
      class="flex flex-col gap-1 px-3 pb-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady()) void composer.submit();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        if (composer.escape() === "invite") requestAnimationFrame(() => invite?.focus());
      }}
    >
      <header class="-mr-1.5 flex h-9 items-center">
        <h3 class="flex-1 font-medium text-sm">New board</h3>
        <Show when={state.creating}>
          <Spinner label="Creating board" class="text-muted-foreground" />
        </Show>
        <CloseButton aria-label="Cancel new board" disabled={state.creating} onClick={composer.cancel} />
      </header>
      <Input
        ref={name}
        aria-label="Board name"
        placeholder="Board name"
        autocomplete="off"
        maxLength={ORVEL_BOARD_LIMITS.name}
        class="h-8 text-sm"
        value={state.name}
        disabled={state.creating}
        aria-invalid={composer.nameTaken()}
        aria-describedby={error() ? errorId : undefined}
        onInput={(event) => composer.setName(event.currentTarget.value)}
      />
      <button
        type="button"
        role="switch"
        aria-checked={state.isPrivate}
        data-active={state.isPrivate}
        disabled={state.creating}
        class={cn(rowClass, "mt-1")}
        onClick={composer.togglePrivate}
      >
        <Icon name={state.isPrivate ? "lock-closed" : "lock-open"} />
        {state.isPrivate ? "Only you" : "Anyone can see it"}
      </button>
      <Show when={BOARD_INVITES_ENABLED}>
        <button
          ref={(toggle) => {
            invite = toggle;
            props.inviteRef?.(toggle);
          }}
          type="button"
          aria-expanded={state.inviteOpen}
          data-active={state.inviteOpen}
          disabled={state.creating}
          class={rowClass}
          onClick={composer.toggleInvite}
        >
          <Icon name="team" />
          <span class="flex-1">{invited()}</span>
          <Icon name="chevron-down" class={cn("transition-transform", state.inviteOpen && "-scale-y-100")} />
        </button>
        <Show when={state.inviteOpen}>
          <Invitation composer={composer} />
        </Show>
      </Show>
      <Show when={error()}>
        <p id={errorId} role="alert" class="px-1 text-destructive-text">
          {error()}
        </p>
      </Show>
      <Button
        type="submit"
        data-active={isReady()}
        disabled={!state.creating && !isReady()}
        aria-disabled={state.creating}
        class="mt-1 h-8 text-sm"
      >
        <Show when={state.creating} fallback="Create board">
          <Spinner class="-ml-2" />
          Creating
        </Show>
      </Button>
    </form>
  );
}
