/*
 * Reduces a selection to one subject and turns that into what an export menu shows: either a
 * primary action with extra sources, or a reason for refusing. Members are first checked for
 * generation still under way, then sorted by number and kind; the menu state follows from the
 * subject's kind alone. The remaining functions choose between image and video for scenes, and
 * remember a scene's mode just where it differs from the default for that scene.
 */
import type { EditorWorld } from "@document/world/core";
import type { ExportMode, ExportPrefs } from "@export/settings";
import { type ExportMember, velkExportMembersOf } from "@export/stills";

/** What the selection can be exported as. */
export type ExportSubject =
  | { kind: "none" }
  | { kind: "generating"; count: number }
  | { kind: "scene"; eid: number }
  | { kind: "video" | "audio" | "still"; eid: number; hasAsset: boolean }
  | { kind: "scenes"; eids: number[] }
  | { kind: "stills"; eids: number[] }
  | { kind: "multiple"; count: number; of: ExportMember["kind"] }
  | { kind: "mixed"; count: number };

export function exportSubjectFrom(members: readonly ExportMember[]): ExportSubject {
  const [first] = members;
  if (!first) return { kind: "none" };
  // One unfinished member holds back the whole selection: with three members of which one is
  // generating, the result is "generating" with a count of 1.
  const generating = members.filter((member) => member.generating).length;
  if (generating) return { kind: "generating", count: generating };

  const { eid, hasAsset } = first;
  const isPicture = ({ kind }: ExportMember) => kind === "image" || kind === "other";
  if (members.length === 1) {
    if (first.kind === "scene") return { kind: "scene", eid };
    if (first.kind === "video" || first.kind === "audio") return { kind: first.kind, eid, hasAsset };
    return { kind: "still", eid, hasAsset };
  }
  // Sorted as numbers, since the default sort compares text and would put 10 before 9. The map has
  // already made a new array, so the caller's members keep their order.
  const eids = members.map((member) => member.eid).sort((a, b) => a - b);
  const isOneKind = members.every((member) => member.kind === first.kind);
  if (isOneKind && first.kind === "scene") return { kind: "scenes", eids };
  // Stands before the one-kind case, so that several images, or images together with "other"
  // members, become "stills". What is left for "multiple" is several videos or several audio
  // members.
  if (members.every(isPicture)) return { kind: "stills", eids };
  if (isOneKind) return { kind: "multiple", count: members.length, of: first.kind };
  return { kind: "mixed", count: members.length };
}

export const velkExportSubjectOf = (world: EditorWorld): ExportSubject =>
  exportSubjectFrom(velkExportMembersOf(world));

export interface ExportSource {
  action: "export-still" | "download-original";
  label: string;
}

export interface ExportMenuState {
  label: "Export";
  /** Null where there is nothing to export; `reason` says why. */
  primary: "settings" | null;
  sources: ExportSource[];
  reason?: string;
}

const ready = (...sources: ExportSource[]): ExportMenuState => ({
  label: "Export",
  primary: "settings",
  sources,
});
const refused = (reason: string): ExportMenuState => ({
  label: "Export",
  primary: null,
  sources: [],
  reason,
});

const picture = (label: string): ExportSource => ({ action: "export-still", label });
const ORIGINAL: ExportSource = { action: "download-original", label: "Original file" };
const NOUNS = { scene: "scene", video: "video", audio: "audio clip", image: "image", other: "object" };

export function exportMenuStateFor(subject: ExportSubject): ExportMenuState {
  switch (subject.kind) {
    case "none":
      return refused("Select a scene, an image or a video to export.");
    case "generating": {
      // A count of 1 gives "Still generating — nothing to export yet."; a count of 3 gives "Still
      // generating 3 items — nothing to export yet."
      const items = subject.count === 1 ? "" : ` ${subject.count} items`;
      return refused(`Still generating${items} — nothing to export yet.`);
    }
    case "still":
      return ready(picture("Rendered image"), ...(subject.hasAsset ? [ORIGINAL] : []));
    case "video":
      return ready(ORIGINAL, picture("Current frame as image"));
    case "audio":
      return ready(ORIGINAL);
    case "multiple": {
      const noun = `${NOUNS[subject.of]}${subject.count === 1 ? "" : "s"}`;
      return refused(`${subject.count} ${noun} selected — select one to export.`);
    }
    case "mixed":
      return refused(`${subject.count} different items selected — select one to export.`);
    default:
      // Scenes, single or several, and groups of stills end here: the settings are offered,
      // without further sources.
      return ready();
  }
}

export const defaultExportMode = (isStatic: boolean): ExportMode => (isStatic ? "image" : "video");

export const sceneExportMode = (stored: ExportMode | undefined, isStatic: boolean): ExportMode =>
  stored ?? defaultExportMode(isStatic);

/** Keeps the mode of a scene, if it is not the one that the scene has anyway. */
export function setSceneExportMode(
  prefs: ExportPrefs,
  key: string,
  mode: ExportMode,
  isStatic: boolean,
): ExportPrefs {
  // Copies the modes without this key, so that going back to the default removes the entry and the
  // given prefs stay unchanged. For a static scene "image" leaves no entry, while "video" is
  // stored.
  const { [key]: _, ...modes } = prefs.modes;
  if (mode !== defaultExportMode(isStatic)) modes[key] = mode;
  return { ...prefs, modes };
}

/**
 * The length is checked because every() is true for an empty list, which would otherwise give
 * "image".
 */
export const batchExportMode = (staticFlags: readonly boolean[]): ExportMode =>
  staticFlags.length > 0 && staticFlags.every(Boolean) ? "image" : "video";
