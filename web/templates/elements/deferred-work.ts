import { GENERATION_RATIOS, generatedSize } from "@contracts/generation";
import { generateSceneCaptions } from "@engine/captions/speech";
import { loadTranscriptWords, spokenSpan } from "@engine/clips";
import { checkShaderProgram } from "@engine/effects";
import { alignAudioClips } from "@engine/media/analysis";
import { mediaSourceOf } from "@engine/media/import";
import { type AssetRecord, readAssetFile } from "@engine/media/source";
import { sceneHasAudio } from "@engine/render/media";
import { loadFontWithTimeout } from "@engine/text/fonts";
import { getClipMediaDurationFrames } from "@engine/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  type EditorWorld,
  FontStyle,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  ScaleMode,
  sceneOf,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { assetOfSource, type GenerationCache, isAssetRef, type MediaReference } from "./generate";
import type { Props } from "./timing";
import { codeOf, textOf } from "./values";

const AUDIO_SIZE = { width: 500, height: 150 };

interface Task {
  eid: number;
  props: Props;
}
type MediaTask = Task & { source: MediaReference };

/** What the elements of a program wait for. Carried out once everything has been rendered. */
export class DeferredWork {
  private readonly media: MediaTask[] = [];
  /** What each layer is to show in the end: of two sources the earlier one may come later. */
  private readonly wanted = new Map<number, MediaReference>();
  private readonly aligned: (Task & { key: string })[] = [];
  private readonly images: Promise<void>[] = [];
  private readonly captions = new Map<number, Props>();
  private readonly cache: GenerationCache = new Map();
  private committed = false;

  /** `edit` changes the document in whatever step this belongs to. */
  constructor(
    private readonly world: EditorWorld,
    private readonly edit: (work: () => void) => Promise<void>,
  ) {}

  mount(eid: number, value: unknown, props: Props): void {
    const source = isAssetRef(value) ? value : textOf("src", value);
    this.wanted.set(eid, source);
    this.media.push({ eid, source, props });
    if (!this.committed) return;
    // The program goes on: only pictures of the layers wait for it.
    const mounting = this.mountAll().catch((error) =>
      console.error("[velk] a program could not show a file", error),
    );
    this.world.promises?.push(mounting);
  }

  /** Shows layers as such that wait for what is being made for them. */
  private markGenerating(tasks: readonly MediaTask[]): void {
    const { Generating, Size } = this.world.components;
    for (const { eid, source } of tasks) {
      if (!isAssetRef(source)) continue;
      attachComponent(this.world, eid, Generating, false);
      if (hasComponent(this.world, eid, Size)) continue;
      const ratio = GENERATION_RATIOS.find((one) => one === source.spec.aspectRatio) ?? "16:9";
      resizeEntity(this.world, eid, generatedSize(ratio));
    }
  }

  /** A picture within page content. */
  setImageSource(image: HTMLImageElement, source: unknown): void {
    const load = async () => {
      const asset = await assetOfSource(this.world, source, this.cache);
      image.src = URL.createObjectURL(await readAssetFile(asset));
      await image.decode();
    };
    this.waitFor(load().catch((error) => failWith(source, error)));
  }

  /** Finds out whether a fill's text can run. A program that goes on may have another one in each frame. */
  tryShader(code: unknown): void {
    if (!this.committed) this.waitFor(checkShaderProgram(String(code)));
  }

  /** Whoever commits hears of its failure. */
  private waitFor(loading: Promise<void>): void {
    loading.catch(() => {});
    this.images.push(loading);
  }

  loadFile(source: unknown): Promise<File> {
    const loading = assetOfSource(this.world, source, this.cache).then(readAssetFile);
    const ended = loading.then(
      () => {},
      () => {},
    );
    this.images.push(ended);
    this.world.promises?.push(ended);
    return loading;
  }

  sync(eid: number, key: unknown, props: Props): void {
    if (this.committed) throw new Error("`syncTo` cannot change after commit; re-mount instead");
    this.aligned.push({ eid, key: textOf("syncTo", key), props });
  }

