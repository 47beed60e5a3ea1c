import { isRecord } from "@contracts/values";
import { loadGoogleFontCatalog } from "@engine/text/fonts";
import { type EditorWorld, isLive, setComponent } from "@engine/world/core";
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

const MOST_LAYERS = 200;
const MOST_PICTURES = 4;

/** Runs another tool as a part of this call; answers what it says. */
type Step = (tool: Tool, args: ToolArguments) => Promise<Record<string, unknown>>;

const createStep =
  (world: EditorWorld, call: ToolCall): Step =>
  async (tool, args) => {
    try {
      const { content } = await tool.run(world, args, call);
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
const MADE_WITH = [...PLACE, "start", "duration"];
const TEXT = [...MADE_WITH, "text", "font_size", "color", "font_family", "font_weight"];
const STYLE = ["letter_spacing", "line_height", "case", "italic", "grow", "vertical_trim"];
const REST = ["start", "duration", "opacity", "rotation"];

/** Makes a layer by its type; answers its id. */
const LAYER_TYPES: Readonly<
  Record<string, (step: Step, frame: number, given: ToolArguments) => Promise<unknown>>
> = {
  async text(step, frame, given) {
    if (typeof given.text !== "string") throw new Error("text needs text");
    const { layer_id } = await step(addTextTool, { ...pick(given, TEXT), parent_id: frame });
    const style = pick(given, [...STYLE, "align"]);
    if (Object.keys(style).length) await step(styleTextTool, { ...style, layer_ids: [layer_id] });
    return layer_id;
  },
  async shape(step, frame, given) {
    const usual = { width: 100, height: 100, parent_id: frame };
    const keys = [...MADE_WITH, "shape", "width", "height", "color", "corner_radius"];
    const { layer_id } = await step(addShapeTool, { ...usual, ...pick(given, keys) });
    if (isRecord(given.stroke)) await step(setStrokeTool, { ...given.stroke, layer_id });
    return layer_id;
  },
  async image(step, frame, given) {
    const keys = [...MADE_WITH, "media_id", "width", "height", "corner_radius"];
    return (await step(addImageTool, { ...pick(given, keys), parent_id: frame })).layer_id;
  },
};

/** Adds a layer; what it is to be called is noted in `names`. */
async function addLayer(step: Step, frame: number, given: ToolArguments, names: Map<number, string>) {
  const type = String(given.type ?? "").toLowerCase();
  if (!Object.hasOwn(LAYER_TYPES, type)) throw new Error(`unknown type ${quoted(given.type)}`);
  // With a length it is made in its place in time; else it is moved there, and goes on with its frame.
  const { start, duration, ...timeless } = given;
  const [made, left] = duration === undefined ? [timeless, given] : [given, timeless];
  const layer_id = (await LAYER_TYPES[type]!(step, frame, made)) as number;
  const name = optionalStringArg(given.name);
  if (name) names.set(layer_id, name);
  // A box that follows its words may have moved them.
  const isMoved = type === "text" && (given.grow !== undefined || given.vertical_trim !== undefined);
  const rest = pick(left, isMoved ? [...REST, ...PLACE] : REST);
  if (Object.keys(rest).length) await step(updateLayerTool, { ...rest, layer_id });
  for (const kind of ["in", "out"]) {
    const animation = given[kind];
    if (isRecord(animation)) await step(addAnimationTool, { ...animation, layer_id, kind });
  }
  return { name, type, id: layer_id };
}

/** Has all that the texts are set in at hand. */
async function loadFonts(descriptions: readonly unknown[], call: ToolCall): Promise<void> {
  await loadGoogleFontCatalog().catch(() => null);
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

const animationSchema: ArgumentSchema = {
  type: "object",
  properties: { preset: text("id or panel name"), ...ANIMATION_FIELDS },
};

const layerSchema = objectSchema(
  {
    type: { type: "string", enum: Object.keys(LAYER_TYPES) },
    name: text(),
    x: number(),
    y: number(),
    width: number("shapes and images"),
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
    stroke: { type: "object", description: "as set_stroke takes it: color, width, align, sides" },
    media_id: text(),
    in: animationSchema,
    out: animationSchema,
  },
  ["type"],
);

export const composeFrameTool: Tool = {
  name: "compose_frame",
  description:
    "Build a whole frame in ONE call, the fast way to make a piece: a new frame (create) or one that is there (frame_id), then every layer in order, BACK TO FRONT, each with its time and its In and Out animations, then, if wanted, the design check (check: true) and pictures of it (render). Same result as the single tools in a fraction of the steps. Use it for every new piece and fix details afterwards with the single tools.",
  inputSchema: objectSchema(
    {
      frame_id: number("add the layers to this frame"),
      create: { type: "object", description: "or make a new frame: name, width, height, background, x, y" },
      duration: number("the frame's length in frames"),
      layers: { type: "array", items: layerSchema, description: "in drawing order, back to front" },
      check: { type: "boolean", description: "run check_design on the frame and return its issues" },
      render: { type: "array", items: number(), description: "frames to render and return (1 to 4)" },
    },
    ["layers"],
  ),
  async run(world, args, call) {
    const step = createStep(world, call);
    const descriptions: unknown[] = Array.isArray(args.layers) ? args.layers : [];
    if (descriptions.length > MOST_LAYERS) throw new Error(`Give at most ${MOST_LAYERS} layers at a time`);
    let frame = optionalNumberArg(args.frame_id);
    if (frame !== undefined) requireFrame(world, frame, "frame_id");
    else {
      if (!isRecord(args.create))
        throw new Error("Give frame_id, or create: {name, width, height, background}");
      frame = (await step(createFrameTool, args.create)).frame_id as number;
    }
    const layers: object[] = [];
    const errors: string[] = [];
    const length = optionalNumberArg(args.duration) ?? 0;
    await loadFonts(descriptions, call);
    const names = new Map<number, string>();
    await call.together("compose frame", async () => {
      if (args.duration !== undefined)
        await step(updateLayerTool, { layer_id: frame, duration: args.duration });
      for (const [at, given] of descriptions.entries()) {
        const description = isRecord(given) ? { ...given } : {};
        // Unless it is told otherwise, a layer goes with its frame.
        const rest = length - (optionalNumberArg(description.start) ?? 0);
        if (rest > 0) description.duration ??= rest;
        try {
          layers.push(await addLayer(step, frame, description, names));
        } catch (error) {
          const name = optionalStringArg(description.name);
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
    if (errors.length && !layers.length) result.isError = true;
    if (Array.isArray(args.render) && args.render.length) {
      const frames = args.render.slice(0, MOST_PICTURES);
      // Without pictures the frame is there all the same.
      const pictures = await Promise.resolve(
        renderFramesTool.run(world, { frame_id: frame, frames }, call),
      ).catch(() => null);
      result.content.push(...(pictures?.content.filter(({ type }) => type === "image") ?? []));
    }
    return result;
  },
};
