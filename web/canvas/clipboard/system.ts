import { getClipboardKind, getCopiedEntities, markSystemClipboard } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { buildPortablePayload, payloadText } from "./payload";

interface WrittenCopy {
  sourceProjectId: string;
  nonce: string;
  copiedAt: number;
  text: string;
}

let last: WrittenCopy | null = null;
let writing: Promise<void> = Promise.resolve();
/** What this page copied last; another project that opens in the page gets it from here, whatever the system allows. */
export const lastCopy = (): WrittenCopy | null => last;

/** Puts the copied layers, with all that they need, on the system's clipboard. */
export function writeCopies(world: EditorWorld): Promise<void> {
  const copied = getCopiedEntities();
  const isNewest = () => getCopiedEntities() === copied && getClipboardKind() === "entities";
  const write = async () => {
    const payload = await buildPortablePayload(world, copied);
    if (!isNewest()) return;
    const { sourceProjectId, nonce, copiedAt } = payload;
    last = { sourceProjectId, nonce, copiedAt, text: payloadText(payload) };
    try {
      await navigator.clipboard.writeText(last.text);
    } catch {
      await markSystemClipboard();
    }
  };
  writing = write().catch((error: unknown) =>
    console.warn("[velk] copying for other projects failed", error),
  );
  return writing;
}

export interface SystemClipboard {
  text: string | null;
  html: string | null;
  /** The page may not read there. */
  refused?: boolean;
}

/** The texts on the system's clipboard, once a copy that is under way has arrived there. */
export async function readSystemClipboard(): Promise<SystemClipboard> {
  await writing;
  const found: SystemClipboard = { text: null, html: null };
  try {
    // By itself the browser rewrites pages from elsewhere, and drops what only the other application understands.
    const whole = { unsanitized: ["text/html"] };
    const read = navigator.clipboard.read as (options?: object) => Promise<ClipboardItems>;
    const items = await read.call(navigator.clipboard, whole).catch(() => read.call(navigator.clipboard));
    for (const item of items) {
      const take = async (type: string) =>
        item.types.includes(type) ? (await item.getType(type)).text() : null;
      found.text ??= await take("text/plain");
      found.html ??= await take("text/html");
    }
  } catch (error) {
    // The page still knows what was copied in it.
    found.refused = error instanceof DOMException && error.name === "NotAllowedError";
  }
  return found;
}
