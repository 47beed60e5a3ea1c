/*
 * Checks the way from parameters to triangles without a renderer: which slabs a product consists
 * of, what odd parameters are turned into, and that meshing into used buffers gives the same bytes
 * as meshing afresh. The real modules run throughout, so a changed default or limit can fail a
 * test here.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { meshPaperSlab } from "./mesh";
import { defaultPrintParams, resolvePrintParams } from "./params";
import type { PrintProduct } from "./products";
import { buildPaperSlabs } from "./slabs";

/**
 * Goes through resolvePrintParams, so the parameters are clamped as in use.
 */
const keysOf = (product: PrintProduct, params: TemplateParams = {}) =>
  buildPaperSlabs(product, resolvePrintParams(product, params)).map(({ key }) => key);

test("what is bound has its covers, leaves and spine, a bank card its contacts", () => {
  // The order counts too. The default of 8 pages gives two inner leaves; with 4 there are none,
  // and no inner fold.
  expect(keysOf("booklet")).toEqual(["cover-front", "leaf-0", "leaf-1", "cover-back", "spine", "fold-inner"]);
  expect(keysOf("booklet", { printPages: 4 })).toEqual(["cover-front", "cover-back", "spine"]);
  expect(keysOf("credit")).toHaveLength(9);
  // The defaults are taken as they are here: 74 pages, of which 9 leaves can turn.
  const book = buildPaperSlabs("book", defaultPrintParams("book"));
  expect(book.map(({ key }) => key)).toEqual([
    "cover-front",
    "first-leaf",
    ...Array.from({ length: 9 }, (_, index) => `leaf-${index}`),
    "block-back",
    "cover-back",
    "spine",
  ]);
  // That is 29 leaves of 0.08 mm, or 2.32 mm, in metres.
  expect(book.find(({ key }) => key === "block-back")?.thickness).toBeCloseTo(29 * 0.00008, 9);
});

// A row holds the product, its parameters, the aspect of the front picture and the fields to look
// at; toMatchObject leaves the other fields unchecked.
test.each<[PrintProduct, TemplateParams, number, object]>([
  ["a4", { printFit: true }, 2, { width: 297, height: 148.5 }],
  ["a4", { printFit: true }, 0.1, { width: 40, height: 297 }],
  ["a4", { printInk: "foil", printEdge: "gold" }, 0, { ink: "print", edge: "none" }],
  ["booklet", { printPages: 6 }, 0, { pages: 8 }],
  ["credit", { printWidth: 200, printGsm: 100 }, 0, { width: 85.6, thickness: 0.76 }],
  ["book", { printOpening: 150, printCoverLift: 40 }, 0, { wholeOpening: 150, opening: 10 }],
])("%s with %o and a picture of %d is made as %o", (product, params, aspect, made) => {
  expect(resolvePrintParams(product, params, aspect)).toMatchObject(made);
});

test("another bend or size is written into the same buffers, also where the picture lies", () => {
  const mesh = (params: TemplateParams, before: ReturnType<typeof meshPaperSlab> | null = null) =>
    meshPaperSlab(buildPaperSlabs("a4", resolvePrintParams("a4", params))[0], before);
  const flat = mesh({});
  const bent = mesh({ printBend: 30, printWidth: 100 }, flat);
  // Identity, not equality: the old buffers themselves must come back. From here on `flat` holds
  // the numbers of the bent sheet, so just its kind is still of use.
  expect(bent).toBe(flat);
  // Made without earlier buffers, as the measure for what was written over.
  const fresh = mesh({ printBend: 30, printWidth: 100 });
  for (const part of ["top", "bottom", "rim"] as const) {
    for (const [name, values] of Object.entries(fresh[part]!)) {
      const written = bent[part]![name as "uv"];
      // Comparing bytes covers the indices as well and leaves no tolerance for leftovers of the
      // first shape.
      expect(Buffer.from(written.buffer).equals(Buffer.from(values.buffer)), `${part} ${name}`).toBe(true);
    }
  }
  // Nothing turns inside out or gets lost.
  for (const { position, normal } of [bent.top, bent.bottom, bent.rim!]) {
    expect(position.every(Number.isFinite) && normal.every(Number.isFinite)).toBe(true);
  }
  const folded = mesh({ printFold: 120 });
  // The fold brings extra rows, so buffers of a flat sheet can't be reused for it.
  expect(folded.kind).not.toBe(flat.kind);
  expect(
    folded.top.position.reduce((most, value, at) => (at % 3 === 2 ? Math.max(most, value) : most)),
  ).toBeGreaterThan(0.1);
});
