/*
 * Brings the application up around one main window and turns system events such as further
 * launches, quitting and closing into work on it. The window and its tabs sit in two variables
 * inside startDesktop, which createWindow sets together and which go back to null when that window
 * closes, so the bridge, the links and the areas read them through functions and must expect null.
 * Areas are opened and their handlers registered before the first window, since every new tab is
 * passed to them. Quitting goes through the tabs first, under a deadline.
 */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { MAIN_CHANNELS } from "@contracts/channels";
import { configureDesktopBrand, DESKTOP_BRAND } from "../brand";
import type { Ground, Pane } from "../ground";
import { TAB_BRIDGE_SCRIPT, TAB_FLAG } from "../preload/tab-bridge";
import type { DesktopApp, DesktopArea } from "../velk/area";
import { openAreas } from "../velk/areas";
import { DeepLinks, findProtocolUrl } from "../velk/deep-links/deep-links";
import { LogRing } from "../velk/logs/log-ring";
import type { AskService } from "../velk/outgoing/outgoing";
import { velkFontCss } from "../velk/recorder/documents";
import { DesktopTabs } from "../velk/tabs/tabs";
import { createBackdropApplier } from "../velk/window/window-backdrop";
import { WindowTheme } from "../velk/window/window-theme";
import { MainBridge } from "./main-bridge";

/** However its tabs behave, the application ends this long after it was asked to quit. */
const QUIT_DEADLINE_MS = 8000;

const WINDOW_SIZE = { width: 1200, height: 800 };
const WINDOW_LEAST = { width: 1024, height: 640 };
/** Behind pages that have painted nothing yet; another brightness than theirs would flash. */
const WINDOW_BACKGROUND = { dark: { r: 0x1c, g: 0x1c, b: 0x1c }, light: { r: 0xfa, g: 0xfa, b: 0xfa } };

/**
 * The last four keep pages running at full pace while their window is covered or in the
 * background, where Chromium would otherwise slow them down.
 */
const ENGINE_SWITCHES = [
  "--enable-blink-features=CanvasDrawElement",
  "--enable-features=SharedArrayBuffer",
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  "--disable-features=CalculateNativeWinOcclusion",
];

const OUTSIDE_SCHEMES = new Set(["https:", "http:", "mailto:"]);

export interface DesktopOptions {
  /** The development server's address; without one the built pages are shown. */
  devUrl?: string;
  /** Told whenever a page has drawn itself for the first time. */
  onPainted?: () => void;
  /** Reaches the service behind the pages. Without it, what they have this process ask there fails. */
  askService?: AskService;
}

const askNobody: AskService = () => Promise.reject(new Error("There is no service."));

const bringForward = (pane: Pane) => {
  pane.restore();
  pane.show();
  pane.focus();
};

/** The window with its home view. Where it is to be shown, it comes once that has loaded. */
function openMainWindow(
  { ground, bridge, devUrl, webFolder, links, theme, openExternal }: DesktopApp,
  areas: readonly DesktopArea[],
  show: boolean,
  applyBackdrop: () => void,
  onPainted?: () => void,
): { pane: Pane; tabs: DesktopTabs } {
  const { desk, facts } = ground;
  const pane = ground.openPane({ size: WINDOW_SIZE, least: WINDOW_LEAST });
  const tabs = new DesktopTabs({
    pane,
    appUrl: devUrl ?? pathToFileURL(join(webFolder, "index.html")).href,
    platform: facts.platform,
    openView: () =>
      ground.store().openView({
        bridgeScript: TAB_BRIDGE_SCRIPT,
        startArgs: [TAB_FLAG],
        background: WINDOW_BACKGROUND[theme.remembered()],
      }),
    emit: (view, channel, data) => bridge.emit(view, channel, data),
    onCreated(view) {
      for (const area of areas) area.onTab?.(view);
    },
    onActivated: (view) => links.flushPendingDeepLinks(view),
    onPainted,
    openExternal,
    showMessage: (message) => void desk.askPerson({ look: "info", message }),
  });
  pane.onShown(applyBackdrop);
  pane.onFullscreen((fullscreen) => {
    if (!fullscreen) applyBackdrop();
    tabs.emit(MAIN_CHANNELS.WINDOW_FULLSCREEN_CHANGE, { fullscreen });
  });
  // The home view must exist before activeContents is read, which is assumed below not to be
  // empty.
  tabs.createHome();
  const home = tabs.activeContents!;
  // Both listeners use reveal, which is declared further down; that holds as long as neither calls
  // back while it is being registered.
  const stopWaiting = [
    home.onLoaded(() => reveal()),
    home.onLoadFailed((reason) => {
      reveal();
      desk.askPerson({ look: "error", message: "Velk could not load its pages.", detail: reason });
    }),
  ];
  const reveal = () => {
    // Whichever comes first, the load or its failure, removes both listeners. A later reload
    // therefore can't show or hide the window again.
    for (const stop of stopWaiting) stop();
    applyBackdrop();
    if (show) pane.show();
    else pane.hide();
  };
  return { pane, tabs };
}

