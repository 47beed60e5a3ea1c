import { ORVEL_UPLOAD_LIMITS, uploadTooLarge } from "@contracts/orvel";
import { type Blank, findNotes, type ReadBytes } from "../../notes";
import { describePicture, type PictureType, shrinkPicture } from "../../pictures";
import { refuse } from "../../server";
import { readFilm, refuseUnplayable } from "./film";
import { readLook } from "./look";

/** What the bytes of a file say of it, whatever its sender has said. */
export interface MediaFacts {
  kind: "image" | "video";
  type: string;
  width: number;
  height: number;
  colors: string[];
  blurhash: string;
  isAnimated: boolean;
  colorScript: { hex: string; t: number; weight: number }[];
  /** To be kept in place of what was sent. */
  bytes?: Buffer;
  /** What must be left out of it before others get it. */
  notes?: Blank[];
  /** Of a film. */
  poster?: Buffer;
  /** Whether it is a film that some browsers can't play, so that they need a copy. */
  needsCopy?: boolean;
}

const HEAD_BYTES = 256;
const MATROSKA = "1a45dfa3";
/** Camcorders write small packets, which all begin with the same letter. Pictures may have it there by chance. */
const PACKETS = /^(?!GIF8|RIFF|\xff\xd8\xff)(G.{187}G|.{4}G.{191}G)/s;
/** AVI, MPEG, WMV and FLV files: hardly anything writes them any more. */
const OLD_FILMS = /^(52494646.{8}41564920|000001ba|3026b275|464c56)/;
/** Every browser shows these, and nothing in them can run. Others are drawn once. */
const KEPT: readonly PictureType[] = ["image/jpeg", "image/png", "image/gif", "image/webp", "image/avif"];
const DRAWN_SIDE = 2400;
const COPY_QUALITY = 95;

async function readPicture(bytes: Buffer): Promise<MediaFacts> {
  const { type, isAnimated, hasNotes, ...facts } = await describePicture(bytes);
  const told = {
    kind: "image" as const,
    ...{ width: facts.width, height: facts.height, isAnimated, colorScript: [] },
    ...(await readLook(bytes, facts.colors)),
  };
  if (!KEPT.includes(type)) {
    const { width, height, ...drawn } = await shrinkPicture(bytes, DRAWN_SIDE, { type: "image/png" });
    return { ...told, ...drawn, width, height };
  }
  // Nobody looks for notes in what moves, so there may be some.
  if (!hasNotes && !isAnimated) return { ...told, type };
  // Strangers can have the whole file, and must not learn from it where somebody lives.
  const notes = await findNotes(bytes.length, async (start, end) => bytes.subarray(start, end)).catch(
    () => null,
  );
  if (notes) return { ...told, type, notes };
  const copyType = type === "image/jpeg" || type === "image/png" ? type : "image/webp";
  const longSide = Math.max(facts.width, facts.height);
  const copy = await shrinkPicture(bytes, longSide, { type: copyType, quality: COPY_QUALITY });
  return { ...told, type: copy.type, bytes: copy.bytes, isAnimated: false };
}

/**
 * Reads a file through `read`. One that is no picture or film which browsers show is refused in a sentence. It runs in a
 * process of its own.
 */
export async function readFacts(encoder: string, size: number, read: ReadBytes): Promise<MediaFacts> {
  const empty = () => refuse(415, "empty_file", { message: "This file is empty." });
  const head = size > 0 ? await read(0, Math.min(size, HEAD_BYTES)) : empty();
  const [box, brand] = [head.toString("latin1", 4, 8), head.toString("latin1", 8, 12)];
  const isPicture = box === "ftyp" && /^(avi[fs]|hei[cxms]|hev[cxms]|mif1|msf1)$/.test(brand);
  if (isPicture && !/avi[fs]/.test(head.toString("latin1", 8, 40))) {
    const message = "Not every browser shows HEIC pictures. Save it as JPEG, and add that.";
    refuse(415, "heic_picture", { message });
  }
  const digits = head.toString("hex");
  if (OLD_FILMS.test(digits)) refuseUnplayable();
  const isFilm =
    /^(ftyp|moov|mdat|wide|free|skip)$/.test(box) ||
    digits.startsWith(MATROSKA) ||
    PACKETS.test(head.toString("latin1"));
  if (isFilm && !isPicture) return readFilm(encoder, size, read);
  if (size > ORVEL_UPLOAD_LIMITS.pictureBytes) {
    refuse(413, "too_large", { message: uploadTooLarge("picture", ORVEL_UPLOAD_LIMITS.pictureBytes) });
  }
  return readPicture(await read(0, size));
}
