/*
 * Builds the text of a script that relays messages between a web page and the desktop process.
 * What the page posts to itself on the agreed channel is matched by type to a wire and sent out,
 * and what arrives on the process's wires is posted back on the same channel. The script also
 * applies the theme to the document and makes the session request, of which it reports only the
 * status. The contract is written into the text as JSON, so it can hold plain values only.
 */
import { ORVEL_API_BASE } from "@contracts/orvel";
import {
  ORVEL_DESKTOP_PAGE_CHANNEL,
  ORVEL_GUEST_WIRE,
  type OrvelLibraryPacket,
} from "@contracts/orvel-desktop";
import { ORVEL_ORGANISE_PAGE, ORVEL_ORGANISE_WIRE } from "@contracts/orvel-organise";
import {
  resolveVelkTheme,
  VELK_THEME_CHANGED,
  VELK_THEME_REQUEST,
  VELK_THEME_STORAGE_KEY,
} from "@contracts/theme";
import type { GuestGround } from "../ground";

/** What Orvel's page finds as `velkOrvelDesktop`. */
export const ORVEL_DESKTOP_FLAGS = {
  sharedThemeEnabled: true,
  solidEnabled: true,
  organiseEnabled: true,
  organiseDock: true,
  organiseDockActions: true,
  libraryVideosEnabled: true,
};

const CONTRACT = {
  channel: ORVEL_DESKTOP_PAGE_CHANNEL,
  wire: ORVEL_GUEST_WIRE,
  /** What the page may say, with the wire that takes it to the process, which checks it. */
  fromPage: {
    "session-request": ORVEL_GUEST_WIRE.sessionRequest,
    "library-request": ORVEL_GUEST_WIRE.libraryRequest,
    "library-cancel": ORVEL_GUEST_WIRE.libraryCancel,
    "library-ack": ORVEL_GUEST_WIRE.libraryAck,
    [ORVEL_ORGANISE_PAGE.out]: ORVEL_ORGANISE_WIRE.out,
  } as Record<string, string>,
  organiseIn: { wire: ORVEL_ORGANISE_WIRE.in, type: ORVEL_ORGANISE_PAGE.in },
  session: { address: `${ORVEL_API_BASE}/platform/session`, limitMs: 18_000 },
  theme: { key: VELK_THEME_STORAGE_KEY, changed: VELK_THEME_CHANGED, request: VELK_THEME_REQUEST },
};

/** Runs as a text beside Orvel's page, so it may use nothing but its arguments and what every page has. */
function orvelBridge(guest: GuestGround, contract: typeof CONTRACT, resolveTheme: typeof resolveVelkTheme) {
  const { channel, wire, fromPage, organiseIn, session, theme } = contract;
  const say = (type: string, message: object, moved: Transferable[] = []) =>
    postMessage({ channel, type, ...message }, location.origin, moved);

  addEventListener("DOMContentLoaded", () => guest.send(wire.ready));
  addEventListener("message", ({ source, origin, data }) => {
    // Messages from frames and other windows are ignored. The bridge's own posts arrive here too,
    // but types such as "viewer" are no keys of the table, so they are not sent back.
    if (source !== window || origin !== location.origin || data?.channel !== channel) return;
    const { channel: _, type, ...message } = data;
    // Only the table's own keys count; a type like "toString" would otherwise find something
    // inherited.
    if (typeof type === "string" && Object.hasOwn(fromPage, type)) {
      // A field called "message" is sent alone, without its siblings. Otherwise all the fields but
      // channel and type go, so { channel, type, id: 3 } sends { id: 3 }.
      guest.send(fromPage[type]!, "message" in message ? message.message : message);
    }
  });
  guest.on(wire.session, (answer) => say("session-result", answer as object));
  guest.on(wire.viewer, (viewer) => say("viewer", { viewer }));
  guest.on(wire.libraryResult, (result) => say("library-result", result as object));
  guest.on(organiseIn.wire, (message) => say(organiseIn.type, { message }));
  guest.on(wire.libraryPacket, (told, bytes) => {
    const { request, packet } = told as { request: string; packet: OrvelLibraryPacket };
    // Moved, not copied.
    say("library-packet", { request, packet: bytes ? { ...packet, bytes } : packet }, bytes ? [bytes] : []);
  });

  addEventListener(theme.request, (event) => guest.send(wire.themeRequest, (event as CustomEvent).detail));
  guest.on(wire.theme, (told) => {
    const wanted = told as Parameters<typeof resolveTheme>[0];
    try {
      localStorage.setItem(theme.key, wanted);
    } catch {
      // It holds until the page is left.
    }
    const shown = resolveTheme(wanted, matchMedia("(prefers-color-scheme: dark)").matches);
    document.documentElement.dataset.kbTheme = shown;
    document.documentElement.style.colorScheme = shown;
    // Listeners run within this call, so the document must already have its new look. They are
    // told the wanted theme, not the one resolved from the system's setting.
    dispatchEvent(new CustomEvent(theme.changed, { detail: wanted }));
  });

  let isConnecting = false;
  guest.on(wire.connect, async (told) => {
    // A request that comes while another is under way is dropped, and no result is sent for its
    // id.
    if (isConnecting) return;
    isConnecting = true;
    const { id, identity } = told as { id: string; identity: object };
    // Stays 0 when no answer came: the network failed, the server redirected, or 18 seconds went
    // by.
    let status = 0;
    try {
      const answer = await fetch(session.address, {
        method: "POST",
        headers: { "Content-Type": "application/json", "x-velk-orvel-session": "1" },
        body: JSON.stringify(identity),
        credentials: "same-origin",
        cache: "no-store",
        redirect: "error",
        signal: AbortSignal.timeout(session.limitMs),
      });
      status = answer.status;
      await answer.body?.cancel();
    } catch {
      // Whoever asked reads that from the status.
    }
    // Cleared before the result goes out, so that a request made in reply to it is taken.
    isConnecting = false;
    guest.send(wire.result, { id, status });
  });
}

/** The bridge script of Orvel's page in a tab: the only road between that page and the desktop process. */
export const ORVEL_BRIDGE_SCRIPT = `(guest) => (${orvelBridge})(guest, ${JSON.stringify(CONTRACT)}, ${resolveVelkTheme})`;
