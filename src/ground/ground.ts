import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { createByteRoads } from "./byte-road";
import { Desk, type Outside } from "./desk";
import { type Surroundings, serveDesk } from "./desk-page";
import { type Facts, systemDataFolder } from "./facts";
import { Floating, type FloatingLook } from "./floating";
import type { Installation } from "./installation";
import { Life } from "./life";
import { recordOnly, registerLinkScheme, systemOutside } from "./outside";
import { DISK_HOST, GUESTS_APART, type PageServer, startPageServer } from "./page-server";
import type { Size } from "./page-surface";
import type { PageView } from "./page-view";
import { Pane, type PaneLook } from "./pane";
import { type ScreenFacts, type Screens, scaled, unseenScreens } from "./screens";
import { type Signal, signalSource } from "./signal";
import { Store } from "./store";
import { Updates } from "./updates";
import { type Desktop, openDesktop } from "./x11/desktop";

export interface GroundOptions {
  facts: Omit<Facts, "appDataFolder" | "dataFolder" | "logsFolder"> & { appDataFolder?: string };
  /** A window on the person's display; else everything is drawn unseen. */
  windowed: boolean;
  /** By default the system's own programs open things for a person, and nothing does without a display. */
  outside?: Outside;
  size?: Size;
  /** Where it was installed, unless it runs from its sources. */
  installation?: Installation | null;
  /** Those of an application without a display. */
  screens?: readonly ScreenFacts[];
  exit?: (status: number) => void;
}

/** Everything that the desktop process needs of the system and of the page engine. */
export interface Ground {
  readonly facts: Facts;
  readonly life: Life;
  readonly desk: Desk;
  /** Shows the desk to a person; whoever has the address can act on it. */
  readonly deskAddress: string;
  /** Switches of the page engine, read when a store's browser starts. */
  readonly engineSwitches: string[];
  /** Fills the window until its first page comes. */
  blankColour: string;
  /** The face in which dialogs are written: a style sheet that calls it "Velk". */
  fontCss: () => string;
  /** Folders and files that pages may load, and other addresses that stand for some. */
  readonly disk: Pick<PageServer, "open" | "redirect" | "beyond" | "publishStream">;
  /** Has the system open links of the scheme with this application, where a person runs it. */
  claimLinks(scheme: string): void;
  /** Sets the name and the data folder; before anything reads them. */
  identify(as: { name: string; dataFolder: string }): void;
  /** The same object for the same name; pages of one store share their storage. */
  store(name?: string): Store;
  openPane(look: PaneLook): Pane;
  /** A small window above those of all programs. */
  openFloating(look: FloatingLook): Floating;
  readonly floating: readonly Floating[];
  readonly screens: Screens;
  /** What floats above a display is in the pictures of it, too. */
  readonly filmsItself: boolean;
  readonly panes: readonly Pane[];
  readonly onPaneFocused: Signal;
  readonly onPaneShown: Signal;
  /** Null for what isn't installed. */
  readonly updates: Updates | null;
  /** Ends the browsers and the server. */
  end(): Promise<void>;
}

