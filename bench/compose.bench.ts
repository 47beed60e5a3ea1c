/*
 * Compares making a poster through one call of the assistant's tool with making the same layers
 * through the editor's own functions. `prepare` builds one world and loads the modules both ways
 * need, and `timeOf` runs either way in it many times, undoing each result before the next.
 * `FRAME`, `ROWS`, `LENGTH` and the colours feed both, so a change there reaches both sides; the
 * corner radius, the offsets within a row and the letter spacing are written out twice and have to
 * be changed in both places.
 */
import type { GeometryKind } from "@document/world/core";
import type { Comparison } from "./comparison";

const FRAME = { name: "Poster | 9:16", width: 1080, height: 1920, x: 0, y: 0, background: "#14110f" };
const LENGTH = 90;
const SIZE = 60;
const [INK, PANEL] = ["#f4efe4", "#b3452c"];

/** Each a panel and a text on it that comes in. */
const ROWS = Array.from({ length: 6 }, (_, row) => ({ y: 100 + row * 280, words: `Line ${row + 1} of six` }));

/**
 * Six rows become twelve layers, each panel directly before the text that lies on it. `callTool`
 * counts its answer against this list.
 */
const layers = ROWS.flatMap(({ y, words }) => [
  { type: "shape", name: "Panel", x: 100, y, width: 880, height: 200, color: PANEL, corner_radius: 12 },
  {
    ...{ type: "text", name: "Line", text: words, x: 140, y: y + 60, font_size: SIZE, color: INK },
    ...{ letter_spacing: -2, in: { preset: "rise" } },
  },
]);

async function prepare() {
  const { lendSlots } = await import("@ground/basics");
  const { createEngine } = await import("@canvas/run");
  const core = await import("@document/world/core");
  const { loadFontWithTimeout } = await import("@picture/text");
  // The slots are filled before `createEngine` runs, since the engine is made with what they hold.
  lendSlots(core.documentSlots, { createProjectStore: core.createInertStore });
  const { world } = createEngine("compose");
  await loadFontWithTimeout(world, "Inter", "400", false);
  const canvas = await import("@canvas/tools");
  // The first frame of a project is also opened and brought into view.
  world.history.untrack(() =>
    core.activateScene(world, canvas.createScene(world, { ...FRAME, x: 2000, name: "First" })),
  );
  return {
    world,
    canvas,
    core,
    tools: await import("@ai/assistant/tools"),
    clips: await import("@document/clips"),
    appearance: await import("@canvas/edit/appearance"),
    geometry: await import("@document/world/geometry"),
    text: await import("@picture/text"),
    style: await import("@picture/text/style"),
    animator: await import("@document/text-animator"),
  };
}
type Stage = Awaited<ReturnType<typeof prepare>>;
/**
 * Keeps the promise, so all rounds of both sides work in the same world with the same modules.
 */
let prepared: Promise<Stage> | undefined;

const TIMES = 20;

/** The milliseconds of making the frame, when nothing else gets in the way. Each is taken back before the next. */
async function timeOf(compose: (stage: Stage) => unknown): Promise<number> {
  const stage = await (prepared ??= prepare());
  // The least of all runs counts, not their mean, so a pause in one of them doesn't change the
  // result.
  let least = Number.POSITIVE_INFINITY;
  for (let time = 0; time < TIMES; time++) {
    const from = performance.now();
    await compose(stage);
    least = Math.min(least, performance.now() - from);
    // Undoes until the history is empty, however many entries a run has left, so that frames don't
    // pile up and make later runs slower. This happens after the clock was read.
    while (stage.world.history.undoCount) stage.world.history.undo();
  }
  return least;
}

async function callTool({ world, tools }: Stage): Promise<void> {
  const asked = { create: FRAME, duration: LENGTH, layers };
  const { content } = await tools.velkAiCallTool(world, "compose_frame", asked);
  // An answer without text becomes an empty object, whose missing `layers` fails the check below.
  // A tool that did nothing therefore can't pass as a fast one.
  const said = content[0]?.type === "text" ? JSON.parse(content[0].text) : {};
  if (said.layers?.length !== layers.length || said.errors) throw new Error("Not all layers were made.");
}

/** The same with what panels and canvas tools call. They have the font at hand first, too. */
async function edit({
  world,
  core,
  clips,
  canvas,
  appearance,
  geometry,
  text,
  style,
  animator,
}: Stage): Promise<void> {
  const {
    appendChild,
    createEntity,
    FontStyle,
    GeometryKind: Kind,
    PaintKind,
    setComponent,
    TextAlign,
  } = core;
  const { Chars, Color, Delay, Geometry, Name, Paint, Position, TextStyle, Trim } = world.components;
  // Drops the `#` and reads the rest as one number: `#f4efe4` becomes 0xf4efe4, or 16052196.
  const colorOf = (hex: string) => Number.parseInt(hex.slice(1), 16);
  // Makes a layer with what panels and texts have in common and puts it into the frame. Size, fill
  // and words are left to the caller.
  const add = (frame: number, kind: GeometryKind, name: string, x: number, y: number) => {
    const layer = createEntity(world);
    setComponent(world, layer, Geometry, kind);
    setComponent(world, layer, Name, name);
    setComponent(world, layer, Position, { x, y });
    appendChild(world, layer, frame);
    setComponent(world, layer, Delay, 0);
    setComponent(world, layer, Trim, { start: 0, end: LENGTH });
    return layer;
  };
  const fill = (layer: number, color: string) => {
    const paint = createEntity(world);
    setComponent(world, paint, Paint, PaintKind.SOLID);
    setComponent(world, paint, Color, colorOf(color));
    appendChild(world, paint, layer);
  };
  // Awaited before the transaction, because its callback is synchronous and couldn't wait for a
  // font.
  await text.loadFontWithTimeout(world, "Inter", "400", false);
  world.history.transaction("Poster", () => {
    // The background is split off since `createScene` gets only name, size and place here. The
    // colour goes to the scene's first fill instead, which has to exist by then.
    const { background, ...place } = FRAME;
    const frame = canvas.createScene(world, place);
    setComponent(world, world.components.Cache.fills[frame]![0]!, Color, colorOf(background));
    clips.setClipEnd(world, frame, LENGTH);
    for (const { y, words } of ROWS) {
      const panel = add(frame, Kind.RECT, "Panel", 100, y);
      geometry.resizeEntity(world, panel, { width: 880, height: 200 });
      fill(panel, PANEL);
      appearance.writeCornerRadius(world, panel, 12);
      const line = add(frame, Kind.TEXT, "Line", 140, y + 60);
      setComponent(world, line, Chars, words);
      setComponent(world, line, TextStyle, {
        ...{ leading: 0, fontSize: SIZE, fontFamily: "Inter", fontWeight: "400", letterSpacing: 0 },
        ...{ fontStyle: FontStyle.NORMAL, textAlign: TextAlign.LEFT, lineHeightUnit: 1 },
      });
      fill(line, INK);
      // Stands for the `letter_spacing` of -2 in `layers`: here it is a fraction, there
      // hundredths.
      style.applyTextStyleToMany(world, [line], { letterSpacing: -0.02 });
      // Comes after words, font and spacing, as the layout depends on all three.
      text.layoutText(world, line);
      animator.replaceAnimationOfSide(world, line, animator.findTextPreset("rise")!, "in");
    }
  });
}

/** A frame of twelve layers, made by an assistant in one call. */
export default {
  peerName: "the same edits made directly",
  atMost: 2,
  where: "page",
  rounds: 15,
  ours: () => timeOf(callTool),
  peer: () => timeOf(edit),
} satisfies Comparison;
