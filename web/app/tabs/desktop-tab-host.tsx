/*
 * Frames a page of the app: in a desktop tab with the window's title bar, elsewhere with the rail
 * of tools. In a tab, the state is asked for once and then pushed by the tab manager; it lands in
 * desktopTabsState, from which the strip, the cover over a pending page and the remembered route
 * follow. What the person does goes the other way, as requests to the manager, and the strip
 * changes when a new state comes back. Links inside the page pass through a check that can hand
 * them to another tab or hold them until work is saved.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import {
  DESKTOP_HOME,
  DESKTOP_STUDIO,
  describeDesktopTab,
  desktopTabRoute,
  pinnedTabOf,
  projectOfRoute,
} from "@contracts/tabs";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";
import {
  desktopTabsState,
  hasDesktopTabs,
  prepareTabLeave,
  setDesktopTabsState,
  tabLeaving,
  tabProjectTitle,
  tabRecordingActive,
} from "@ground/page";
import { onAuthEvent } from "@service/session";
import { type BeforeLeaveEventArgs, useBeforeLeave, useLocation, useNavigate } from "@solidjs/router";
import { onDemand } from "@ui/controls";
import { toast } from "@ui/kit";
import { createEffect, createMemo, onCleanup, onMount, type ParentProps, Show } from "solid-js";
import { AccountCorner } from "../rail/account-corner";
import { ToolRailShell } from "../rail/tool-rail";
import { OrvelOptInProvider } from "../root/orvel-opt-in";
import { PageFrame } from "../root/page-frame";
import { rememberRoute, routeToRestore } from "./last-route";
import { RecordingIndicator } from "./recording-indicator";
import { askTabs, openTab, showTabFailure } from "./requests";
import { DesktopTabStrip, TITLE_BAR_HEIGHT } from "./tab-strip";
import { UpdateNotice } from "./update-notice";
import { WindowThemeSync } from "./window-theme-sync";

// The start page shows itself first.
const DesktopRecorderHost = onDemand(
  async () => (await import("../recorder/recorder-host")).default,
  () => null,
);

const C = MAIN_CHANNELS;
/**
 * The arrow keeps mainBridgeClient as the receiver, which a bare reference to its method would
 * lose.
 */
const call: typeof mainBridgeClient.call = (...asked) => mainBridgeClient.call(...asked);

const activate = (id: number, focusTitlebar = false) => askTabs(C.TABS_ACTIVATE, { id, focusTitlebar });

/**
 * Null outside the studio. The navigation check relies on that: two routes outside it compare as
 * equal there, while no tab is looked up for a null project.
 */
const studioProjectOf = (route: string | null) =>
  route?.startsWith(DESKTOP_STUDIO) ? projectOfRoute(route) : null;
/**
 * An address ending in "#/studio?project=a" gives "/studio?project=a".
 */
const addressRoute = () => window.location.hash.slice(1);
const pathOf = (route: string | null) => route?.split("?")[0];

/** In a tab of the desktop window, the page with the window's title bar; elsewhere with the rail of tools. */
export function DesktopTabHost(props: ParentProps) {
  return (
    <Show
      when={hasDesktopTabs()}
      fallback={
        <OrvelOptInProvider>
          <ToolRailShell>{props.children}</ToolRailShell>
        </OrvelOptInProvider>
      }
    >
      <TabPage>{props.children}</TabPage>
    </Show>
  );
}

