/*
 * Opens the project behind a share token for looking at it. The route builds a fresh page for each
 * token, and the frame around it keeps note of the visit. The page locks input, loads a copy onto
 * this device and moves one state from loading to missing, failed or ready. Once ready, the engine
 * opens the copy, the films are framed, and the media files arrive in the background while the
 * header counts them. Leaving aborts one controller, which stops the fetching and gives back the
 * tab lock.
 */
import { wakeSound } from "@canvas/run";
import { isShareToken, ShareError } from "@cloud/share";
import { projectTabLock } from "@document/store";
import { EngineProvider } from "@editor/engine-provider";
import { APP_IDENTITY } from "@ground/settings";
import { useParams } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { createEffect, createSignal, Match, onCleanup, type ParentProps, Show, Switch } from "solid-js";
import "../root/engine-parts";
import { OpeningProjectScreen } from "../root/opening-screen";
import { ProblemPage } from "../root/problem-page";
import { frameFilm } from "./frame-film";
import { type Loading, SharedViewHeader } from "./header";
import { lockSharedViewInput } from "./input-lock";
import { fillSharedMedia, loadSharedProject, type OpenSharedProject } from "./load";
import { ViewLayout } from "./view-layout";
import { markSharedViewReached, rememberSharedViewVisit } from "./visit";

/**
 * One value instead of several flags, so the page can't be failed and ready at once. Of the two
 * bad ends, "failed" offers another try and "missing" does not.
 */
type ViewState =
  | { kind: "loading" }
  | { kind: "missing" }
  | { kind: "failed"; message: string }
  | { kind: "ready"; open: OpenSharedProject };

const OFFLINE = `We couldn’t reach ${APP_IDENTITY.name}. Check your connection and try again.`;
const FAILED = "This project couldn’t be opened. Try again in a moment.";

/** The project behind a link, for whoever has it. */
export default function SharedViewRoute() {
  // The page reads its token once, when it is built. `keyed` below makes another token build it
  // anew; without that, a changed link would go on showing the old project.
  const params = useParams<{ token: string }>();
  return (
    <Show when={params.token} keyed>
      {(token) => (
        <SharedViewFrame token={token}>
          <SharedProjectViewPage token={token} />
        </SharedViewFrame>
      )}
    </Show>
  );
}

/** Leads those back who go from here to sign in, and tells the others that they need not. */
export function SharedViewFrame(props: ParentProps<{ token: string }>) {
  const auth = useAuth();
  createEffect(() => {
    if (auth.user() || auth.headless()) markSharedViewReached(props.token);
    else rememberSharedViewVisit(props.token);
  });
  return props.children;
}

export function SharedProjectViewPage(props: { token: string }) {
  const { token } = props;
  const [state, setState] = createSignal<ViewState>({ kind: "loading" });
  const titleBefore = document.title;
  // Loading can't be cancelled. An answer that comes after leaving is dropped by this flag, as it
  // would otherwise set the title again after the old one was restored.
  let isGone = false;
  onCleanup(() => {
    isGone = true;
    document.title = titleBefore;
  });

  async function load(): Promise<void> {
    // Also the first step of a retry: it takes the failure page away and brings the opening screen
    // back.
    setState({ kind: "loading" });
    try {
      const open = await loadSharedProject(token);
      if (isGone) return;
      document.title = `${open.project.name} | ${APP_IDENTITY.name}`;
      setState({ kind: "ready", open });
    } catch (error) {
      if (isGone) return;
      // Errors of another class count as "failed". Of the kinds, "not_found" leads to the missing
      // page and "offline" to the advice about the connection; the rest share the general message.
      const kind = error instanceof ShareError ? error.kind : "failed";
      setState(
        kind === "not_found"
          ? { kind: "missing" }
          : { kind: "failed", message: kind === "offline" ? OFFLINE : FAILED },
      );
    }
  }
  // A token of the wrong form is settled here without asking the server.
  if (isShareToken(token)) {
    // The lock is set at once, before anything is loaded; what is handed to `onCleanup` is the
    // function that lifts it.
    onCleanup(lockSharedViewInput());
    wakeSound();
    void load();
  } else setState({ kind: "missing" });

  // Answers false in other states, so that `Match` passes over it and otherwise hands on the
  // message itself.
  const failure = () => {
    const now = state();
    return now.kind === "failed" && now.message;
  };
  const ready = () => {
    const now = state();
    return now.kind === "ready" && now.open;
  };
  return (
    <div data-velk-shared-view class="absolute inset-0 flex flex-col bg-background">
      <Switch fallback={<OpeningSharedProject token={token} />}>
        <Match when={state().kind === "missing"}>
          <ProblemPage title="This link isn’t available">
            The owner may have turned sharing off, or the project was deleted.
          </ProblemPage>
        </Match>
        <Match when={failure()}>
          {(message) => (
            <ProblemPage title="This project can’t be opened" onRetry={() => void load()}>
              {message()}
            </ProblemPage>
          )}
        </Match>
        <Match when={ready()} keyed>
          {(open) => (
            <SharedProjectView
              token={token}
              open={open}
              onFailed={() => setState({ kind: "failed", message: FAILED })}
            />
          )}
        </Match>
      </Switch>
    </div>
  );
}

/**
 * Used twice with the same id: while the copy is loading, and then over the engine until the films
 * are framed, so one wait follows the other with the same screen.
 */
const OpeningSharedProject = (props: { token: string }) => (
  <OpeningProjectScreen projectId={`view:${props.token}`} label="Opening shared project" />
);

function SharedProjectView(props: { token: string; open: OpenSharedProject; onFailed: () => void }) {
  const { localId } = props.open;
  const [missing, setMissing] = createSignal(0);
  const [loading, setLoading] = createSignal<Loading | null>(null);
  const [isFramed, setFramed] = createSignal(false);
  const closing = new AbortController();
  onCleanup(() => closing.abort());
  // Nobody clears the copy away while it is shown; several tabs may show it.
  const shown = new Promise<void>((done) => closing.signal.addEventListener("abort", () => done()));
  // The lock is held for as long as `shown` is pending, and the abort settles it. If the abort
  // comes while the request is still waiting, the request rejects, which the empty catch absorbs.
  // Where the browser offers no locks, the copy is shown without one.
  navigator.locks
    ?.request(projectTabLock(localId), { mode: "shared", signal: closing.signal }, () => shown)
    .catch(() => {});
  return (
    <EngineProvider
      projectId={localId}
      onOpened={(engine) => {
        // Where things are is known once they are drawn.
        requestAnimationFrame(() =>
          requestAnimationFrame(() => {
            // The first callback runs before a frame is painted and the second after it. The
            // opening screen goes only once the camera is set, so nobody sees the films jump into
            // place.
            frameFilm(engine);
            setFramed(true);
          }),
        );
        // Ends as null when `done` reaches `total`, which removes the strip and brings back the
        // description. A total of 0 gives null too, so the header never divides by it.
        const showProgress = (done: number, total: number) =>
          setLoading(done < total ? { done, total } : null);
        // Failures while fetching are caught inside the call, which then still answers with the
        // number of files that have a gap.
        void fillSharedMedia(engine.world, props.token, closing.signal, showProgress).then(setMissing);
      }}
      onFailed={props.onFailed}
    >
      <SharedViewHeader {...props.open} missing={missing()} loading={loading()} />
      <ViewLayout />
      <Show when={!isFramed()}>
        <OpeningSharedProject token={props.token} />
      </Show>
    </EngineProvider>
  );
}
