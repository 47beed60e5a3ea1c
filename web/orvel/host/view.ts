import { MAIN_CHANNELS as C, type MainEvents } from "@contracts/channels";
import type {
  OrvelDesktopState,
  OrvelLibraryPacket,
  OrvelLibraryRequest,
  OrvelLibraryStatus,
} from "@contracts/orvel-desktop";
import { mainBridgeClient } from "@ground/desktop";
import { setPrimaryLeaveHandler } from "@ground/page";
import { currentSession, refreshSessionToken } from "@service/session";
import { isVelkTheme, useThemePreference, writeThemePreference } from "@ui/theme";
import { batch, createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import { identityNow, type OpenedView, openView, takeEarlyView } from "./open";
import { viewerOf } from "./viewer";

const call: typeof mainBridgeClient.call = (...asked) => mainBridgeClient.call(...asked);
const ignore = () => {};
type OrvelEvent = Extract<keyof MainEvents, `orvel-desktop:${string}`>;
const OPENING: OrvelDesktopState = { id: "", phase: "opening" };

/** The tab has one view at a time, so whoever opens one waits until the one before has opened and gone. */
let attempt: Promise<unknown> = Promise.resolve();

/**
 * Orvel in this tab, which the desktop process opens for whoever is signed in. Keeps its sign-in and colours in step
 * with the application, for the life of the calling owner.
 */
export function createOrvelDesktopView(options: {
  /** The place in Orvel to begin at. */
  returnTo(): string;
  /** Orvel leads to another page of the application. */
  navigate(route: string): void;
}) {
  const theme = useThemePreference();
  const userId = createMemo(() => currentSession()?.user.id);
  const accessToken = createMemo(() => currentSession()?.accessToken);
  /** As Orvel's pages show the person. */
  const viewer = createMemo(() => {
    const user = currentSession()?.user;
    return user && JSON.stringify(viewerOf(user));
  });
  const [view, setView] = createSignal<OpenedView | null>(null);
  /** What the frame shows. It outlives the view until the desktop process has taken the page out of it. */
  const [frame, setFrame] = createSignal<OpenedView | null>(null);
  const [state, setState] = createSignal(OPENING);
  const [libraryRequest, setLibraryRequest] = createSignal<OrvelLibraryRequest | null>(null);
  const [reopenCount, setReopenCount] = createSignal(0);

  /** Raised by each attempt to open it: what an earlier one brings counts no more. */
  let generation = 0;
  /** The view whose refused sign-in has been renewed already. */
  let refreshedView: string | null = null;

  const isCurrent = (id: string) => untrack(view)?.id === id;
  const fail = (id: string, message: string) => isCurrent(id) && setState({ id, phase: "error", message });
  const dispose = (id: string) => call(C.ORVEL_DESKTOP_DISPOSE, { id }).catch(ignore);
  async function sync(id: string): Promise<void> {
    const [session, identity] = [currentSession(), identityNow()];
    if (!session || !identity) return;
    await call(C.ORVEL_DESKTOP_SYNC, { id, identity, viewer: viewerOf(session.user) }).catch(() =>
      fail(id, "Orvel could not refresh. Reopen it to try again."),
    );
  }

  async function open(own: number, old: OpenedView | null): Promise<void> {
    try {
      if (old) await dispose(old.id);
      setFrame(null);
      let next = await takeEarlyView();
      if (next && next.identity.userId !== identityNow()?.userId) {
        await dispose(next.id);
        next = null;
      }
      if (own === generation) next ??= await openView(untrack(options.returnTo));
      if (!next) return;
      if (own !== generation) return void (await dispose(next.id));
      batch(() => {
        setView(next);
        setFrame(next);
      });
      if (identityNow()?.accessToken !== next.identity.accessToken) await sync(next.id);
    } catch (error) {
      console.error("[velk/orvel] the view could not be opened", error);
      if (own === generation) {
        setState({ id: "", phase: "error", message: "Could not open Orvel. Try again." });
      }
    }
  }
  createEffect(
    on([userId, reopenCount], () => {
      const own = ++generation;
      const old = untrack(view);
      batch(() => {
        setLibraryRequest(null);
        setView(null);
        setState(OPENING);
      });
      attempt = attempt.then(() => open(own, old));
    }),
  );
  onCleanup(() => {
    generation++;
    const last = untrack(view);
    if (last) attempt = attempt.then(() => dispose(last.id));
  });

  createEffect(
    on(
      [accessToken, viewer],
      () => {
        const now = untrack(view);
        if (now) void sync(now.id);
      },
      { defer: true },
    ),
  );
  createEffect(() => {
    const now = view();
    if (now) call(C.ORVEL_DESKTOP_THEME, { id: now.id, theme: theme() }).catch(ignore);
  });

  /** Orvel has refused the sign-in: a newer one, if there is one, reaches it as soon as it is known here. */
  async function refreshOrvelSession(id: string): Promise<void> {
    if (refreshedView === id) {
      fail(id, "Velk could not confirm your sign-in. Sign out and sign in again to open Orvel.");
      return;
    }
    refreshedView = id;
    const before = untrack(accessToken);
    // Where the sign-in is over nobody is signed in any more, and this view goes.
    const { data: session } = await refreshSessionToken();
    if (session && session.accessToken !== before) return;
    fail(id, "Velk could not confirm your sign-in. Check your connection and reopen Orvel.");
  }

  const hear = <Channel extends OrvelEvent>(channel: Channel, act: (data: MainEvents[Channel]) => void) =>
    onCleanup(mainBridgeClient.handle(channel, (data) => isCurrent(data.id) && act(data)));
  hear(C.ORVEL_DESKTOP_STATE, (next) => {
    setState(next);
    if (next.phase === "ready") refreshedView = null;
    if (next.phase === "unauthorized") void refreshOrvelSession(next.id);
  });
  hear(C.ORVEL_DESKTOP_NAVIGATE, ({ route }) => options.navigate(route));
  hear(C.ORVEL_DESKTOP_THEME_CHANGED, ({ theme }) => {
    if (isVelkTheme(theme)) writeThemePreference(theme);
  });
  hear(C.ORVEL_DESKTOP_LIBRARY_REQUEST, ({ request, media }) => {
    if (!untrack(libraryRequest)) setLibraryRequest({ request, media });
  });
  const endRequest = (request: string) => setLibraryRequest((now) => (now?.request === request ? null : now));
  hear(C.ORVEL_DESKTOP_LIBRARY_CANCEL, ({ request }) => endRequest(request));

  onCleanup(
    setPrimaryLeaveHandler(async () => {
      const now = untrack(view);
      if (!now || (await call(C.ORVEL_DESKTOP_CLOSE, { id: now.id }))) return { ok: true };
      const isHanging = untrack(state).phase === "error";
      return {
        ok: false,
        reason: isHanging
          ? "Orvel doesn’t respond. Try again to leave it as it is."
          : "Finish or cancel your Orvel upload before leaving this tab.",
      };
    }),
  );

  const isOpen = (request: string) => untrack(libraryRequest)?.request === request;
  return {
    view,
    frame,
    state,
    /** Orvel's page waits for files from the media library. */
    libraryRequest,
    /** True once Orvel's page has the packet; false when it takes no more. */
    async sendPacket(request: string, packet: OrvelLibraryPacket): Promise<boolean> {
      const id = untrack(view)?.id;
      if (!id || !isOpen(request)) return false;
      return (await call(C.ORVEL_DESKTOP_LIBRARY_PACKET, { id, request, packet })) === true;
    },
    async endLibrary(request: string, status: OrvelLibraryStatus): Promise<void> {
      const id = untrack(view)?.id;
      if (!id || !isOpen(request)) return;
      await call(C.ORVEL_DESKTOP_LIBRARY_RESULT, { id, request, status }).catch(() =>
        fail(id, "Media library could not finish. Reopen Orvel to try again."),
      );
      endRequest(request);
    },
    reopen: () => void setReopenCount((count) => count + 1),
    /** Has the person sign in at the gateway in front of a private preview. */
    authorize(): void {
      const id = untrack(view)?.id;
      if (!id) return;
      call(C.ORVEL_DESKTOP_AUTHORIZE, { id }).catch(() =>
        fail(id, "Private-preview sign-in could not start. Reopen Orvel to try again."),
      );
    },
  };
}
