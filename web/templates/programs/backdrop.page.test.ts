/*
 * Checks in one growing scenario what colour the cards of a template fade into. A single layer
 * gets fills laid one over another, and after each change the parameters are asked for anew, so
 * every expectation rests on the fills added before it. Fills that can be read at once come first;
 * pictures follow, whose colour is there only after a wait.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { addColorStop } from "@document/paints";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { expect, test } from "vitest";
import { waitForBackdrop, withBackdrop } from "./backdrop";

type Kind = (typeof PaintKind)[keyof typeof PaintKind];

function addFill(world: EditorWorld, layer: number, kind: Kind): number {
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, kind);
  appendChild(world, fill, layer);
  return fill;
}

test("cards fade into the topmost fill that is seen behind them", async () => {
  const { world } = await createStage();
  const { AssetId, Color, Geometry, Hidden } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const stored = { fadeBg: "#000000", gap: 4 };
  // With no fill behind it the very same object comes back, hence toBe and not toEqual.
  expect(withBackdrop(world, layer, stored)).toBe(stored);

  const solid = addFill(world, layer, PaintKind.SOLID);
  setComponent(world, solid, Color, 0x336699);
  expect(withBackdrop(world, layer, stored)).toMatchObject({ fadeBg: "#336699", gap: 4 });

  const gradient = addFill(world, layer, PaintKind.LINEAR_GRADIENT);
  // Offsets past 1 wrap: 1.25 becomes 0.25 and sorts after 0. The colour is the plain mean of the
  // stops: red (0 + 32) / 2 = 16, green 48, blue 32, so #103020.
  addColorStop(world, gradient, { offset: 1.25, color: 0x002040, opacity: 1 });
  addColorStop(world, gradient, { offset: 0, color: 0x204000, opacity: 1 });
  // This fill lies on top but doesn't count as a backing, so the gradient below it still decides.
  addFill(world, layer, PaintKind.SURFACE);
  const { fadeBg, fadeGradient } = withBackdrop(world, layer, stored);
  expect(fadeBg).toBe("#103020");
  expect(fadeGradient).toMatchObject({ kind: "linear", stops: [{ offset: 0 }, { offset: 0.25 }] });

  attachComponent(world, gradient, Hidden);
  expect(withBackdrop(world, layer, stored)).toMatchObject({ fadeBg: "#336699", fadeGradient: undefined });

  const canvas = new OffscreenCanvas(40, 20);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#ff8000";
  // Only the left half is painted. Pixels are weighted by their alpha, so the clear half doesn't
  // darken the orange.
  context.fillRect(0, 0, 20, 20);
  const file = new File([await canvas.convertToBlob()], "half.png", { type: "image/png" });
  const picture = addFill(world, layer, PaintKind.IMAGE);
  setComponent(world, picture, AssetId, await addAsset(world, file, { width: 40, height: 20 }));
  // It has no colour before it is read.
  expect(withBackdrop(world, layer, stored)).toBe(stored);
  await waitForBackdrop(world, layer);
  expect(withBackdrop(world, layer, stored).fadeBg).toBe("#FF8000");
  // Once the colour is known nothing is left to wait for.
  expect(waitForBackdrop(world, layer)).toBeNull();

  const logo = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"><path fill="#0080ff" d="M0 0h2v1H0z"/></svg>`;
  const drawing = new File([logo], "logo.svg", { type: "image/svg+xml" });
  // Colours are kept by asset, so another asset on the same fill is read afresh.
  setComponent(world, picture, AssetId, addAsset(world, drawing, { width: 300, height: 150 }));
  withBackdrop(world, layer, stored);
  await waitForBackdrop(world, layer);
  expect(withBackdrop(world, layer, stored).fadeBg).toBe("#0080FF");
});
