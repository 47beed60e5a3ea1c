import { addAsset } from "@canvas/offline/testing";
import type { EditorWorld } from "@document/world/core";
import { velkAiCallTool } from ".";

// biome-ignore lint/suspicious/noExplicitAny: answers are JSON of many shapes
type Answer = any;

/** Calls a tool as an assistant from outside does, and reads its answer. What it refuses is thrown. */
export async function call(
  world: EditorWorld,
  name: string,
  args: Record<string, unknown> = {},
): Promise<Answer> {
  const { content, isError } = await velkAiCallTool(world, name, args);
  const [first] = content;
  const text = first?.type === "text" ? first.text : "";
  if (isError) throw new Error(text);
  return name.startsWith("render_") ? content : JSON.parse(text);
}

/** A picture of one colour, 100 by 50, in the project's media. */
export async function addPhoto(world: EditorWorld, colour: string): Promise<string> {
  const context = new OffscreenCanvas(100, 50).getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 100, 50);
  const file = new File([await context.canvas.convertToBlob()], `${colour}.png`, { type: "image/png" });
  return addAsset(world, file, { width: 100, height: 50 });
}
