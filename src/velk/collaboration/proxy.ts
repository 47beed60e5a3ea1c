/*
 * Checks what a page asks of the collaboration service, sends it on and returns the answer as
 * plain data. Validation comes first and throws at the first broken rule, so a refused request
 * never reaches `ask`. What passes is sent under a time limit, and the answer is read up to a size
 * limit.
 */
import {
  type AskService,
  type PageRequest,
  passOn,
  REQUEST_MS,
  readAtMost,
  readPath,
  within,
} from "../outgoing/outgoing";

/** What a tab's page has the desktop process ask about a project that several people work on. */

const ROUTE = /^\/api\/collaboration\/v1\/projects\/[\w-]{21}\/(session|push|pull|rotate)$/;
/**
 * A pull must have all three; `limit` is the only other name it may carry.
 */
const PULL_NEEDS = ["documentVersion", "documentHash", "sinceRevision"];
const PULL_TAKES = [...PULL_NEEDS, "limit"];

const PROTOCOL_HEADER = "X-Velk-Collaboration-Protocol";
const LONGEST_TOKEN = 16 * 1024;
const LONGEST_BODY = 8 * 2 ** 20;
const LONGEST_ANSWER = 16 * 2 ** 20;

export interface CollaborationRequest extends PageRequest {
  /** Version of what is spoken. */
  protocol: number;
}

/**
 * The `asserts` type lets the compiler narrow the checked value in the lines that follow.
 */
function check(holds: unknown, refusal: string): asserts holds {
  if (!holds) throw new Error(refusal);
}

/**
 * Measures UTF-8 bytes, not characters, and refuses empty text.
 */
const isTextUpTo = (bytes: number, value: unknown): value is string =>
  typeof value === "string" && value !== "" && Buffer.byteLength(value) <= bytes;

export function validateCollaborationProxyRequest(request: unknown): CollaborationRequest {
  check(request && typeof request === "object" && !Array.isArray(request), "Malformed collaboration request");
  const { method, protocol, accessToken, path, body } = request as CollaborationRequest;
  check(method === "GET" || method === "POST", "Unsupported collaboration method");
  check(Number.isInteger(protocol) && protocol >= 1 && protocol <= 999, "Malformed collaboration protocol");
  check(
    isTextUpTo(LONGEST_TOKEN, accessToken) && !/\s/.test(accessToken),
    "Malformed collaboration access token",
  );
  check(typeof path === "string" && path.startsWith("/"), "Malformed collaboration path");
  // A path such as `//velk.example/…` also starts with a slash, so the check above lets it through
  // and this one has to refuse it.
  const url = readPath(path);
  check(url, "Collaboration origin is not allowed");
  check(!url.hash, "Collaboration fragments are not allowed");
  const action = ROUTE.exec(url.pathname)?.[1];
  check(action, "Collaboration route is not allowed");
  if (action === "pull") {
    check(method === "GET" && body === undefined, "Pull must be a bodyless GET");
    // Repeated names stay in this list: `limit=1&limit=2` after the three needed ones gives five
    // names but a set of four, which is refused.
    const names = [...url.searchParams.keys()];
    check(
      new Set(names).size === names.length && names.every((name) => PULL_TAKES.includes(name)),
      "Malformed collaboration pull query",
    );
    check(
      PULL_NEEDS.every((name) => names.includes(name)),
      "Incomplete collaboration pull query",
    );
  } else {
    check(method === "POST" && !url.search, "Session, push and rotate must be queryless POSTs");
    check(isTextUpTo(LONGEST_BODY, body), "Malformed collaboration request body");
  }
  // Built anew from the checked values, so other fields of the page's request are left behind and
  // the path sent is the one that was parsed.
  return { method, protocol, accessToken, path: url.pathname + url.search, body };
}

export interface CollaborationAnswer {
  status: number;
  body: string;
  /** What the service speaks. */
  protocol: string | null;
}

export async function collaborationProxyFetch(asked: unknown, ask: AskService): Promise<CollaborationAnswer> {
  const request = validateCollaborationProxyRequest(asked);
  return within(REQUEST_MS, undefined, async (signal) => {
    const response = await passOn(ask, request, { [PROTOCOL_HEADER]: String(request.protocol) }, signal);
    const bytes = await readAtMost(LONGEST_ANSWER, response).catch((error) => {
      // Only going over the size limit gets the new message; other failures, such as a broken
      // connection, pass through unchanged.
      throw error instanceof RangeError ? new Error("Collaboration response is too large") : error;
    });
    // Any status comes back as it is, and `protocol` is null when the service sends no such
    // header.
    return {
      status: response.status,
      body: new TextDecoder().decode(bytes),
      protocol: response.headers.get(PROTOCOL_HEADER),
    };
  });
}
