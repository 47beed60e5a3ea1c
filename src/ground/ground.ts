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
import type { Pane, PaneLook } from "./pane";
import { Panes } from "./panes";
import { findPersonDesktop } from "./person-desktop";
import { showQuestions } from "./questions";
import { type ScreenFacts, type Screens, scaled } from "./screens";
import type { Signal } from "./signal";
import { Store } from "./store";
import { Updates } from "./updates";
import { openDesktop } from "./x11/desktop";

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
  const floating: Floating[] = [];

  const hasX11 = options.windowed && process.platform === "linux" && !!process.env.DISPLAY;
  const person = findPersonDesktop(
    hasX11 ? async () => openDesktop(await store().processId(), DISK_HOST) : null,
    options.screens,
  );
  if (hasX11) {
    desk.grabKeys = {
      hold: async (accelerator, pressed) => (await person.reach())?.keys.hold(accelerator, pressed) ?? true,
      drop: (accelerator) => person.reached?.keys.drop(accelerator),
    };
    engineSwitches.push("--enable-usermedia-screen-capturing");
  }

  const end = async () => {
    person.reached?.end();
    await Promise.all([...stores.values()].map((store) => store.end()));
    pageServer.close();
  };
  desk.onScheme(() => {
    for (const store of stores.values()) store.tellScheme();
  });
  const life = new Life(() => facts.dataFolder, end, options.exit ?? process.exit);

  const panes = new Panes(options.windowed, person.reach, () => life.noPanesLeft());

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
        const around = await person.reach();
        await (around ? around.catchWindow(view, open) : open());
      },
      async capture({ bounds, scale }) {
        const around = await person.reach();
        if (!around) return { how: options.windowed ? "system" : { drawn: bounds } };
        return { how: { desktop: scaled(bounds, scale) }, done: await around.consent() };
      },
      onDownload: (path) => desk.noteDownload(path),
      onBroken(error) {
        if (made.ending) return;
        console.error(error.message);
        panes.destroy();
        life.endNow(1);
      },
      onWindowCloseWanted: () => {
        if (made === stores.get("main")) panes.close();
      },
      onWindowClosed: () => {
        if (made === stores.get("main")) panes.destroy();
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
    panes: panes.all,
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
    panes: panes.all,
    onPaneFocused: panes.onFocused,
    onPaneShown: panes.onShown,
    updates: options.installation ? new Updates(options.installation, facts, life) : null,
    claimLinks(scheme) {
      if (options.windowed) registerLinkScheme(scheme, facts.name, facts.command);
    },
    identify(as) {
      facts.name = as.name;
      setDataFolder(join(appDataFolder, as.dataFolder));
    },
    store,
    openPane: (look) => panes.open(look),
    openFloating(look) {
      const opened = new Floating(store(), look, pageServer, person.reach);
      floating.push(opened);
      opened.view.onGone(() => floating.splice(floating.indexOf(opened), 1));
      return opened;
    },
    floating,
    screens: person.screens,
    filmsItself: hasX11,
    end,
  };
  return ground;
}
