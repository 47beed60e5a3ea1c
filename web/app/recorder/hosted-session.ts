/*
 * Holds at most one recorder session for the tab, along with the question that is open about its
 * result. A request from the desktop side sets `wantsBar` and begins a session; once that is ready
 * and idle, its bar opens. When nothing is running, shown or asked any more, an effect ends the
 * session by itself. The session also decides whether the tab may close, and a change of owner
 * ends it.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import type { LeaveResult } from "@contracts/tabs";
import { mainBridgeClient } from "@ground/desktop";
import { addLeaveHandler, desktopTabsState, setTabRecordingActive } from "@ground/page";
import { RecorderSession } from "@recorder/session";
import { currentUser } from "@service/session";
import { type Accessor, batch, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import { openRecordingDestination } from "../handoff/recording-destination";
import { dashboardProjectSource, isOpenForEdits } from "../projects/project-list";
import { trackEvent } from "../start/analytics";

const C = MAIN_CHANNELS;

/** Once for each reason: whoever calls it doesn't follow the tabs, which change by it. */
export const comeForward = () =>
  void mainBridgeClient
    .call(C.TABS_ACTIVATE, { id: untrack(() => desktopTabsState()?.ownId) })
    .catch(() => {});

const createSession = (ownerId: string) =>
  new RecorderSession(ownerId, {
    async projects(signal) {
      // Asks for the user at the time of the call. Without one, the source gets null instead of
      // the session's owner id.
      const { projects } = await dashboardProjectSource.projects(currentUser()?.id ?? null, signal);
      return projects.filter(isOpenForEdits).map(({ id, name }) => ({ id, name }));
    },
    openDestination: openRecordingDestination,
    trackRecorderEvent: (event, properties) => trackEvent("recorder", { event, ...properties }),
  });

/** Whether the page may go now, without taking a recording along. */
async function mayLeave(session: RecorderSession): Promise<LeaveResult> {
  // The order of the checks picks the reason given: a render with known progress is named first,
  // then other active work, and `busy` alone is left for saving.
  const { busy, renderFraction } = session.state;
  if (busy && renderFraction !== null) {
    return { ok: false, reason: "A recording is being added to Studio. Wait for it to finish." };
  }
  if (session.hasActiveWork) {
    return { ok: false, reason: "A recording or render is still in progress. Stop it first." };
  }
  if (busy) return { ok: false, reason: "Wait for the take to finish saving, then try again." };
  try {
    // Edits are written before the page goes; if that fails, the page stays and gives the error as
    // the reason.
    await session.flushEdits();
    return { ok: true };
  } catch (error) {
    return { ok: false, reason: (error as Error).message };
  }
}

export type HostedSession = ReturnType<typeof createHostedSession>;

/** The recorder of this tab: there from when somebody asks for it until nothing of it is left to be seen or done. */
export function createHostedSession(ownerId: Accessor<string>) {
  const [session, setSession] = createSignal<RecorderSession | null>(null);
  // Remembers a request until the session is ready to open its bar.
  const [wantsBar, setWantsBar] = createSignal(false);
  /** What the person is asked about that was recorded: where it is to go, or whether it is to be deleted. */
  const [question, ask] = createSignal<"place" | "discard" | null>(null);
  const state = () => session()?.state;

  function end() {
    const ended = untrack(session);
    // The signals change together, so no effect sees a question without its session. Disposal
    // comes after, when nobody can reach the session through the signal any more.
    batch(() => {
      setSession(null);
      ask(null);
      setWantsBar(false);
    });
    ended?.dispose();
  }
  // A session that is already there is returned as it is, and `owner` counts only when a new one
  // is made.
  function begin(owner = untrack(ownerId)): RecorderSession {
    const present = untrack(session);
    if (present) return present;
    const made = createSession(owner);
    setSession(made);
    return made;
  }
  // Deferred, so it doesn't run for the first owner, only when the owner changes.
  createEffect(on(ownerId, end, { defer: true }));
  createEffect(() => setTabRecordingActive(session()?.hasActiveWork ?? false));
  onCleanup(() => {
    end();
    setTabRecordingActive(false);
  });

  function open() {
    const current = untrack(state);
    // With an error, a question or a take being edited, the tab comes forward with that instead of
    // opening a new bar.
    if (current && (current.error || question() || current.phase === "editing")) return comeForward();
    setWantsBar(true);
    begin();
  }
  async function takeRequest() {
    const answer = await mainBridgeClient.call(C.RECORDER_OPEN_PENDING).catch(() => null);
    if (answer?.pending) open();
  }
  onCleanup(mainBridgeClient.handle(C.RECORDER_OPEN_REQUEST, () => void takeRequest()));
  // Asked once at the start too, for a request that came before the handler was there.
  void takeRequest();
  createEffect(() => {
    const current = state();
    if (!wantsBar() || !current?.ready || current.phase !== "idle" || current.barShot) return;
    // Cleared first, so that one request opens the bar once.
    setWantsBar(false);
    session()?.openBar();
  });
  const isOver = () => {
    const current = state();
    // A request still waiting for its bar keeps an idle session alive.
    if (!current?.ready || wantsBar() || question()) return false;
    const { phase, barOpen, barShot, error, endedBecause, busy, capturingImage } = current;
    const isAtRest = phase === "idle" && !barOpen && !busy && !capturingImage;
    return isAtRest && !barShot && !error && !endedBecause;
  };
  // Looks a second time in a microtask, so a state that passes at once doesn't end the session.
  createEffect(() => isOver() && queueMicrotask(() => isOver() && end()));

  // Moving within the application is let through, and quitting stops the recorder and then goes
  // ahead. Other reasons can be refused by `mayLeave`.
  const stopGuarding = addLeaveHandler(async (reason) => {
    const current = session();
    if (!current || reason === "navigate") return { ok: true };
    if (reason !== "quit") return mayLeave(current);
    await current.stopForShutdown();
    return { ok: true };
  });
  onCleanup(stopGuarding);

  return { session, state, question, ask, begin, end };
}
