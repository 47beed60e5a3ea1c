import { MAIN_CHANNELS } from "@contracts/channels";
import type { PageView } from "../../ground";

/** The events that carry a link. */
type LinkEvent = typeof MAIN_CHANNELS.AUTH_CALLBACK;
type LinkPage = Pick<PageView, "id" | "gone">;

export interface DeepLinksOptions<Page extends LinkPage> {
  scheme: string;
  activePage(): Page | undefined;
  emit(page: Page, channel: LinkEvent, data: { url: string }): void;
  openRecorder(): boolean;
}

/** The first argument that is a link of ours. */
export const findProtocolUrl = (args: readonly string[], scheme: string): string | undefined =>
  args.find((argument) => argument.startsWith(`${scheme}://`));

/** Far more than a session's tokens need. */
const MAX_LINK_LENGTH = 64 * 1024;

/** The event that carries a link of this kind; none for a link that means nothing or was tampered with. */
export function deepLinkChannel(url: string): LinkEvent | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the parser would drop them in silence.
  if (url.length > MAX_LINK_LENGTH || /[\x00-\x20\x7f]/.test(url) || !URL.canParse(url)) return null;
  const { host, username, password } = new URL(url);
  return host === "auth" && !username && !password ? MAIN_CHANNELS.AUTH_CALLBACK : null;
}

/** Links that open the application: one to the recorder, and finished sign-ins, which wait for a page that listens. */
export class DeepLinks<Page extends LinkPage = PageView> {
  /** One link a channel; a newer one replaces it. */
  private readonly pending = new Map<LinkEvent, string>();
  private readonly listeners = new WeakMap<Page, Set<LinkEvent>>();
  private recorderWaits = false;

  constructor(private readonly options: DeepLinksOptions<Page>) {}

  deliverDeepLink(url: string): void {
    if (this.isRecorderLink(url)) {
      this.recorderWaits = true;
      this.flushRecorder();
      return;
    }
    const channel = deepLinkChannel(url);
    if (!channel) return;
    const page = this.options.activePage();
    if (page && !page.gone && this.listeners.get(page)?.has(channel)) {
      this.options.emit(page, channel, { url });
    } else this.pending.set(channel, url);
  }

  /** From now on the page hears of such links itself while its tab is active. */
  takePendingDeepLink(channel: LinkEvent, page: Page): string | null {
    const channels = this.listeners.get(page) ?? new Set<LinkEvent>();
    this.listeners.set(page, channels.add(channel));
    if (page !== this.options.activePage()) return null;
    const url = this.pending.get(channel) ?? null;
    this.pending.delete(channel);
    return url;
  }

  /** A tab has become the visible one. */
  flushPendingDeepLinks(page: Page): void {
    for (const [channel, url] of this.pending) {
      if (!this.listeners.get(page)?.has(channel)) continue;
      this.pending.delete(channel);
      this.options.emit(page, channel, { url });
    }
  }

  /** The page starts another document, which must ask again. */
  forget(page: Page): void {
    this.listeners.delete(page);
  }

  /** Tries again to open the recorder for a link that came before there was a window. */
  flushRecorder(): void {
    if (this.recorderWaits && this.options.openRecorder()) this.recorderWaits = false;
  }

  private isRecorderLink(url: string): boolean {
    if (!URL.canParse(url)) return false;
    const { protocol, host, username, password, pathname } = new URL(url);
    const isPlain = !username && !password && (pathname === "" || pathname === "/");
    return protocol === `${this.options.scheme}:` && host === "record" && isPlain && !/[?#]/.test(url);
  }
}