export async function startGround(options: GroundOptions): Promise<Ground> {
  const appDataFolder = options.facts.appDataFolder ?? systemDataFolder();
  const facts: Facts = { ...options.facts, appDataFolder, dataFolder: "", logsFolder: "" };
  const setDataFolder = (folder: string) => {
    facts.dataFolder = folder;
    facts.logsFolder = join(folder, "logs");
  };
  setDataFolder(join(appDataFolder, facts.name));

  const pageServer = await startPageServer();
  const roads = createByteRoads(pageServer.port);
  pageServer.onUpgrade = roads.upgrade;
  const desk = new Desk(options.outside ?? (options.windowed ? systemOutside : recordOnly));
  // Else a frame could take the keyboard whenever it likes.
  const engineSwitches = [GUESTS_APART, "--enable-blink-features=BlockingFocusWithoutUserActivation"];
  const stores = new Map<string, Store>();
  const panes: Pane[] = [];
  const floating: Floating[] = [];
  const paneFocused = signalSource();
  const paneShown = signalSource();

  // The rest of the person's desktop, once something is wanted of it.
  let connected: Promise<Desktop | null> | null = null;
  let present: Desktop | null = null;
  const hasX11 = options.windowed && process.platform === "linux" && !!process.env.DISPLAY;
  const connect = async () => {
    const desktop = await openDesktop(await store().processId(), DISK_HOST);
    desktop.onEnd(() => {
      connected = null;
      present = null;
    });
    present = desktop;
    return desktop;
  };
  const desktop = () => {
    if (!hasX11) return Promise.resolve(null);
    connected ??= connect().catch((error: Error) => {
      console.warn("[ground] the desktop can't be reached:", error.message);
      return null;
    });
    return connected;
  };
  const unseen = unseenScreens(options.screens);
  const screens: Screens = {
    all: async () => ((await desktop()) ?? unseen).all(),
    thumbnail: async (screen, side) => ((await desktop()) ?? unseen).thumbnail(screen, side),
    windows: async () => ((await desktop()) ?? unseen).windows(),
    window: async (id) => ((await desktop()) ?? unseen).window(id),
    windowThumbnail: async (id, side) => ((await desktop()) ?? unseen).windowThumbnail(id, side),
    raiseWindow: async (id) => ((await desktop()) ?? unseen).raiseWindow(id),
    followPointer: async (intervalMs, told) => ((await desktop()) ?? unseen).followPointer(intervalMs, told),
  };
  if (hasX11) {
    desk.grabKeys = {
      hold: async (accelerator, pressed) => (await desktop())?.keys.hold(accelerator, pressed) ?? true,
      drop: (accelerator) => present?.keys.drop(accelerator),
    };
    engineSwitches.push("--enable-usermedia-screen-capturing");
  }

  const end = async () => {
    present?.end();
    await Promise.all([...stores.values()].map((store) => store.end()));
    pageServer.close();
  };
  desk.onScheme(() => {
    for (const store of stores.values()) store.tellScheme();
  });
  const life = new Life(() => facts.dataFolder, end, options.exit ?? process.exit);

  const store = (name = "main") => {
    const present = stores.get(name);
    if (present) return present;
    const made = new Store({
      get profileFolder() {
        return join(facts.dataFolder, "stores", name.replace(/[^\w-]/g, "_"));
      },
      downloadsFolder: facts.downloadsFolder,
      windowed: options.windowed,
      size: options.size ?? { width: 1200, height: 800 },
      blankColour: () => ground.blankColour,
      switches: () => [...engineSwitches, `--host-resolver-rules=${pageServer.resolverRule}`],
      scheme: () => desk.scheme,
      roadAddress: roads.addressFor,
      openGuest: pageServer.openGuest,
      askFiles: (many, accept) => desk.askFiles(many, accept),
      async openWindow(view, open) {
        const around = await desktop();
        await (around ? around.catchWindow(view, open) : open());
      },
      async capture({ bounds, scale }) {
        const around = await desktop();
        if (!around) return { how: options.windowed ? "system" : { drawn: bounds } };
        return { how: { desktop: scaled(bounds, scale) }, done: await around.consent() };
      },
      onDownload: (path) => desk.noteDownload(path),
      onBroken(error) {
        if (made.ending) return;
        console.error(error.message);
        for (const pane of [...panes]) pane.destroy();
        life.endNow(1);
      },
      onWindowCloseWanted: () => {
        if (made !== stores.get("main")) return;
        for (const pane of [...panes]) {
          // The engine has brought the first page that it asked to the front.
          pane.top?.bringToFront();
          pane.close();
        }
      },
      onWindowClosed: () => {
        if (made === stores.get("main")) for (const pane of [...panes]) pane.destroy();
      },
    });
    stores.set(name, made);
    return made;
  };

  const deskKey = randomBytes(16).toString("hex");
  const deskAddress = `http://127.0.0.1:${pageServer.port}/~desk?key=${deskKey}`;
  const around: Surroundings = {
    get name() {
      return facts.name;
    },
    get dataFolder() {
      return facts.dataFolder;
    },
    panes,
    behind: null,
    fontCss: () => ground.fontCss(),
  };
  pageServer.onOwnRequest = serveDesk(deskKey, desk, around);
  if (options.windowed) showQuestions(desk, around, store, deskAddress);

  const ground: Ground = {
    facts,
    life,
    desk,
    deskAddress,
    engineSwitches,
    blankColour: "white",
    fontCss: () => "",
    disk: pageServer,
    panes,
    onPaneFocused: paneFocused.on,
    onPaneShown: paneShown.on,
    updates: options.installation ? new Updates(options.installation, facts, life) : null,
    claimLinks(scheme) {
      if (options.windowed) registerLinkScheme(scheme, facts.name, facts.command);
    },
    identify(as) {
      facts.name = as.name;
      setDataFolder(join(appDataFolder, as.dataFolder));
    },
    store,
    openPane(look) {
      const pane = new Pane(
        look,
        options.windowed,
        () => {},
        async (on) => {
          // A window that was never hidden needs nobody to show it.
          const around = on && !present ? null : await desktop();
          around?.showMain(on);
          return around !== null;
        },
      );
      panes.push(pane);
      pane.onFocused(() => paneFocused.tell());
      pane.onShown(() => paneShown.tell());
      pane.onClosed(() => {
        panes.splice(panes.indexOf(pane), 1);
        if (!panes.length) life.noPanesLeft();
      });
      return pane;
    },
    openFloating(look) {
      const opened = new Floating(store(), look, pageServer, desktop);
      floating.push(opened);
      opened.view.onGone(() => floating.splice(floating.indexOf(opened), 1));
      return opened;
    },
    floating,
    screens,
    filmsItself: hasX11,
    end,
  };
  return ground;
}

/** A page that is busy may not show itself; its dialog comes all the same. */
const PICTURE_LIMIT_MS = 1000;

/** A dialog comes to the person, over a picture of what they were at, until every question has its answer. */
function showQuestions(desk: Desk, around: Surroundings, store: () => Store, address: string) {
  const topView = () => around.panes.find((pane) => !pane.gone)?.top;
  let shown: PageView | null = null;
  /** Until the dialog stands, what the person types already is not for the page. */
  let deaf: PageView | undefined;
  const deafen = (view: PageView | undefined) => {
    if (view === deaf) return;
    deaf?.setDeaf(false);
    view?.setDeaf(true);
    deaf = view;
  };
  const show = async (view: PageView) => {
    const picture = topView()
      ?.picture()
      .catch(() => null);
    const late = new Promise<null>((give) => setTimeout(give, PICTURE_LIMIT_MS, null));
    around.behind = (await Promise.race([picture, late]))?.png ?? null;
    await view.open(`${address}&dialog`);
    await view.bringToFront();
  };
  desk.onChange(() => {
    deafen(desk.openQuestions.length ? (deaf ?? topView()) : undefined);
    if (desk.openQuestions.length && !shown) {
      const view = store().openView({});
      shown = view;
      view.onGone(() => {
        if (shown === view) shown = null;
        // The person closed the dialog itself.
        while (desk.openQuestions.length && desk.answer(null));
      });
      show(view).catch(() => {});
    } else if (!desk.openQuestions.length && shown) {
      const view = shown;
      shown = null;
      topView()?.bringToFront();
      view.leave("force");
    }
  });
}
