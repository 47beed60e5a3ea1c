/*
 * Draws the families that paint their own frames on real canvases and compares pixels, which plain
 * numbers of cards couldn't show. Pictures and family contents are awaited at the top, because
 * `test.each` needs its rows before a test runs. Each check opens a painter, sends it through
 * `draw`, which prepares, paints and reads the pixels back, and releases it at the end. The
 * bitmaps are shared by all tests.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import type { OpenPainter, TemplatePainter } from "../draw/painter";
import { FAMILIES } from "../families/index";

const FRAME = { width: 216, height: 270 };
const colours = ["#c03020", "#2060c0", "#e0c040"];
const pictures = await Promise.all(
  colours.map((colour, index) => {
    // The heights come to 60, 100 and 140, so the pictures differ in shape as well as colour; the
    // fill below is higher than each and gets clipped.
    const canvas = new OffscreenCanvas(80, 60 + 40 * index);
    const context = canvas.getContext("2d")!;
    context.fillStyle = colour;
    context.fillRect(0, 0, 80, 200);
    return createImageBitmap(canvas);
  }),
);

/** A device takes seconds where there is no graphics card: tests of their own look at them. */
const SLOW = ["mockup01"];

/** Families that draw their frames themselves; the others are asked for their cards alone. */
const drawing = (
  await Promise.all(
    [...FAMILIES.values()].map(async (family) => {
      if (SLOW.includes(family.id)) return [];
      const contents = await family.load();
      // An empty list vanishes in `flat()`, which leaves just the families with a painter.
      return "open" in contents ? { ...family, ...contents } : [];
    }),
  )
).flat();
const painterOf = (open: OpenPainter) => open({ mode: "offline", repaint: () => undefined });

async function draw(painter: TemplatePainter, params: TemplateParams, time: number) {
  const canvas = new OffscreenCanvas(FRAME.width, FRAME.height);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  // A frame is drawn into a part of a larger picture.
  context.scale(0.2, 0.2);
  const frame = { params, slots: pictures, time, width: 1080, height: 1350 };
  await painter.prepare?.(params, time);
  const cards = painter.draw(context, frame, pictures);
  const { data } = context.getImageData(0, 0, FRAME.width, FRAME.height);
  return { cards, data, settings: [context.globalAlpha, context.globalCompositeOperation, context.filter] };
}

test.each(drawing)(
  "$id shows the same picture again after a loop, and to a painter that never drew before",
  async ({ open, presets, loopSec }) => {
    const painter = painterOf(open);
    // Some families have a hundred, and take a while for each.
    const every = Math.ceil(presets.length / 5);
    // At most five presets are drawn: of 100 those at 0, 20, 40, 60 and 80, of 12 those at 0, 3, 6
    // and 9.
    for (const { slug, params } of presets.filter((_preset, at) => at % every === 0)) {
      const first = await draw(painter, params, 1.05);
      expect(first.data.some(Boolean), slug).toBe(true);
      expect(first.settings, slug).toEqual([1, "source-over", "none"]);
      // Moves the painter to another moment, so that state left from the first frame can't make
      // the repeat match.
      await draw(painter, params, 0.2);
      const fresh = painterOf(open);
      for (const again of [
        await draw(painter, params, 1.05 + loopSec(params)),
        await draw(fresh, params, 1.05),
      ]) {
        const differing = again.data.filter((value, at) => Math.abs(value - first.data[at]) > 3);
        // 216 × 270 pixels have 233,280 channel values, so up to 233 of them may be off by more
        // than 3.
        expect(differing.length, slug).toBeLessThan(first.data.length / 1000);
      }
      fresh.release?.();
    }
    painter.release?.();
  },
);

test.each(drawing)("$id draws stored parameters of any kind at once", async ({ open, defaults }) => {
  for (const value of [1e9, -1e9, Number.NaN, "7", null, {}, []]) {
    const params = Object.fromEntries(Object.keys(defaults).map((key) => [key, value]));
    const painter = painterOf(open);
    // What it loads first doesn't count.
    await draw(painter, defaults, 0);
    const started = performance.now();
    const { cards } = await draw(painter, params, 3);
    expect(cards.every(({ cx, cy, width, height }) => [cx, cy, width, height].every(Number.isFinite))).toBe(
      true,
    );
    expect(performance.now() - started, String(value)).toBeLessThan(100_000);
    painter.release?.();
  }
});
