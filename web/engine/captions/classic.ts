import { findWordGroupIndexAt, groupManyCaptionWords, loadTranscriptWords } from "@engine/clips";
import type { AssetRecord, TranscriptWord } from "@engine/media/source";
import type { CaptionStyleDecoder } from "@engine/render/media";
import { layoutAndDrawText, loadCatalogFont } from "@engine/text";
import {
  appendChild,
  attachComponent,
  type CaptionType,
  createEntity,
  type EditorWorld,
  FontStyle,
  notePictureChange,
  PaintKind,
  parentOf,
  setComponent,
  TextAlign,
  TextBaseline,
  TextCase,
} from "@engine/world/core";
import { placeCaptionBox } from "./box";

const BOX = { width: 1000, height: 160, align: TextBaseline.MIDDLE };
const FONT = { fontFamily: "Urbanist", fontWeight: "600", fontSize: 62 };
const GROUP_SECONDS = 0.2;

/** Gives a caption its place and its look: white, with a soft shadow. Call it inside a transaction. */
export function applyClassicLook(world: EditorWorld, caption: number): void {
  placeCaptionBox(world, caption, BOX);
  const { Appearance, Blur, Color, Offset, Paint, Shadow, TextStyle } = world.components;
  setComponent(world, caption, TextStyle, {
    ...FONT,
    textAlign: TextAlign.CENTER,
    textBaseline: TextBaseline.MIDDLE,
    textCase: TextCase.LOWER,
    fontStyle: FontStyle.NORMAL,
    leading: 1,
  });
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  setComponent(world, fill, Color, 0xffffff);
  appendChild(world, fill, caption);
  const shadow = createEntity(world);
  attachComponent(world, shadow, Shadow);
  setComponent(world, shadow, Color, 0);
  setComponent(world, shadow, Appearance, { opacity: 1 });
  setComponent(world, shadow, Blur, 33);
  setComponent(world, shadow, Offset, { x: 0, y: 5 });
  appendChild(world, shadow, caption);
  loadCatalogFont(world, FONT.fontFamily, FontStyle.NORMAL, FONT.fontWeight).catch((error: unknown) => {
    console.warn(`[velk] font "${FONT.fontFamily}" could not be loaded`, error);
  });
}

/** Shows a word or two at a time, as they are spoken. */
export class ClassicCaptionStyle implements CaptionStyleDecoder {
  ready = false;
  readonly initialized: Promise<void>;
  private groups: TranscriptWord[][] = [];
  private found: { groups: TranscriptWord[][]; seconds: number; at: number } | null = null;

  constructor(
    readonly type: CaptionType,
    readonly asset: AssetRecord,
  ) {
    this.initialized = this.initialize();
  }

  private async initialize() {
    try {
      const cues = await loadTranscriptWords(this.asset);
      this.groups = await groupManyCaptionWords(cues, { duration: GROUP_SECONDS });
    } catch (error) {
      console.error(`The captions of ${this.asset.name} can't be read`, error);
    }
    this.ready = true;
    notePictureChange();
  }

  applyStyles(world: EditorWorld, caption: number): void {
    world.history.transaction("Caption style", () => applyClassicLook(world, caption));
  }

  /** The words belong to the moment, not to the document. */
  seekTo(world: EditorWorld, caption: number, seconds: number): void {
    // No time passes on the canvas itself: there the first words stand for all.
    const at = parentOf(world, caption) === null ? 0 : this.findGroup(seconds);
    const group = this.groups[at] ?? [];
    world.components.Computed.chars[caption] = group.map(({ text }) => text).join(" ");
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
  }
}