function TabPage(props: ParentProps) {
  const location = useLocation();
  const navigate = useNavigate();
  const state = desktopTabsState;
  const route = createMemo(() => desktopTabRoute(location.pathname + location.search) ?? DESKTOP_HOME);
  // The manager names another tab as the active one. Before the first state arrives, nothing
  // counts as pending.
  const isPending = () => !!state() && state()?.activeId !== state()?.ownId;
  const isClosing = () => tabLeaving() || !!state()?.tabs.find(({ id }) => id === state()?.ownId)?.closing;

  onMount(async () => {
    const root = document.documentElement;
    root.dataset.desktopTabs = "true";
    root.style.setProperty("--window-bar", `${TITLE_BAR_HEIGHT}px`);
    createEffect(() => {
      // Counts as full screen until the first state arrives.
      root.dataset.desktopFullscreen = String(state()?.fullscreen ?? true);
    });
    const stops = [
      mainBridgeClient.handle(C.TABS_CHANGED, (next) => setDesktopTabsState(next)),
      mainBridgeClient.handle(C.TABS_NOTICE, ({ message }) => void toast(message)),
      mainBridgeClient.handle(C.TABS_FOCUS_TITLEBAR, () =>
        queueMicrotask(() => document.getElementById(`desktop-tab-${state()?.activeId}`)?.focus()),
      ),
      mainBridgeClient.handle(C.TABS_PREPARE_LEAVE, async ({ requestId, quitting }) => {
        // The outcome goes back under the same requestId, whether the page agrees or refuses.
        const result = await prepareTabLeave(quitting ? "quit" : "close");
        await call(C.TABS_LEAVE_RESULT, { requestId, result }).catch(() => {});
      }),
    ];
    // Registered before the first await: after one, Solid no longer knows the owner, and the
    // cleanup would not run.
    onCleanup(() => {
      for (const stop of stops) stop();
      delete root.dataset.desktopTabs;
      root.style.removeProperty("--window-bar");
      delete root.dataset.desktopFullscreen;
    });
    const first = await call(C.TABS_STATE);
    // routeToRestore reads the storage before its own first await. So the old route is in hand
    // when the next line sets the state, which lets the effect below overwrite it through
    // rememberRoute.
    const restored = first.restore ? routeToRestore().catch(() => null) : null;
    setDesktopTabsState(first);
    // The tab manager shows this view once its title bar has been drawn.
    requestAnimationFrame(() => requestAnimationFrame(() => void call(C.TABS_DID_PAINT).catch(() => {})));
    // Awaited last, so that looking up the project doesn't hold back the state or the report of
    // the first paint.
    const last = await restored;
    if (last) void openTab(last);
  });

  createEffect(() => {
    // A studio tab bears its project's title, and "Studio" while there is none.
    const title = studioProjectOf(route())
      ? tabProjectTitle() || "Studio"
      : describeDesktopTab(route()).title;
    call(C.TABS_UPDATE, { route: route(), title }).catch(() => {});
  });
  // A page behind another tab must not replace the route of the one in view. Without a state
  // nothing is written either, which leaves the last launch's route to be read.
  createEffect(() => {
    if (state() && !isPending()) rememberRoute(route());
  });

  useBeforeLeave(createNavigationCheck(route));
  // Orvel's pages have storage of their own, in which the next person would find traces.
  onCleanup(
    onAuthEvent((_, session, before) => {
      // A new session for the same person clears nothing; going from one person to another, or to
      // nobody, clears the former one.
      if (!before || before.user.id === session?.user.id) return;
      call(C.ORVEL_DESKTOP_CLEAR_OWNER, { userId: before.user.id }).catch(() => {});
    }),
  );

  const goHome = () => {
    const home = pinnedTabOf(state());
    if (!home) void openTab();
    else if (home.id === state()?.ownId) navigate(DESKTOP_HOME);
    else void activate(home.id);
  };
  const homeIsActive = () => pinnedTabOf(state())?.id === state()?.activeId;
  // Without the check for a state, two missing ids would compare as equal and every tab would
  // start as home.
  const isHome = createMemo(() => !!state() && pinnedTabOf(state())?.id === state()?.ownId);

  // The strip stands outside the inert element, so another tab can still be chosen while this page
  // is covered or closing.
  return (
    <div class="velk-desktop-shell flex h-screen flex-col overflow-hidden">
      <UpdateNotice />
      <WindowThemeSync />
      <Show when={isHome()}>
        <DesktopRecorderHost />
      </Show>
      <DesktopTabStrip
        state={state()}
        platform={desktopBridge()?.platform ?? ""}
        homeDisabled={isPending()}
        onHome={goHome}
        onCreate={() => void openTab()}
        onActivate={(id, focusTitlebar) => void activate(id, focusTitlebar)}
        onMove={(id, index) => askTabs(C.TABS_MOVE, { id, index })}
        onClose={(id) => void askTabs(C.TABS_CLOSE, { id })}
      >
        <RecordingIndicator
          recording={state()?.recording}
          onReturn={(id) => void activate(id)}
          onStop={() => void askTabs(C.RECORDER_STOP_ACTIVE)}
        />
        <AccountCorner />
      </DesktopTabStrip>
      <div
        id="desktop-tab-content"
        role="tabpanel"
        aria-label={homeIsActive() ? "Dashboard" : undefined}
        aria-labelledby={homeIsActive() ? undefined : `desktop-tab-${state()?.activeId}`}
        aria-busy={isPending()}
        inert={isClosing() || isPending()}
        data-pending-tab={isPending() ? "" : undefined}
        class="velk-desktop-content relative min-h-0 flex-1"
      >
        <PageFrame class="h-full">{props.children}</PageFrame>
        <Show when={isPending()}>
          <div
            data-desktop-tab-loading
            class="absolute inset-0 z-50 grid place-items-center bg-background text-muted-foreground"
          >
            Opening tab…
          </div>
        </Show>
      </div>
    </div>
  );
}

