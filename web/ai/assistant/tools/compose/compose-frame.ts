/*
 * Builds a whole frame from one call by running the single tools as steps on the same world and
 * ToolCall. The run method finds or makes the frame, loads fonts, then adds the described layers
 * one after another inside call.together. A description passes through readLayer, the make
 * function of its type, and then the steps for time, place and animations. When one of these
 * fails, that layer is deleted and its message joins the errors, while the other layers go on.
 * Names, the design check and pictures follow once the layers are there.
 */
import { isRecord } from "@contracts/values";
import { deleteLayers } from "@document/commands";
import { loadGoogleFontCatalog } from "@document/fonts";
import { getClipMediaDurationFrames, TRIM_TO_END } from "@document/world/animation";
import { type EditorWorld, hasComponent, isLive, setComponent } from "@document/world/core";
import { addAnimationTool } from "../animation/add-animation";
import { ANIMATION_FIELDS } from "../animation/fields";
import { checkDesignTool } from "../design-check/check-design";
import { addImageTool } from "../layers/add-image";
import { addShapeTool } from "../layers/add-shape";
import { addTextTool } from "../layers/add-text";
import { createFrameTool } from "../layers/create-frame";
import { setStrokeTool } from "../layers/set-stroke";
import { updateLayerTool } from "../layers/update-layer";
import { requireFrame } from "../methods/entities";
import { renderFramesTool } from "../project/render-frames";
import { optionalNumberArg, optionalStringArg, quoted } from "../protocol/arguments";
import { readArguments } from "../protocol/border";
import type { ToolCall } from "../protocol/call";
import {
  type ArgumentSchema,
  number,
  objectSchema,
  type Tool,
  type ToolArguments,
  text,
  toolTextResult,
} from "../protocol/tool";
import { styleTextTool } from "../text/style-text";

/**
 * One layer more than this refuses the call before a frame is made, while pictures beyond their
 * limit are just cut off the list.
 */
const MOST_LAYERS = 200;
const MOST_PICTURES = 4;

/** Runs another tool as a part of this call; answers what it says. */
type Step = (tool: Tool, args: ToolArguments) => Promise<Record<string, unknown>>;

/**
 * Hands the arguments straight to the tool's run, without the readArguments pass that
 * velkAiCallTool gives a tool called by name. What goes into a step must therefore be checked
 * beforehand, as readLayer does for layers.
 */
const createStep =
  (world: EditorWorld, call: ToolCall): Step =>
  async (tool, args) => {
    try {
      const { content } = await tool.run(world, args, call);
      // Only the first part of the answer is read, as JSON. If that part is no text, the step
      // answers an empty object.
      const [answer] = content;
      return JSON.parse(answer?.type === "text" ? answer.text : "{}");
    } catch (error) {
      throw new Error(`${tool.name}: ${(error as Error).message}`);
    }
  };

/** Those of the arguments that are there. */
const pick = (given: ToolArguments, keys: readonly string[]): ToolArguments =>
  Object.fromEntries(keys.filter((key) => given[key] !== undefined).map((key) => [key, given[key]]));

const PLACE = ["x", "y"];
const SIZE = ["width", "height"];
/**
 * Keys that the tools which add a layer take themselves; what they don't take has to follow in a
 * later step.
 */
const MADE_WITH = [...PLACE, "start", "duration"];
const TEXT = [...MADE_WITH, "text", "font_size", "color", "font_family", "font_weight"];
const STYLE = ["letter_spacing", "line_height", "case", "italic", "grow", "vertical_trim"];
const SHAPE = [...MADE_WITH, ...SIZE, "shape", "color", "corner_radius"];
const IMAGE = [...MADE_WITH, ...SIZE, "media_id", "corner_radius"];
/**
 * Start and duration stand here as well as in MADE_WITH: addLayer decides which of the two steps
 * gets them.
 */
const REST = ["start", "duration", "opacity", "rotation"];

