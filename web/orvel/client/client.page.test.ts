import { afterEach, expect, it, vi } from "vitest";
import { BoardUpdateError, createOrvelApiClient, createOrvelFetch, statusOf } from ".";
import { clearOrvelPrefetch, prefetchOrvelGrid } from "./prefetch";

const media = { id: "a", mediaType: "image", width: 1200, height: 800, aspectRatio: 1.5, title: "A" };
const answer = (body: unknown, status = 200, headers = {}) =>
  new Response(JSON.stringify(body), { status, headers });
// An early answer that one test leaves unused could otherwise be handed to the next.
afterEach(clearOrvelPrefetch);

it("asks for a search in one order", async () => {
  const asked: string[] = [];
  const client = createOrvelApiClient({
    fetch: async (address) => {
      asked.push(address);
      return answer({ items: [media] });
    },
  });
  const request = { query: "red car", color: "#a1b2c3", filters: { type: "video" } } as const;
  expect((await client.search(request)).items).toEqual([media]);
  // Compares the whole address, so the order of the parameters counts as well. The colour loses
  // its # and the space becomes a plus.
  expect(asked).toEqual(["/orvel/api/search?limit=120&q=red+car&color=a1b2c3&type=video"]);
});

it("renews a lapsed sign-in once for all, and repeats only what can be sent again", async () => {
  const sent: string[] = [];
  let isKnown = false;
  // The assignment also gives the result: true says that the renewal worked.
  const resynchronize = vi.fn(async () => (isKnown = true));
  const send = createOrvelFetch({
    fetch: async (address, init) => {
      sent.push(`${init?.method ?? "GET"} ${address}`);
      return answer({}, isKnown ? 200 : 401);
    },
    resynchronize,
  });
  expect((await Promise.all([send("/a"), send("/b")])).map(({ status }) => status)).toEqual([200, 200]);
  // Both requests get a 401 and are sent again, which makes four, while they share a single
  // renewal.
  expect([sent.length, resynchronize.mock.calls.length]).toEqual([4, 1]);
  isKnown = false;
  // A stream can be read only once, so this request can't be repeated: the count goes from 4 to 5
  // and the caller gets the 401.
  const stream = await send("/c", { method: "POST", body: new ReadableStream() });
  expect([stream.status, sent.length]).toEqual([401, 5]);
  // When the renewal fails, the 401 is returned as an answer rather than thrown.
  const refused = createOrvelFetch({ fetch: async () => answer({}, 401), resynchronize: async () => false });
  expect((await refused("/d")).status).toBe(401);
});

it("tells a name that is taken from all else that the service refuses", async () => {
  const refusing = (status: number, body: object) =>
    createOrvelApiClient({ fetch: async () => answer(body, status) })
      .editBoard("a", { name: "A" })
      .catch((error) => [error instanceof BoardUpdateError, statusOf(error), error.nameTaken]);
  // Both refusals are a 409, so only the code in the body can set nameTaken; without it the field
  // stays undefined.
  expect(await refusing(409, { error: "taken", code: "board_name_taken" })).toEqual([true, 409, true]);
  expect(await refusing(409, { error: "order_changed" })).toEqual([true, 409, undefined]);
});

it("uses an early answer once, and only for the person whom it names", async () => {
  const page = { items: [media], seed: 0.5, hasMore: false, nextCursor: null };
  // The ordinary answer has no items and the early one has one, so the length alone shows which of
  // them was used.
  const late = vi.fn(async () => answer({ ...page, items: [] }));
  const client = createOrvelApiClient({ fetch: late, identity: () => "ada" });
  const early = (viewer: string) => async () => answer(page, 200, { "x-orvel-viewer": viewer });
  prefetchOrvelGrid("ada", early("ada"));
  expect((await client.feed({})).items).toHaveLength(1);
  expect((await client.feed({})).items).toHaveLength(0);
  // Kept for ada, but its header names bo, so the client passes it over and asks anew.
  prefetchOrvelGrid("ada", early("bo"));
  expect((await client.feed({})).items).toHaveLength(0);
});

it("asks once for what is like a picture, until nobody waits any more", async () => {
  const signals: AbortSignal[] = [];
  // Each fetch replaces this, so it always answers the newest request.
  let tell = (_: Response) => {};
  const fetch = (_: string, init?: RequestInit) => {
    signals.push(init!.signal!);
    return new Promise<Response>((done, failed) => {
      tell = done;
      init!.signal!.addEventListener("abort", () => failed(init!.signal!.reason));
    });
  };
  const { related } = createOrvelApiClient({ fetch, identity: () => "ada" });
  const [one, two] = [new AbortController(), new AbortController()];
  const first = related("a", one.signal);
  const second = related("a", two.signal);
  // Ends the wait of the first caller only; the shared request goes on because the second still
  // wants it.
  one.abort();
  await expect(first).rejects.toThrow();
  tell(answer({ items: [media] }));
  expect([(await second).length, signals.length]).toEqual([1, 1]);
  const last = related("b", new AbortController().signal);
  const left = new AbortController();
  const alone = related("c", left.signal);
  left.abort();
  await expect(alone).rejects.toThrow();
  // In the order a, b, c: a was answered, b still has somebody waiting, and c lost its only
  // caller.
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, false, true]);
  // Nobody awaits this one, so a rejection that came later would otherwise be reported as
  // unhandled.
  last.catch(() => {});
});
