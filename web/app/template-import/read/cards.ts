/*
 * Reads the lists of cards and audio tracks that a row stores, and keeps the entries that point to
 * a file of the library. Both lists go through one shared reader, which checks and labels entries
 * and hands the good ones to a callback for their fields. Bad entries, crops and trims don't stop
 * the import; they are dropped and told of in a warnings array that the helpers share and append
 * to.
 */
import type { ImportAudioTrack, ImportCard, ImportCrop, ImportTrim, ImportWarning } from "./record";
import { asJson, isNumber, isObject, isText, isUuid, numberOr, objectOr, textOr } from "./values";

/** The version in which rows list their cards. */
const CARD_MANIFEST_VERSION = 1;

/**
 * An absent crop gives null silently, anything else that is no object gives null with a warning.
 * Inside an object, single bad fields fall back without one, for example a scale of 0 or -2 to 1.
 */
export function convertCrop(value: unknown, label: string, warnings: ImportWarning[]): ImportCrop | null {
  if (value === undefined || value === null) return null;
  if (!isObject(value)) {
    const detail = `${label}: crop is not an object (${asJson(value)}); dropped`;
    warnings.push({ kind: "bad-value", detail });
    return null;
  }
  return {
    anchor: isText(value.anchor) ? value.anchor : "cc",
    aspectRatio: isText(value.aspectRatio) ? value.aspectRatio : "custom",
    scale: isNumber(value.scale) && value.scale > 0 ? value.scale : 1,
    cropW: numberOr(value.cropW, null),
    cropH: numberOr(value.cropH, null),
    offsetX: numberOr(value.offsetX, 0),
    offsetY: numberOr(value.offsetY, 0),
  };
}

function convertTrim(value: unknown, label: string, warnings: ImportWarning[]): ImportTrim | null {
  if (value === undefined || value === null) return null;
  const { in: inSec, out: outSec } = objectOr(value);
  const drop = (detail: string) => {
    warnings.push({ kind: "bad-value", detail: `${label}: ${detail}; dropped` });
    return null;
  };
  // A trim that is no object ends here as well, since it yields neither number. A half-filled one
  // such as { in: 2 } is dropped whole and not completed.
  if (!isNumber(inSec) || !isNumber(outSec)) {
    return drop(`trim is not {in, out} seconds (${asJson(value)})`);
  }
  // The end must be strictly later: in 2 and out 5 is kept, in 2 and out 2 is dropped, as nothing
  // would be left to play.
  return outSec > inSec ? { inSec, outSec } : drop(`trim out (${outSec}) is not after in (${inSec})`);
}

/** The entries of a list that name a file of the library; tells of the others. */
function readLibraryEntries<Entry>(
  list: readonly unknown[],
  { name, thing, warnings }: { name: string; thing: string; warnings: ImportWarning[] },
  read: (entry: Readonly<Record<string, unknown>>, rowId: string, label: string, order: number) => Entry,
): Entry[] {
  const entries: Entry[] = [];
  for (const [index, entry] of list.entries()) {
    const label = `${name}[${index}]`;
    const skip = (detail: string) => warnings.push({ kind: "skipped-entry", detail: `${label}: ${detail}` });
    // The label keeps the stored index, while the order counts the entries accepted so far. If the
    // second of three is bad, the third is labelled [2] yet gets order 1, so the orders have no
    // gaps.
    if (!isObject(entry)) skip(`not an object (${asJson(entry)})`);
    else if (isUuid(entry.rowId)) entries.push(read(entry, entry.rowId, label, entries.length));
    else skip(`rowId ${asJson(entry.rowId)} is not a library id — this ${thing} cannot be pulled`);
  }
  return entries;
}

export type ManifestCards =
  { kind: "no-manifest" } | { kind: "cards"; cards: ImportCard[]; warnings: ImportWarning[] };

export function convertManifestCards(settings: unknown): ManifestCards {
  const { manifest } = objectOr(settings);
  // An empty list of assets is still a manifest and gives no cards, which differs from having no
  // manifest.
  if (!isObject(manifest) || !Array.isArray(manifest.assets)) return { kind: "no-manifest" };
  const warnings: ImportWarning[] = [];
  // Another version is only warned about; its entries are still read by the same rules.
  if (manifest.v !== CARD_MANIFEST_VERSION) {
    const detail =
      `manifest.v is ${asJson(manifest.v)}, not ${CARD_MANIFEST_VERSION} — the shape may have moved; ` +
      "review before trusting this conversion";
    warnings.push({ kind: "unknown-manifest-version", detail });
  }
  // A card is active unless the row says exactly false, so a missing field leaves it active.
  const cards = readLibraryEntries(
    manifest.assets,
    { name: "manifest.assets", thing: "card", warnings },
    (entry, rowId, label, order): ImportCard => ({
      rowId,
      name: textOr(entry.name, null),
      order,
      active: entry.active !== false,
      crop: convertCrop(entry.crop, label, warnings),
      trim: convertTrim(entry.trim, label, warnings),
      videoStartAtSec: numberOr(entry.videoStartAt, null),
    }),
  );
  return { kind: "cards", cards, warnings };
}

export function convertAudioEntries(
  list: unknown,
  surface: ImportAudioTrack["surface"],
  warnings: ImportWarning[],
): ImportAudioTrack[] {
  const name = surface === "main" ? "audio" : "mockupAudioTracks";
  return readLibraryEntries(
    Array.isArray(list) ? list : [],
    { name, thing: "track", warnings },
    (entry, rowId): ImportAudioTrack => ({
      rowId,
      surface,
      volume: numberOr(entry.volume, 1),
      muted: entry.muted === true,
      offsetSec: numberOr(entry.offset, 0),
      trimStartSec: numberOr(entry.trimStart, 0),
      trimEndSec: numberOr(entry.trimEnd, null),
    }),
  );
}
