import { OfflineScene } from "@canvas/offline";
import { updateEndAnchors } from "@document/clips";
import { loadFontWithTimeout } from "@document/fonts";
import { attachComponent, detachComponent, type EditorWorld, hasComponent } from "@document/world/core";
import { createLayerCanvas } from "@ground/page";
import { animatedAmong } from "../assistant/tools/layers/update-layer";
import { runAiTransaction } from "../assistant/tools/methods/transaction";
import type { ToolCall } from "../assistant/tools/protocol/call";
import type { Tool } from "../assistant/tools/protocol/tool";
import type { Call } from "./finding";
import { createStills } from "./stills";

/** How a frame looks at a moment. */
export interface Picture {
  /** Red, green, blue and alpha of each pixel. */
  data: Uint8ClampedArray;
  width: number;
  height: number;
  /** Pixels per unit of the frame. */
  scale: number;
}

/** A copy of a frame, to look at and to try things on. Nobody sees it, and the project stays as it is. */
export interface Trial {
  readonly world: EditorWorld;
  readonly frame: number;
  /** Letters of this size are the smallest that matter. */
  sharpenFor(size: number): void;
  look(moment: number, without?: Iterable<number>): Promise<Picture>;
  /** Makes a call; throws what the tool refuses. */
  make(call: Call): Promise<void>;
  /** What is made from here on is kept or taken back. */
  begin(): void;
  end(isKept: boolean): void;
  /** The same calls for the project's own layers. */
  forProject(call: Call): Call;
  idInProject(eid: number): number;
  dispose(): void;
}

/** More pixels than this would cost more time than they tell. */
const MOST_PIXELS = 900_000;
/** Pixels in which letters of the smallest size are still told apart. */
const READABLE = 22;

const callOn = (world: EditorWorld): ToolCall => ({
  isFromChat: false,
  steps: [],
  witness: { made: () => [], tell: () => ({}) },
  isEdit: true,
  whenWritable: async () => {},
  edit: async (label, work) => runAiTransaction(world, label, work),
  together: (_label, work) => work(),
  loadFont: (family, weight, italic) => loadFontWithTimeout(world, family, weight, italic),
  adopt: (_label, work) => work(),
});

/** Tools that change more than where layers are and how they are set: pictures have to be made ready again. */
const REPAINTING = new Set(["recolor", "edit_records", "add_effect"]);

/** Arguments that name layers. */
const IDS = new Set(["layer_id", "layer_ids", "frame_id", "eid"]);

function withIds(args: object, idOf: (eid: number) => number): Record<string, unknown> {
  const own = Object.entries(args).map(([key, value]) => {
    if (IDS.has(key)) return [key, Array.isArray(value) ? value.map(idOf) : idOf(Number(value))];
    return [key, key === "ops" ? value.map((op: object) => withIds(op, idOf)) : value];
  });
  return Object.fromEntries(own);
}

export async function openTrial(source: EditorWorld, frame: number, tools: readonly Tool[]): Promise<Trial> {
  const [width, height] = [
    source.components.Computed.width[frame]!,
    source.components.Computed.height[frame]!,
  ];
  const scene = await OfflineScene.open(source, {
    entity: frame,
    mode: "offline-video",
    still: true,
    readable: true,
    audio: new OfflineAudioContext(2, 1, 48_000),
    canvas: createLayerCanvas(2, 2),
  });
  const { world, root } = scene;
  const { Hidden } = world.components;
  const call = callOn(world);
  const sources = new Map([...scene.copies].map(([own, copy]) => [copy, own]));
  const idInProject = (eid: number) => sources.get(eid) ?? eid;
  const pictures = new Map<string, Picture>();
  let scale = 0;
  let moment: number | null = null;
  let isLaidOut = false;
  let isRepainted = false;
  const stills = createStills(world, () => moment);

  /** Whatever was changed may look different now. */
  function forget(): void {
    pictures.clear();
    isLaidOut = false;
    if (!isRepainted) return;
    stills.forget();
    moment = null;
  }

  function sharpenFor(size: number): void {
    const most = Math.sqrt(MOST_PIXELS / (width * height));
    const wanted = Math.min(most, Math.max(Math.min(1, 540 / Math.min(width, height)), READABLE / size));
    if (Math.abs(wanted - scale) < 0.01) return;
    scale = wanted;
    scene.frame(0, 0, scale);
    scene.canvas.width = Math.max(1, Math.round(width * scale));
    scene.canvas.height = Math.max(1, Math.round(height * scale));
    forget();
  }
  sharpenFor(Infinity);
  updateEndAnchors(world);
  // It never ends, so that nothing becomes a step that somebody could hear of.
  world.history.startTransaction("trial");

  return {
    world,
    frame: root,
    sharpenFor,
    idInProject,
    async look(time, without = []) {
      const left = [...without].sort((a, b) => a - b);
      const key = `${time} ${left}`;
      const known = pictures.get(key);
      if (known) return known;
      if (moment !== time) {
        moment = time;
        stills.watch();
        await scene.step(time / world.frameRate);
      } else if (!isLaidOut) scene.lay(time / world.frameRate);
      isLaidOut = true;
      stills.watch();
      const shown = left.filter((eid) => !hasComponent(world, eid, Hidden));
      world.history.untrack(() => {
        for (const eid of shown) attachComponent(world, eid, Hidden);
      });
      try {
        scene.draw(false);
        while (await scene.sharpen()) {
          stills.forget();
          scene.draw(false);
        }
      } finally {
        world.history.untrack(() => {
          for (const eid of shown) detachComponent(world, eid, Hidden);
        });
      }
      const { width: w, height: h } = scene.canvas;
      const { data } = scene.context.getImageData(0, 0, w, h);
      const picture = { data, width: w, height: h, scale };
      pictures.set(key, picture);
      return picture;
    },
    async make([name, args]) {
      const tool = tools.find((one) => one.name === name);
      if (!tool) throw new Error(`${name} can't be tried`);
      if (name === "update_layer" && animatedAmong(world, Number(args.layer_id), args).length)
        throw new Error("This would be a keyframe where the person's playhead stands");
      isRepainted ||= REPAINTING.has(name);
      forget();
      const { isError } = await tool.run(world, args, call);
      if (isError) throw new Error(`${name} was refused`);
      // No frame loop runs here that has animations follow the ends of their layers.
      updateEndAnchors(world);
    },
    begin: () => world.history.startTransaction("trial"),
    end(isKept) {
      if (isKept) world.history.commitTransaction();
      else {
        world.history.rollbackTransaction();
        world.rebuildTimelineIndex();
        updateEndAnchors(world);
        forget();
      }
    },
    forProject: ([name, args]) => [name, withIds(args, idInProject)],
    dispose: () => scene.dispose(),
  };
}
