import { randomUUID } from "node:crypto";
import { type Signal, signalSource } from "./signal";

export type ColourScheme = "system" | "light" | "dark";

export interface MenuItem {
  id?: string;
  label?: string;
  /** "CommandOrControl+T" */
  keys?: string;
  enabled?: boolean;
  visible?: boolean;
  separator?: true;
  /** An item that the system itself provides, such as "copy". */
  role?: string;
  items?: MenuItem[];
  perform?: () => void;
}

export interface Tray {
  /** A PNG, or an alpha bitmap that the system tints. */
  image: { png: Uint8Array } | { alpha: Uint8Array; side: number };
  hint: string;
  menu: MenuItem[];
}

export type Question =
  | { kind: "save"; name: string; filter: FileFilter }
  | { kind: "folder"; title: string; button: string }
  | { kind: "files"; many: boolean; accept: string }
  | {
      kind: "message";
      look: "info" | "warning" | "error";
      message: string;
      detail?: string;
      buttons: string[];
    };

export interface FileFilter {
  name: string;
  extensions: string[];
}

interface OpenQuestion {
  id: string;
  question: Question;
  settle(answer: unknown): void;
}

interface Notification {
  id: string;
  title: string;
  body: string;
  press(): void;
  end(): void;
}

export interface Notice {
  onPressed: Signal;
  onEnded: Signal;
}

/** The system around the application: opens things with its own programs. A test records only. */
export interface Outside {
  openAddress(address: string): void;
  openPath(path: string): void;
  /** Asks the system anew each time. */
  prefersDark(): boolean;
}

/**
 * What a desktop has around windows and no page engine offers: menu, tray, dialogs, notifications, global keys.
 * Here it is a state with actions. The desk page shows it to a person; tests read it and act on it.
 */
export class Desk {
  private readonly changes = signalSource();
  readonly onChange = this.changes.on;

  private menuItems: MenuItem[] | null = null;
  private trayNow: Tray | null = null;
  private readonly questions: OpenQuestion[] = [];
  private readonly notifications: Notification[] = [];
  private readonly keys = new Map<string, () => void>();
  private readonly wakeLocks = new Set<symbol>();
  /** Addresses, files and folders that were opened outside, newest last. */
  private readonly opened: string[] = [];
  private readonly downloads: string[] = [];
  private readonly schemes = signalSource();
  readonly onScheme = this.schemes.on;
  private schemeNow: ColourScheme = "system";

  constructor(private readonly outside: Outside) {}

  /** What the application asks of the system's parts, and what its pages take for the person's preference. */
  get scheme(): ColourScheme {
    return this.schemeNow;
  }
  set scheme(scheme: ColourScheme) {
    if (scheme === this.schemeNow) return;
    this.schemeNow = scheme;
    this.schemes.tell();
  }
  get prefersDark(): boolean {
    return this.outside.prefersDark();
  }
  get menu(): MenuItem[] | null {
    return this.menuItems;
  }
  set menu(items: MenuItem[] | null) {
    this.menuItems = items;
    this.changes.tell();
  }
  get tray(): Tray | null {
    return this.trayNow;
  }
  set tray(tray: Tray | null) {
    this.trayNow = tray;
    this.changes.tell();
  }

  /** The chosen path, or null; the dialog itself asks before an existing file is chosen. */
  askSave(look: { name: string; filter: FileFilter }): Promise<string | null> {
    return this.ask({ kind: "save", ...look }).then((answer) => (answer ? String(answer) : null));
  }

  askFolder(look: { title: string; button: string }): Promise<string | null> {
    return this.ask({ kind: "folder", ...look }).then((answer) => (answer ? String(answer) : null));
  }

  /** `accept` is that of the page's file input. */
  askFiles(many: boolean, accept = ""): Promise<string[]> {
    return this.ask({ kind: "files", many, accept }).then((answer) =>
      Array.isArray(answer) ? answer.map(String) : [],
    );
  }

  /** The pressed button's place; the last one's also where the question is taken back through `signal`. */
  askPerson(
    look: {
      look: "info" | "warning" | "error";
      message: string;
      detail?: string;
      buttons?: string[];
    },
    signal?: AbortSignal,
  ): Promise<number> {
    const buttons = look.buttons ?? ["OK"];
    return this.ask({ kind: "message", ...look, buttons }, signal).then((answer) =>
      typeof answer === "number" && buttons[answer] !== undefined ? answer : buttons.length - 1,
    );
  }

