import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Avatar, Button, cn, Input, Skeleton, Spinner } from "@ui/kit";
import { For, Show } from "solid-js";
import { BOARD_INVITES_ENABLED, handleOf } from "../../boards/composer-form";
import { safeAddress } from "../../boards/pictures";
import type { OrvelPerson } from "../../boards/record";
import type { BoardMember, RosterState } from "../../boards/roster";
import { RowText } from "../../boards/row-text";
import { openProfile, profileHref } from "../../root/address";
import { isPlainClick, useOrvel } from "../../root/context";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";
import { createPeopleSteps, type PeopleSteps } from "./people";
import { useBoardSettings } from "./state";

const memberDisplayName = ({ displayName, username }: OrvelPerson): string =>
  displayName.trim() || username?.trim() || "Member";
const memberLabel = (member: OrvelPerson): string =>
  member.username ? `@${member.username}` : memberDisplayName(member);
const MemberAvatar = (props: { person: OrvelPerson }) => (
  <Avatar
    name={memberDisplayName(props.person)}
    src={safeAddress(props.person.avatarUrl)}
    class="size-7 text-2xs"
  />
);

/** Somebody on the board. Its owner can remove the others. */
function Member(props: { member: BoardMember; steps: PeopleSteps }) {
  const { steps } = props;
  const root = useOrvel();
  const { membership, close } = useBoardSettings();
  const address = () => ({ identifier: props.member.username || props.member.id, tab: "boards" }) as const;
  const isViewer = () => props.member.id === root.viewer().id;
  return (
    <li>
      <div class="flex h-11 items-center pr-1.5 pl-3">
        <a
          href={profileHref(root.routes, address())}
          class="flex min-w-0 flex-1 items-center gap-2.5"
          onClick={(event) => {
            if (!isPlainClick(event)) return;
            event.preventDefault();
            close();
            openProfile(root, address());
          }}
        >
          <MemberAvatar person={props.member} />
          <RowText
            title={memberLabel(props.member)}
            meta={props.member.username ? memberDisplayName(props.member) : null}
          />
        </a>
        <Show
          when={steps.isOwner() && props.member.role !== "owner"}
          fallback={
            <span class="pr-1.5 text-muted-foreground">
              {props.member.role === "owner" ? "Owner" : isViewer() ? "You" : ""}
            </span>
          }
        >
          <Button
            ref={(button) => steps.removeButtons.set(props.member.id, button)}
            variant="ghost"
            size="icon"
            aria-label={`Remove ${memberLabel(props.member)}`}
            disabled={membership.locked()}
            class="text-muted-foreground"
            onClick={() => steps.askRemoval(props.member)}
          >
            <Icon name="close-remove-small" />
          </Button>
        </Show>
      </div>
      <Show when={steps.removal(props.member)}>
        {(now) => (
          <fieldset
            aria-label={`Remove ${memberLabel(props.member)}`}
            class="flex items-center justify-end gap-2 px-3 pb-2"
          >
            <p role="status" class="flex-1">
              Remove {memberLabel(props.member)}?
            </p>
            <Button
              ref={(button) => steps.later(() => button)}
              variant="secondary"
              disabled={now().pending}
              onClick={() => steps.cancelRemoval(props.member)}
            >
              {now().check ? "Close" : "Cancel"}
            </Button>
            <Button variant="destructive" disabled={now().pending} onClick={() => void membership.submit()}>
              {now().pending ? "Removing" : now().check ? "Check people" : "Remove"}
            </Button>
          </fieldset>
        )}
      </Show>
    </li>
  );
}

/** Looks for people who could be added. */
function Invitation(props: { steps: PeopleSteps; isFull: boolean }) {
  const { steps } = props;
  const { adding, change, isInviting } = steps;
  const { membership } = useBoardSettings();
  const search = membership.search;
  const found = () => {
    const { status, people } = search();
    if (status === "loading") return "Searching";
    if (status === "error") return "Could not search profiles.";
    return status === "ready" && people.length === 0 && !adding()?.pending ? "No matching profiles." : "";
  };
  return (
    <div class="border-border border-t p-2">
      <button
        ref={(button) => (steps.places.add = button)}
        type="button"
        aria-expanded={isInviting()}
        disabled={membership.locked() || props.isFull}
        class="flex h-9 w-full items-center gap-1 rounded-md px-1 text-left text-sm hover:bg-accent disabled:opacity-50"
        onClick={steps.toggleInvite}
      >
        <Icon name="plus-add" />
        <span class="flex-1">Add people</span>
        <Icon name="chevron-down" class={cn("transition-transform", isInviting() && "-scale-y-100")} />
      </button>
      <Show when={isInviting()}>
        <div class="flex flex-col gap-1 pt-1">
          <Input
            ref={(field) => (steps.places.search = field)}
            type="search"
            aria-label="Search people"
            placeholder="Name or @handle"
            autocomplete="off"
            class="h-8 text-sm"
            value={search().text}
            disabled={adding()?.pending}
            onInput={(event) => {
              if (change()?.kind === "remove" && !membership.locked()) membership.close();
              if (adding()) membership.query(event.currentTarget.value);
            }}
          />
          <p role="status" class="px-1 text-muted-foreground empty:hidden">
            {found()}
          </p>
          <For each={search().people}>
            {(person) => (
              <button
                type="button"
                disabled={adding()?.pending}
                class="flex h-11 items-center gap-2.5 rounded-md px-1 text-left hover:bg-accent"
                onClick={() => void membership.submit(person)}
              >
                <MemberAvatar person={person} />
                <RowText
                  title={memberLabel(person)}
                  meta={person.username ? memberDisplayName(person) : handleOf(person)}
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
  );
}

/** Who is on a board. Its owner adds and removes people here. */
export function BoardPeoplePopover(props: { state: RosterState; anchor: HTMLElement | undefined }) {
  const { roster: loader, options, open, close } = useBoardSettings();
  const state = () => props.state;
  const steps = createPeopleSteps(state);
  const { places } = steps;
  const count = () => state().roster?.members.length ?? state().board.memberCount ?? 1;

  return (
    <BoardSettingsPopover
      view="people"
      label="People"
      anchor={props.anchor}
      boardId={state().board.id}
      busy={state().pending}
      first={() => places.first}
      onEscape={steps.goBack}
      onClose={close}
      isNavigating={() => options.state() !== undefined}
    >
      <BoardSettingsHead
        title={`People | ${count()}`}
        onBack={options.state() && (() => open("menu"))}
        backRef={(button) => {
          places.first = button;
        }}
        closeRef={(button) => {
          places.first ??= button;
        }}
        onClose={close}
      />
      <Show when={state().pending && !state().roster}>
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
              places.first?.focus({ preventScroll: true });
              void loader.load();
            }}
          >
            Retry
          </Button>
        </div>
      </Show>
      <ul class="empty:hidden">
        <For each={state().roster?.members}>{(member) => <Member member={member} steps={steps} />}</For>
      </ul>
      <Show when={steps.isOwner() && BOARD_INVITES_ENABLED}>
        <Invitation steps={steps} isFull={count() >= ORVEL_BOARD_LIMITS.people} />
      </Show>
      <Show when={!state().error && steps.change()?.error}>
        <p role="status" class="px-3 pb-3 text-destructive-text">
          {steps.change()?.error}
        </p>
      </Show>
    </BoardSettingsPopover>
  );
}
