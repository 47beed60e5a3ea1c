/*
 * Keeps the Orvel views of the tabs and answers the requests that pages make about them. Opening
 * waits for a guest page and then registers a view; later requests must come from the same tab and
 * name that view's id. A view ends with its tab's document, on request, or when its owner's data
 * is cleared. Because opening and clearing take time, maps record what is under way, and each step
 * after a wait checks whether it still applies.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import {
  type DesktopOrvelViewer,
  desktopOrvelViewer,
  type OrvelDesktopView,
  validDesktopOrvelIdentity,
  validOrvelOwnerId,
} from "@contracts/orvel-desktop";
import { ORVEL_ORGANISE_MAX_BYTES } from "@contracts/orvel-organise";
import { desktopSolidPath } from "@contracts/orvel-paths";
import { isVelkTheme } from "@contracts/theme";
import type { GuestPages, PageView } from "../../ground";
import type { MainBridge } from "../../main/main-bridge";
import { ORVEL_BRIDGE_SCRIPT, ORVEL_DESKTOP_FLAGS } from "../../preload/orvel-bridge";
import { recordOf } from "../../request-data";
import type { DesktopArea } from "../area";
import { type OrvelGate, OrvelView } from "./view";

export interface DesktopOrvelOptions {
  /** What stands at each member's host. */
  pages: GuestPages;
  /** In front of it, where settings name one. */
  gate: OrvelGate | null;
  /**
   * Also handed to each view.
   */
  openExternal(address: string): void;
}

/**
 * The path stands in a lookahead, so replacing a match swaps scheme and host and keeps
 * `/backend/photos/` and what follows. Other addresses stay unchanged.
 */
const PHOTO = /^http:\/\/[^/]+(?=\/backend\/photos\/)/;

/** Photos that lie at the service stand at the page's own host as they do at the tab's. */
function describeViewer(viewer: unknown, userId: string, origin: string): DesktopOrvelViewer {
  const { avatarUrl, ...rest } = (viewer ?? {}) as Record<string, unknown>;
  const photo = typeof avatarUrl === "string" ? avatarUrl.replace(PHOTO, origin) : undefined;
  // The test on the address accepts photos at the page's own origin, which is why the replacement
  // comes first.
  return desktopOrvelViewer({ ...rest, avatarUrl: photo }, userId, (address) =>
    address.startsWith(`${origin}/backend/photos/`),
  );
}