  notify({ title, body }: { title: string; body: string }): Notice {
    const pressed = signalSource();
    const ended = signalSource();
    const end = () => {
      const at = this.notifications.indexOf(notification);
      if (at < 0) return;
      this.notifications.splice(at, 1);
      ended.tell();
      this.changes.tell();
    };
    const notification: Notification = {
      id: randomUUID(),
      title,
      body,
      press: () => {
        pressed.tell();
        end();
      },
      end,
    };
    this.notifications.push(notification);
    if (this.notifications.length > 20) this.notifications[0]!.end();
    this.changes.tell();
    return { onPressed: pressed.on, onEnded: ended.on };
  }

  openOutside(address: string): void {
    this.note(this.opened, address);
    this.outside.openAddress(address);
  }

  /** In the file manager, with its folder. */
  showFile(path: string): void {
    this.note(this.opened, path);
    this.outside.openPath(path.slice(0, Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"), 1)));
  }

  openFolder(path: string): void {
    this.note(this.opened, path);
    this.outside.openPath(path);
  }

  /** Has the system tell of keys whatever program is in front; without it they are only recorded. */
  grabKeys: {
    hold(accelerator: string, pressed: () => void): Promise<boolean>;
    drop(accelerator: string): void;
  } | null = null;

  /** False when another program has the key. */
  async holdKey(accelerator: string, pressed: () => void): Promise<boolean> {
    if (this.keys.has(accelerator)) return false;
    if (this.grabKeys && !(await this.grabKeys.hold(accelerator, pressed))) return false;
    this.keys.set(accelerator, pressed);
    this.changes.tell();
    return true;
  }

  dropKey(accelerator: string): void {
    if (!this.keys.delete(accelerator)) return;
    this.grabKeys?.drop(accelerator);
    this.changes.tell();
  }

  /** Keeps the computer from suspending the application until the answered function is called. */
  stayAwake(): () => void {
    const lock = Symbol();
    this.wakeLocks.add(lock);
    this.changes.tell();
    return () => {
      if (this.wakeLocks.delete(lock)) this.changes.tell();
    };
  }

  noteDownload(path: string): void {
    this.note(this.downloads, path);
  }

  // ---- Actions of the person, or of a test

  get openQuestions(): readonly { id: string; question: Question }[] {
    return this.questions;
  }

  /** Null cancels. Without an id the oldest question is answered. */
  answer(answer: unknown, id = this.questions[0]?.id): boolean {
    const at = this.questions.findIndex((open) => open.id === id);
    if (at < 0) return false;
    const [open] = this.questions.splice(at, 1);
    this.changes.tell();
    open!.settle(answer);
    return true;
  }

  /** Performs the item of these labels or ids: `choose("menu", ["File", "New Tab"])`. */
  choose(where: "menu" | "tray", path: readonly string[]): boolean {
    let items = where === "menu" ? this.menuItems : this.trayNow?.menu;
    let item: MenuItem | undefined;
    for (const name of path) {
      item = items?.find((one) => (one.id ?? one.label) === name || one.label === name);
      items = item?.items;
    }
    if (!item?.perform || item.enabled === false || item.visible === false) return false;
    item.perform();
    return true;
  }

  press(accelerator: string): boolean {
    const pressed = this.keys.get(accelerator);
    pressed?.();
    return !!pressed;
  }

  pressNotification(id: string, how: "press" | "end" = "press"): boolean {
    const notification = this.notifications.find((one) => one.id === id);
    notification?.[how]();
    return !!notification;
  }

  /** All of it as plain data. */
  state() {
    return {
      menu: plainMenu(this.menuItems),
      tray: this.trayNow && { hint: this.trayNow.hint, menu: plainMenu(this.trayNow.menu) },
      questions: this.questions.map(({ id, question }) => ({ id, ...question })),
      notifications: this.notifications.map(({ id, title, body }) => ({ id, title, body })),
      keys: [...this.keys.keys()],
      awake: this.wakeLocks.size > 0,
      opened: this.opened,
      downloads: this.downloads,
      scheme: this.scheme,
    };
  }

  private ask(question: Question, signal?: AbortSignal): Promise<unknown> {
    return new Promise((settle) => {
      const id = randomUUID();
      this.questions.push({ id, question, settle });
      signal?.addEventListener("abort", () => this.answer(null, id));
      this.changes.tell();
    });
  }

  private note(list: string[], entry: string) {
    list.push(entry);
    if (list.length > 50) list.shift();
    this.changes.tell();
  }
}

type PlainItem = Omit<MenuItem, "perform" | "items"> & { items?: PlainItem[] };

function plainMenu(items: MenuItem[] | null | undefined): PlainItem[] | null {
  if (!items) return null;
  return items
    .filter((item) => item.visible !== false)
    .map(({ perform: _, items: inner, ...rest }) => (inner ? { ...rest, items: plainMenu(inner)! } : rest));
}
