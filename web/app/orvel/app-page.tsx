/*
 * Opens Orvel within the application for one owner and shows how far that has come. Each attempt
 * confirms the sign-in while the host's code loads, and ends in one phase: ready, sign-in ended or
 * error. The ready phase brings a function that makes the viewer from the signed-in user, and the
 * host is drawn from that viewer. A new attempt aborts the one before, and leaving the page aborts
 * everything still running.
 */
import { prefetchOrvelPlace } from "@orvel/app/prefetch-place";
import { tellOrvel } from "@orvel/boards/news";
import { clearOrvelPrefetch } from "@orvel/client/prefetch";
import { OrvelNotice } from "@orvel/host/notice";
import type { OrvelViewer } from "@orvel/root/context";
import { OrvelEntrySkeleton } from "@orvel/wall/entry-skeleton";
import {
  confirmSessionUser,
  currentSession,
  mayReachService,
  OrvelSignInEndedError,
  type SignedInUser,
  serviceTrouble,
  signOutLocally,
} from "@service/session";
import { useIsRouting, useLocation } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import {
  createEffect,
  createMemo,
  createSignal,
  lazy,
  Match,
  on,
  onCleanup,
  onMount,
  Suspense,
  Switch,
  untrack,
} from "solid-js";
import { Bell } from "../notifications/bell";
import { isPhoneBrowser } from "../root/device";
import { useOrvelOptIn } from "../root/orvel-opt-in";
import { OrvelLogoMenu } from "./logo-menu";

const LONGEST_OPENING_MS = 12_000;
/**
 * Used by `lazy` and by the opening below. The module loads once, so by the time the host is drawn
 * its code is there.
 */
const loadHost = async () => ({ default: (await import("@orvel/app/host")).OrvelHost });
const OrvelHost = lazy(loadHost);

/** Whose Orvel this page has shown last. */
let lastOwner: string | null = null;

/**
 * Only the ready phase carries `viewerOf`, so no viewer can be made before the sign-in is
 * confirmed.
 */
type Phase =
  { name: "opening" | "error" | "signin" } | { name: "ready"; viewerOf(user: SignedInUser): OrvelViewer };

