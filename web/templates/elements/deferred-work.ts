import { loadTranscriptWords, spokenSpan } from "@document/clips";
import { loadFontWithTimeout } from "@document/fonts";
import { readAssetFile } from "@document/sources";
import {
  detachComponent,
  type EditorWorld,
  FontStyle,
  hasComponent,
  isLive,
  setComponent,
} from "@document/world/core";
import { checkShaderProgram } from "@picture/effects";
import { alignWith, writeCaptions } from "./by-sound";
import { assetOfSource, type GenerationCache, isAssetRef, type MediaReference } from "./generate";
import { markGenerating, showAsset } from "./show-asset";
import type { Props } from "./timing";
import { textOf } from "./values";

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
  /** What pictures within page content show, and how often they were given something else. */
  private readonly pictures = new Map<HTMLImageElement, { url: string; changes: number }>();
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

  /** A picture within page content. */
  setImageSource(image: HTMLImageElement, source: unknown): void {
    const picture = this.pictures.get(image) ?? { url: "", changes: 0 };
    this.pictures.set(image, picture);
    const change = ++picture.changes;
    const load = async () => {
      const file = await readAssetFile(await assetOfSource(this.world, source, this.cache));
      if (change !== picture.changes) return;
      const before = picture.url;
      picture.url = URL.createObjectURL(file);
      image.src = picture.url;
      await image.decode().finally(() => URL.revokeObjectURL(before));
    };
    // What it was to show before may fail.
    const loading = load().catch((error) => change === picture.changes && failWith(source, error));
    this.waitFor(loading.then(() => {}));
  }

  /** Gives back the pictures within page content, those too that are still on their way. */
  release(): void {
    for (const picture of this.pictures.values()) {
      picture.changes++;
      URL.revokeObjectURL(picture.url);
    }
    this.pictures.clear();
  }

  /** Finds out whether a fill's text can run. A program that goes on may have another one in each frame. */
  tryShader(code: unknown): void {
    if (!this.committed) this.waitFor(checkShaderProgram(String(code)));
  }

  /** Whoever commits hears of its failure. Afterwards only pictures of the layers wait for it. */
  private waitFor(loading: Promise<void>): void {
    const ended = loading.catch((error) => {
      if (this.committed) console.error("[velk] a program could not show a file", error);
    });
    if (this.committed) this.world.promises?.push(ended);
    else this.images.push(loading);
  }

  loadFile(source: unknown): Promise<File> {
    const loading = assetOfSource(this.world, source, this.cache).then(readAssetFile);
    const ended = loading.then(
      () => {},
      () => {},
    );
    if (!this.committed) this.images.push(ended);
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
      const found = tasks.filter(({ source }) => !isAssetRef(source));
      const loads = [...found.map((task) => this.mountSource(task)), ...this.images.splice(0)];
      assertPipelineStages(await Promise.allSettled(loads));
      // Nothing is made for a program that lacks a file.
      const made = tasks.filter(({ source }) => isAssetRef(source));
      if (!made.length) continue;
      await this.edit(() => {
        for (const { eid, source } of made)
          if (isAssetRef(source)) markGenerating(this.world, eid, source.spec);
      });
      assertPipelineStages(await Promise.allSettled(made.map((task) => this.mountSource(task))));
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
      if (this.wanted.get(eid) !== source) return;
      const spoken = asset.type === "TRANSCRIPT" ? spokenSpan(await loadTranscriptWords(asset)) : null;
      await this.edit(() => {
        if (isLive(world, eid)) showAsset(world, eid, asset, props, spoken);
      });
    } catch (error) {
      failWith(source, error);
    } finally {
      if (hasComponent(world, eid, Generating)) detachComponent(world, eid, Generating, false);
    }
  }

  private async align({ eid, key, props }: Task & { key: string }): Promise<void> {
    const { world } = this;
    const { delay, trim } = await alignWith(world, eid, key, props);
    await this.edit(() => {
      setComponent(world, eid, world.components.Delay, delay);
      setComponent(world, eid, world.components.Trim, trim);
    });
  }

  private async addCaptions(eid: number, props: Props): Promise<void> {
    const { world } = this;
    const captions = await writeCaptions(world, eid, props);
    if (!captions) return;
    await this.edit(() => {
      setComponent(world, eid, world.components.AssetId, captions.assetId);
      setComponent(world, eid, world.components.Trim, captions.trim);
    });
  }
}

/** Says which of a program's files it was. */
function failWith(source: unknown, error: unknown): never {
  if (typeof source !== "string") throw error;
  throw new Error(`${source}: ${(error as Error).message}`);
}

function assertPipelineStages(stages: readonly PromiseSettledResult<void>[]): void {
  const failures = stages.flatMap((stage) => (stage.status === "rejected" ? [stage.reason as Error] : []));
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
