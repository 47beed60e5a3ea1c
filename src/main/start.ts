import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { MAIN_CHANNELS } from "@contracts/channels";
import { configureDesktopBrand, DESKTOP_BRAND } from "../brand";
import { isHeadless, startCliServer, stopCliServer } from "../cli-server/cli-server";
import type { Ground, GuestPages, PageView, Pane } from "../ground";
import { TAB_BRIDGE_SCRIPT, TAB_FLAG } from "../preload/tab-bridge";
import { registerAiAgentHandlers } from "../velk/agent/agent";
import { registerAiLinkHandlers } from "../velk/ai-link/ai-link";
import { collaborationProxyFetch } from "../velk/collaboration/proxy";
import { DeepLinks, findProtocolUrl } from "../velk/deep-links/deep-links";
import { FinishedExports, registerExportReadback } from "../velk/export-copies";
import { registerExportStatus } from "../velk/export-status/export-status";
import { setupTray } from "../velk/export-status/tray";
import { registerExportSaveHandlers } from "../velk/file-writes/export-save";
import { FileWrites, registerFileWrites } from "../velk/file-writes/file-writes";
import { setFileInputFiles } from "../velk/file-writes/materialize-file";
import { UnfinishedFiles } from "../velk/file-writes/unfinished-files";
import { LogRing } from "../velk/logs/log-ring";
import { setupAppMenu } from "../velk/menu/menu";
import { registerDesktopOrvel } from "../velk/orvel/desktop";
import { orvelGate } from "../velk/orvel/gate";
import { orvelPages } from "../velk/orvel/pages";
import { registerOrvelBridge } from "../velk/orvel/proxy";
import type { AskService } from "../velk/outgoing/outgoing";
import { installPermissionPolicy } from "../velk/permissions/permission-policy";
import { installPublicAssetNet } from "../velk/permissions/public-assets";
import { resolveFfmpeg } from "../velk/prores/encoder";
import { registerPlayableHandler } from "../velk/prores/playable";
import { ProResJobs, registerProResHandlers } from "../velk/prores/prores";
import { velkFontCss } from "../velk/recorder/documents";
import { registerRecorderHandlers } from "../velk/recorder/recorder";
import { DesktopTabs } from "../velk/tabs/tabs";
import { registerDesktopTabsBridge } from "../velk/tabs/tabs-bridge";
import { CHECK_UPDATES_FLAG, startAutoUpdater } from "../velk/updater/updater";
import { createBackdropApplier } from "../velk/window/window-backdrop";
import { WindowTheme } from "../velk/window/window-theme";
import { MainBridge } from "./main-bridge";
import { recordOf, textOf } from "./request-data";
import { askElsewhere } from "./service";

/** However its tabs behave, the application ends this long after it was asked to quit. */
const QUIT_DEADLINE_MS = 8000;

const WINDOW_SIZE = { width: 1200, height: 800 };
const WINDOW_LEAST = { width: 1024, height: 640 };
/** Behind pages that have painted nothing yet; another brightness than theirs would flash. */
const WINDOW_BACKGROUND = { dark: { r: 0x1c, g: 0x1c, b: 0x1c }, light: { r: 0xfa, g: 0xfa, b: 0xfa } };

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

