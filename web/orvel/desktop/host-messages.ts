/*
 * Carries questions from the page to the desktop application's script and the answers back, as
 * messages within one window. Each question has its own request id, listens for replies that carry
 * it, and settles once. Files come in packets that are acknowledged one by one and put together
 * before the result. News about the viewer comes unasked and has its own listener. The exported
 * helpers for session and library check the answers and turn them into a viewer, a list of files,
 * null or an error.
 */
import {
  createDesktopOrvelTransfer,
  type DesktopOrvelViewer,
  desktopOrvelViewer,
  ORVEL_DESKTOP_PAGE_CHANNEL,
  ORVEL_DESKTOP_SESSION_WAIT_MS,
  type OrvelLibraryMedia,
  type OrvelLibraryPacket,
  type OrvelLibraryStatus,
  validOrvelOwnerId,
} from "@contracts/orvel-desktop";
import { isSafeAddress } from "@service/session";

const LIBRARY_FAILED = "Media library could not open. Try again.";

type Fields = Record<string, unknown>;
export interface LibraryAnswer {
  status: OrvelLibraryStatus;
  files: File[];
}

/** Puts the files of a transfer together, packet by packet. */
function collectFiles(media: OrvelLibraryMedia) {
  const transfer = createDesktopOrvelTransfer(media);
  const files: File[] = [];
  let pieces: Blob[] = [];
  return {
    // A result of picked counts as failed while the transfer is incomplete, so half a choice isn't
    // passed off as a whole one.
    answer: (status: OrvelLibraryStatus): LibraryAnswer => ({
      status: status === "picked" && !transfer.complete() ? "failed" : status,
      files,
    }),
    take(packet: OrvelLibraryPacket): boolean {
      if (!transfer.accept(packet)) return false;
      if (packet.kind === "start") return true;
      // The browser keeps blobs outside the page's memory, and large ones on disk.
      pieces.push(new Blob([packet.bytes]));
      const { name, type, lastModified, size } = transfer.files![packet.file]!;
      // True with a file's last piece: for a file of 5 bytes, a packet of 2 at offset 3 ends it.
      // The pieces are then emptied for the next file, so files must come one after the other.
      if (packet.offset + packet.bytes.byteLength === size) {
        files.push(new File(pieces, name, { type, lastModified }));
        pieces = [];
      }
      return true;
    },
  };
}

/** Asks the desktop application, by way of its script in this page, for the signed-in person or for their files. */
export function askDesktopHost(
  kind: "session",
  fields: { refresh: boolean },
  signal: AbortSignal,
): Promise<Fields>;
export function askDesktopHost(
  kind: "library",
  fields: { media: OrvelLibraryMedia },
  signal: AbortSignal,
  media?: OrvelLibraryMedia,
): Promise<LibraryAnswer>;
export function askDesktopHost(
  kind: "session" | "library",
  fields: Fields,
  signal: AbortSignal,
  media: OrvelLibraryMedia = "images",
): Promise<Fields | LibraryAnswer> {
  return new Promise((resolve, reject) => {
    const aborted = () => new DOMException("Aborted", "AbortError");
    // An abort that has already happened fires no event, so the listener below would miss it.
    if (signal.aborted) return reject(aborted());
    const request = crypto.randomUUID();
    const library = kind === "library" ? collectFiles(media) : null;
    const listening = new AbortController();
    const say = (type: string, more: Fields = {}) =>
      postMessage({ channel: ORVEL_DESKTOP_PAGE_CHANNEL, type, request, ...more }, location.origin);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = () => {
      clearTimeout(timer);
      listening.abort();
    };
    const fail = (error: Error) => {
      stop();
      // Tells the application to stop sending. Listening has ended by then, so no later packet of
      // this transfer is taken.
      if (library) say("library-cancel");
      reject(error);
    };

    function hear({ source, origin, data }: MessageEvent<Fields | null>): void {
      if (source !== window || origin !== location.origin) return;
      // The page's own messages come back here too; they bear the same request id, but their types
      // fit neither branch below.
      if (data?.channel !== ORVEL_DESKTOP_PAGE_CHANNEL || data.request !== request) return;
      if (library && data.type === "library-packet") {
        const packet = data.packet as OrvelLibraryPacket;
        let ok = false;
        try {
          ok = library.take(packet);
        } catch (error) {
          console.error("[velk/orvel] a file could not be put together", error);
        }
        // A refused packet is acknowledged as well, with ok false, before the cancel goes out.
        say("library-ack", { sequence: packet?.sequence, ok });
        if (!ok) fail(new Error(LIBRARY_FAILED));
      } else if (data.type === `${kind}-result`) {
        stop();
        resolve(library ? library.answer(data.status as OrvelLibraryStatus) : data);
      }
    }
    addEventListener("message", hear, { signal: listening.signal });
    signal.addEventListener("abort", () => fail(aborted()), { signal: listening.signal });
    // Only the session question has a time limit; a person may take long over choosing files.
    if (!library) {
      timer = setTimeout(
        () => fail(new Error("Orvel could not finish opening.")),
        ORVEL_DESKTOP_SESSION_WAIT_MS,
      );
    }
    // Asked last, when the listeners and the timer are in place.
    say(`${kind}-request`, fields);
  });
}

/** Tells whenever the person has another name or photo. */
export function followDesktopViewer(told: (viewer: DesktopOrvelViewer) => void, signal: AbortSignal): void {
  const hear = ({ source, origin, data }: MessageEvent<Fields | null>) => {
    if (source !== window || origin !== location.origin) return;
    if (data?.channel !== ORVEL_DESKTOP_PAGE_CHANNEL || data.type !== "viewer") return;
    const id = (data.viewer as Fields | undefined)?.id;
    // The viewer is rebuilt from the message instead of being passed on as it came, and news
    // without a valid id is dropped.
    if (validOrvelOwnerId(id)) told(desktopOrvelViewer(data.viewer, id, isSafeAddress));
  };
  addEventListener("message", hear, { signal });
}

/** Who is signed in in the application; null when that is nobody whom Orvel knows. */
export async function loadDesktopSession(
  refresh: boolean,
  signal: AbortSignal,
): Promise<DesktopOrvelViewer | null> {
  const { ok, viewer } = await askDesktopHost("session", { refresh }, signal);
  const id = (viewer as Fields | undefined)?.id;
  return ok === true && validOrvelOwnerId(id) ? desktopOrvelViewer(viewer, id, isSafeAddress) : null;
}

/** Has the person choose from their media library, which the application shows above this page; null when they don't. */
export async function pickFromDesktopLibrary(
  media: OrvelLibraryMedia,
  signal: AbortSignal,
): Promise<File[] | null> {
  // Videos are asked for only if the application has them enabled. The same kind goes to the
  // transfer, which checks the packets against it.
  const kind = window.velkOrvelDesktop?.libraryVideosEnabled === true ? media : "images";
  const { status, files } = await askDesktopHost("library", { media: kind }, signal, kind);
  // The signal may have been aborted between the answer and this step.
  signal.throwIfAborted();
  if (status === "cancelled") return null;
  if (status !== "picked" || files.length === 0) throw new Error(LIBRARY_FAILED);
  return files;
}
