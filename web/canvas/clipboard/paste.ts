import { placeWords } from "@canvas/tools/text";
import { zoomToFitRect } from "@document/camera";
import { boxAround, pasteEntities, pasteTarget } from "@document/clips";
import {
  type CopiedEntities,
  ENTITY_CLIPBOARD_MARKER,
  getCopiedEntities,
  placeInFirstScene,
} from "@document/commands";
import { type EditorWorld, stackingOrderOf } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { notices } from "@ground/page";
import { saveScriptAsset } from "@picture/media/import";
import { nanoid } from "nanoid";
import { isDesignClipboard } from "./design/recognise";
import { loadPastedFonts } from "./fonts";
import { createPasteContext, resolvePastedAsset } from "./media";
import { type ParsedPayload, parsePortablePayload } from "./parse";
import { mapTexts } from "./payload";
import { lastCopy, readSystemClipboard } from "./system";

const NAMES_SHOWN = 3;
const LONGEST_WORDS = 100_000;

function tellOfLostMedia(names: readonly string[]): void {
  const isOne = names.length === 1;
  const shown = names.slice(0, NAMES_SHOWN).join(", ") + (names.length > NAMES_SHOWN ? "…" : "");
  notices.warning(
    isOne ? "Couldn’t copy 1 media file" : `Couldn’t copy ${names.length} media files`,
    `${shown} ${isOne ? "isn’t" : "aren’t"} synced to your library yet. Open the original project online, then paste again.`,
  );
}

/** Gives a template's row a program of this project, where the copy says what it shows. */
async function mountTemplate(world: EditorWorld, row: EntityRow, header: unknown): Promise<EntityRow> {
  const program = typeof row.Key === "string" ? templates.writeProgram(header, row.Key) : null;
  if (program === null) return row;
  const { id: scriptAssetId } = await saveScriptAsset(world, program);
  return { ...row, MountScript: { mountId: nanoid(), scriptAssetId } };
}

/** Brings over what the layers need, and then pastes them as one undo step. */
export async function applyPortablePayload(world: EditorWorld, payload: ParsedPayload): Promise<void> {
  const { assets, entries, sourceProjectId } = payload;
  const target = pasteTarget(
    world,
    entries.map((entry) => ({ ...entry, projectId: sourceProjectId })),
  );
  const hashes = new Set([...world.assets.values()].map(({ hash }) => hash));
  if (assets.some(({ hash }) => !hashes.has(hash))) notices.info("Copying media into this project…");
  const context = createPasteContext(payload);
  const ids = new Map<string, string>();
  const lost = [...payload.lostTemplates];
  const resolve = async (entry: (typeof assets)[number]) => {
    const id = await resolvePastedAsset(world, payload, entry, context).catch((error: unknown) => {
      console.warn("[velk] portable paste: a file could not be taken over", entry.name, error);
      return null;
    });
    if (id === null) lost.push(entry.name);
    else ids.set(entry.id, id);
  };
  await Promise.all([loadPastedFonts(world, payload), ...assets.map(resolve)]);
  const toOwn = <T>(value: T) => mapTexts(value, (text) => ids.get(text) ?? text);
  const copied: CopiedEntities[] = [];
  for (const { root, records, shown } of entries) {
    const rows = await Promise.all(
      toOwn(records).map((row) => mountTemplate(world, row, toOwn(payload.headers[row.eid]))),
    );
    copied.push({ projectId: sourceProjectId, root, records: rows, ...(shown && { shown }) });
  }
  await world.history.whenFree();
  const isFirst = stackingOrderOf(world, null).length === 0;
  pasteEntities(world, copied, target);
  const all = isFirst ? stackingOrderOf(world, null) : [];
  // Frames are larger than the view that a new project begins with: only a piece of one would be seen.
  if (all.length) zoomToFitRect(world, boxAround(world, all));
  if (lost.length) tellOfLostMedia(lost);
}

/** Office programs write a soft line break in ways of their own. */
export const withPlainLines = (text: string): string => text.replace(/\r\n?|[\v\f\u0085\u2028\u2029]/g, "\n");

const isWords = (text: string | null): text is string =>
  !!text?.trim() && !text.startsWith(ENTITY_CLIPBOARD_MARKER);

/** The copy that a paste means, when it is not the one that this page made in this project. */
function chooseCopy(world: EditorWorld, text: string | null): ParsedPayload | null {
  const { components, projectId } = world;
  const theirs = text === null ? null : parsePortablePayload(text, components);
  const own = lastCopy();
  if (theirs && theirs.nonce !== own?.nonce && theirs.copiedAt >= (own?.copiedAt ?? 0)) return theirs;
  // A copy of this page would have taken the place of words.
  if (isWords(text) || !own || own.sourceProjectId === projectId) return null;
  return parsePortablePayload(own.text, components);
}

/** Pastes what other projects and design tools put on the system's clipboard. Whether there was such a thing. */
export async function pasteFromSystemClipboard(world: EditorWorld): Promise<boolean> {
  const { html, text, refused } = await readSystemClipboard();
  if (isDesignClipboard(html)) {
    const { pasteDesignClipboard } = await import("./design");
    await pasteDesignClipboard(world, html);
    return true;
  }
  let payload: ParsedPayload | null;
  try {
    payload = chooseCopy(world, text);
  } catch (error) {
    console.warn("[velk] portable paste: damaged", error);
    notices.error("Couldn’t paste", "The copied layers are damaged. Copy them again.");
    return true;
  }
  if (!payload) {
    if (isWords(text)) {
      if (text.length > LONGEST_WORDS)
        notices.error("Couldn’t paste", "That is too much text for one layer.");
      else {
        await world.history.whenFree();
        await placeInFirstScene(world, () => placeWords(world, withPlainLines(text).trim()));
      }
      return true;
    }
    if (!refused || getCopiedEntities().length) return false;
    notices.info("Couldn’t read the clipboard", "Allow this page to see it, then paste again.");
    return true;
  }
  await applyPortablePayload(world, payload);
  return true;
}

/**
 * Pastes what was copied elsewhere after the keyframes or easing of this page, whose copy would have left nothing but
 * the marker there. Whether there was such a thing.
 */
export async function pasteNewerCopy(world: EditorWorld): Promise<boolean> {
  const { html, text } = await readSystemClipboard();
  const isNewer =
    isDesignClipboard(html) || (text !== lastCopy()?.text && text?.startsWith(`${ENTITY_CLIPBOARD_MARKER}{`));
  return isNewer ? pasteFromSystemClipboard(world) : false;
}
