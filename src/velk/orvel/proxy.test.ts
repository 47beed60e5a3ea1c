/*
 * Tries the proxy's handlers against a service that is a plain function, with neither browser nor
 * network. `open` sets up one set of handlers and returns a function that makes pages on it, each
 * with its own id, so that a test can see what pages share and what is kept apart. The tests cover
 * what is asked and handed back, how requests end, and how large an answer may be.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { expect, it } from "vitest";
import { signalSource } from "../../ground";
import type { RequestHandler } from "../../main/main-bridge";
import type { AskService } from "../outgoing/outgoing";
import { type OrvelHttpAnswer, orvelProxyHandlers } from "./proxy";

/**
 * Padded to twelve digits to keep the shape of a UUID: 12 gives an id ending in 000000000012.
 */
const idOf = (number: number) => `0a1b2c3d-0000-4000-8000-${String(number).padStart(12, "0")}`;
const BOARDS = "/api/orvel/v1/boards";
const PICTURE = `/api/orvel/v1/media/${idOf(1)}/display?variant=feed`;
const BUSY = "Orvel is busy. Please try again.";
const UNAVAILABLE = "Orvel is unavailable. Please try again.";

function open(ask: AskService) {
  const handlers: Record<string, RequestHandler> = { ...orvelProxyHandlers(ask) };
  let lastId = 0;
  return () => {
    // Only `gone` is ever told; `other` is there to be subscribed to.
    const [gone, other] = [signalSource(), signalSource()];
    const view = {
      id: ++lastId,
      gone: false,
      onGone: gone.on,
      onProcessGone: other.on,
      onNewDocument: other.on,
      onMoved: signalSource<string>().on,
    };
    const call = async (channel: string, data: unknown) => handlers[channel]!(data, { view } as never);
    return {
      close: () => gone.tell(),
      cancel: (id: string) => call(MAIN_CHANNELS.ORVEL_CANCEL, { id }),
      fetch: (id = idOf(0), path = BOARDS, channel: string = MAIN_CHANNELS.ORVEL_FETCH) =>
        call(channel, { id, method: "GET", path, accessToken: "token" }) as Promise<OrvelHttpAnswer>,
    };
  };
}

it("asks in the person's name alone, and hands back whatever is answered", async () => {
  const asked: [string, RequestInit][] = [];
  const page = open(async (path, init) => {
    asked.push([path, init]);
    const headers = { "Content-Type": "Application/JSON; charset=utf-8", "x-orvel-viewer": "ada" };
    return new Response("{}", { status: 404, headers });
  })();
  expect(await page.fetch()).toEqual({
    status: 404,
    contentType: "application/json",
    viewerId: "ada",
    bytes: Buffer.from("{}"),
  });
  await page.fetch(idOf(1), PICTURE);
  // Compares just the fields named here, so the signal passed along doesn't matter.
  expect(asked).toMatchObject([
    [
      BOARDS,
      {
        headers: { Authorization: "Bearer token", Accept: "application/json" },
        credentials: "omit",
        redirect: "error",
      },
    ],
    [PICTURE, { headers: { Accept: "image/*" } }],
  ]);
});

it("ends what a page asked when the page takes it back or goes away, and nothing of others", async () => {
  const answers: (() => void)[] = [];
  const enter = open(
    (_, { signal }) =>
      new Promise((answer, fail) => {
        // The fake service fails with a bare event, which the proxy turns into its own message.
        signal!.addEventListener("abort", fail);
        answers.push(() => answer(new Response()));
      }),
  );
  const [page, other] = [enter(), enter()];
  const running = Array.from({ length: 12 }, (_, at) => page.fetch(idOf(at)));
  // Handled at once, so that no rejection is left unattended until the end.
  const ends = running.map((one) =>
    one.then(
      () => "answered",
      (error) => error.message,
    ),
  );
  await expect(page.fetch(idOf(12))).rejects.toThrow(BUSY);
  const others = other.fetch();
  // Refused with only one request running, because its id is already in use.
  await expect(other.fetch()).rejects.toThrow(BUSY);
  // The other page has no request with this id, so the first page's one runs on.
  await other.cancel(idOf(1));
  await page.cancel(idOf(0));
  expect(await ends[0]).toBe(UNAVAILABLE);
  // The same id is running for Orvel, and eleven requests are open there, but the platform's are
  // counted separately.
  const account = page
    .fetch(idOf(1), "/api/orvel/platform/v1/profile", MAIN_CHANNELS.ORVEL_PLATFORM_FETCH)
    .catch((error) => error.message);
  page.close();
  expect(await Promise.all([...ends, account])).toEqual(Array(13).fill(UNAVAILABLE));
  // The aborted ones have settled already, so this answers just the other page's request.
  for (const answer of answers) answer();
  expect((await others).status).toBe(200);
});

// The larger limit holds only for a picture that is answered well; a refusal gets the 2 MiB of
// JSON. Exactly the limit passes, one byte more fails.
it.each([
  ["a picture of 8 MiB", PICTURE, 200, 8 * 2 ** 20, true],
  ["a larger one", PICTURE, 200, 8 * 2 ** 20 + 1, false],
  ["a long refusal of a picture", PICTURE, 404, 2 * 2 ** 20 + 1, false],
  ["a list of 2 MiB", BOARDS, 200, 2 * 2 ** 20, true],
  ["a longer one", BOARDS, 200, 2 * 2 ** 20 + 1, false],
])("counts the bytes of %s while they come", async (_, path, status, size, isTaken) => {
  const page = open(async () => {
    let left = size;
    // Comes in pieces of up to 1 MiB with no length announced: 8 MiB and one byte make eight full
    // pieces and one of a single byte.
    const body = new ReadableStream<Uint8Array>({
      pull(stream) {
        const chunk = Math.min(left, 2 ** 20);
        left -= chunk;
        if (chunk) stream.enqueue(new Uint8Array(chunk));
        else stream.close();
      },
    });
    return new Response(body, { status });
  })();
  const answer = page.fetch(idOf(0), path);
  if (isTaken) expect((await answer).bytes).toHaveLength(size);
  else await expect(answer).rejects.toThrow(UNAVAILABLE);
});