interface LayerType {
  /** What it takes, besides what every layer does. */
  takes: readonly string[];
  /** Makes a layer, which is told at once: it has to go again when something else of it fails. */
  make(step: Step, frame: number, given: ToolArguments, tell: (layer: unknown) => void): Promise<void>;
}

/**
 * The keys of this table are also the enum in layerSchema and the test in readLayer. A new type
 * needs an entry here, and a schema in layerSchema for each key it takes.
 */
const LAYER_TYPES: Readonly<Record<string, LayerType>> = {
  text: {
    takes: [...TEXT, ...STYLE, "align", "width"],
    async make(step, frame, given, tell) {
      // Thrown before the first step, so there is no layer yet that would have to go.
      if (given.text === undefined) throw new Error("text needs text");
      const { layer_id } = await step(addTextTool, { ...pick(given, TEXT), parent_id: frame });
      tell(layer_id);
      const { width } = given;
      if (width !== undefined) await step(updateLayerTool, { layer_id, width });
      // Words that have a width go on in the next line.
      const usual = width === undefined ? {} : { grow: "auto-height" };
      // What is given comes later in the spread and wins: a width of 300 alone gives auto-height,
      // a width with grow "fixed" stays fixed. With neither width nor style the object is empty
      // and the step is left out.
      const style = { ...usual, ...pick(given, [...STYLE, "align"]) };
      if (Object.keys(style).length) await step(styleTextTool, { ...style, layer_ids: [layer_id] });
    },
  },
  shape: {
    takes: [...SHAPE, "stroke"],
    async make(step, frame, given, tell) {
      // A side that is missing becomes 100, so a width of 300 alone makes a shape of 300 by 100.
      const usual = { width: 100, height: 100, parent_id: frame };
      const { layer_id } = await step(addShapeTool, { ...usual, ...pick(given, SHAPE) });
      tell(layer_id);
      if (isRecord(given.stroke)) await step(setStrokeTool, { ...given.stroke, layer_id });
    },
  },
  image: {
    takes: IMAGE,
    async make(step, frame, given, tell) {
      tell((await step(addImageTool, { ...pick(given, IMAGE), parent_id: frame })).layer_id);
    },
  },
};

/** The description of a layer, with nothing in it that its type doesn't take. */
function readLayer(description: unknown): ToolArguments & { type: string } {
  const given = isRecord(description) ? description : {};
  const type = String(given.type ?? "").toLowerCase();
  // Object.hasOwn keeps inherited names such as "constructor" from passing as a type. A
  // description that is no object ends here too, as its type is empty.
  if (!Object.hasOwn(LAYER_TYPES, type)) throw new Error(`unknown type ${quoted(given.type)}`);
  const known = ["type", "name", ...REST, "in", "out", ...LAYER_TYPES[type]!.takes];
  // Narrows the one schema for all layers to the keys of this type. A key that layerSchema lacks
  // would drop out here without a word.
  const properties = pick(layerSchema.properties!, known) as Record<string, ArgumentSchema>;
  // The type goes last, so that the lowercase form, which is the key into LAYER_TYPES, replaces
  // what was written.
  return { ...readArguments(type, given, { properties }), type };
}

/** Lets a layer last as long as its frame does, also when that gets another length. A film keeps its own. */
function goWithFrame(world: EditorWorld, layer: number): void {
  if (getClipMediaDurationFrames(world, layer) === null)
    setComponent(world, layer, world.components.Trim, { start: 0, end: TRIM_TO_END });
}

