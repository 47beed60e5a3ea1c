import { expectLiveRoom, isReadOnlyHere } from "@cloud/live/state";
import { createTeamEditLock, TeamReadOnlyNotice } from "@cloud/team";
import { useNavigate } from "@solidjs/router";
import { type Accessor, createEffect, createSignal, type JSX, onCleanup, Show } from "solid-js";
import { studioRoute } from "../root/routes";
import { lockSharedViewInput } from "../shared-view/input-lock";

/** What the editor hears at the window, after everything that has the focus. */
const EDITS = ["keydown", "paste", "cut"] as const;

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
  let project!: HTMLDivElement;
  /** Whoever isn't in the team any more doesn't even look at its films. */
  const isClosed = () => isReadOnlyHere() && ["left", "ended"].includes(readOnly()?.kind ?? "");
  createEffect(() => {
    if (!isReadOnlyHere()) return;
    if (!isClosed()) onCleanup(lockSharedViewInput(project));
    // What is typed in the notice below doesn't concern the project either.
    const isLooking = ({ target }: Event) =>
      !isClosed() && target instanceof Node && (target.contains(project) || project.contains(target));
    const keep = (event: Event) => isLooking(event) || event.stopPropagation();
    for (const type of EDITS) document.addEventListener(type, keep);
    onCleanup(() => {
      for (const type of EDITS) document.removeEventListener(type, keep);
    });
  });
  return (
    <>
      {/* The title bar, and the notice below, stay usable. */}
      <div ref={project} class="contents" inert={isClosed()}>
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
