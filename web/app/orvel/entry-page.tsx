/*
 * Confirms who is signed in and then leaves for the Orvel path named by the address's "return"
 * parameter. It starts on mounting, and while it waits it shows a skeleton, with a notice once it
 * takes long. Any other outcome ends in a phase with its own notice and buttons. Each attempt has
 * its own abort controller, so that a retry or leaving the page silences the one before.
 */
import { normalizeOrvelReturnPath } from "@contracts/orvel-paths";
import { isDesktopApp } from "@ground/page";
import { OrvelNotice } from "@orvel/host/notice";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import { confirmSessionUser, currentSession, OrvelSignInEndedError, signOutLocally } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { createSignal, Match, onCleanup, onMount, Show, Switch } from "solid-js";

/**
 * After this the slow notice appears, but the attempt itself goes on.
 */
const SLOW_MS = 8000;
type Outcome = "established" | "rejected" | "failed";

/** Notes how long it took until Orvel knew who is signed in. */
function logSessionHandoff(start: number, outcome: Outcome): void {
  const durationMs = Math.max(0, Math.round(performance.now() - start));
  try {
    performance.measure("velk.orvel.session-handoff", { start, detail: { outcome } });
  } catch {
    // The line below says the same.
  }
  console.info(`[velk/orvel-entry] session handoff outcome=${outcome} durationMs=${durationMs}`);
}

/** Hands the sign-in over to Orvel, and goes there. */
export function OrvelEntryAttemptPage() {
  const navigate = useNavigate();
  const [phase, setPhase] = createSignal<"idle" | "opening" | "error" | "signin" | "unavailable">("idle");
  const [isSlow, setSlow] = createSignal(false);
  let attempt: AbortController | undefined;
  let count = 0;

  // Read from the address anew at each call. The normalized path is resolved against the page's
  // own origin.
  const target = () => {
    const wanted = new URLSearchParams(location.search).get("return");
    return new URL(normalizeOrvelReturnPath(wanted), location.origin);
  };
  // Called before `count` goes up, so the reason names the attempt that ends and not the one that
  // begins.
  const endAttempt = () => attempt?.abort(`Orvel entry attempt ${count} ended`);

  async function open(): Promise<void> {
    endAttempt();
    const own = new AbortController();
    attempt = own;
    count++;
    setSlow(false);
    // Comes before the session is asked for, so the desktop app gets this notice whether or not
    // somebody is signed in.
    if (isDesktopApp()) return void setPhase("unavailable");
    const session = currentSession();
    if (!session) return void setPhase("error");
    setPhase("opening");
    const timer = setTimeout(() => setSlow(true), SLOW_MS);
    // The check may take a while to settle after an abort. Without this, the old timer could call
    // the next attempt slow.
    own.signal.addEventListener("abort", () => clearTimeout(timer));
    const start = performance.now();
    try {
      const isConfirmed = await confirmSessionUser(session, own.signal);
      // The answer may come after the person has left or tried again, and must then neither be
      // logged nor lead away.
      if (own.signal.aborted) return;
      logSessionHandoff(start, isConfirmed ? "established" : "rejected");
      // Replaces this page in the history, so going back doesn't land here and start over. The
      // phase stays "opening" until the new page takes over.
      if (isConfirmed) location.replace(target());
      else setPhase("error");
    } catch (reason) {
      // An abort is no failure, so it is neither logged nor shown.
      if (own.signal.aborted) return;
      logSessionHandoff(start, "failed");
      // An ended sign-in needs signing in again; for other failures the notice offers a new try.
      setPhase(reason instanceof OrvelSignInEndedError ? "signin" : "error");
    } finally {
      clearTimeout(timer);
    }
  }
  onMount(() => void open());
  onCleanup(endAttempt);

  // "idle" lasts only until mounting starts the first attempt, and looks the same to the person.
  const isWaiting = () => phase() === "idle" || phase() === "opening";
  const again = { label: "Try again", act: () => void open() };
  const home = { label: "Back to dashboard", act: () => navigate("/") };
  return (
    <main aria-label="Orvel" aria-busy={isWaiting()} class="absolute inset-0">
      <OrvelEntrySkeleton />
      <Show when={isWaiting() && !isSlow()}>
        <span role="status" class="sr-only">
          Loading inspiration
        </span>
      </Show>
      <Switch>
        <Match when={phase() === "opening" && isSlow()}>
          <OrvelNotice plain actions={[again]}>
            This is taking longer than usual.
          </OrvelNotice>
        </Match>
        <Match when={phase() === "unavailable"}>
          <OrvelNotice title="Orvel is not available here yet" actions={[home]}>
            The complete Orvel app is currently enabled only in the Velk web app.
          </OrvelNotice>
        </Match>
        <Match when={phase() === "signin"}>
          <OrvelNotice
            title="Sign in again to open Orvel"
            actions={[{ label: "Sign in again", act: () => void signOutLocally() }]}
          >
            Your Velk sign-in has ended, for example after signing out on another device.
          </OrvelNotice>
        </Match>
        <Match when={phase() === "error"}>
          <OrvelNotice title="Could not open Orvel" actions={[home, again]}>
            Orvel could not finish opening. Refresh Velk and try again.
          </OrvelNotice>
        </Match>
      </Switch>
    </main>
  );
}
