/*
 * Checks the collaboration proxy without a network. The table feeds the validator one broken
 * request at a time, and the other two tests run the whole fetch with a fake service in place of
 * the real one.
 */
import { expect, it, vi } from "vitest";
import { collaborationProxyFetch, validateCollaborationProxyRequest } from "./proxy";

/**
 * The last part has 21 characters, as the route demands; the case that turns `myT` into `myTT`
 * makes it 22.
 */
const PROJECT = "/api/collaboration/v1/projects/V1StGXR8_Z5jdHi6B-myT";
const PULL = `${PROJECT}/pull?documentVersion=1&documentHash=a&sinceRevision=0`;
/**
 * It has no `body` at all, since even an empty string is refused for a pull.
 */
const pull = { method: "GET", protocol: 1, accessToken: "token", path: PULL };
const push = { ...pull, method: "POST", path: `${PROJECT}/push`, body: "{}" };

// Checks run in a fixed order and the first failure throws, so each request has to pass all checks
// before the one it names. The long token shows that bytes count: 8193 times `é` is 16386 bytes,
// over the limit of 16384, though far fewer characters.
it.each<[string, object | null]>([
  ["Malformed collaboration request", null],
  ["Unsupported collaboration method", { ...pull, method: "PUT" }],
  ["Malformed collaboration protocol", { ...pull, protocol: 1000 }],
  ["Malformed collaboration access token", { ...pull, accessToken: "a\nb" }],
  ["Malformed collaboration access token", { ...pull, accessToken: "é".repeat(8193) }],
  ["Malformed collaboration path", { ...pull, path: "https://velk.example/" }],
  ["Collaboration origin is not allowed", { ...pull, path: `//velk.example${PULL}` }],
  ["Collaboration fragments are not allowed", { ...pull, path: `${PULL}#a` }],
  ["Collaboration route is not allowed", { ...pull, path: PULL.replace("myT", "myTT") }],
  ["Collaboration route is not allowed", { ...push, path: `${PROJECT}/presence` }],
  ["Collaboration route is not allowed", { ...push, path: `${PROJECT}/push/../../../x/push` }],
  ["Pull must be a bodyless GET", { ...pull, body: "" }],
  ["Malformed collaboration pull query", { ...pull, path: `${PULL}&limit=1&limit=2` }],
  ["Malformed collaboration pull query", { ...pull, path: `${PULL}&more=1` }],
  ["Incomplete collaboration pull query", { ...pull, path: PULL.replace("sinceRevision", "limit") }],
  ["Session, push and rotate must be queryless POSTs", { ...push, path: `${PROJECT}/push?a=1` }],
  ["Session, push and rotate must be queryless POSTs", { ...push, method: "GET" }],
  ["Malformed collaboration request body", { ...push, body: "" }],
  ["Malformed collaboration request body", { ...push, body: "x".repeat(2 ** 23 + 1) }],
])("says “%s”, case %#", (refusal, request) =>
  expect(() => validateCollaborationProxyRequest(request)).toThrow(RegExp(`^${refusal}$`)),
);

// A 404 from the service is an answer to hand back, not an error to throw.
it("passes requests and answers on", async () => {
  const asked: [string, RequestInit][] = [];
  const answer = await collaborationProxyFetch(push, async (path, init) => {
    asked.push([path, init]);
    return new Response("gone", { status: 404, headers: { "x-velk-collaboration-protocol": "3" } });
  });
  expect(answer).toEqual({ status: 404, body: "gone", protocol: "3" });
  const headers = { Authorization: "Bearer token", "X-Velk-Collaboration-Protocol": "1" };
  // Matches loosely, so further fields in the request's options don't fail the test.
  expect(asked).toMatchObject([[push.path, { method: "POST", body: "{}", redirect: "error", headers }]]);
});

it("reads no answer without an end", async () => {
  const cancel = vi.fn();
  // Gives 1 MiB at each pull and never closes: 16 pieces reach the limit of 16 MiB and the next
  // goes over it.
  const body = new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(2 ** 20)), cancel });
  const answer = collaborationProxyFetch(pull, async () => new Response(body));
  await expect(answer).rejects.toThrow("Collaboration response is too large");
  // The source has to be told to stop, or it would go on producing for nobody.
  expect(cancel).toHaveBeenCalled();
});
