import type { TemplateParams } from "@document/world/templates";

/**
 * A template of the first generation ("v1") as it is read from its row, before anything is written. Whatever can't be
 * read becomes a problem in its list, and a default takes its place.
 */
export interface V1ImportPlan {
  /** The row's id. */
  sourceId: string;
  name: string;
  /** As it is stored; null when it is no text. */
  modeKey: string | null;
  /** Null when the row has no mode at all. */
  resolution: ResolvedModeKey | null;
  template: ImportTemplate;
  frame: FrameSize;
  fps: number;
  texts: ImportText[];
  logos: ImportLogo[];
  /** The uploaded font files that its texts need. */
  fonts: ImportFontFile[];
  /** Null when the row lists none at all. */
  cards: ImportCard[] | null;
  background: ImportBackground;
  audio: ImportAudioTrack[];
  warnings: ImportProblem[];
  importable: boolean;
}

/** A row as the service stores it. Nothing is certain but its id. */
export interface V1TemplateRow {
  id: string;
  name?: unknown;
  settings?: unknown;
  user_id?: string;
  created_at?: string | null;
}

export interface FrameSize {
  width: number;
  height: number;
}

export type ImportWarningKind =
  | "anim-unsupported"
  | "bad-value"
  | "baked-path-divergence"
  | "bezier-from-master"
  | "custom-font"
  | "custom-font-unresolved"
  | "dropped-param"
  | "external-media"
  | "fade-background-approximated"
  | "fade-from-master"
  | "fps-remapped"
  | "gradient-unusable"
  | "inline-media"
  | "natural-size-deferred"
  | "shadowing-param"
  | "skipped-entry"
  | "skipped-waypoint"
  | "tour-from-session-state"
  | "tour-not-loop-closed"
  | "tour-replaced"
  | "unexpected-direction"
  | "unknown-manifest-version"
  | "unresolved-template"
  | "unsupported-device";

export interface ImportWarning {
  kind: ImportWarningKind;
  /** A sentence for people; no program reads it. */
  detail: string;
  /** The setting concerned. */
  key?: string;
  /** "text[2]" or "logo[0]". */
  overlay?: string;
  device?: string;
  from?: number;
  to?: number;
  /** On a dropped parameter that the first generation never read either: the picture is the same without it. */
  inert?: boolean;
}

export interface ImportProblem {
  source: "row" | "frame" | "template" | "overlays" | "cards" | "background" | "audio";
  warning: ImportWarning;
}

/** "proximity01_webgl_77e2a5ac" taken apart. */
export interface ModeKey {
  raw: string;
  base: string;
  webgl: boolean;
  variant: string | null;
}

/** How sure it is that a mode became this family. */
export type ModeConfidence = "documented" | "derived";

export type ResolvedModeKey =
  | { kind: "blank"; key: ModeKey }
  | { kind: "mockup"; family: "mockup01"; device: string; key: ModeKey }
  | { kind: "family"; family: string; confidence: ModeConfidence; note: string; key: ModeKey }
  | { kind: "unmapped"; reason: "unparseable"; raw: string }
  | { kind: "unmapped"; reason: "unknown-base"; raw: string; base: string };

export type ImportFamilyKind =
  | "book"
  | "cardflip"
  | "carousel"
  | "carousel3d"
  | "field"
  | "flicker"
  | "flip"
  | "frames"
  | "globe"
  | "gravity"
  | "grid"
  | "magazine"
  | "marquee"
  | "orbit"
  | "parallax"
  | "proximity"
  | "ring3d"
  | "scale"
  | "spin"
  | "spiral"
  | "stack"
  | "stories"
  | "tour"
  | "wheel"
  | "wipe";

export type ImportTemplate =
  | { kind: "blank" }
  | { kind: ImportFamilyKind; family: string; params: TemplateParams }
  | MockupTemplate
  | MockupReelTemplate
  | { kind: "unsupported-family"; family: string; confidence: ModeConfidence }
  | { kind: "unresolved"; reason: "unparseable" | "unknown-base"; base?: string };

export interface MockupTemplate {
  kind: "mockup";
  family: "mockup01";
  device: string;
  params: TemplateParams;
  /** The card that the row names for its screen. */
  screenAssetId: string | null;
}

