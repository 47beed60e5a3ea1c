import {
  findWordGroupIndexAt,
  groupManyCaptionWords,
  isSubtitleFile,
  loadTranscriptWords,
} from "@document/clips";
import type { AssetRecord, TranscriptWord } from "@document/sources";
import { restsBesideScenes } from "@document/time";
import {
  appendChild,
  attachComponent,
  CaptionType,
  ChildOf,
  createEntity,
  deleteEntity,
  type EditorWorld,
  FontStyle,
  hasComponent,
  noneOf,
  notePictureChange,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
  TextAlign,
  TextBaseline,
  TextCase,
} from "@document/world/core";
import {
  forgetTextAccent,
  layoutAndDrawText,
  loadCatalogFont,
  setTextAccent,
  type TextAccent,
} from "@picture/text";
import type { CaptionStyleDecoder } from "../shown";
import { type CaptionBox, placeCaptionBox } from "./box";
import {
  accentColor,
  type CaptionMoment,
  type CaptionPreset,
  captionColor,
  captionPresetOf,
} from "./presets";

const WHITE = 0xffffff;

/**
 * Gives a caption the place and look of its type; away from its `former` box it keeps its place. Call it inside a
 * transaction.
 */
export function applyCaptionLook(world: EditorWorld, caption: number, former?: CaptionBox): void {
  const { Appearance, Blur, Caption, Color, Offset, Paint, Shadow, TextStyle } = world.components;
  const { box, text, blendMode, shadow } = captionPresetOf(Caption.type[caption]);
  placeCaptionBox(world, caption, box, former);
  setComponent(world, caption, TextStyle, {
    textAlign: TextAlign.CENTER,
    textBaseline: TextBaseline.MIDDLE,
    textCase: TextCase.ORIGINAL,
    fontStyle: FontStyle.NORMAL,
    ...text,
  });
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  setComponent(world, fill, Color, WHITE);
  if (blendMode) setComponent(world, fill, Appearance, { blendMode });
  appendChild(world, fill, caption);
  if (shadow) {
    const cast = createEntity(world);
    attachComponent(world, cast, Shadow);
    setComponent(world, cast, Color, 0);
    setComponent(world, cast, Appearance, { opacity: 1 });
    setComponent(world, cast, Blur, shadow.blur);
    setComponent(world, cast, Offset, shadow.offset);
    appendChild(world, cast, caption);
  }
  const { fontFamily, fontWeight } = text;
  loadCatalogFont(world, fontFamily, FontStyle.NORMAL, fontWeight).catch((error: unknown) => {
    console.warn(`[velk] font "${fontFamily}" could not be loaded`, error);
  });
}

/** Restyles a caption, as one undo step. Its movement, masks and effects stay, and a place that somebody chose. */
export function setCaptionType(world: EditorWorld, caption: number, type: CaptionType): void {
  const { Caption, Deleted, Paint, Shadow, Stroke, TextRange, TextStyle } = world.components;
  const former = hasComponent(world, caption, TextStyle)
    ? captionPresetOf(Caption.type[caption]).box
    : undefined;
  world.history.transaction("Caption style", () => {
    for (const kind of [Paint, Stroke, Shadow, TextRange]) {
      for (const part of queryEntities(world, [kind, noneOf(Deleted), ChildOf(caption)]))
        deleteEntity(world, part);
    }
    setComponent(world, caption, Caption, { type, colors: [] });
    applyCaptionLook(world, caption, former);
  });
}

/** Colours one slot of a caption's type; the others keep theirs. */
export function setCaptionColor(world: EditorWorld, caption: number, slot: number, color: number): void {
  const { Caption } = world.components;
  const preset = captionPresetOf(Caption.type[caption]);
  const colors = preset.colors.map((_, at) =>
    at === slot ? color : captionColor(preset, Caption.colors[caption], at),
  );
  setComponent(world, caption, Caption, { colors });
}

/** Shows the words of an asset as they are spoken, in the way of a caption type. */
export class CaptionStyle implements CaptionStyleDecoder {
  ready = false;
  readonly initialized: Promise<void>;
  private readonly preset: CaptionPreset;
  private groups: TranscriptWord[][] = [];
  private found: { groups: TranscriptWord[][]; seconds: number; at: number } | null = null;
  private shownBy: { world: EditorWorld; caption: number } | null = null;

  constructor(
    readonly type: CaptionType,
    readonly asset: AssetRecord,
  ) {
    this.preset = captionPresetOf(type);
    this.initialized = this.initialize();
  }

  get words(): string {
    return this.groups.flatMap((words) => words.map(({ text }) => text)).join(" ");
  }

  private async initialize() {
    try {
      const cues = await loadTranscriptWords(this.asset);
      // The lines of a subtitle file were made to be read as they are.
      const areLines = this.type === CaptionType.WHISPER && isSubtitleFile(this.asset);
      this.groups = areLines
        ? cues.map(({ words }) => words)
        : await groupManyCaptionWords(cues, this.preset.limit);
    } catch (error) {
      console.error(`The captions of ${this.asset.name} can't be read`, error);
    }
    this.ready = true;
    notePictureChange();
  }

  applyStyles(world: EditorWorld, caption: number): void {
    world.history.transaction("Caption style", () => applyCaptionLook(world, caption));
  }

  /** The words belong to the moment, not to the document. */
  seekTo(world: EditorWorld, caption: number, seconds: number): void {
    // No time passes on the canvas itself: there the first words stand for all.
    const rests = parentOf(world, caption) === null || restsBesideScenes(world, caption);
    const at = rests ? 0 : this.findGroup(seconds);
    const words = this.groups[at];
    const moment = words ? this.preset.show(words, rests ? words.at(-1)!.end : seconds) : { text: "" };
    world.components.Computed.chars[caption] = moment.text;
    setTextAccent(world, caption, this.accentOf(world, caption, at, moment));
    this.shownBy = { world, caption };
  }

  private accentOf(
    world: EditorWorld,
    caption: number,
    at: number,
    { accent }: CaptionMoment,
  ): TextAccent | null {
    if (!accent || accent.end <= accent.start) return null;
    const { Caption, TextStyle } = world.components;
    const { preset } = this;
    const { fontWeight, scale } = preset.accent ?? {};
    const fontSize = (TextStyle.fontSize[caption] ?? preset.text.fontSize) * (scale ?? 1);
    return {
      ...accent,
      fontWeight,
      fontSize: scale && Math.round(fontSize),
      color: accentColor(preset, Caption.colors[caption], at, accent),
    };
  }

  /** Asked in every frame, also while the playhead rests: long files take a while to look through. */
  private findGroup(seconds: number): number {
    const { groups } = this;
    if (this.found?.groups !== groups || this.found.seconds !== seconds)
      this.found = { groups, seconds, at: findWordGroupIndexAt(groups, seconds) };
    return this.found.at;
  }

  draw(world: EditorWorld, caption: number): void {
    layoutAndDrawText(world, caption);
  }

  dispose(): void {
    this.groups = [];
    if (this.shownBy) forgetTextAccent(this.shownBy.world, this.shownBy.caption);
  }
}