  caption(eid: number, props: Props): void {
    if (this.committed) throw new Error("<Captions> cannot be created after commit; re-mount instead");
    this.captions.set(eid, { ...this.captions.get(eid), ...props });
  }

  /** Has all layers show their media, those too that the program makes when a file has come. */
  private async mountAll(): Promise<void> {
    while (this.media.length || this.images.length) {
      const tasks = this.media.splice(0);
      const made = tasks.filter(({ source }) => isAssetRef(source));
      const found = tasks.filter((task) => !made.includes(task));
      await allDone([...found.map((task) => this.mountSource(task)), ...this.images.splice(0)]);
      // Nothing is made for a program that lacks a file.
      if (made.length) await this.edit(() => this.markGenerating(made));
      await allDone(made.map((task) => this.mountSource(task)));
    }
  }

  async commit(): Promise<void> {
    await this.mountAll();
    for (const task of this.aligned) if (isLive(this.world, task.eid)) await this.align(task);
    for (const [eid, props] of this.captions) if (isLive(this.world, eid)) await this.addCaptions(eid, props);
    this.committed = true;
  }

  private async mountSource({ eid, source, props }: MediaTask): Promise<void> {
    const { world } = this;
    const { Generating } = world.components;
    try {
      const asset = await assetOfSource(world, source, this.cache);
      if (this.wanted.get(eid) === source) await this.showSource(eid, asset, props);
    } catch (error) {
      failWith(source, error);
    } finally {
      if (hasComponent(world, eid, Generating)) detachComponent(world, eid, Generating, false);
    }
  }

  private async showSource(eid: number, asset: AssetRecord, props: Props): Promise<void> {
    const { world } = this;
    const span = asset.type === "TRANSCRIPT" ? spokenSpan(await loadTranscriptWords(asset)) : null;
    await this.edit(() => {
      if (!isLive(world, eid)) return;
      const { AssetId, Name, Trim } = world.components;
      if (props.name === undefined) setComponent(world, eid, Name, asset.name);
      if (asset.type === "TRANSCRIPT" || asset.type === "AUDIO") setComponent(world, eid, AssetId, asset.id);
      if (asset.type === "AUDIO") resizeEntity(world, eid, { ...AUDIO_SIZE });
      if (span)
        setComponent(world, eid, Trim, {
          start: Math.round(span.start * world.frameRate),
          end: Math.round(span.end * world.frameRate),
        });
      if (asset.type === "IMAGE" || asset.type === "VIDEO") this.showPicture(eid, asset, props);
    });
  }

  /** In place of the picture that the layer has, else behind its paints. */
  private showPicture(eid: number, asset: AssetRecord, { objectFit }: Props): void {
    const { world } = this;
    const { AssetId, Cache, ItemIndex, Paint, ScaleMode: Mode, Size } = world.components;
    const others = Cache.fills[eid] ?? [];
    const before = others.find((fill) => Paint[fill] === PaintKind.IMAGE || Paint[fill] === PaintKind.VIDEO);
    const paint = before ?? createEntity(world);
    setComponent(world, paint, Paint, asset.type === "VIDEO" ? PaintKind.VIDEO : PaintKind.IMAGE);
    if (objectFit !== undefined) setComponent(world, paint, Mode, codeOf("objectFit", ScaleMode, objectFit));
    else if (before === undefined) setComponent(world, paint, Mode, ScaleMode.COVER);
    setComponent(world, paint, AssetId, asset.id);
    if (before !== undefined) return;
    appendChild(world, paint, eid);
    if (others.length)
      setComponent(world, paint, ItemIndex, Math.min(...others.map((fill) => ItemIndex[fill] ?? 0)) - 1);
    if (!hasComponent(world, eid, Size) && asset.width && asset.height)
      resizeEntity(world, eid, { width: asset.width, height: asset.height });
  }

