/*
 * Turns one stored row into an import plan, collecting what goes wrong as problems instead of
 * throwing. The mode decides who converts the template: the mockup converter, which also supplies
 * cards and background, or convertV1Template, which looks up a converter for the family. Frame,
 * overlays and audio are read the same way for both. One problems array runs through the steps,
 * and its order becomes the order of the plan's warnings.
 */
import { convertBackground } from "./background";
import { convertAudioEntries, convertManifestCards } from "./cards";
import { V1_FAMILY_CONVERTERS } from "./families";
import { convertCanvasRatio, remapFps } from "./frame";
import { convertMockupRow } from "./mockup-row";
import { resolveModeKey } from "./mode-key";
import { readOverlayEntries } from "./overlays";
import type {
  ImportProblem,
  ImportTemplate,
  ImportWarning,
  ResolvedModeKey,
  V1ImportPlan,
  V1TemplateRow,
} from "./record";
import { asJson, hasText, isObject, isText, objectOr } from "./values";

/**
 * Takes the source first, so that the result can be handed to map for a whole list of warnings.
 */
const problemOf =
  (source: ImportProblem["source"]) =>
  (warning: ImportWarning): ImportProblem => ({ source, warning });

const unresolved = (detail: string) => problemOf("row")({ kind: "unresolved-template", key: "mode", detail });

/** The template of a mode other than a mockup. */
export function convertV1Template(
  resolution: Exclude<ResolvedModeKey, { kind: "mockup" }>,
  settings: unknown,
  problems: ImportProblem[],
): ImportTemplate {
  if (resolution.kind === "blank") return { kind: "blank" };
  // A key that doesn't resolve gives no template but still a result, so the rest of the row is
  // read; base is there just for the reason that has one.
  if (resolution.kind === "unmapped") {
    const { reason, raw } = resolution;
    const detail =
      `the mode key “${raw}” does not resolve (${reason}); ` +
      "the row must not be imported onto a guessed template";
    problems.push(unresolved(detail));
    return {
      kind: "unresolved",
      reason,
      ...(resolution.reason === "unknown-base" && { base: resolution.base }),
    };
  }
  const { family, confidence } = resolution;
  const converter = V1_FAMILY_CONVERTERS.get(family);
  // Here the mode is understood and only the converter is missing, so family and confidence are
  // kept. The plan is still not importable.
  if (!converter) {
    const detail =
      `the family ${family} has no template converter yet; ` +
      "overlays, cards, background and audio were still converted";
    problems.push(unresolved(detail));
    return { kind: "unsupported-family", family, confidence };
  }
  const { params, warnings } = converter.convertFamilySettings(settings);
  problems.push(...warnings.map(problemOf("template")));
  return { kind: converter.kind, family, params };
}

const KINDS_WITHOUT_PICTURE: ReadonlySet<string> = new Set(["unsupported-family", "unresolved"]);

/** Whether something can be made of a template at all. */
export const isImportableV1Template = ({ kind }: ImportTemplate): boolean => !KINDS_WITHOUT_PICTURE.has(kind);

/** Reads a row into a plan. It never fails for what the row holds. */
export function readV1TemplateRow(row: V1TemplateRow): V1ImportPlan {
  // Shared by tell and convertV1Template, which pushes into it directly; moving a step below also
  // moves its warnings.
  const problems: ImportProblem[] = [];
  const tell = (source: ImportProblem["source"], warnings: readonly ImportWarning[]) =>
    problems.push(...warnings.map(problemOf(source)));

  if (!isObject(row.settings)) {
    const detail = `settings are not an object (${asJson(row.settings)}); nothing could be read`;
    tell("row", [{ kind: "bad-value", key: "settings", detail }]);
  }
  // From here on settings is an object, if need be an empty one, so the readers below fall back to
  // their defaults: a row with the text “settings” still gets a frame of 1080 × 1440 and 30 frames
  // a second.
  const settings = objectOr(row.settings);
  const { mode } = settings;
  if (!hasText(row.name)) {
    const detail = `expected a name, got ${asJson(row.name)}; called Untitled`;
    tell("row", [{ kind: "bad-value", key: "name", detail }]);
  }
  const canvas = convertCanvasRatio(settings);
  const rate = remapFps(settings.fps);
  tell("frame", [...canvas.warnings, ...rate.warnings]);

  // Only an absent mode skips the resolver and is told as a missing key. A stored null goes
  // through it and comes back unmapped, with “null” as its raw text.
  const resolution = mode === undefined ? null : resolveModeKey(mode);
  const mockup = resolution?.kind === "mockup" ? convertMockupRow(settings) : null;
  let template: ImportTemplate;
  if (mockup) {
    template = mockup.template;
    tell("template", mockup.warnings.template);
  } else if (resolution && resolution.kind !== "mockup") {
    template = convertV1Template(resolution, settings, problems);
  } else {
    template = { kind: "unresolved", reason: "unparseable" };
    problems.push(unresolved("the row carries no mode key"));
  }

  const overlays = readOverlayEntries(settings, canvas.frame);
  tell("overlays", overlays.warnings);

  const manifest = mockup ? null : convertManifestCards(settings);
  // With a mockup there is no manifest, so cards are the mockup's own or null. Otherwise they come
  // from the manifest, and null means that it yielded none.
  const cards = mockup?.cards ?? (manifest?.kind === "cards" ? manifest.cards : null);
  tell("cards", mockup?.warnings.cards ?? (manifest?.kind === "cards" ? manifest.warnings : []));

  const { background, warnings } = mockup
    ? { background: mockup.background, warnings: mockup.warnings.background }
    : convertBackground(settings);
  tell("background", warnings);

  // Both calls add to this list while the array below is built, so it can be told only afterwards.
  const audioWarnings: ImportWarning[] = [];
  const audio = [
    ...convertAudioEntries(settings.audio, "main", audioWarnings),
    ...convertAudioEntries(settings.mockupAudioTracks, "mockup", audioWarnings),
  ];
  tell("audio", audioWarnings);

  // The plan is complete even when importable is false. modeKey keeps the stored text as it was,
  // spaces included, and is null for a mode that isn't text.
  return {
    sourceId: row.id,
    name: hasText(row.name) ? row.name.trim() : "Untitled",
    modeKey: isText(mode) ? mode : null,
    resolution,
    template,
    frame: canvas.frame,
    fps: rate.fps,
    texts: overlays.texts,
    logos: overlays.logos,
    fonts: overlays.fonts,
    cards,
    background,
    audio,
    warnings: problems,
    importable: isImportableV1Template(template),
  };
}