/** Several devices one after another. */
export interface MockupReelTemplate {
  kind: "mockup-reel";
  family: "mockup01";
  /** How long the row's composition is, and how long all of the reel is. */
  compSec: number;
  lengthSec: number;
  shots: ImportReelShot[];
}

export interface ImportReelShot {
  index: number;
  device: string;
  params: TemplateParams;
  startSec: number;
  durationSec: number;
  /** The cards on its screen, by their `rowId`. */
  screenRowIds: string[];
  /** How far into its film the screen begins, because the shot before showed it, too. */
  screenOffsetSec: number;
  background: ImportBackground;
}

/** What a family's converter makes of a row's settings. `params` has exactly the keys of the family's defaults. */
export interface FamilyConversion {
  family: string;
  params: TemplateParams;
  warnings: ImportWarning[];
  /** The settings that an orbit began with. */
  mergeBase?: string;
}

/** Never fails: whatever the settings hold, they become parameters and problems. */
export type FamilyConverter = (settings: unknown) => FamilyConversion;

/** A file of the library that fills a slot of the template. */
export interface ImportCard {
  /** Its id in the library. */
  rowId: string;
  name: string | null;
  order: number;
  active: boolean;
  crop: ImportCrop | null;
  trim: ImportTrim | null;
  videoStartAtSec: number | null;
}

export interface ImportCrop {
  /** Where the crop lies: "t", "c" or "b", then "l", "c" or "r". */
  anchor: string;
  aspectRatio: string;
  scale: number;
  cropW: number | null;
  cropH: number | null;
  /** Percent of the crop's width and height. */
  offsetX: number;
  offsetY: number;
}

export interface ImportTrim {
  inSec: number;
  outSec: number;
}

/** Opacity and position are percents. */
export interface ImportGradientStop {
  color: string;
  opacity: number;
  position: number;
}

export type ImportBackground =
  | { kind: "solid"; color: string }
  | { kind: "linear"; angle: number; stops: ImportGradientStop[] }
  | { kind: "radial"; centerX: number; centerY: number; radiusPct: number; stops: ImportGradientStop[] }
  | ImportMediaBackground;

/** Its place, size and corners are percents. */
export interface ImportMediaBackground {
  kind: "media";
  media: "image" | "video";
  url: string;
  /** The path of its file in the library; null when it lies elsewhere. */
  key: string | null;
  name: string | null;
  fit: string;
  posX: number;
  posY: number;
  scale: number;
  backdropColor: string | null;
  radiusPct: number;
}

export interface ImportAudioTrack {
  rowId: string;
  /** The list that it stood in: mockups play that of their own only. */
  surface: "main" | "mockup";
  /** A factor. */
  volume: number;
  muted: boolean;
  offsetSec: number;
  trimStartSec: number;
  trimEndSec: number | null;
}

export interface ImportOverlay {
  id: string;
  /** Pixels of the frame, where its anchor lies. */
  x: number;
  y: number;
  /** "t", "m" or "b", then "l", "c" or "r". */
  anchor: string;
  placement: "front" | "middle" | "back";
  visible: boolean;
  opacity: number;
  anim: ImportOverlayAnimation;
}

export interface ImportOverlayAnimation {
  enter: string;
  exit: string;
  enterDurationSec: number;
  exitDurationSec: number;
  delaySec: number;
  /** Percent, in spite of its name. */
  staggerSec: number;
  holdSec: number | null;
  direction: string | null;
  basis: string | null;
  exitBasis: string | null;
  enterEasing: Readonly<Record<string, unknown>> | null;
  exitEasing: Readonly<Record<string, unknown>> | null;
}

export interface ImportText extends ImportOverlay {
  kind: "text";
  content: string;
  fontFamily: string;
  /** It isn't among the fonts that every template had. */
  customFont: boolean;
  fontWeight: number;
  fontSizePx: number;
  color: string;
  align: string;
  textCase: string;
  lineHeightPct: number;
  letterSpacingPx: number;
}

export interface ImportLogo extends ImportOverlay {
  kind: "logo";
  name: string;
  src: string;
  storageKey: string | null;
  /** In pixels, or as a factor of its picture's own width. */
  sizing: { mode: "width-px"; widthPx: number } | { mode: "natural"; scaleNat: number };
}

export interface ImportFontFile {
  family: string;
  weight: number;
  url: string;
}