/** Orvel inside the application, for one person. */
export function OrvelAppPage(props: { owner: string; routeBase: string }) {
  const auth = useAuth();
  const route = useLocation();
  const isRouting = useIsRouting();
  // The router tells a new path before it stands in the address, where Orvel reads it.
  const address = () => route.pathname + route.search;
  const path = createMemo<string>((before) => (isRouting() ? before : address()), address());
  // Read once: a later change of owner or base isn't followed by this instance.
  const { owner, routeBase } = untrack(() => ({ ...props }));
  const [phase, setPhase] = createSignal<Phase>({ name: "opening" });
  // Lives as long as the page and serves the host's own checks of the session, whereas `attempt`
  // covers a single opening.
  const page = new AbortController();
  let attempt: AbortController | undefined;

  // Also serves "Try again". Whatever an earlier attempt still brings is ignored from here on.
  async function open(): Promise<void> {
    attempt?.abort();
    const own = new AbortController();
    attempt = own;
    // The one way out of an attempt. An aborted one changes nothing, so a late answer can't
    // overwrite the phase of its successor. What was prefetched is kept only for a host that will
    // be shown.
    const end = (next: Phase) => {
      if (own.signal.aborted) return;
      clearTimeout(timer);
      if (next.name !== "ready") clearOrvelPrefetch();
      setPhase(next);
    };
    // The error must be set before the abort, since `end` does nothing once the signal is aborted;
    // the other way round the page would stay on "opening".
    const timer = setTimeout(() => {
      end({ name: "error" });
      own.abort();
    }, LONGEST_OPENING_MS);
    own.signal.addEventListener("abort", () => clearTimeout(timer));
    setPhase({ name: "opening" });
    const host = loadHost();
    // The load may fail while the sign-in is still being confirmed and nobody waits for it yet.
    // This keeps that from counting as an unhandled rejection; the later `await` still throws.
    host.catch(() => {});
    try {
      const { viewerOf } = await import("@orvel/host/viewer");
      if (!(await confirmSessionUser(currentSession(), own.signal))) return end({ name: "error" });
      // The page may have been left during the check, and nothing should be prefetched then.
      if (own.signal.aborted) return;
      prefetchOrvelPlace(owner, routeBase);
      // On a slow line it may take longer.
      clearTimeout(timer);
      // Runs without the time limit, which covers the steps up to the confirmed sign-in. A failed
      // load ends in the error phase.
      await host;
      end({ name: "ready", viewerOf });
    } catch (reason) {
      end({ name: reason instanceof OrvelSignInEndedError ? "signin" : "error" });
    }
  }

  // The address names what somebody else looked at.
  if (lastOwner && lastOwner !== owner) history.replaceState(null, "", routeBase);
  // Set after the comparison above. It outlives this component, so the next person's page can tell
  // that the address isn't theirs.
  lastOwner = owner;
  useOrvelOptIn()?.optIn();
  onMount(() => void open());
  onCleanup(() => {
    attempt?.abort();
    page.abort();
    clearOrvelPrefetch();
  });

  // With the name and photo that the account has by now.
  const viewer = createMemo<OrvelViewer | undefined>(
    () => {
      const now = phase();
      const user = auth.user();
      if (now.name !== "ready") return undefined;
      // If the account at hand is gone or is another one, the viewer is the bare owner id, so no
      // other person's name or photo appears under it. Viewers with equal content count as the
      // same, and a new user object with nothing new in it changes nothing.
      return user?.id === owner ? now.viewerOf(user) : { id: owner };
    },
    undefined,
    { equals: (a, b) => JSON.stringify(a) === JSON.stringify(b) },
  );
  // Speaks up when one viewer replaces another, as after a new name or photo, and not for the
  // first viewer.
  createEffect(on(viewer, (now, before) => now && before && tellOrvel(owner)));
  return (
    <div class="absolute inset-0" aria-busy={phase().name === "opening"}>
      <Switch fallback={<OrvelEntrySkeleton />}>
        <Match when={viewer()}>
          {(viewer) => (
            <Suspense fallback={<OrvelEntrySkeleton />}>
              <OrvelHost
                viewer={viewer()}
                routeBase={routeBase}
                path={path()}
                headerMenu={<OrvelLogoMenu />}
                phoneMenu={isPhoneBrowser() ? () => <OrvelLogoMenu /> : undefined}
                notifications={isPhoneBrowser() ? () => <Bell /> : undefined}
                resynchronize={() => confirmSessionUser(currentSession(), page.signal)}
                // The router reads the address anew, as if the person had gone back.
                onNavigate={() => dispatchEvent(new PopStateEvent("popstate", { state: history.state }))}
              />
            </Suspense>
          )}
        </Match>
        <Match when={phase().name === "signin"}>
          <OrvelEntrySkeleton />
          <OrvelNotice actions={[{ label: "Sign in again", act: () => void signOutLocally() }]}>
            Your Velk sign-in has ended, for example after signing out on another device. Sign in again to
            open Orvel.
          </OrvelNotice>
        </Match>
        <Match when={phase().name === "error"}>
          <OrvelEntrySkeleton />
          <OrvelNotice actions={[{ label: "Try again", act: () => void open() }]}>
            Orvel could not finish opening.
            {serviceTrouble() || !mayReachService() ? " Check your connection and try again." : ""}
          </OrvelNotice>
        </Match>
        <Match when={phase().name === "opening"}>
          <OrvelEntrySkeleton />
          <span role="status" class="sr-only">
            Loading inspiration
          </span>
        </Match>
      </Switch>
    </div>
  );
}
