/*
 * Checks when a font counts as missed and what ends that state. One test makes loading fail and
 * then brings the connection back; the other adds a face under the missing name without going
 * through the loader.
 */
import type { EditorWorld } from "@document/world/core";
import { expect, test, vi } from "vitest";
import { loadCatalogueFaces } from "./catalogue";
import { documentFonts, onFontsLoaded } from "./document-fonts";
import { isFontMissed, loadFontFamily, requestFontFace } from "./loading";

test("a font that doesn't come is asked for once, and again as soon as there is a connection", async () => {
  const world = { fonts: [] } as unknown as EditorWorld;
  const facesOf = (family: string) => [...documentFonts()!].filter((face) => face.family === family).length;
  const load = vi.spyOn(FontFace.prototype, "load").mockRejectedValue(new Error("404"));
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const ask = () => requestFontFace(world, "Lora", "400", false);
  // Texts ask whenever the page has finished loading fonts.
  const stop = onFontsLoaded(ask);
  ask();
  // Gets the same cached promise that `ask` started, so it waits for the failed attempt and
  // doesn't begin another.
  await loadFontFamily(world, "Lora");
  // Leaves time for a repeated request to show up, yet stays far below the 30 seconds after which
  // the loader itself tries again.
  await new Promise((later) => setTimeout(later, 300));
  expect([load.mock.calls.length, facesOf("Lora"), isFontMissed("Lora", "400", false)]).toEqual([1, 0, true]);

  // Real loading must be back before the event, which makes the listening text ask at once.
  load.mockRestore();
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(isFontMissed("Lora", "400", false)).toBe(false));
  expect(facesOf("Lora")).toBeGreaterThan(0);
  stop();
  warn.mockRestore();
});

test("a font that came from elsewhere after all is missed no longer", async () => {
  const isMissed = () => isFontMissed("House Type", "400", false);
  await loadFontFamily({ fonts: [] } as unknown as EditorWorld, "House Type");
  expect(isMissed()).toBe(true);
  const [{ src }] = (await loadCatalogueFaces("Anton")).filter((face) =>
    face.unicodeRange.startsWith("U+0000"),
  );
  const face = new FontFace("House Type", src);
  // Added before it loads, because the page reports only on faces that it holds.
  documentFonts()!.add(face);
  await face.load();
  // The family is still noted as missing; what ends it is that the page can now draw it.
  await vi.waitFor(() => expect(isMissed()).toBe(false));
});
