import type { Ground, PageView, Pane } from "../ground";
import type { Handlers, MainBridge } from "../main/main-bridge";
import type { DeepLinks } from "./deep-links/deep-links";
import type { LogRing } from "./logs/log-ring";
import type { AskService } from "./outgoing/outgoing";
import type { DesktopTabs } from "./tabs/tabs";
import type { WindowTheme } from "./window/window-theme";

/** What all areas of the desktop process have in common. */
export interface DesktopApp {
  readonly ground: Ground;
  readonly bridge: Pick<MainBridge, "emit">;
  /** The built pages. */
  readonly webFolder: string;
  /** The development server's address, where that gives out the pages. */
  readonly devUrl?: string | undefined;
  readonly askService: AskService;
  readonly logs: LogRing;
  readonly links: DeepLinks;
  readonly theme: WindowTheme;
  /** The main window; null while there is none. */
  pane(): Pane | null;
  /** Its tabs. */
  tabs(): DesktopTabs | null;
  /** The page is one of the tabs and shows the application. */
  ownsContents(page: PageView): boolean;
  /** Brings the main window forward, or opens one. */
  showMainWindow(): void;
  /** Has the system open an address of the web or of mail; all others lead nowhere. */
  openExternal(address: string): void;
}

/** One subject of the desktop process. */
export interface DesktopArea {
  /** What pages ask. */
  readonly handlers?: Handlers;
  /** Before the first window opens. */
  start?(): void | Promise<void>;
  /** Before a new tab loads its page. */
  onTab?(page: PageView): void;
  /** The person has started the application, maybe while it runs already. */
  onLaunch?(args: readonly string[]): void;
  end?(): void;
}