/** Adds a layer as it is described, or nothing of it. */
async function addLayer(
  world: EditorWorld,
  call: ToolCall,
  step: Step,
  { frame, isTimed }: { frame: number; isTimed: boolean },
  description: unknown,
) {
  const given = readLayer(description);
  const { type, duration } = given;
  // With a length it is made in its place in time; else it is moved there, and goes on with its frame.
  const { start: _start, duration: _duration, ...timeless } = given;
  // With start 10 and duration 20 both go into the making and none is left over. With start 10
  // alone the layer is made without it, and the start follows in the update below.
  const [made, left] = duration === undefined ? [timeless, given] : [given, timeless];
  // Stays 0 until make tells an id, which is how the catch knows whether there is a layer to
  // delete.
  let id = 0;
  try {
    await LAYER_TYPES[type]!.make(step, frame, made, (layer) => {
      id = Number(layer);
    });
    // Comes before the update, because it sets Trim anew from 0 and a given start has to be
    // applied after that.
    if (isTimed && duration === undefined) await call.edit("layer time", () => goWithFrame(world, id));
    // A box that follows its words may have moved them.
    const isMoved = type === "text" && (given.grow ?? given.vertical_trim ?? given.width) !== undefined;
    // A text at x 80 with grow "auto" gets its x once more, now that its box has its final size.
    const rest = pick(left, isMoved ? [...REST, ...PLACE] : REST);
    if (Object.keys(rest).length) await step(updateLayerTool, { ...rest, layer_id: id });
    // The id and the kind follow the spread, so a description can't point its animation at another
    // layer or the other end.
    for (const kind of ["in", "out"])
      if (isRecord(given[kind])) await step(addAnimationTool, { ...given[kind], layer_id: id, kind });
  } catch (error) {
    if (id) await call.edit("drop layer", () => deleteLayers(world, [id]));
    throw error;
  }
  return { name: optionalStringArg(given.name), type, id };
}

/** Has all that the texts are set in at hand. */
async function loadFonts(descriptions: readonly unknown[], call: ToolCall): Promise<void> {
  // A catalog that can't be loaded doesn't stop the call; the fonts are still asked for one by
  // one.
  await loadGoogleFontCatalog().catch(() => null);
  // These are the raw descriptions, which readLayer hasn't checked yet, hence the tests for their
  // form.
  const texts = descriptions.filter(isRecord).filter(({ text }) => typeof text === "string");
  await Promise.all(
    texts.flatMap(({ font_family, font_weight, italic }) =>
      (italic === true ? [false, true] : [false]).map((isItalic) =>
        call.loadFont(
          optionalStringArg(font_family) ?? "Inter",
          optionalStringArg(font_weight) ?? "400",
          isItalic,
        ),
      ),
    ),
  );
}

const animationSchema = objectSchema({ preset: text("id or panel name"), ...ANIMATION_FIELDS }, ["preset"]);
/**
 * The layer's id is left out of the stroke's fields, since the caller can't know it before the
 * layer is made.
 */
const { layer_id: _layer, ...strokeFields } = setStrokeTool.inputSchema.properties!;

/**
 * Has to stand below LAYER_TYPES, whose keys it reads while the module loads. It describes the
 * fields of all types together; readLayer sorts out which belong to one.
 */
const layerSchema = objectSchema(
  {
    type: { type: "string", enum: Object.keys(LAYER_TYPES) },
    name: text(),
    x: number(),
    y: number(),
    width: number("of a text: where its lines break"),
    height: number("shapes and images"),
    start: number("frame it appears"),
    duration: number("frames it shows"),
    opacity: number(),
    rotation: number(),
    text: text(),
    font_family: text(),
    font_weight: text(),
    font_size: number(),
    color: text('text colour or shape fill ("none" = outline only)'),
    ...Object.fromEntries(STYLE.map((key) => [key, styleTextTool.inputSchema.properties![key]!])),
    align: styleTextTool.inputSchema.properties!.align!,
    shape: addShapeTool.inputSchema.properties!.shape!,
    corner_radius: number(),
    stroke: objectSchema(strokeFields),
    media_id: text(),
    in: animationSchema,
    out: animationSchema,
  },
  ["type"],
);