/** Starts the application; false when another one runs already, which then has this launch's arguments. */
export async function startDesktop(
  ground: Ground,
  { devUrl, onPainted, askService = askNobody }: DesktopOptions = {},
): Promise<boolean> {
  const { desk, facts, life } = ground;
  configureDesktopBrand(ground);
  ground.engineSwitches.push(...ENGINE_SWITCHES);
  const webFolder = join(facts.appFolder, "web");
  ground.fontCss = () => velkFontCss(join(webFolder, "assets"));
  ground.claimLinks(DESKTOP_BRAND.scheme);
  // A second launch leaves here, before it opens a store, a bridge or a window.
  if (!(await life.claimPlace(facts.args))) return false;

  let mainWindow: Pane | null = null;
  let tabs: DesktopTabs | null = null;
  const bridge = new MainBridge(ground.store());
  // A call is accepted only from the main frame of a view that the tabs own and only while it
  // shows an address of the application. Without tabs everything is refused.
  bridge.setAuthorization(
    ({ view, mainFrame, address }) => mainFrame && !!tabs?.owns(view) && tabs.isAppUrl(address),
  );

  // No system here has the native layer that the backdrop needs.
  const applyBackdrop = createBackdropApplier(
    () => mainWindow,
    null,
    console.warn,
    () => theme.windowBackdropRecipe(),
  );
  // The theme and the backdrop need each other. The applier reads the theme through a function, so
  // its recipe can't be asked for before this line has finished.
  const theme = new WindowTheme(ground, applyBackdrop);
  const { r, g, b } = WINDOW_BACKGROUND[theme.remembered()];
  // The dark ground gives "rgb(28 28 28)", the light one "rgb(250 250 250)".
  ground.blankColour = `rgb(${r} ${g} ${b})`;

  const links = new DeepLinks({
    scheme: DESKTOP_BRAND.scheme,
    activePage: () => tabs?.activeContents,
    emit: (page, channel, data) => bridge.emit(page, channel, data),
    openRecorder() {
      // False says that there is no window to open it in; createWindow calls flushRecorder once
      // there is one. A recorder that fails to open still counts as handled, because the person
      // gets a notice in the window.
      if (!tabs || !mainWindow) return false;
      try {
        tabs.openRecorder();
      } catch (error) {
        const message = (error as Error).message || "Recorder could not be opened.";
        tabs.emit(MAIN_CHANNELS.TABS_NOTICE, { message });
      }
      bringForward(mainWindow);
      return true;
    },
  });

  const app: DesktopApp = {
    ground,
    bridge,
    webFolder,
    devUrl,
    askService,
    logs: new LogRing(),
    links,
    theme,
    pane: () => mainWindow,
    tabs: () => tabs,
    ownsContents: (page) => !!tabs?.owns(page) && tabs.isAppUrl(page.address),
    showMainWindow() {
      if (mainWindow) bringForward(mainWindow);
      else createWindow();
    },
    openExternal(address) {
      const url = URL.canParse(address) ? new URL(address) : null;
      if (url && OUTSIDE_SCHEMES.has(url.protocol)) desk.openOutside(url.href);
    },
  };
  const areas = openAreas(app);
  for (const { handlers } of areas) if (handlers) bridge.handleAll(handlers);

  function createWindow(show = true) {
    const opened = openMainWindow(app, areas, show, applyBackdrop, onPainted);
    // Until here both variables keep their former values, so an area whose onTab runs while the
    // home view is created doesn't find the new tabs through the application yet.
    ({ pane: mainWindow, tabs } = opened);
    opened.pane.onClosed(() => {
      // A window that closes late must not clear the one that has replaced it.
      if (mainWindow !== opened.pane) return;
      mainWindow = null;
      tabs = null;
    });
    links.flushRecorder();
  }

  const takeLink = (args: readonly string[]) => {
    const link = findProtocolUrl(args, DESKTOP_BRAND.scheme);
    if (link) links.deliverDeepLink(link);
  };
  const tellLaunch = (args: readonly string[]) => {
    for (const area of areas) area.onLaunch?.(args);
  };
  let quitting = false;
  /** Came while the window was closing, which ends the application. */
  let lateLaunch: readonly string[] | null = null;
  life.onOtherLaunch((args) => {
    const again = [...facts.command, ...args];
    // The application is already ending, so the launch is handed on to a fresh start with the
    // whole command.
    if (quitting) return life.followWith(again);
    if (tabs?.isClosing) {
      lateLaunch = again;
      // A tab may refuse; then the window comes forward as always.
      void tabs.closeWindow().then((isClosed) => {
        if (!isClosed) lateLaunch = null;
      });
    }
    takeLink(args);
    // A hidden launch creates a hidden window where there is none, but leaves an existing window
    // as it is, neither raised nor hidden.
    const hidden = args.includes("--hidden");
    if (!mainWindow) createWindow(!hidden);
    else if (!hidden) bringForward(mainWindow);
    tellLaunch(args);
  });

  let watchdog: NodeJS.Timeout | undefined;
  life.onAskedToQuit(({ hold }) => {
    // The first request is held while the tabs close, and then quitting is asked for again. That
    // second request finds the flag set and passes. With no window there is nothing to wait for.
    if (quitting || !tabs || !mainWindow) return;
    hold();
    quitting = true;
    watchdog = setTimeout(() => life.endNow(0), QUIT_DEADLINE_MS);
    // The timer alone must not keep the process alive.
    watchdog.unref();
    tabs
      .closeWindow(true)
      .catch((error: Error) => app.logs.pushLog("error", `Quit close failed: ${error.message}`, "tabs"))
      .finally(() => life.askToQuit());
  });
  life.onEnding(() => {
    clearTimeout(watchdog);
    for (const area of areas) area.end?.();
  });
  life.onNoPanes(() => {
    if (lateLaunch) life.followWith(lateLaunch);
    // On macOS the application stays without windows, unless a launch came during the closing and
    // needs a fresh start.
    if (lateLaunch || facts.platform !== "darwin") life.askToQuit();
  });

  // The areas start before the window opens but are awaited after it, so a slow one doesn't delay
  // the window. If one rejects, startDesktop rejects with the window already open.
  const started = areas.map((area) => area.start?.());
  takeLink(facts.args);
  tellLaunch(facts.args);
  createWindow(!facts.args.includes("--hidden"));
  await Promise.all(started);
  return true;
}
