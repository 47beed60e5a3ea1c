/*
 * Adds, finds, moves and removes the fills of a layer that a shader draws. Such a fill is an
 * entity with a shader Paint and a Shader that holds the program's id and encoded parameters.
 * Adding and moving both read the layer's fills, build the new order as a copy and hand it whole
 * to placeFills within one history transaction.
 */
import { layerFillsOf, placeFills } from "@document/paints";
import {
  appendChild,
  createEntity,
  deleteEntity,
  type EditorWorld,
  PaintKind,
  parentOf,
  setComponent,
} from "@document/world/core";
import { defaultEffectParams, encodeEffectUniforms } from "../registry/codec";
import type { EffectDefinition } from "../registry/definition";
import { paintIdFor } from "../registry/registry";

export const isShaderPaint = (world: EditorWorld, fill: number): boolean =>
  world.components.Paint[fill] === PaintKind.SHADER;

export const listShaderPaints = (world: EditorWorld, fills: readonly number[]): number[] =>
  fills.filter((fill) => isShaderPaint(world, fill));

/** Paints a layer with a shader, in front of its other fills but behind what a template draws on. */
export function addShaderPaint(world: EditorWorld, layer: number, definition: EffectDefinition): number {
  const { Paint, Shader } = world.components;
  return world.history.transaction("Add shader", () => {
    const others = layerFillsOf(world, layer, true);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SHADER);
    setComponent(world, fill, Shader, {
      code: paintIdFor(definition.key),
      uniforms: encodeEffectUniforms(
        definition,
        defaultEffectParams(definition),
        definition.presets[0]?.name ?? null,
      ),
    });
    appendChild(world, fill, layer);
    // Later in the list is nearer the front, so the new fill goes last.
    placeFills(world, layer, [...others, fill]);
    return fill;
  });
}

export const removeShaderPaint = (world: EditorWorld, fill: number): void => deleteEntity(world, fill);

/** Moves a shader by so many places among its layer's fills; towards the front with a positive number. */
export function moveShaderPaint(world: EditorWorld, fill: number, delta: number): void {
  const layer = parentOf(world, fill);
  if (layer === null) return;
  const fills = layerFillsOf(world, layer, true);
  const from = fills.indexOf(fill);
  const to = from + delta;
  // An index of -1 means that the fill isn't listed. A move beyond either end is dropped, not
  // shortened.
  if (from < 0 || to < 0 || to >= fills.length) return;
  // The fill is taken out first: moving a by 1 in [a, b, c] leaves [b, c], then gives [b, a, c].
  world.history.transaction("Reorder shader", () =>
    placeFills(world, layer, fills.toSpliced(from, 1).toSpliced(to, 0, fill)),
  );
}
