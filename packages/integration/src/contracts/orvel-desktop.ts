import { isCount, isRecord } from "./values";

/**
 * Orvel in a tab of the desktop application: a page of its own, with a host name for each member, that the tab frames.
 * A bridge script passes on what the page says; the desktop process checks it, since nobody else can be sure of it.
 */

/** What the tab gives to the frame's element, whose address the desktop process names. */
export const ORVEL_DESKTOP_FRAME = {
  // Without modals the page couldn't refuse to leave; its new windows are caught.
  sandbox: "allow-scripts allow-same-origin allow-forms allow-downloads allow-modals allow-popups",
  allow: "clipboard-write; fullscreen; autoplay",
} as const;

/** The answer to a tab that opens Orvel. */
export interface OrvelDesktopView {
  id: string;
  /** For the frame. */
  src: string;
}

export interface OrvelDesktopState {
  id: string;
  /** "access": the gateway in front of it wants to know the person; "unauthorized": it refused their sign-in. */
  phase: "opening" | "authorizing" | "access" | "unauthorized" | "ready" | "error" | "closed";
  message?: string;
}

/** Channel of the window messages between the page and its bridge script. */
export const ORVEL_DESKTOP_PAGE_CHANNEL = "velk-orvel-desktop-v1";

/** Wires between the bridge script and the desktop process. */
export const ORVEL_GUEST_WIRE = {
  ready: "velk:orvel-guest:ready",
  theme: "velk:orvel-guest:theme",
  themeRequest: "velk:orvel-guest:theme-request",
  connect: "velk:orvel-guest:connect",
  result: "velk:orvel-guest:result",
  sessionRequest: "velk:orvel-guest:session-request",
  session: "velk:orvel-guest:session",
  /** The person has another name or photo. */
  viewer: "velk:orvel-guest:viewer",
  libraryRequest: "velk:orvel-guest:library-request",
  libraryCancel: "velk:orvel-guest:library-cancel",
  libraryResult: "velk:orvel-guest:library-result",
  libraryPacket: "velk:orvel-guest:library-packet",
  libraryAck: "velk:orvel-guest:library-ack",
} as const;

export const ORVEL_DESKTOP_CHUNK_BYTES = 2 ** 20;
export const ORVEL_DESKTOP_CHUNK_ACK_MS = 12_000;
export const ORVEL_DESKTOP_SESSION_WAIT_MS = 24_000;
export const ORVEL_LIBRARY_MAX_FILES = 20;
export const ORVEL_LIBRARY_MAX_BYTES = 200 * 2 ** 20;

const ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;
const LONGEST_TOKEN = 16_384;
const LONGEST_NAME = 1024;
const LONGEST_ADDRESS = 4096;

/** An account's id. */
export const validOrvelOwnerId = (value: unknown): value is string =>
  typeof value === "string" && ID.test(value);
export const validOrvelRequestId = validOrvelOwnerId;

export interface DesktopOrvelIdentity {
  userId: string;
  accessToken: string;
}

export const validDesktopOrvelIdentity = (value: unknown): value is DesktopOrvelIdentity =>
  isRecord(value) &&
  validOrvelOwnerId(value.userId) &&
  typeof value.accessToken === "string" &&
  value.accessToken.length <= LONGEST_TOKEN &&
  /^[!-~]+$/.test(value.accessToken);

