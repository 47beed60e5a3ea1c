import { limitSignal } from "@ground/basics";
import { createSignal, onCleanup } from "solid-js";
import { CHANGE_MS } from "../../changes/latest";
import type { OrvelClient } from "../../client";

const SHOWN_MS = 2800;

async function writeText(text: string): Promise<void> {
  if (!navigator.clipboard?.writeText) throw new Error("Clipboard unavailable");
  await navigator.clipboard.writeText(text);
}

function isShareable(address: unknown): address is string {
  if (typeof address !== "string" || !URL.canParse(address)) return false;
  const { protocol, username, password } = new URL(address);
  return /^https?:$/.test(protocol) && !username && !password;
}

/** Copies an address that leads others to a picture. */
export function createShareLink(client: Pick<OrvelClient, "share">, mediaId: string, copy = writeText) {
  const [pending, setPending] = createSignal(false);
  const [message, setMessage] = createSignal("");
  const [copied, setCopied] = createSignal(false);
  /** That it was copied is said for a moment. */
  const [told, setTold] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const life = new AbortController();
  onCleanup(() => {
    clearTimeout(timer);
    life.abort();
  });
  return {
    pending,
    message,
    copied,
    told,
    dismiss: () => void setTold(false),
    /** Whether the link was copied. */
    async share(): Promise<boolean> {
      if (life.signal.aborted || pending()) return false;
      setMessage("");
      setCopied(false);
      setTold(false);
      setPending(true);
      let failure = "Could not create a link. Try again.";
      try {
        const address = await client.share(mediaId, limitSignal(life.signal, CHANGE_MS));
        if (!isShareable(address)) throw new Error("Invalid share link");
        failure = "Could not copy the link. Try again.";
        await copy(address);
        if (life.signal.aborted) return false;
        setMessage("Link copied.");
        setCopied(true);
        setTold(true);
        clearTimeout(timer);
        timer = setTimeout(() => setTold(false), SHOWN_MS);
        return true;
      } catch {
        if (!life.signal.aborted) setMessage(failure);
        return false;
      } finally {
        setPending(false);
      }
    },
  };
}
