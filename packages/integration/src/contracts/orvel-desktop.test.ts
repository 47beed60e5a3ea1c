/*
 * Holds the desktop contract and the path helpers to their edge cases. Tables of addresses come
 * first, then the checks on identity and viewer, and last the library transfer, from its
 * announcement to its final packet. The cases mostly sit right at a limit, or differ from a valid
 * value in one respect, so that a failure points to one rule.
 */
import { expect, it } from "vitest";
import {
  createDesktopOrvelTransfer,
  desktopOrvelViewer,
  ORVEL_DESKTOP_CHUNK_BYTES,
  ORVEL_LIBRARY_MAX_BYTES,
  validDesktopOrvelIdentity,
  validDesktopOrvelMetadata,
} from "./orvel-desktop";
import {
  desktopOriginalPath,
  desktopSolidPath,
  isOrvelSolidDesktopDocument,
  isOrvelWebDocument,
  normalizeOrvelReturnPath,
  workspacePath,
} from "./orvel-paths";

// The two long paths mark the limit: "/orvel/" has 7 characters, so 2041 more make 2048, which
// passes, and one more falls back to "/orvel".
it.each([
  ["/orvel/boards/a?id=1#top", "/orvel/boards/a?id=1#top"],
  ["/orvel/a b", "/orvel/a%20b"],
  ["/orvelous", "/orvel"],
  ["//evil.example/orvel", "/orvel"],
  // Browsers leave out the line break, and read another host.
  ["/\n/evil.example/orvel", "/orvel"],
  ["/orvel/../studio", "/orvel"],
  ["/orvel?code=1", "/orvel"],
  ["/orvel#access_token=1", "/orvel"],
  [`/orvel/${"a".repeat(2041)}`, `/orvel/${"a".repeat(2041)}`],
  [`/orvel/${"a".repeat(2042)}`, "/orvel"],
  [null, "/orvel"],
])("leads back to %j as %s", (path, expected) => expect(normalizeOrvelReturnPath(path)).toBe(expected));

// The marker parameter goes and the rest of the query stays. Escapes are fine in the query but not
// in the path, which gives null.
it.each([
  ["/orvel/boards?velk-workspace=1&q=a", "/orvel/boards?q=a"],
  ["/orvel/boards?q=a%20b", "/orvel/boards?q=a%20b"],
  ["/orvel/api/boards", null],
  ["/orvel/login", null],
  ["/orvel/a%20b", null],
])("shows %s in the application as %s", (path, expected) => expect(workspacePath(path)).toBe(expected));

it("stands for the same place in the desktop application and on the web", () => {
  expect(
    ["/orvel/boards", "/orvel-solid-desktop?x=1", "/elsewhere", "/orvel-solid-desktop/api/x"].map(
      desktopSolidPath,
    ),
  ).toEqual([
    "/orvel-solid-desktop/boards",
    "/orvel-solid-desktop?x=1",
    "/orvel-solid-desktop",
    "/orvel-solid-desktop",
  ]);
  expect(desktopOriginalPath("/orvel-solid-desktop/feed#a")).toBe("/orvel/feed#a");
});

it("tells its own documents by their canonical address", () => {
  const origin = "http://ada.orvel.velk.localhost";
  // Gives the answers as a pair: desktop document first, web document second.
  const told = (path: string) => [
    isOrvelSolidDesktopDocument(origin + path, origin),
    isOrvelWebDocument(origin + path, origin),
  ];
  expect(told("/orvel-solid-desktop/boards?q=a")).toEqual([true, true]);
  expect(told("/orvel-solid-desktop?velk-workspace=1")).toEqual([false, false]);
  expect(told("/orvel/favicon.svg")).toEqual([false, true]);
  // Without a slash this lengthens the host name itself, so comparing only the start of the
  // address would let it through.
  expect(told(".evil.example/orvel")).toEqual([false, false]);
  // A URL's origin leaves out the user name, so equal origins aren't enough here.
  expect(isOrvelWebDocument("http://me@ada.orvel.velk.localhost/orvel", origin)).toBe(false);
});

const ada = "6f9619ff-8b86-4d11-b42d-00cf4fc964ff";

it("passes on whose page it is, and nothing that doesn't belong there", () => {
  const identity = (accessToken: string) => validDesktopOrvelIdentity({ userId: ada, accessToken });
  // The last token is one character over the limit of 16,384.
  expect([identity("a.b"), identity("a b"), identity(""), identity("a".repeat(16_385))]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  // The line break rules out the email, plain http the picture, as no `isTrusted` is passed, and
  // `more` isn't a field that gets copied.
  const told = { id: ada, displayName: "Ada", email: "a\nb", avatarUrl: "http://velk.example/a", more: 1 };
  expect(desktopOrvelViewer(told, ada)).toEqual({ id: ada, displayName: "Ada" });
  expect(desktopOrvelViewer({ ...told, id: "other" }, ada)).toEqual({ id: ada });
});

/**
 * One byte more than a chunk, so this file needs two packets.
 */
const file = { name: "a.png", type: "image/png", lastModified: 1, size: ORVEL_DESKTOP_CHUNK_BYTES + 1 };

// Twenty-one of these files stay far below the total size allowed, so only their number is
// refused. The pair further down adds up to one byte too many.
it.each([
  [[file], true],
  [[], false],
  [Array(21).fill(file), false],
  [[{ ...file, size: ORVEL_LIBRARY_MAX_BYTES }], true],
  [[file, { ...file, size: ORVEL_LIBRARY_MAX_BYTES - file.size + 1 }], false],
  [[{ ...file, name: "../a.png" }], false],
  [[{ ...file, name: "a\t.png" }], false],
  [[{ ...file, size: 0 }], false],
  [[{ ...file, type: "video/mp4" }], false],
])("judges announced files %#", (files, isValid) =>
  expect(validDesktopOrvelMetadata(files, "images")).toBe(isValid),
);

it("takes files in order and whole, and nothing after a wrong packet", () => {
  const bytes = (length: number) => new ArrayBuffer(length);
  const start = { kind: "start", sequence: 0, files: [file, { ...file, size: 1 }] };
  const first = { kind: "chunk", sequence: 1, file: 0, offset: 0, bytes: bytes(ORVEL_DESKTOP_CHUNK_BYTES) };
  const second = { ...first, sequence: 2, offset: ORVEL_DESKTOP_CHUNK_BYTES, bytes: bytes(1) };
  const last = { ...second, sequence: 3, file: 1, offset: 0 };
  const right = createDesktopOrvelTransfer("images");
  // `accept` can be handed over bare because it keeps its state in a closure and doesn't use
  // `this`.
  expect([start, first, second].map(right.accept)).toEqual([true, true, true]);
  // The first file is whole by now, but the second, of one byte, is still due.
  expect(right.complete()).toBe(false);
  expect([right.accept(last), right.complete()]).toEqual([true, true]);

  // All carry the sequence number that is due, so each is refused for its own fault. The oversized
  // chunk would even fit the file, which is exactly that long.
  const wrong: object[] = [
    { ...first, offset: 1 },
    { ...first, file: 1 },
    { ...first, bytes: bytes(0) },
    { ...first, bytes: bytes(ORVEL_DESKTOP_CHUNK_BYTES + 1) },
    { ...start, sequence: 1 },
  ];
  for (const packet of wrong) {
    const transfer = createDesktopOrvelTransfer("images");
    // `first` would be right after `start`; it is refused only because the packet before it
    // failed. Hence a new transfer for each case.
    expect([start, packet, first].map(transfer.accept)).toEqual([true, false, false]);
  }
});