/** What the page is told of the person. */
export interface DesktopOrvelViewer {
  id: string;
  initials?: string;
  displayName?: string;
  email?: string;
  avatarUrl?: string;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: it finds them.
const CONTROL = /[\0-\x1f]/;

function safeAvatar(value: unknown, isTrusted: (address: string) => boolean): string | undefined {
  if (typeof value !== "string" || value.length > LONGEST_ADDRESS || !URL.canParse(value)) return undefined;
  const url = new URL(value);
  const isSafe = (url.protocol === "https:" || isTrusted(url.href)) && !url.username && !url.password;
  return isSafe ? url.href : undefined;
}

/** The viewer without anything that isn't expected; only the id when it describes somebody else. */
export function desktopOrvelViewer(
  value: unknown,
  owner: string,
  /** Besides https, pictures may lie on the application's own service. */
  isTrusted: (address: string) => boolean = () => false,
): DesktopOrvelViewer {
  const viewer: DesktopOrvelViewer = { id: owner };
  if (!isRecord(value) || value.id !== owner) return viewer;
  for (const name of ["initials", "displayName", "email"] as const) {
    const text = value[name];
    if (typeof text === "string" && text.length <= LONGEST_NAME && !CONTROL.test(text)) viewer[name] = text;
  }
  const avatarUrl = safeAvatar(value.avatarUrl, isTrusted);
  if (avatarUrl) viewer.avatarUrl = avatarUrl;
  return viewer;
}

export type OrvelLibraryMedia = "images" | "images-and-videos";
export type OrvelLibraryStatus = "picked" | "cancelled" | "failed";

export interface OrvelLibraryRequest {
  request: string;
  media: OrvelLibraryMedia;
}

export const isOrvelLibraryRequest = (value: unknown): value is OrvelLibraryRequest =>
  isRecord(value) &&
  typeof value.request === "string" &&
  /^[A-Za-z0-9-]{1,64}$/.test(value.request) &&
  (value.media === "images" || value.media === "images-and-videos");

const PICTURES = ["image/avif", "image/gif", "image/jpeg", "image/png", "image/webp"];
const FILMS = ["video/mp4", "video/quicktime", "video/webm"];

export const acceptsOrvelLibraryFile = ({ type }: { type: string }, media: OrvelLibraryMedia): boolean =>
  PICTURES.includes(type) || (media === "images-and-videos" && FILMS.includes(type));

export interface OrvelLibraryFile {
  name: string;
  type: string;
  lastModified: number;
  size: number;
}

/** Files go one after the other, each in chunks from its start. */
export type OrvelLibraryPacket =
  | { kind: "start"; sequence: number; files: OrvelLibraryFile[] }
  | { kind: "chunk"; sequence: number; file: number; offset: number; bytes: ArrayBuffer };

/** Whether these are files that a transfer may announce. */
export function validDesktopOrvelMetadata(
  files: unknown,
  media: OrvelLibraryMedia,
): files is OrvelLibraryFile[] {
  if (!Array.isArray(files) || files.length < 1 || files.length > ORVEL_LIBRARY_MAX_FILES) return false;
  let total = 0;
  return files.every((file) => {
    if (!isRecord(file)) return false;
    const { name, type, lastModified, size } = file;
    if (typeof name !== "string" || name.length < 1 || name.length > 255) return false;
    if (/[/\\]/.test(name) || CONTROL.test(name)) return false;
    if (typeof type !== "string" || !acceptsOrvelLibraryFile({ type }, media)) return false;
    if (!isCount(lastModified) || !isCount(size) || size === 0) return false;
    total += size;
    return total <= ORVEL_LIBRARY_MAX_BYTES;
  });
}

export interface DesktopOrvelTransfer {
  /** Whether the packet is the next one. After a wrong one nothing is accepted any more. */
  accept(packet: unknown): boolean;
  /** Every announced file is whole. */
  complete(): boolean;
  /** As announced; null before the start. */
  readonly files: readonly OrvelLibraryFile[] | null;
}

/** Follows a transfer packet by packet. */
export function createDesktopOrvelTransfer(media: OrvelLibraryMedia): DesktopOrvelTransfer {
  let files: OrvelLibraryFile[] | null = null;
  let sequence = 0;
  let current = 0;
  let offset = 0;
  let hasFailed = false;

  function isNext(packet: unknown): boolean {
    if (!isRecord(packet) || packet.sequence !== sequence) return false;
    if (packet.kind === "start") {
      if (sequence !== 0 || !validDesktopOrvelMetadata(packet.files, media)) return false;
      files = packet.files.map(({ name, type, lastModified, size }) => ({ name, type, lastModified, size }));
      return true;
    }
    const size = files?.[current]?.size;
    const { kind, bytes } = packet;
    if (kind !== "chunk" || size === undefined || packet.file !== current || packet.offset !== offset) {
      return false;
    }
    // It may come from another window's realm.
    if (Object.prototype.toString.call(bytes) !== "[object ArrayBuffer]") return false;
    const { byteLength } = bytes as ArrayBuffer;
    if (byteLength < 1 || byteLength > ORVEL_DESKTOP_CHUNK_BYTES || offset + byteLength > size) return false;
    offset += byteLength;
    if (offset === size) {
      current++;
      offset = 0;
    }
    return true;
  }

  return {
    accept(packet) {
      hasFailed ||= !isNext(packet);
      if (!hasFailed) sequence++;
      return !hasFailed;
    },
    complete: () => !hasFailed && files !== null && current === files.length,
    get files() {
      return files;
    },
  };
}
