import { appendFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { type AppUpdateState, updateVersionLabel } from "@contracts/app-update";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { DESKTOP_BRAND } from "../../brand";
import type { Ground, MenuItem, Updates } from "../../ground";
import type { Handlers } from "../../main/main-bridge";
import type { DesktopArea } from "../area";

const FIRST_CHECK_MS = 30 * 1000;
const CHECK_INTERVAL_MS = 30 * 60 * 1000;
const FOCUS_CHECK_GAP_MS = 10 * 60 * 1000;

const CHECK_ITEM_ID = "velk-update-check";
const RESTART_ITEM_ID = "velk-update-restart";

/** A launch with it looks for an update, as the menu's item does. */
const CHECK_UPDATES_FLAG = "--check-for-updates";

const WHY_MOVE = [
  "It's running from a read-only location: only an administrator can write there. Updates cannot install from there.",
  "Moving it to your own folder fixes updates for good.",
].join("\n\n");
const MOVE_BY_HAND = "Do it by hand: install Velk once more as yourself, without an administrator's rights.";

const { VITE_RELEASES_URL: releases, VITE_RELEASE_KEY: releaseKey } = import.meta.env;
const FEED_URL = releases
  ? `${releases}/${DESKTOP_BRAND.feed}/${process.platform}/${process.arch}/RELEASES.json`
  : null;

/** Fixed when the application is built; without it a build stays as it is. */
interface ReleaseSource {
  feed: string;
  /** The public half of the key that signs releases. */
  key: string;
}
const BUILT_IN: ReleaseSource | null = FEED_URL && releaseKey ? { feed: FEED_URL, key: releaseKey } : null;

type Surroundings = Pick<
  Ground,
  "desk" | "facts" | "life" | "panes" | "onPaneFocused" | "onPaneShown" | "updates"
>;

export interface UpdaterOptions {
  ground: Surroundings;
  log: (level: "info" | "error", message: string) => void;
  /** Tells every tab. */
  notify: (state: AppUpdateState) => void;
  /** Asks every tab: one that exports or records must end first, and says so. */
  mayEnd: () => Promise<boolean>;
  source?: ReleaseSource | null;
}

/** Keeps the installed application up to date, and tells the person. */
export class AutoUpdater implements DesktopArea {
  readonly handlers: Handlers = {
    [C.APP_UPDATE_STATE]: () => this.updateState(),
    [C.APP_UPDATE_LATER]: () => this.dismiss(),
    [C.APP_UPDATE_RESTART]: () => {
      if (this.downloadedVersion) void this.restart();
    },
  };
  private logPath: string | null = null;
  /** Why there is nothing to check, or null. */
  private armError: string | null = "The updater could not be started.";
  /** The person asked and waits for an answer. */
  private interactive = false;
  private checking = false;
  private downloading = false;
  private downloadedVersion: string | null = null;
  private dismissed = false;
  private lastCheckAt = 0;
  private lastSaid = new AbortController();
  private readonly readyListeners = new Set<() => void>();

  private readonly ground: Surroundings;
  private readonly updates: Updates | null;
  private readonly source: ReleaseSource | null;

  constructor(private readonly options: UpdaterOptions) {
    const { ground, source = BUILT_IN } = options;
    this.ground = ground;
    this.updates = ground.updates;
    this.source = source;
    if (this.updates) this.arm(this.updates, source);
  }

  private arm(updates: Updates, source: ReleaseSource | null): void {
    const { facts, life, onPaneFocused } = this.ground;
    this.openLog();
    this.record("info", `--- session ${facts.version} (${facts.arch}) ---`);
    this.record("info", `feed: ${source?.feed ?? "none"}`);
    this.record("info", `bundle: ${updates.folder}`);
    this.record("info", `bundleWritable: ${updates.isWritable}`);
    if (updates.givenUp) {
      this.record("error", `${updates.givenUp} didn't get as far as its first window and was given up`);
    }
    if (!updates.isWritable) {
      this.record("error", `bundle is not writable (${updates.folder}) — no update can be installed there`);
      this.onceVisible(() => void this.offerMove());
    }
    this.listen(updates);
    try {
      if (!source) throw new Error("This build names no releases.");
      updates.begin(source.feed, source.key);
      this.armError = null;
    } catch (error) {
      this.armError = (error as Error).message;
      this.record("error", `disabled: ${this.armError}`);
    }
    const timers = [
      setTimeout(() => this.check(), FIRST_CHECK_MS),
      setInterval(() => this.check(), CHECK_INTERVAL_MS),
    ];
    life.onEnding(() => {
      for (const timer of timers) clearTimeout(timer);
    });
    this.lastCheckAt = Date.now();
    onPaneFocused(() => {
      if (Date.now() - this.lastCheckAt >= FOCUS_CHECK_GAP_MS) this.check();
    });
  }

  private listen(updates: Updates): void {
    const { version } = this.ground.facts;
    updates.onNews((news) => {
      const wasAsked = this.interactive;
      if (news.kind === "checking") this.record("info", "updates: checking");
      else if (news.kind === "found") {
        this.downloading = true;
        this.record("info", "updates: update found, downloading");
        if (!wasAsked) return;
        const detail = "It is downloading now — you'll be told when it's ready.";
        this.say("info", "An update is available.", detail);
      } else {
        this.checking = false;
        this.downloading = false;
        this.interactive = false;
        if (news.kind === "none") {
          this.record("info", `updates: no update (running ${version})`);
          if (wasAsked) this.say("info", `Velk ${version} is up to date.`);
        } else if (news.kind === "failed") {
          this.record("error", `updates: ${news.message}`);
          if (wasAsked) this.sayFailure(news.message, `Feed: ${this.source?.feed}\n`);
        } else this.takeReady(news.name, wasAsked);
      }
    });
  }

  private takeReady(name: string, wasAsked: boolean): void {
    this.downloadedVersion = updateVersionLabel(name) || "update";
    this.record("info", `updates: ${this.downloadedVersion} downloaded — installs on next launch`);
    // A dialog stands in for the notice then.
    if (wasAsked) this.dismissed = true;
    this.options.notify(this.updateState());
    this.showReadyInMenus();
    if (wasAsked) void this.offerRestart();
  }

  /** A check in the background, one at a time. */
  check(): void {
    if (this.armError !== null || this.checking || this.downloading || this.downloadedVersion) return;
    this.checking = true;
    this.lastCheckAt = Date.now();
    // Whoever asks by hand may want another try of a version that was given up.
    this.updates?.check(this.interactive);
  }

  onLaunch(args: readonly string[]): void {
    if (args.includes(CHECK_UPDATES_FLAG)) this.onceVisible(() => this.checkForUpdatesInteractive());
  }

  checkForUpdatesInteractive(): void {
    const { updates } = this;
    if (!updates) this.say("info", "Updates are only available in the installed app.");
    else if (this.downloadedVersion) void this.offerRestart();
    else if (this.armError !== null) {
      this.say("error", "Updates are unavailable in this build.", `${this.armError}\n\n${this.logLine()}`);
    } else if (!updates.isWritable) void this.offerMove();
    else if (this.downloading) {
      this.interactive = true;
      this.say("info", "An update is downloading now.", "You'll be told when it's ready.");
    } else if (this.checking) {
      this.interactive = true;
      this.say("info", "Already checking for updates…");
    } else {
      this.record("info", "manual check requested");
      this.interactive = true;
      this.check();
    }
  }

  updateState(): AppUpdateState {
    return { version: this.downloadedVersion, dismissed: this.dismissed };
  }

  /** The new version then comes with the next launch. */
  dismiss(): void {
    if (this.dismissed) return;
    this.dismissed = true;
    this.record("info", "restart put off until next launch");
    this.options.notify(this.updateState());
  }

  async restart(): Promise<void> {
    if (await this.options.mayEnd()) this.updates?.install();
  }

  /** One of them shows. */
  updateMenuItems(): MenuItem[] {
    const isReady = this.downloadedVersion !== null;
    return [
      {
        id: CHECK_ITEM_ID,
        label: "Check for Updates…",
        visible: !isReady,
        perform: () => this.checkForUpdatesInteractive(),
      },
      {
        id: RESTART_ITEM_ID,
        label: "Restart to Update",
        visible: isReady,
        perform: () => void this.restart(),
      },
    ];
  }

  onUpdateReady(listener: () => void): void {
    this.readyListeners.add(listener);
  }

  private showReadyInMenus(): void {
    const { desk } = this.ground;
    for (const item of desk.menu?.flatMap(({ items }) => items ?? []) ?? []) {
      if (item.id === CHECK_ITEM_ID) item.visible = false;
      if (item.id === RESTART_ITEM_ID) item.visible = true;
    }
    for (const listener of this.readyListeners) listener();
  }

  private async offerRestart(): Promise<void> {
    const answer = await this.say(
      "info",
      `Velk ${this.downloadedVersion} is ready to install.`,
      "It will be installed the next time you open Velk. You can restart now, or keep working.",
      ["Restart Now", "Later"],
    );
    if (answer === 0) void this.restart();
    else this.dismiss();
  }

  /** Where the application can't be written, another place helps. */
  private async offerMove(): Promise<void> {
    const answer = await this.say("warning", "Velk can't update where it is.", WHY_MOVE, [
      "Move to My Folder",
      "Not Now",
    ]);
    if (answer !== 0 || !(await this.options.mayEnd())) return;
    try {
      // The moved application starts by itself.
      await this.updates?.move();
      this.record("info", "moved to the person's own folder");
    } catch (error) {
      this.record("error", `move: ${(error as Error).message}`);
      this.say("error", "Velk couldn't move itself.", `${MOVE_BY_HAND}\n\n${this.logLine()}`);
    }
  }

  onceVisible(callback: () => void): void {
    const { panes, onPaneShown } = this.ground;
    if (panes.some(({ visible }) => visible)) callback();
    else {
      const stop = onPaneShown(() => {
        stop();
        callback();
      });
    }
  }

  /** Takes the place of what was said before: nobody should have to close a notice that is no longer true. */
  private say(look: "info" | "warning" | "error", message: string, detail?: string, buttons?: string[]) {
    this.lastSaid.abort();
    this.lastSaid = new AbortController();
    const said = { look, message, ...(detail && { detail }), ...(buttons && { buttons }) };
    return this.ground.desk.askPerson(said, this.lastSaid.signal);
  }

  private sayFailure(message: string, more: string): void {
    this.say("error", "Could not check for updates.", `${message}\n\n${more}${this.logLine()}`);
  }

  private logLine = () => `Log: ${this.logPath ?? "unavailable"}`;

  private openLog(): void {
    const { logsFolder } = this.ground.facts;
    try {
      mkdirSync(logsFolder, { recursive: true });
      this.logPath = join(logsFolder, "updater.log");
    } catch {
      // The lines still stand among those of the whole application.
    }
  }

  private record(level: "info" | "error", message: string): void {
    this.options.log(level, message);
    if (!this.logPath) return;
    try {
      appendFileSync(this.logPath, `${new Date().toISOString()} [${level}] ${message}\n`);
    } catch {
      // As above.
    }
  }
}

export const startAutoUpdater = (options: UpdaterOptions): AutoUpdater => new AutoUpdater(options);
