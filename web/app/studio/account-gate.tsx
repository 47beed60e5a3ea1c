import { NotYoursError, prepareProjectOpen } from "@cloud/sync";
import { beginOpenTiming, timeOpenStep, untilShowable, whenLetGo } from "@document/store";
import { currentUser } from "@service/session";
import { openSignIn } from "@ui/controls";
import { Button } from "@ui/kit";
import { createEffect, createSignal, type JSX, Match, on, onCleanup, Show, Switch } from "solid-js";
import { OpeningProjectScreen } from "../root/opening-screen";
import { ProblemPage } from "../root/problem-page";
import { OpenProblem } from "./open-problem";

type Phase = { kind: "checking" } | { kind: "ready" } | { kind: "failed"; message: string; isFinal: boolean };

/**
 * Brings the project up to date with the account before it is shown, and again when another device has changed it.
 * `children` gets what opens the project anew.
 */
export function ProjectCloudGate(props: {
  projectId: string;
  /** Opens the project anew whenever it changes. */
  turn?: number;
  children: (reopen: () => void) => JSX.Element;
}) {
  const { projectId } = props;
  const [phase, setPhase] = createSignal<Phase>({ kind: "checking" });

  const leaving = new AbortController();
  onCleanup(() => phase().kind === "checking" && leaving.abort());

  let newest = 0;
  let last = Promise.resolve();
  async function open(): Promise<Phase> {
    // What was open a moment ago is on its way to the disk.
    await whenLetGo(projectId);
    try {
      beginOpenTiming(projectId);
      const preparing = timeOpenStep("cloud check", () => prepareProjectOpen(projectId, leaving.signal));
      await untilShowable(projectId, preparing);
      return { kind: "ready" };
    } catch (error) {
      return {
        kind: "failed",
        message: (error as Error).message,
        isFinal: error instanceof NotYoursError,
      };
    }
  }
  /** One at a time, since each may put another copy in place; only the last one shows it. */
  function prepare(): void {
    const mine = ++newest;
    setPhase({ kind: "checking" });
    last = last.then(async () => {
      if (mine !== newest) return;
      const next = await open();
      if (mine === newest) setPhase(next);
    });
  }
  prepare();
  createEffect(on(() => props.turn, prepare, { defer: true }));
  /** Why there is nothing to show. */
  const failure = () => {
    const now = phase();
    return now.kind === "failed" && now;
  };
  // Somebody else may have it.
  createEffect(
    on(
      () => currentUser()?.id,
      () => failure() && prepare(),
      { defer: true },
    ),
  );

  return (
    <Switch fallback={<OpeningProjectScreen projectId={projectId} />}>
      <Match when={phase().kind === "ready"}>{props.children(prepare)}</Match>
      <Match when={failure()}>
        {(found) => (
          <Show
            when={currentUser() && !found().isFinal}
            fallback={
              <ProblemPage
                title="This project can’t be opened"
                back="projects"
                action={found().isFinal ? undefined : <Button onClick={openSignIn}>Sign in</Button>}
              >
                {found().message}
              </ProblemPage>
            }
          >
            <OpenProblem message={found().message} onRetry={prepare} />
          </Show>
        )}
      </Match>
    </Switch>
  );
}