/** Orvel in tabs: at most one in each. */
export function createDesktopOrvel(
  bridge: Pick<MainBridge, "emit">,
  options: DesktopOrvelOptions,
): Required<Pick<DesktopArea, "handlers" | "onTab">> {
  const { pages, gate, openExternal } = options;
  const views = new Map<PageView, OrvelView>();
  /** The document that waits for its view. */
  const opening = new Map<PageView, object>();
  // Clearings under way by user id, so that opening can wait for them and repeated requests can
  // share one.
  const clearing = new Map<string, Promise<void>>();
  /** Where somebody was whose view has ended: a tab that still stands at the same address leads there again. */
  const left = new Map<PageView, { userId: string; address: string; place: string }>();

  async function open(data: unknown, tab: PageView): Promise<OrvelDesktopView> {
    if (!validDesktopOrvelIdentity(data)) throw new Error("A valid Velk session is required.");
    const { userId, accessToken } = data;
    const { viewer, theme, returnTo } = data as unknown as Record<string, unknown>;
    // A guest opened during a clearing would use the data that is being forgotten. If the clearing
    // fails, opening fails too.
    await clearing.get(userId);
    // The tab may have closed during the wait.
    if (tab.gone) throw new Error("This app tab was closed.");
    if (views.has(tab) || opening.has(tab)) {
      throw new Error("Close the existing Orvel view before opening another.");
    }
    // An empty object serves as a mark: comparing by identity tells this attempt from a later one
    // in the same tab.
    const attempt = {};
    // No wait lies between the check above and this entry, so two requests can't both pass.
    opening.set(tab, attempt);
    try {
      const guest = await tab.awaitGuest({
        name: userId,
        pages,
        bridgeScript: ORVEL_BRIDGE_SCRIPT,
        facts: { velkOrvelDesktop: ORVEL_DESKTOP_FLAGS },
        longestMessage: ORVEL_ORGANISE_MAX_BYTES + 1000,
      });
      // While the guest was being made, the tab may have loaded a new document or closed, which
      // removes the entry. The guest then belongs to nobody and is dismissed here.
      if (opening.get(tab) !== attempt) {
        void guest.dismiss();
        throw new Error("This app tab is no longer available.");
      }
      const before = left.get(tab);
      // Both must match: another user or another address starts at the place that the request
      // names.
      const isAgain = before?.userId === userId && before.address === tab.address;
      const view = new OrvelView({
        guest,
        identity: { userId, accessToken },
        viewer: describeViewer(viewer, userId, guest.origin),
        theme: isVelkTheme(theme) ? theme : "dark",
        returnTo: isAgain ? before.place : desktopSolidPath(returnTo),
        gate,
        emit: (channel, data) => bridge.emit(tab, channel, data),
        openExternal,
        // Reads `view`, so it must not run before the constructor has returned.
        onEnd() {
          views.delete(tab);
          // A closed tab can't come back, and an entry for it would stay in the map for good.
          if (!tab.gone) left.set(tab, { userId, address: tab.address, place: view.place });
        },
      });
      // Registered before the `finally` block removes the attempt, so the tab counts as taken
      // without a gap.
      views.set(tab, view);
      return { id: view.id, src: view.startURL };
    } finally {
      // A newer attempt may have replaced this one, and its entry must stay.
      if (opening.get(tab) === attempt) opening.delete(tab);
    }
  }

  async function clear(userId: string, asker: PageView) {
    const own = [...views.values()].filter((view) => view.userId === userId);
    // Collected before the views are disposed of, so that sign-ins still running are waited for as
    // well.
    const signIns = own.map(({ signIn }) => signIn);
    // One failure must not keep the other views from ending or the data from being forgotten.
    await Promise.allSettled([...own.map((view) => view.dispose()), ...signIns]);
    // Comes after the views have ended, since an ending view may note its place here.
    for (const [tab, place] of left) if (place.userId === userId) left.delete(tab);
    await asker.forgetGuest(userId);
  }

  /** The tab's view when the request means that one. */
  const viewOf = (tab: PageView, { id }: Record<string, unknown>) => {
    // The id guards against late requests: one meant for an earlier view of this tab finds
    // nothing.
    const view = views.get(tab);
    return view?.id === id ? view : undefined;
  };
  return {
    handlers: {
      [C.ORVEL_DESKTOP_OPEN]: (data, { view }) => open(data, view),
      [C.ORVEL_DESKTOP_THEME](data, { view }) {
        const request = recordOf(data);
        viewOf(view, request)?.setTheme(request.theme);
      },
      [C.ORVEL_DESKTOP_SYNC](data, { view }) {
        const request = recordOf(data);
        const own = viewOf(view, request);
        const { identity, viewer } = request;
        // An account can't be switched within a view; a different user id is refused, and a new
        // token for the same one is taken.
        if (!own || !validDesktopOrvelIdentity(identity) || identity.userId !== own.userId) {
          throw new Error("The Orvel session is no longer available.");
        }
        const { userId, accessToken } = identity;
        own.sync({ userId, accessToken });
        own.setViewer(describeViewer(viewer, userId, own.origin));
      },
      [C.ORVEL_DESKTOP_AUTHORIZE](data, { view }) {
        const own = viewOf(view, recordOf(data));
        if (!own) throw new Error("This private-preview sign-in is no longer available.");
        return own.authorize();
      },
      // With no such view there is nothing left to close, which counts as success.
      [C.ORVEL_DESKTOP_CLOSE]: (data, { view }) => viewOf(view, recordOf(data))?.close() ?? true,
      [C.ORVEL_DESKTOP_DISPOSE]: (data, { view }) => viewOf(view, recordOf(data))?.dispose(),
      [C.ORVEL_DESKTOP_CLEAR_OWNER](data, { view }) {
        const { userId } = recordOf(data);
        if (!validOrvelOwnerId(userId)) throw new Error("Invalid account.");
        // A second request for the same user gets the promise already running. `finally` acts
        // later than the `set` below, so the entry is removed after it was made.
        const running = clearing.get(userId) ?? clear(userId, view).finally(() => clearing.delete(userId));
        clearing.set(userId, running);
        return running;
      },
      [C.ORVEL_DESKTOP_LIBRARY_PACKET](data, { view }) {
        const request = recordOf(data);
        // False tells the page that the packet reached no view.
        return viewOf(view, request)?.library.send(request.request, request.packet) ?? false;
      },
      [C.ORVEL_DESKTOP_LIBRARY_RESULT](data, { view }) {
        const request = recordOf(data);
        viewOf(view, request)?.library.finish(request.request, request.status);
      },
      [C.ORVEL_ORGANISE_SEND](data, { view }) {
        const request = recordOf(data);
        return viewOf(view, request)?.organise(request.message) ?? false;
      },
    },
    // Must be called for each tab; otherwise views and notes would outlast their documents.
    onTab(tab) {
      // Its frame goes with it.
      const end = () => {
        // Makes an attempt that still waits for its guest give up when the guest arrives.
        opening.delete(tab);
        void views.get(tab)?.dispose();
      };
      tab.onGone(() => {
        end();
        // Reloading keeps the note, so the same address can lead back to the same place; closing
        // the tab drops it.
        left.delete(tab);
      });
      tab.onNewDocument(end);
    },
  };
}