/** Starts the application; false when another one runs already, which then has this launch's arguments. */
export async function startDesktop(
  ground: Ground,
  { devUrl, onPainted, askService = askNobody }: DesktopOptions = {},
): Promise<boolean> {
  const { desk, facts, life } = ground;
  configureDesktopBrand(ground);
  ground.engineSwitches.push(...ENGINE_SWITCHES);
  const webFolder = join(facts.appFolder, "web");
  const appUrl = devUrl ?? pathToFileURL(join(webFolder, "index.html")).href;

  let mainWindow: Pane | null = null;
  let tabs: DesktopTabs | null = null;
  let quitting = false;

  const bridge = new MainBridge(ground.store());
  const logs = new LogRing();
  const theme = new WindowTheme(ground);
  // No system here has the native layer that the backdrop needs.
  const applyBackdrop = createBackdropApplier(
    () => mainWindow,
    null,
    console.warn,
    () => theme.windowBackdropRecipe(),
  );
  theme.registerWindowTheme(bridge, applyBackdrop);
  const { r, g, b } = WINDOW_BACKGROUND[theme.remembered()];
  ground.blankColour = `rgb(${r} ${g} ${b})`;
  ground.fontCss = () => velkFontCss(join(webFolder, "assets"));

  const openExternal = (address: string) => {
    const url = new URL(address);
    if (OUTSIDE_SCHEMES.has(url.protocol)) desk.openOutside(url.href);
  };
  const tryOpenExternal = (address: string) => {
    if (URL.canParse(address)) openExternal(address);
  };

  const bringForward = (pane: Pane) => {
    pane.restore();
    pane.show();
    pane.focus();
  };
  const showMainWindow = () => {
    if (mainWindow) bringForward(mainWindow);
    else createWindow();
  };

  const links = new DeepLinks({
    scheme: DESKTOP_BRAND.scheme,
    activePage: () => tabs?.activeContents,
    emit: (page, channel, data) => bridge.emit(page, channel, data),
    openRecorder() {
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

  function createWindow(show = true) {
    const pane = ground.openPane({ size: WINDOW_SIZE, least: WINDOW_LEAST });
    const manager = new DesktopTabs({
      pane,
      appUrl,
      platform: facts.platform,
      openView: () =>
        ground.store().openView({
          bridgeScript: TAB_BRIDGE_SCRIPT,
          startArgs: [TAB_FLAG],
          background: WINDOW_BACKGROUND[theme.remembered()],
        }),
      emit: (view, channel, data) => bridge.emit(view, channel, data),
      onCreated(view) {
        logs.captureConsole(view);
        orvel.attach(view);
        view.onNewDocument(() => links.forget(view));
      },
      onActivated: (view) => links.flushPendingDeepLinks(view),
      onPainted: () => onPainted?.(),
      openExternal: tryOpenExternal,
      showMessage: (message) => void desk.askPerson({ look: "info", message }),
    });
    mainWindow = pane;
    tabs = manager;
    pane.onShown(applyBackdrop);
    pane.onFullscreen((fullscreen) => {
      if (!fullscreen) applyBackdrop();
      manager.emit(MAIN_CHANNELS.WINDOW_FULLSCREEN_CHANGE, { fullscreen });
    });
    pane.onClosed(() => {
      if (mainWindow !== pane) return;
      mainWindow = null;
      tabs = null;
    });
    manager.createHome();
    const home = manager.activeContents!;
    const stopWaiting = [
      home.onLoaded(() => reveal()),
      home.onLoadFailed((reason) => {
        reveal();
        desk.askPerson({ look: "error", message: "Velk could not load its pages.", detail: reason });
      }),
    ];
    const reveal = () => {
      for (const stop of stopWaiting) stop();
      applyBackdrop();
      if (show) pane.show();
      else pane.hide();
    };
    links.flushRecorder();
  }

  ground.claimLinks(DESKTOP_BRAND.scheme);
  if (!(await life.claimPlace(facts.args))) return false;

  life.onOtherLaunch((args) => {
    const link = findProtocolUrl(args, DESKTOP_BRAND.scheme);
    if (link) links.deliverDeepLink(link);
    const hidden = args.includes("--hidden");
    if (!mainWindow) createWindow(!hidden);
    else if (!hidden) bringForward(mainWindow);
    checkWhenAsked(args);
  });

  const ownsContents = (view: PageView) => !!tabs?.owns(view) && tabs.isAppUrl(view.address);
  registerDesktopTabsBridge(bridge, () => tabs);
  const C = MAIN_CHANNELS;
  bridge.handle(C.APP_OPEN_EXTERNAL, (data) => openExternal(textOf(recordOf(data), "url")));
  bridge.handle(C.AUTH_GET_PENDING_CALLBACK, (_, { view }) =>
    links.takePendingDeepLink(C.AUTH_CALLBACK, view),
  );
  bridge.handle(C.WINDOW_IS_FULLSCREEN, () => mainWindow?.fullscreen ?? false);
  bridge.handle(C.WINDOW_CAPTURE, async (_, { view }) => {
    const { png, size } = await view.picture();
    return { base64: Buffer.from(png).toString("base64"), ...size };
  });
  bridge.handle(C.HEADLESS_GET_MODE, isHeadless);
  bridge.handle(C.LOGS_GET, () => logs.entries);
  bridge.handle(C.FILE_TRANSFER, (data, { view }) => {
    const request = recordOf(data);
    return setFileInputFiles(view, textOf(request, "selector"), textOf(request, "absolutePath"));
  });
  const unfinished = new UnfinishedFiles(join(facts.dataFolder, "unfinished-exports.json"));
  const finished = new FinishedExports();
  const writes = new FileWrites(unfinished, (owner, path) => finished.rememberFinishedExport(owner, path));
  registerFileWrites(bridge, writes);
  registerProResHandlers(bridge, new ProResJobs(writes, () => resolveFfmpeg(facts.appFolder), unfinished));
  registerPlayableHandler(bridge, () => resolveFfmpeg(facts.appFolder), unfinished);
  registerExportSaveHandlers(bridge, desk);
  const agents = registerAiAgentHandlers(bridge, ground);
  registerAiLinkHandlers(bridge, ground, (projectId) => agents.isAnswering(projectId));
  registerOrvelBridge(bridge, askService);
  bridge.handle(C.COLLABORATION_FETCH, (data) => collaborationProxyFetch(data, askService));
  const updater = startAutoUpdater({
    ground,
    bridge,
    log: (level, message) => logs.pushLog(level, message, "updater"),
    notify: (state) => tabs?.emit(C.APP_UPDATE_CHANGED, state),
  });

  const { VITE_SERVICE_ORIGIN: elsewhere } = import.meta.env;
  const passToService: GuestPages = elsewhere
    ? askElsewhere(elsewhere)
    : (request, response) => {
        const { pathname } = new URL(request.url!, "http://velk");
        if (!ground.disk.beyond?.answer(pathname, request, response)) response.writeHead(503).end();
      };
  const orvel = registerDesktopOrvel(bridge, {
    pages: orvelPages(webFolder, passToService, devUrl),
    gate: elsewhere ? orvelGate(elsewhere, tryOpenExternal) : null,
    openExternal: tryOpenExternal,
  });
  registerRecorderHandlers(bridge, {
    ground,
    assetsFolder: join(webFolder, "assets"),
    encoder: () => resolveFfmpeg(facts.appFolder),
    mainWindow: () => mainWindow,
    ownsContents,
    claimRecording: (page) => tabs?.claimRecording(page),
    updateRecording: (page, overlay) => tabs?.updateRecording(page, overlay),
    stopRecording: () => tabs?.stopRecording(),
  });

  const checkWhenAsked = (args: readonly string[]) => {
    if (args.includes(CHECK_UPDATES_FLAG)) updater.onceVisible(() => updater.checkForUpdatesInteractive());
  };

  const focusApp = () => showMainWindow();
  const status = registerExportStatus(bridge, {
    desk,
    ownsContents,
    onChange(running) {
      tray.showTrayExports(running);
      const percent = running.reduce((sum, entry) => sum + entry.percent, 0) / running.length;
      mainWindow?.setProgress(running.length ? percent / 100 : null);
    },
    focusApp,
    hasFocus: () => ground.panes.some((pane) => pane.focused),
  });
  registerExportReadback(bridge, {
    dataFolder: facts.dataFolder,
    finished,
    isExporting: () => status.runningExports().length > 0,
  });
  const newTab = () => {
    focusApp();
    tabs?.tryCreate();
  };
  const tray = setupTray(desk, facts, status, {
    open: focusApp,
    newTab,
    cancelExport: (view) => status.cancelExport(view),
    quit: () => life.askToQuit(),
    updateItems: () => updater.updateMenuItems(),
  });
  updater.onUpdateReady(() => tray.rebuild());
  setupAppMenu(desk, facts, {
    newTab: () => tabs?.tryCreate(),
    closeTab: () => tabs?.activeContents && tabs.close(tabs.activeContents.id),
    reload: () => tabs?.reloadActive(),
    toggleDevTools: () => tabs?.activeContents?.openInspector(),
    nextTab: () => tabs?.cycle(1),
    previousTab: () => tabs?.cycle(-1),
    closeWindow: () => mainWindow?.close(),
    toggleFullScreen: () => mainWindow?.setFullscreen(!mainWindow.fullscreen),
    quit: () => life.askToQuit(),
    updateItems: () => updater.updateMenuItems(),
  });

  if (!devUrl) installPublicAssetNet(ground.disk, webFolder);
  installPermissionPolicy(
    ground.store(),
    devUrl ? { devOrigin: new URL(devUrl).origin } : { webDir: webFolder },
  );

  let watchdog: NodeJS.Timeout | undefined;
  life.onAskedToQuit(({ hold }) => {
    if (quitting || !tabs || !mainWindow) return;
    hold();
    quitting = true;
    watchdog = setTimeout(() => life.endNow(0), QUIT_DEADLINE_MS);
    watchdog.unref();
    tabs
      .closeWindow(true)
      .catch((error: Error) => logs.pushLog("error", `Quit close failed: ${error.message}`, "tabs"))
      .finally(() => life.askToQuit());
  });
  life.onEnding(() => clearTimeout(watchdog));
  life.onNoPanes(() => {
    if (facts.platform !== "darwin") life.askToQuit();
  });

  const link = findProtocolUrl(facts.args, DESKTOP_BRAND.scheme);
  if (link) links.deliverDeepLink(link);
  checkWhenAsked(facts.args);
  createWindow(!facts.args.includes("--hidden"));
  if (!facts.packaged) {
    life.onEnding(stopCliServer);
    await startCliServer(
      () => tabs?.activeContents,
      () => tabs?.emit(C.HEADLESS_MODE, { active: true }),
    );
  }
  return true;
}
