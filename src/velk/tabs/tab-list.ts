import { canonicalDesktopPath, DESKTOP_HOME, moveDesktopTabId, projectOfRoute } from "@contracts/tabs";
import type { DesktopTabEntry, TabView } from "./tab";

/** All tabs in their order, the home view first, and which of them shows what. */
export class TabList<View extends TabView> {
  private entries: DesktopTabEntry<View>[] = [];

  get all(): readonly DesktopTabEntry<View>[] {
    return this.entries;
  }

  get home(): DesktopTabEntry<View> | undefined {
    return this.entries.find(({ data }) => data.pinned);
  }

  /** What the person opened. */
  get strip(): DesktopTabEntry<View>[] {
    return this.entries.filter(({ data }) => !data.pinned);
  }

  find(id: number): DesktopTabEntry<View> | undefined {
    return this.entries.find(({ data }) => data.id === id);
  }

  findProject(route: string): DesktopTabEntry<View> | undefined {
    const project = projectOfRoute(route);
    return project ? this.entries.find(({ data }) => projectOfRoute(data.route) === project) : undefined;
  }

  /** The tab that is to show what a page wants to go to; none when that needs a new one. */
  landing(route: string, asking: DesktopTabEntry<View>, isRecording: boolean) {
    // A recording's page stays where it is.
    if (isRecording && route !== asking.data.route) {
      return this.entries.find(({ data }) => data.route === route);
    }
    const present = this.findProject(route);
    if (present) return present;
    const path = canonicalDesktopPath(new URL(route, "http://app.invalid"));
    return asking.data.pinned && path !== DESKTOP_HOME ? undefined : asking;
  }

  add(entry: DesktopTabEntry<View>): void {
    if (entry.data.pinned) this.entries.unshift(entry);
    else this.entries.push(entry);
  }

  /** False when the order stays. */
  move(id: number, index: number): boolean {
    const before = this.strip.map(({ data }) => data.id);
    const after = moveDesktopTabId(before, id, index);
    if (after.every((one, at) => one === before[at])) return false;
    this.entries = [
      ...this.entries.filter(({ data }) => data.pinned),
      ...after.map((one) => this.find(one)!),
    ];
    return true;
  }

  /** Answers the tab to which the person comes when it was theirs. */
  remove(entry: DesktopTabEntry<View>): DesktopTabEntry<View> | undefined {
    const place = this.strip.indexOf(entry);
    this.entries = this.entries.filter((other) => other !== entry);
    return this.strip[place] ?? this.strip.at(-1) ?? this.home;
  }

  clear(): void {
    this.entries = [];
  }
}