  private async align({ eid, key, props }: Task & { key: string }): Promise<void> {
    const { world } = this;
    const { Computed, Delay, Deleted, Key, Trim } = world.components;
    const target = queryEntities(world, [Key, noneOf(Deleted)]).find(
      (one) => one !== eid && Key[one] === key,
    );
    if (target === undefined) throw new Error(`syncTo: no other element carries key "${key}"`);
    const heard = (asset: AssetRecord | null) =>
      asset?.type === "AUDIO" || asset?.type === "VIDEO" ? asset : null;
    const [own, other] = [heard(mediaSourceOf(world, eid)), heard(mediaSourceOf(world, target))];
    if (!own) throw new Error(`syncTo: node ${eid} has no audio or video source to align`);
    if (!other) throw new Error(`syncTo: target "${key}" has no audio or video source to align against`);
    const { offsetSeconds } = await alignAudioClips(own, other);
    const parent = parentOf(world, eid);
    const origin = parent === null ? 0 : (Computed.delay[parent] ?? 0);
    const delay = (Computed.delay[target] ?? 0) + Math.round(offsetSeconds * world.frameRate) - origin;
    const length = getClipMediaDurationFrames(world, eid) ?? Number.POSITIVE_INFINITY;
    const from = (Computed.start[target] ?? 0) - origin - delay;
    const to = (Computed.end[target] ?? 0) - origin - delay;
    const trimmed = hasComponent(world, eid, Trim);
    const start = props.sourceIn !== undefined && trimmed ? (Trim.start[eid] ?? 0) : Math.max(0, from);
    const end = props.sourceOut !== undefined && trimmed ? (Trim.end[eid] ?? to) : Math.min(length, to);
    if (end <= start) throw new Error(`syncTo: the aligned clip does not overlap the window of "${key}"`);
    await this.edit(() => {
      setComponent(world, eid, Delay, delay);
      setComponent(world, eid, Trim, { start, end });
    });
  }

  private async addCaptions(eid: number, props: Props): Promise<void> {
    const { world } = this;
    const { AssetId, Trim } = world.components;
    const isNamed = hasComponent(world, eid, AssetId) && AssetId[eid];
    if (isNamed && (props.seed === undefined || props.src !== undefined)) return;
    const scene = sceneOf(world, eid);
    if (scene === null || !sceneHasAudio(world, scene)) return;
    const seed = props.seed === undefined ? undefined : String(props.seed);
    const { asset, span } = await generateSceneCaptions(world, scene, undefined, seed);
    const [start, end] = [span.start, span.end].map((seconds) => Math.round(seconds * world.frameRate));
    await this.edit(() => {
      setComponent(world, eid, AssetId, asset.id);
      setComponent(world, eid, Trim, {
        ...(props.sourceIn === undefined && { start }),
        ...(props.sourceOut === undefined && props.end === undefined && { end }),
      });
    });
  }
}

/** Says which of a program's files it was. */
function failWith(source: unknown, error: unknown): never {
  if (typeof source !== "string") throw error;
  throw new Error(`${source}: ${(error as Error).message}`);
}

async function allDone(loads: readonly Promise<void>[]): Promise<void> {
  const ended = await Promise.allSettled(loads);
  const failures = ended.flatMap((load) => (load.status === "rejected" ? [load.reason as Error] : []));
  if (!failures.length) return;
  const reasons = failures.map(({ message }) => message).join("\n");
  throw new Error(`${failures.length} pipeline stage(s) failed:\n${reasons}`);
}

/** Texts are measured right only with their fonts at hand. */
export async function loadFontsOf(world: EditorWorld, eids: readonly number[]): Promise<void> {
  const { fontFamily, fontStyle, fontWeight } = world.components.TextStyle;
  await Promise.all(
    eids
      .filter((eid) => hasComponent(world, eid, world.components.TextStyle) && fontFamily[eid])
      .map((eid) =>
        loadFontWithTimeout(
          world,
          fontFamily[eid]!,
          fontWeight[eid] ?? "400",
          fontStyle[eid] === FontStyle.ITALIC,
        ),
      ),
  );
}
