import { setTimeout as wait } from "node:timers/promises";
import { Refusal, type RemoteMaker } from "../../server";

type Trouble = "refused" | "wrong_request" | "no_access" | "too_busy" | "unreachable" | "interrupted";

/** Why nothing came of it, in words for the person. It is never worth another try by itself. */
export class MakerRefusal extends Refusal {
  constructor(code: Trouble, message: string) {
    super(502, code, { message });
    this.message = message;
  }
}

/** Slow makers answer only when all is made. */
const LONGEST_MS = 290_000;
const MOST_BYTES = 2 ** 30;
const TRIES = 6;
const LONGEST_WAIT_SECONDS = 60;
/** Errors from before anything was sent. */
const NOT_SENT = new Set([
  "ECONNREFUSED",
  "ENOTFOUND",
  "EAI_AGAIN",
  "UND_ERR_CONNECT_TIMEOUT",
  "EHOSTUNREACH",
]);

interface Question {
  method?: string;
  /** Built anew for each try. */
  body?: () => FormData | string;
  /** Asking again does no harm. */
  isHarmless?: boolean;
  /** How often, while nobody can answer it. */
  mostTries?: number;
  longestMs?: number;
  id?: string;
  signal?: AbortSignal | undefined;
}

/** Asks again only while it is certain that nothing was made, and so nothing paid for. */
export async function ask(maker: RemoteMaker, path: string, question: Question): Promise<Response> {
  const {
    method = "POST",
    body,
    isHarmless,
    mostTries = TRIES,
    longestMs = LONGEST_MS,
    id,
    signal,
  } = question;
  for (let tries = 1; ; tries++) {
    const limit = AbortSignal.timeout(longestMs);
    const content = body?.();
    let seconds = Math.min(LONGEST_WAIT_SECONDS, 2 ** tries);
    try {
      const response = await fetch(`${maker.base}${path}`, {
        method,
        headers: {
          ...(maker.key && { authorization: `Bearer ${maker.key}` }),
          ...(typeof content === "string" && { "content-type": "application/json" }),
          ...(id && { "idempotency-key": id }),
        },
        ...(content !== undefined && { body: content }),
        signal: signal ? AbortSignal.any([limit, signal]) : limit,
      });
      if (response.ok) return response;
      const told = await readTrouble(response);
      const mayAskAgain = told.isBusy || (isHarmless && response.status >= 500);
      if (!mayAskAgain || tries === mostTries) throw told.refusal;
      const asked = Number(response.headers.get("retry-after") ?? Number.NaN);
      if (asked >= 0) seconds = Math.min(LONGEST_WAIT_SECONDS, asked);
    } catch (error) {
      if (error instanceof MakerRefusal) throw error;
      signal?.throwIfAborted();
      const code = ((error as Error).cause as { code?: string } | undefined)?.code ?? "";
      const isOpen = NOT_SENT.has(code) || isHarmless;
      if (!isOpen) {
        const what = limit.aborted ? "hasn’t answered" : "broke off";
        throw new MakerRefusal(
          "interrupted",
          `The maker ${what}. It may have charged for this: look there before you start again.`,
        );
      }
      if (tries === mostTries)
        throw new MakerRefusal("unreachable", "The maker can’t be reached just now. Try again later.");
    }
    await wait(seconds * 1000, undefined, { signal });
  }
}

const REFUSED = /content_policy|moderation|safety|policy_violation|content_filter/i;
const NO_MONEY = /insufficient_quota|billing|credit/i;

/** Servers say why as { error: { message, code } }, some only as a text. */
async function readTrouble(response: Response): Promise<{ refusal: MakerRefusal; isBusy: boolean }> {
  const text = await response.text().catch(() => "");
  let error: { message?: unknown; code?: unknown; type?: unknown } = {};
  try {
    const told = JSON.parse(text);
    error =
      typeof told.error === "object" && told.error
        ? told.error
        : { message: told.error ?? told.detail ?? told.message };
  } catch {}
  const reason = typeof error.message === "string" ? error.message.slice(0, 300) : "";
  const kind = `${error.code} ${error.type}`;
  const { status } = response;
  const say = (code: Trouble, message: string, isBusy = false) => ({
    refusal: new MakerRefusal(code, message),
    isBusy,
  });
  if (REFUSED.test(kind)) return say("refused", `The maker won’t make this${reason ? `: ${reason}` : "."}`);
  if (status === 402 || NO_MONEY.test(kind)) {
    return say("no_access", "The account at the maker is empty. Whoever runs this service can fill it.");
  }
  if (status === 401 || status === 403) {
    return say(
      "no_access",
      "The maker doesn’t accept the key of this service. Whoever runs it can set another one.",
    );
  }
  if (status === 429 || (status === 503 && response.headers.has("retry-after"))) {
    return say("too_busy", "The maker is too busy. Try again in some minutes.", true);
  }
  if (status >= 500)
    return say("interrupted", "The maker had trouble with this. Start it again if you like.");
  return say("wrong_request", `The maker can’t do this${reason ? `: ${reason}` : "."}`);
}

export async function readBytes(response: Response): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of response.body ?? []) {
    length += piece.length;
    if (length > MOST_BYTES) throw new MakerRefusal("wrong_request", "The maker sent more than fits.");
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** Results come in the answer, or as an address, which gets the key only where the maker itself answers. */
export async function readResult(
  maker: RemoteMaker,
  { b64_json, url }: { b64_json?: string; url?: string },
): Promise<Buffer> {
  if (b64_json) return Buffer.from(b64_json.replace(/^data:[^,]*,/, ""), "base64");
  if (url?.startsWith("data:")) return Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
  if (!url) throw new MakerRefusal("interrupted", "The maker answered without a result.");
  const address = new URL(url, `${maker.base}/`);
  const elsewhere = {
    ...maker,
    base: address.origin,
    key: new URL(maker.base).origin === address.origin ? maker.key : "",
  };
  const path = `${address.pathname}${address.search}`;
  return readBytes(await ask(elsewhere, path, { method: "GET", isHarmless: true }));
}
