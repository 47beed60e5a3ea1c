/*
 * Feeds small made-up design nodes to buildDesignRoots and checks the rows that come out. Most
 * checks go through rowsOf, which builds one root and drops the generated ids, so that rows can be
 * compared by content and order. The rest look at the failures reported beside the rows.
 */
import { GeometryKind, PaintKind, StrokeAlign } from "@document/world/core";
import { expect, test, vi } from "vitest";
import { buildDesignRoots } from "./builder";
import type { DesignNode, DesignPaint } from "./nodes";

const box = { kind: "rectangle", x: 0, y: 0, w: 200, h: 100 };
const solid: DesignPaint = { type: "solid", color: 0xff0000 };

/**
 * No picture has an asset here, and Inter is the one font there is.
 */
const build = (...roots: DesignNode[]) =>
  buildDesignRoots({ roots }, { assets: new Map(), fontAvailable: (family) => family === "Inter" });
/** The rows of one layer, without their ids. */
const rowsOf = (node: Partial<DesignNode>) =>
  build({ ...box, ...node }).roots[0]!.records.map(({ id: _id, eid: _eid, ...fields }) => fields);

test("layers keep their corners, gradients and parts of texts", () => {
  expect(rowsOf({ radius: [8, 8, 8, 8], smoothing: 0.6 })[0]).toMatchObject({
    CornerRadius: 8,
    CornerSmoothing: 0.6,
  });
  expect(rowsOf({ radius: 0 })[0]).not.toHaveProperty("CornerRadius");
  // Corners that differ go into a field of their own, and the negative one is raised to 0.
  expect(rowsOf({ radius: [1, 2, 3, -4] })[0]).toMatchObject({
    MixedCornerRadius: { topLeft: 1, topRight: 2, bottomRight: 3, bottomLeft: 0 },
  });
  const stops = [{ offset: 0, color: 1 }];
  // Row 0 is the layer and row 1 its paint. A radius of 50 is measured against half the box of 200
  // by 100: 50/100 gives 0.5 and 50/50 gives 1.
  expect(rowsOf({ fills: [{ type: "radial", radius: 50, stops }] })[1]).toMatchObject({
    Paint: PaintKind.RADIAL_GRADIENT,
    Scale: { x: 0.5, y: 1 },
  });
  const text = { chars: "Hello", style: {}, ranges: [{ start: 1, end: 3, style: { color: 0x00ff00 } }] };
  // The text is entity 1, its range 2, and the colour is a paint under that range. The base style
  // has no colour, so the text itself gets no paint row.
  expect(rowsOf({ kind: "text", text })).toEqual([
    expect.objectContaining({ Geometry: GeometryKind.TEXT, Chars: "Hello" }),
    { ChildOf: 1, ItemIndex: 0, TextRange: { start: 1, end: 3 } },
    { ChildOf: 2, ItemIndex: 0, Paint: PaintKind.SOLID, Color: 0x00ff00 },
  ]);
});

test("a stroke that what lies in a frame would hide gets a layer in front of it", () => {
  // Centred, a weight of 10 lies 5 outside and 5 inside. The frame keeps the outer half; the inner
  // half goes to a layer after the one child, at index 1.
  const stroke = { weight: 10, align: "center" };
  const frame = { kind: "frame", clips: true, strokes: [solid], stroke, children: [{ ...box }] };
  const named = rowsOf({ kind: "group", children: [{ ...box, ...frame }] }).filter((row) => row.StrokeStyle);
  expect(named).toEqual([
    expect.objectContaining({
      StrokeStyle: expect.objectContaining({ width: 5, align: StrokeAlign.OUTSIDE }),
    }),
    expect.objectContaining({
      Name: "Stroke",
      ItemIndex: 1,
      StrokeStyle: expect.objectContaining({ width: 5, align: StrokeAlign.INSIDE }),
    }),
  ]);
  // With no children to cover it, the stroke needs no extra layer: one row for the shape and one
  // for its paint.
  expect(rowsOf({ strokes: [solid], stroke: { weight: 2, align: "inside" } })).toHaveLength(2);
});

test("a layer that can't be built costs only itself", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const broken = { ...box, name: "Odd", fills: [null as unknown as DesignPaint] };
  const { roots, failed } = build({
    ...box,
    kind: "frame",
    rotation: 30,
    children: [broken, { ...box, name: "Sound" }],
  });
  expect(failed).toEqual(["Odd"]);
  const [scene, layer, ...rest] = roots[0]!.records;
  // As a root the frame becomes a scene, so its rotation of 30 is dropped and it clips without
  // being told to.
  expect([scene!.Scene, scene!.Rotation, scene!.ClipsContent]).toEqual([{}, undefined, true]);
  // The broken layer came first, yet its neighbour has index 0 and no row of the broken one
  // remains.
  expect([layer!.Name, layer!.ItemIndex, rest.length]).toEqual(["Sound", 0, 0]);
});
