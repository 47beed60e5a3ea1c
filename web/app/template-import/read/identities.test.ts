/*
 * Holds the ids of imported projects to fixed values and checks how rows are numbered within them.
 * Stored projects are found again by these ids, so a failing literal means that the derivation has
 * changed, not that the literal is out of date.
 */
import { expect, test } from "vitest";
import {
  encodeSlots,
  folderKeyOf,
  groupImportChunks,
  importGroupName,
  lateIdentity,
  mixUuid,
  moreName,
  parseSlots,
  projectIdForSource,
  sourceGroupIdentity,
} from "./identities";

const NIL = "00000000-0000-0000-0000-000000000000";
/**
 * Mixed case on purpose: ids and keys must come out as for lower case.
 */
const FOLDER = "5A0B62C4-6c1e-4d0f-9a37-0f1d2b3c4d5e";
const USER = "0c9f6a1e-3b7d-4e52-8f10-a2b3c4d5e6f7";

test("ids that were stored once are found again", () => {
  // Each character stands for six bits: zeros pick the first of the alphabet, ones the last. 21 of
  // them cover 126 of the 128 bits.
  expect(projectIdForSource(NIL)).toBe("A".repeat(21));
  expect(projectIdForSource(NIL.replaceAll("0", "f"))).toBe("_".repeat(21));
  expect(projectIdForSource(` ${FOLDER} `)).toBe(projectIdForSource(FOLDER.toLowerCase()));
  expect(mixUuid(NIL, 1, 0)).toBe("060ac4f3-387b-2e06-5e46-689745c61357");
  expect(projectIdForSource(mixUuid(NIL, 1, 0))).toBe("BgrE8zh7LgZeRmiXRcYTV");
  expect(() => projectIdForSource("Ads")).toThrow('projectIdForSource: not a v1 animation uuid: "Ads"');
});

test("rows keep their places in the projects of a folder", () => {
  // Row 41 is place 1 of the third chunk, which holds rows 40 to 44.
  const entries = Array.from({ length: 45 }, (_, row) => ({ eligible: row === 41 ? null : row }));
  const chunks = groupImportChunks(FOLDER, entries, USER);
  expect(chunks.map(({ members }) => members.length)).toEqual([20, 20, 4]);
  expect(chunks[2]).toMatchObject({
    ...{ members: [40, 42, 43, 44], slots: [0, 2, 3, 4] },
    ...{ folderId: FOLDER, sourceKey: `folder:${FOLDER.toLowerCase()}:2` },
  });
  expect(importGroupName(chunks[0]!, " Ads ")).toBe("Ads");
  expect(importGroupName(chunks[1]!, " ")).toBe("Imported project 2");
  expect(folderKeyOf({ projectId: FOLDER })).toBe(FOLDER.toLowerCase());
  expect(folderKeyOf({ projectId: "Ads" })).toBe("");
  expect(() => groupImportChunks("Ads", entries, USER)).toThrow("not a uuid");
});

test("rows that come later get a project of their own", () => {
  const chunk = { ...sourceGroupIdentity("", 0, USER), chunk: 0 };
  const late = lateIdentity(chunk, "", USER, [19, 0]);
  expect(late.sourceKey).toBe(`late:drafts:${USER}:0:slots:0,19`);
  // Role 3 is that of late projects. Slots 19 and 0 set bits 19 and 0, and chunk 0 adds nothing to
  // the index.
  expect(late.projectId).toBe(projectIdForSource(mixUuid(USER, 3, 2 ** 19 + 1)));
  expect(moreName(importGroupName(chunk), 1)).toBe("Saved templates (more)");
  expect(moreName(importGroupName(chunk), 2)).toBe("Saved templates (more 2)");
  // Places run from 0 to 19.
  expect(() => lateIdentity(chunk, "", USER, [20])).toThrow("lateIdentity: bad slot 20");
});

test.each([
  ["slots:3,1", [1, 3]],
  ["slots:", []],
  ["slots:1,20", null],
  ["slots:1.5", null],
  ["slots:1,", null],
  [null, null],
])("the places in %j are read", (text, slots) => {
  // Compared as encoded text, which sorts the places; null passes through on both sides.
  expect(parseSlots(text) && encodeSlots(parseSlots(text)!)).toBe(slots && encodeSlots(slots));
});
