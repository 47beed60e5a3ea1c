/*
 * Checks the attachments that come with a message and words them for their different readers.
 * `checkAttachments` takes an unknown value and either throws a message or returns it typed as
 * records, which the other functions expect. From the records come short chips for the transcript,
 * a label with pictures for each reference, a note at the end of the prompt and a title for a chat
 * without text. Nothing is stored here; each function works from its arguments alone.
 */
import {
  ATTACHMENT_LIMITS,
  type AttachmentChip,
  type AttachmentRecord,
  MEDIA_TYPES,
  MOTION_NOTES_LIMIT,
} from "@contracts/agent";
import type { ReferenceImages } from "../protocol/harness";
import { fieldsOf, idText, quoted } from "../protocol/texts";

/**
 * Typed as unknown so that `includes` accepts an unchecked value. `satisfies` refuses a word that
 * isn't a kind, but doesn't notice when a new kind is missing here.
 */
const KINDS: readonly unknown[] = ["image", "video", "media"] satisfies AttachmentRecord["kind"][];
const KIND_NAMES = { image: "photo", video: "video", media: "project media" };
/** Longer thumbnails would fill the stored transcript. */
const THUMB_LIMIT = 60_000;

/** Without line breaks. One pattern for the whole would take ten times as long, which 30 MB make felt. */
const isBase64 = (data: unknown): data is string => {
  // Takes off one or two equals signs at the very end; one anywhere else fails the test below.
  // Anything but a string, an empty string and a bare "==" all leave no digits and are refused.
  const digits = typeof data === "string" ? data.replace(/={1,2}$/, "") : "";
  return digits !== "" && !/[^A-Za-z0-9+/]/.test(digits);
};

/** Of the decoded data. */
const base64Bytes = (data: string): number =>
  Math.floor((data.length * 3) / 4) - (data.endsWith("==") ? 2 : data.endsWith("=") ? 1 : 0);

/**
 * Decimal megabytes for messages only: 25,165,824 bytes read as 25. The limit itself is compared
 * in bytes.
 */
const megabytes = (bytes: number) => Math.round(bytes / 1_000_000);

/** The attachments that a page sends with a message; throws what is wrong with them. */
export function checkAttachments(sent: unknown): AttachmentRecord[] {
  // A message without attachments is fine, whether the field is missing or null.
  if (sent === undefined || sent === null) return [];
  if (!Array.isArray(sent)) throw new Error("Attachments must be a list");
  const { perMessage, imagesPerMessage, bytesPerMessage } = ATTACHMENT_LIMITS;
  if (sent.length > perMessage) throw new Error(`At most ${perMessage} attachments a message`);
  const ids = new Set<unknown>();
  let pictures = 0;
  let bytes = 0;
  for (const attachment of sent) {
    const { id, name, kind, images, motion } = fieldsOf(attachment);
    // The set holds the ids seen so far, so the second of two equal ones is refused. The name is
    // checked after this, as the later messages quote it.
    if (typeof id !== "string" || !id || ids.has(id)) throw new Error("Each attachment needs its own id");
    ids.add(id);
    if (typeof name !== "string") throw new Error("An attachment has no name");
    if (!KINDS.includes(kind)) throw new Error(`"${name}": unknown kind`);
    if (!Array.isArray(images) || !images.length) throw new Error(`"${name}" has no pictures to show`);
    // Null counts as no notes, just like a missing field; an empty string is a note and passes.
    const hasNotes = motion !== undefined && motion !== null;
    if (hasNotes && (typeof motion !== "string" || motion.length > MOTION_NOTES_LIMIT)) {
      throw new Error(`"${name}": the motion notes are too long`);
    }
    for (const picture of images) {
      const { mediaType, data } = fieldsOf(picture);
      // `String` lets a missing or odd media type be looked up and fail like a wrong one.
      // `isBase64` also narrows `data` to a string for the size below.
      if (!MEDIA_TYPES.includes(String(mediaType)) || !isBase64(data))
        throw new Error(`"${name}": a picture is not a PNG or JPEG`);
      pictures++;
      // Both totals run over all attachments, because these limits are for the whole message. The
      // size is worked out from the length of the text, without decoding it.
      bytes += base64Bytes(data);
    }
  }
  if (pictures > imagesPerMessage) {
    throw new Error(`Too many pictures in one message (${pictures}; at most ${imagesPerMessage})`);
  }
  if (bytes > bytesPerMessage) {
    const most = megabytes(bytesPerMessage);
    throw new Error(`The attachments are too big together (${megabytes(bytes)} MB; at most ${most} MB)`);
  }
  // The same array that came in, not a copy.
  return sent;
}