export const composeFrameTool: Tool = {
  name: "compose_frame",
  kind: "edits",
  description:
    "Build a whole frame in ONE call, the fast way to make a piece: a new frame (create) or one that is there (frame_id), then every layer in order, BACK TO FRONT, each with its time and its In and Out animations, then, if wanted, the design check (check: true) and pictures of it (render). Same result as the single tools in a fraction of the steps. Use it for every new piece and fix details afterwards with the single tools.",
  inputSchema: objectSchema(
    {
      frame_id: number("add the layers to this frame"),
      create: { ...createFrameTool.inputSchema, description: "or make a new frame" },
      duration: number("the frame's length in frames; layers without a duration last as long"),
      layers: { type: "array", items: layerSchema, description: "in drawing order, back to front" },
      check: { type: "boolean", description: "run check_design on the frame and return its issues" },
      render: { type: "array", items: number(), description: "frames to render and return (1 to 4)" },
    },
    ["layers"],
  ),
  checks: ["layers"],
  async run(world, args, call) {
    const step = createStep(world, call);
    const descriptions: unknown[] = Array.isArray(args.layers) ? args.layers : [];
    if (descriptions.length > MOST_LAYERS) throw new Error(`Give at most ${MOST_LAYERS} layers at a time`);
    let frame = optionalNumberArg(args.frame_id);
    // When frame_id and create are both given, frame_id wins and no frame is made.
    if (frame !== undefined) requireFrame(world, frame, "frame_id");
    else {
      if (!isRecord(args.create))
        throw new Error("Give frame_id, or create: {name, width, height, background}");
      frame = (await step(createFrameTool, args.create)).frame_id as number;
    }
    const layers: object[] = [];
    const errors: string[] = [];
    await loadFonts(descriptions, call);
    // Gathered by layer id, so that all names are set in one edit after the loop.
    const names = new Map<number, string>();
    await call.together("compose frame", async () => {
      if (args.duration !== undefined)
        await step(updateLayerTool, { layer_id: frame, duration: args.duration });
      // Read after the duration is set, so that a Trim which that step gives the frame counts for
      // the layers. A duration that fails ends the whole call, as it lies outside the try of the
      // loop.
      const isTimed = hasComponent(world, frame!, world.components.Trim);
      // One layer is awaited before the next begins, because the order of adding is the drawing
      // order.
      for (const [at, description] of descriptions.entries()) {
        try {
          const layer = await addLayer(world, call, step, { frame: frame!, isTimed }, description);
          if (layer.name) names.set(layer.id, layer.name);
          layers.push(layer);
        } catch (error) {
          const name = isRecord(description) && optionalStringArg(description.name);
          // Counts from 1, as in: layer 2: unknown type "video".
          errors.push(`layer ${at + 1}${name ? ` ${quoted(name)}` : ""}: ${(error as Error).message}`);
        }
      }
      if (names.size)
        await call.edit("name layers", () => {
          for (const [layer, name] of names)
            if (isLive(world, layer)) setComponent(world, layer, world.components.Name, name);
        });
    });
    const check =
      args.check === true
        ? await step(checkDesignTool, { frame_id: frame }).catch((error: Error) => error.message)
        : undefined;
    const result = toolTextResult({ frame_id: frame, layers, ...(errors.length && { errors }), check });
    // Only a call in which no layer came through counts as failed. With some layers made, the
    // errors stand beside them in a normal answer.
    if (errors.length && !layers.length) result.isError = true;
    if (Array.isArray(args.render) && args.render.length) {
      const frames = args.render.slice(0, MOST_PICTURES);
      // Without pictures the frame is there all the same.
      const pictures = await Promise.resolve(
        renderFramesTool.run(world, { frame_id: frame, frames }, call),
      ).catch(() => null);
      // Takes over the images alone and leaves out the text that render_frames adds.
      result.content.push(...(pictures?.content.filter(({ type }) => type === "image") ?? []));
    }
    return result;
  },
};
