import { expectLiveRoom, isReadOnlyHere } from "@cloud/live/state";
import { createTeamEditLock, TeamReadOnlyNotice } from "@cloud/team";
import { useNavigate } from "@solidjs/router";
import { type Accessor, createEffect, createSignal, type JSX, onCleanup, Show } from "solid-js";
import { studioRoute } from "../root/routes";

/** Ways to change a project that don't go through the page's controls. */
const EDITS = ["keydown", "paste", "cut"] as const;

/** Looking at a film needs a key to play it. */
const isLooking = (event: Event) =>
  event instanceof KeyboardEvent && event.key === " " && event.target === document.body;

/**
 * Lets the members of a team edit their project together, or in turns where they can't meet. `children` gets a number that grows when it is this person's
 * turn again, and the project has to be opened anew with what the others did.
 */
export function TeamEditLock(props: {
  projectId: string;
  children: (turn: Accessor<number>) => JSX.Element;
}) {
  const navigate = useNavigate();
  expectLiveRoom();
  const [turn, setTurn] = createSignal(0);
  const readOnly = createTeamEditLock(props.projectId, { onRegained: () => setTurn((count) => count + 1) });
  createEffect(() => {
    if (!isReadOnlyHere()) return;
    // The editor listens at the window, after everything that has the focus.
    const keep = (event: Event) => isLooking(event) || event.stopPropagation();
    for (const type of EDITS) document.addEventListener(type, keep);
    onCleanup(() => {
      for (const type of EDITS) document.removeEventListener(type, keep);
    });
  });
  return (
    <>
      {/* The title bar, and the notice below, stay usable. */}
      <div class="contents" inert={isReadOnlyHere()}>
        {props.children(turn)}
      </div>
      <Show when={isReadOnlyHere() && readOnly()}>
        {(state) => (
          <TeamReadOnlyNotice
            projectId={props.projectId}
            state={state()}
            onOpen={(id) => navigate(studioRoute(id))}
            onBack={() => navigate("/")}
          />
        )}
      </Show>
    </>
  );
}
