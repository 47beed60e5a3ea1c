import { createEffect, createMemo, createSignal, on, untrack } from "solid-js";
import type { BoardMember, RosterState } from "../../boards/roster";
import type { MembershipState } from "./membership";
import { useBoardSettings } from "./state";

/** Adding people to a board and removing them, one at a time. The keyboard goes where the person goes on. */
export function createPeopleSteps(state: () => RosterState) {
  const { membership, options, open, close } = useBoardSettings();
  const [wantsInvite, setInviting] = createSignal(false);
  /** What gets the keyboard, as far as it is shown. */
  const places: Partial<Record<"first" | "add" | "search", HTMLElement>> = {};
  const removeButtons = new Map<string, HTMLButtonElement>();
  let keepSearch = false;

  const roster = () => state().roster;
  const isOwner = () => roster()?.viewerRole === "owner";
  const change = () => {
    const now = membership.state();
    return now?.open && now.board.id === state().board.id ? now : undefined;
  };
  const adding = () => (change()?.kind === "add" ? change() : undefined);
  /** Whoever goes on with adding somebody finds it open. */
  const isInviting = () => wantsInvite() || !!adding();
  const later = (place: () => HTMLElement | undefined): void =>
    void requestAnimationFrame(() => place()?.focus({ preventScroll: true }));

  function startAdding(): void {
    const now = roster();
    if (!now || !isOwner()) return;
    membership.show(state().board, now, "add", undefined, { keepSearch });
    keepSearch = false;
  }
  // A new person can be added as soon as the change before has ended.
  createEffect<MembershipState["kind"] | undefined>((before) => {
    const kind = change()?.kind;
    if (before === "remove" && kind !== "remove") {
      keepSearch = true;
      // Not out of the hands of somebody who types the next name already.
      later(() => (document.activeElement === places.search ? places.search : places.add));
    } else if (before === "add" && !kind && isInviting()) later(() => places.search);
    if (isInviting() && roster() && !kind && !membership.locked()) untrack(startAdding);
    return kind;
  });
  createEffect(
    on(
      createMemo(() => !!roster()),
      () => later(() => places.first),
    ),
  );

  function toggleInvite(): void {
    if (membership.locked()) return;
    const isOpen = !isInviting();
    setInviting(isOpen);
    if (isOpen) return void later(() => places.search);
    if (adding()) membership.close();
    later(() => places.add);
  }
  function cancelRemoval(member: BoardMember): void {
    if (membership.locked()) return;
    membership.close();
    later(() => removeButtons.get(member.id));
  }

  return {
    places,
    removeButtons,
    later,
    isOwner,
    change,
    adding,
    isInviting,
    toggleInvite,
    /** Asks whether somebody is really to be removed. */
    askRemoval: (member: BoardMember) =>
      membership.show(state().board, roster()!, "remove", member.id, { keepSearch: true }),
    removal(member: BoardMember): MembershipState | undefined {
      const now = change();
      return now?.kind === "remove" && now.member?.id === member.id ? now : undefined;
    },
    cancelRemoval,
    /** One step back, or out. */
    goBack(): void {
      const now = change();
      if (membership.locked()) return;
      if (isInviting()) return void toggleInvite();
      if (now?.kind === "remove" && now.member) return void cancelRemoval(now.member);
      if (options.state()) open("menu");
      else close();
    },
  };
}
export type PeopleSteps = ReturnType<typeof createPeopleSteps>;
