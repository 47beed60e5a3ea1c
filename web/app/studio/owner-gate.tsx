import { isProjectDeletePending, updateSyncState } from "@document/store";
import { isProjectBusy } from "@ground/page";
import { currentUser } from "@service/session";
import { ownerOfProject } from "@service/session/project-access";
import { fetchCloudHead } from "@service/studio";
import { openSignIn } from "@ui/controls";
import { Button } from "@ui/kit";
import { createEffect, createSignal, Match, on, type ParentProps, Switch } from "solid-js";
import { ProblemPage } from "../root/problem-page";
import { OpenProblem } from "./open-problem";

const isOfOwnTeam = (projectId: string) =>
  fetchCloudHead(projectId).then(
    (head) => !!head?.team_id,
    () => false,
  );

/** Shows a project only to the account that it belongs to, whichever way somebody came to its address. */
export function OwnerGate(props: ParentProps<{ projectId: string }>) {
  /** Undefined until it is known. */
  const [owner, setOwner] = createSignal<string | null>();
  const [failure, setFailure] = createSignal<unknown>();
  // Its address may still stand in the browser's history.
  const wasDeleted = isProjectDeletePending(props.projectId);
  const userId = () => currentUser()?.id ?? null;

  async function read() {
    setFailure(undefined);
    try {
      const owner = await ownerOfProject(props.projectId);
      const reader = userId();
      // Two people of a team may share this device.
      const isShared = owner && reader && owner !== reader && (await isOfOwnTeam(props.projectId));
      if (isShared) await updateSyncState(props.projectId, { userId: reader });
      setOwner(isShared ? reader : owner);
    } catch (error) {
      setFailure(() => error);
    }
  }
  /** Whose sign-in ended while this page was open. */
  const [leaver, setLeaver] = createSignal<string | null>(null);
  const wasSignedOut = () => leaver() !== null && leaver() === owner();
  /** A sign-in that ends elsewhere ends no film in the middle, and loses no media that are on their way. */
  const isFinishing = () => userId() === null && wasSignedOut() && isProjectBusy();
  createEffect(
    on(userId, (id, before) => {
      setLeaver((id === null && before) || null);
      // A new project gets its owner while it is open.
      void read();
    }),
  );

  const title = () => {
    if (userId()) return "This project belongs to another account";
    return wasSignedOut() ? "You were signed out" : "Sign in to open this project";
  };
  const explanation = () => {
    if (userId()) {
      return "It was made on this device by somebody else. Only they can open it, when they are signed in.";
    }
    return wasSignedOut()
      ? "Your work is safe on this device. Sign in to go on with it."
      : "It belongs to an account. Whoever it belongs to can open it after signing in.";
  };

  return (
    <Switch>
      <Match when={failure()}>{(error) => <OpenProblem error={error()} onRetry={() => void read()} />}</Match>
      <Match when={wasDeleted}>
        <ProblemPage title="This project was deleted" back="projects">
          It was deleted on this device, and your account hears of it as soon as it can be reached.
        </ProblemPage>
      </Match>
      <Match when={owner() === null || (owner() !== undefined && owner() === userId()) || isFinishing()}>
        {props.children}
      </Match>
      <Match when={owner() !== undefined}>
        <ProblemPage
          title={title()}
          back="projects"
          action={userId() ? undefined : <Button onClick={openSignIn}>Sign in</Button>}
        >
          {explanation()}
        </ProblemPage>
      </Match>
    </Switch>
  );
}