/** What the transcript keeps of them. */
export const attachmentChips = (attachments: readonly AttachmentRecord[]): AttachmentChip[] =>
  attachments.map(({ id, name, kind, thumb, duration, mediaId }) => ({
    id,
    name,
    kind,
    thumb: typeof thumb === "string" && thumb.length < THUMB_LIMIT ? thumb : "",
    ...(duration !== undefined && { duration }),
    ...(mediaId && { mediaId }),
  }));

/**
 * At most one decimal: 2.04 becomes "2 s", 0.5 stays "0.5 s".
 */
const fmtSec = (seconds: number): string => `${Math.round(seconds * 10) / 10} s`;

/** Tells the agent what it is about to see, and how to use it in the project. */
export function referenceLabel(attachment: AttachmentRecord): string {
  const { id, name, kind, images, motion, duration, mediaId, width, height, fps } = attachment;
  // Left out unless both sides are known; a zero counts as unknown.
  const size = width && height ? `, ${width}×${height}` : "";
  // With a media id the attachment can be placed at once; without one the agent has to import it
  // by its attachment id first.
  const place = mediaId
    ? `It is already in the project's Media as media id ${quoted(mediaId)} — use that id to place it.`
    : `To use it in the project, call import_attachment with attachment_id ${quoted(id)} first.`;
  // A "video" is described as one even when its duration is unknown, but "media" needs a duration,
  // or it is taken for a still picture. Only videos get the motion notes and the list of times.
  if (kind !== "video" && !(kind === "media" && duration)) {
    return `Attachment ${idText(id)} — photo ${quoted(name)}${size}. ${place}`;
  }
  const length = duration ? `, ${fmtSec(duration)} long` : "";
  const rate = fps ? `, ${Math.round(fps)} fps` : "";
  // Compared with undefined, so that a frame at 0 reads "0 s" and not "?". The times stand in the
  // order of the pictures.
  const times = images.map(({ at }) => (at === undefined ? "?" : fmtSec(at))).join(", ");
  return [
    `Attachment ${idText(id)} — video ${quoted(name)}${size}${length}${rate}. ${place}`,
    ...(motion ? [motion] : []),
    `Overview: ${images.length} frames follow, at ${times}.`,
  ].join("\n");
}

/**
 * Keeps the order of the attachments, with each label beside the pictures that it describes.
 */
export const attachmentReferences = (attachments: readonly AttachmentRecord[]): ReferenceImages[] =>
  attachments.map((attachment) => ({ label: referenceLabel(attachment), images: attachment.images }));

export function withAttachmentNote(prompt: string, attachments: readonly AttachmentRecord[]): string {
  // Without attachments the prompt goes through untouched.
  if (!attachments.length) return prompt;
  const count = attachments.length === 1 ? "a reference" : `${attachments.length} references`;
  // Names come from outside, so they go through `quoted`: a line break in one shows as \n and
  // can't start a line of its own in the prompt.
  const list = attachments
    .map(({ id, name, kind }) => `${idText(id)} (${KIND_NAMES[kind]} ${quoted(name)})`)
    .join(", ");
  return `${prompt}\n\n[The user attached ${count}: ${list}. They follow as pictures.]`;
}

/** What a new chat is named after. */
export const titleText = (text: string, attachments: readonly AttachmentRecord[]): string =>
  text.trim() || attachments.map(({ name }) => name).join(", ");