/**
 * Decides where a link of this page leads: a project that another tab shows is shown there, other pages open
 * where the tab manager wants them, and this page only goes once its work is saved.
 */
function createNavigationCheck(ownRoute: () => string) {
  // One check at a time: saving may take a while, and links clicked meanwhile are held back
  // without starting a second one.
  let isChecking = false;

  /** A move through the history has changed the address already; the router takes that back first. */
  const addressIsBack = ({ to }: BeforeLeaveEventArgs) =>
    (typeof to === "number" || addressRoute() === to) &&
    new Promise((back) => addEventListener("hashchange", back, { once: true }));

  async function leaveFor(target: string | null, leaving: BeforeLeaveEventArgs) {
    // Called before the first await, so that the hashchange listener is in place when the router
    // restores the address. For a link that hasn't touched the address it is false, and nothing is
    // waited for.
    const isBack = addressIsBack(leaving);
    const answer = await prepareTabLeave("navigate");
    if (!answer.ok) {
      toast(answer.reason);
      return;
    }
    await isBack;
    // The manager answers with the id of the tab that shows the route. Only if that is this tab
    // does the page go on; retry(true) then passes the leave checks by, which would otherwise stop
    // it again.
    const shownBy = target && (await call(C.TABS_NAVIGATE, { route: target }));
    if (!target || shownBy === desktopTabsState()?.ownId) leaving.retry(true);
  }

  return (leaving: BeforeLeaveEventArgs) => {
    if (leaving.defaultPrevented) return;
    // A move through the history comes as a number of steps, so its goal is read from the address,
    // which has changed by now.
    const target = desktopTabRoute(typeof leaving.to === "number" ? addressRoute() : leaving.to);
    const project = studioProjectOf(target);
    const state = desktopTabsState();
    const others = state?.tabs.filter(({ id }) => id !== state.ownId) ?? [];
    // Compared by project, not by route, so a tab counts even if the rest of its query differs.
    const present = project && others.find((tab) => studioProjectOf(tab.route) === project);
    if (present) {
      leaving.preventDefault();
      void activate(present.id);
      return;
    }
    // Only the page's own settings change.
    if (target && pathOf(target) === leaving.from.pathname && project === studioProjectOf(ownRoute())) return;
    // From here on the page stays unless leaveFor retries the navigation.
    leaving.preventDefault();
    // Leaving would take the page away from its recording, so the target opens beside it, or in a
    // tab that has exactly this route.
    if (target && tabRecordingActive()) {
      const same = others.find((tab) => tab.route === target);
      void (same ? activate(same.id) : openTab(target));
      return;
    }
    if (isChecking) return;
    isChecking = true;
    leaveFor(target, leaving)
      .catch(showTabFailure)
      .finally(() => {
        // Also after a failure or a refusal, or later links would be swallowed.
        isChecking = false;
      });
  };
}
