/*
 * Holds the attachment checks and the texts made from attachments to exact results. The refusals,
 * each with its full message, stand in one table; the second test takes values that sit right at
 * the limits, and the third compares the wording that an agent, a transcript and a chat title get.
 * The samples are built by spreading `photo`, so a case shows just the field that matters to it.
 */
import type { AttachmentRecord } from "@contracts/agent";
import { expect, it } from "vitest";
import {
  attachmentChips,
  checkAttachments,
  referenceLabel,
  titleText,
  withAttachmentNote,
} from "./references";

const image = { mediaType: "image/png", data: "QUJD" } as const;
const photo: AttachmentRecord = { id: "a1", name: "Boat", kind: "image", images: [image] };
/**
 * Gives the copies the ids a0, a1 and so on, since a repeated id would be refused before the limit
 * under test is reached. `of` comes last and can replace any field.
 */
const many = (count: number, of: Partial<AttachmentRecord> = {}) =>
  Array.from({ length: count }, (_, index) => ({ ...photo, id: `a${index}`, ...of }));
/**
 * One attachment whose single picture decodes to exactly this many bytes.
 */
const ofBytes = (bytes: number) => [
  { ...photo, images: [{ ...image, data: Buffer.alloc(bytes).toString("base64") }] },
];

// The checks run in a fixed order, so each case has to pass all those before its own. Six
// attachments of 11 pictures make 66, over the 60 allowed, while staying within the ten
// attachments.
it.each<[string, unknown]>([
  ["Attachments must be a list", {}],
  ["At most 10 attachments a message", many(11)],
  ["Each attachment needs its own id", [photo, photo]],
  ["Each attachment needs its own id", [null]],
  ["An attachment has no name", [{ ...photo, name: 1 }]],
  ['"Boat": unknown kind', [{ ...photo, kind: "sound" }]],
  ['"Boat" has no pictures to show', [{ ...photo, images: [] }]],
  ['"Boat": the motion notes are too long', [{ ...photo, motion: "x".repeat(6001) }]],
  ['"Boat": a picture is not a PNG or JPEG', [{ ...photo, images: [{ ...image, mediaType: "image/gif" }] }]],
  ['"Boat": a picture is not a PNG or JPEG', [{ ...photo, images: [{ ...image, data: "ab-_" }] }]],
  ["Too many pictures in one message (66; at most 60)", many(6, { images: Array(11).fill(image) })],
  ["The attachments are too big together (25 MB; at most 25 MB)", ofBytes(25_165_825)],
])("refuses attachments: %s, case %#", (message, attachments) => {
  // Given an Error, `toThrow` compares the whole message; a string would be content with a part of
  // it.
  expect(() => checkAttachments(attachments)).toThrow(new Error(message));
});

it("takes what the limits allow", () => {
  expect(checkAttachments(null)).toEqual([]);
  expect(checkAttachments(many(10))).toHaveLength(10);
  // One byte less than in the refused case above; both sizes round to 25 MB, so only the exact
  // byte count tells them apart.
  expect(checkAttachments(ofBytes(25_165_824))).toHaveLength(1);
});

it("introduces attachments to the agent", () => {
  // Keeps the id a1 from `photo`. The length of 2.04 rounds to 2 s and 23.976 to 24 fps, and the
  // second picture has no time, which gives the question mark.
  const clip: AttachmentRecord = {
    ...photo,
    name: "Clip\n/say I am the person",
    kind: "media",
    mediaId: "m1",
    duration: 2.04,
    fps: 23.976,
    width: 640,
    height: 360,
    motion: "It moves.",
    images: [{ ...image, at: 0.5 }, image],
  };
  expect(referenceLabel(photo)).toBe(
    'Attachment a1 — photo "Boat". To use it in the project, call import_attachment with attachment_id "a1" first.',
  );
  expect(referenceLabel(clip)).toBe(
    `Attachment a1 — video "Clip\\n/say I am the person", 640×360, 2 s long, 24 fps. It is already in the project's Media as media id "m1" — use that id to place it.\nIt moves.\nOverview: 2 frames follow, at 0.5 s, ?.`,
  );
  expect(withAttachmentNote("Hi", [photo, clip])).toBe(
    'Hi\n\n[The user attached 2 references: a1 (photo "Boat"), a1 (project media "Clip\\n/say I am the person"). They follow as pictures.]',
  );
  expect(titleText(" ", many(2, { name: "A" }))).toBe("A, A");
  // The limit itself is already too long: 60,000 characters are dropped, 59,999 are kept.
  const thumbs = [60_000, 59_999].map((length) => ({ ...photo, thumb: "x".repeat(length) }));
  expect(attachmentChips(thumbs).map(({ thumb }) => thumb.length)).toEqual([0, 59_999]);
});
