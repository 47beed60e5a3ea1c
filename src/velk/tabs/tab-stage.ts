import type { Pane } from "../../ground";
import type { DesktopTabEntry, TabView } from "./tab";

export type TabPane<View> = Pick<
  Pane,
  "gone" | "fullscreen" | "close" | "focus" | "onCloseWanted" | "onClosed" | "onFullscreen"
> & { put(view: View, where: "top" | "under"): void; take(view: View): void };

/** Which tab the window shows. */
export class TabStage<View extends TabView> {
  private activeEntry: DesktopTabEntry<View> | undefined;
  private visibleEntry: DesktopTabEntry<View> | undefined;
  private readonly mounted = new Set<DesktopTabEntry<View>>();

  constructor(private readonly pane: TabPane<View>) {}

  /** The tab that the person chose last. */
  get active(): DesktopTabEntry<View> | undefined {
    return this.activeEntry;
  }

  /** On top; the one before the active tab until that has drawn itself. */
  get visible(): DesktopTabEntry<View> | undefined {
    return this.visibleEntry;
  }

  /** Answers the tab that is on top now. */
  show(entry: DesktopTabEntry<View>): DesktopTabEntry<View> {
    // The old tab stays on top until the new one has something to show.
    const top = entry.painted ? entry : (this.visibleEntry ?? entry);
    this.activeEntry = entry;
    this.visibleEntry = top;
    for (const other of [...this.mounted]) if (other !== entry && other !== top) this.unmount(other);
    if (!this.mounted.has(entry)) {
      this.pane.put(entry.view, top === entry ? "top" : "under");
      this.mounted.add(entry);
    }
    this.pane.focus();
    return top;
  }

  /** Its page has gone. */
  remove(entry: DesktopTabEntry<View>): void {
    if (this.activeEntry === entry) this.activeEntry = undefined;
    if (this.visibleEntry === entry) this.visibleEntry = undefined;
    this.unmount(entry);
  }

  clear(): void {
    this.activeEntry = undefined;
    this.visibleEntry = undefined;
    this.mounted.clear();
  }

  private unmount(entry: DesktopTabEntry<View>) {
    if (this.mounted.delete(entry) && !this.pane.gone) this.pane.take(entry.view);
  }
}
