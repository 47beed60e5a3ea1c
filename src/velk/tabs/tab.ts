import { type DesktopTabData, describeDesktopTab, desktopTabKeepsCommandDigit } from "@contracts/tabs";
import type { KeyPress, PageView } from "../../ground";

/** What the tab manager needs of a page view. */
export type TabView = Pick<
  PageView,
  | "id"
  | "gone"
  | "crashed"
  | "open"
  | "reload"
  | "leave"
  | "tell"
  | "claimKeys"
  | "mayGo"
  | "onMoved"
  | "onNewDocument"
  | "onLoaded"
  | "onRefused"
  | "onWantsPane"
  | "onProcessGone"
  | "onStays"
  | "onGone"
  | "onKey"
>;

const TAB_CRASH_RELOAD_MS = 10_000;
const MAX_TITLE_LENGTH = 100;

/** What reaches the strip of tabs from a page that shows this route. */
function tabKeys(route: string, isMac: boolean): KeyPress[] {
  const command = (key: string): KeyPress => ({ key, ctrl: !isMac, meta: isMac, alt: false, shift: false });
  const digits = [..."123456789"].filter((digit) => !desktopTabKeepsCommandDigit(route, digit));
  const step = { key: "tab", ctrl: true, meta: false, alt: false, shift: false };
  return [..."tw", ...digits].map(command).concat(step, { ...step, shift: true });
}

/** A page view as a tab: what the strip shows of it, and how far its page is. */
export class DesktopTabEntry<View extends TabView> {
  /** The page has asked for its state since it loaded. */
  ready = false;
  /** The page has drawn itself since it loaded. */
  painted = false;
  /** Its title bar gets the keyboard once the tab is on top. */
  focusTitlebar = false;
  readonly data: DesktopTabData;
  private crashedAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly view: View,
    route: string,
    pinned: boolean,
    private readonly isMac: boolean,
  ) {
    this.data = { id: view.id, route, closing: false, pinned, ...describeDesktopTab(route) };
    view.onNewDocument(() => {
      this.ready = false;
      this.painted = false;
    });
    this.claimKeys();
  }

  /** What the page says of itself; true when any of it is new. */
  describe(route: string, title: unknown): boolean {
    const described = describeDesktopTab(route);
    const own = typeof title === "string" ? title.trim().slice(0, MAX_TITLE_LENGTH) : "";
    const next = { route, kind: described.kind, title: own || described.title };
    const { data } = this;
    if (data.route === next.route && data.kind === next.kind && data.title === next.title) return false;
    Object.assign(data, next);
    this.claimKeys();
    return true;
  }

  /** Loads a page anew whose process has died, unless that has just been tried. */
  revive(): void {
    const { view } = this;
    if (Date.now() - this.crashedAt < TAB_CRASH_RELOAD_MS) return;
    this.crashedAt = Date.now();
    setImmediate(() => {
      if (!view.gone) view.reload().catch(() => {});
    });
  }

  private claimKeys() {
    this.view.claimKeys(tabKeys(this.data.route, this.isMac));
  }
}
