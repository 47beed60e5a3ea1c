/*
 * Checks that a template described as a preset can be mounted again with the same look, that a
 * refused upload becomes a download, and that saving a draft sends present settings with the
 * earlier film. The round trips follow one path: mount a catalogue preset, describe it, pass it
 * through JSON, turn it into a catalogue entry and mount that. Where a test needs the service, a
 * stubbed fetch answers in its place. The stub and the sign-in are shared by the whole module, so
 * both are reset after each test.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { groupSelection } from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import { replaceBackgroundFills } from "@document/paints";
import { hasComponent, selectOnly, setComponent } from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { answer, signInHere } from "@service/session/testing";
import { catalogueEntry, entryOfArrival, type FamilyEntry, loadPreset } from "@templates/catalogue";
import { listTemplateMounts, mountTemplatePreset, replaceTemplate, withBackdrop } from "@templates/programs";
import { DocumentContext } from "@ui/controls/document";
import { show } from "@ui/kit/testing";
import { createComponent } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import { capturePresetPoster, capturePresetVideo } from "./capture";
import { describePreset } from "./entry";
import { PresetAuthoringPanel } from "./panel";
import type { PresetEntry } from "./service";

/**
 * Taken before any stubbing; read later, the name would give the stub, which would then call
 * itself without end.
 */
const realFetch = fetch;
/** Answers the service's part, and leaves the application its own files. */
const serve = (reply: (address: string, init?: RequestInit) => Response) =>
  vi.stubGlobal("fetch", (address: string, init?: RequestInit) =>
    String(address).includes("/template-service/") ? reply(String(address), init) : realFetch(address, init),
  );
afterEach(() => {
  vi.unstubAllGlobals();
  // The sign-in is not a stubbed global, so unstubbing leaves it, and "ada" would carry over into
  // the next test.
  signInHere(null);
});

/**
 * Mounts carousel-04 with a picture that belongs to this project, so that a test can tell what is
 * the project's own from what is the preset's. The file holds a single letter, which is why the
 * size is handed over beside it.
 */
async function placeCarousel() {
  const { world } = await createStage();
  const file = new File(["x"], "own.png", { type: "image/png" });
  const picture = await addAsset(world, file, { width: 40, height: 30 });
  const entry = catalogueEntry("carousel-04") as FamilyEntry;
  const { family } = entry;
  const preset = await loadPreset(entry);
  const frame = await mountTemplatePreset(world, family, preset, { images: [picture] });
  return { world, family, frame, picture };
}

test("a template looks elsewhere as it does here, and takes no picture along", async () => {
  const { world, family, frame, picture } = await placeCarousel();
  const plain = await loadPreset(catalogueEntry("carousel-04") as FamilyEntry);
  // The mounted carousel has a picture and the freshly loaded preset has none, yet the settings
  // are equal: neither the picture nor the usual black backdrop is written into them.
  expect((await describePreset(world, frame)).params).toEqual(plain.params);
  const stops = [
    { offset: 0, color: "#102030" },
    { offset: 1, color: "#a0b0c0" },
  ];
  // Changes the fills of the frame and not the template's settings, so the gradient reaches the
  // entry only through the backdrop step of describePreset.
  replaceBackgroundFills(world, frame, { kind: "gradient", angleDeg: 30, stops });
  const entry = await describePreset(world, frame);
  expect(JSON.stringify(entry)).not.toContain(picture);
  // Goes through text as a sent entry does, which also drops keys that are undefined.
  const sent = JSON.parse(JSON.stringify(entry));
  const preset = await loadPreset(entryOfArrival({ ...sent, shelf: "Cards" }) as FamilyEntry);
  const again = await mountTemplatePreset(world, family, preset);
  // With empty settings handed in, the answer holds just what lies behind the template.
  const behind = (host: number) => withBackdrop(world, host, {});
  expect(behind(again)).toEqual(behind(frame));
  expect((await describePreset(world, again)).params).toEqual(entry.params);

  // The same where it takes the place of another one, and where another one takes its.
  const other = await loadPreset(catalogueEntry("carousel-05") as FamilyEntry);
  await replaceTemplate(world, again, family, other);
  // The gradient has to be gone here. Otherwise the last comparison would pass on a leftover, not
  // on what the preset brings.
  expect(behind(again)).toEqual({ fadeBg: "#000000" });
  await replaceTemplate(world, again, family, preset);
  expect(behind(again)).toEqual(behind(frame));
});

test("a dock comes out in the frame and at the place where it was left", async () => {
  const { world } = await createStage();
  const { family } = catalogueEntry("dock-01") as FamilyEntry;
  const usual = await loadPreset(catalogueEntry("dock-01") as FamilyEntry);
  const frame = await mountTemplatePreset(world, family, usual);
  // Mounting answers the frame around the dock, so the dock itself is looked up. Nothing else is
  // mounted yet, which makes it the first.
  const dock = listTemplateMounts(world)[0]!;
  // The dock is moved after mounting, so its place has to travel in the entry, as the distance
  // between its corner and that of the frame.
  setComponent(world, dock, world.components.Position, { x: 40, y: 1200 });
  const { Position } = world.components;
  const placeOf = (layer: number) => ({
    ...{ x: Position.x[layer], y: Position.y[layer] },
    ...getEntityPixelSize(world, layer),
  });
  const sent = JSON.parse(JSON.stringify(await describePreset(world, dock)));
  const preset = await loadPreset(entryOfArrival({ ...sent, shelf: "Home screens" }) as FamilyEntry);
  const again = await mountTemplatePreset(world, family, preset);
  expect(getEntityPixelSize(world, again)).toEqual(getEntityPixelSize(world, frame));
  // Two docks are mounted by now, and the one that isn't the first is the one from the saved
  // preset.
  expect(placeOf(listTemplateMounts(world).find((layer) => layer !== dock)!)).toEqual(placeOf(dock));

  // A group now lies between dock and frame. The description must not change, because the place is
  // measured from the scene around and not from the direct parent.
  selectOnly(world, dock);
  expect(groupSelection(world)).not.toBeNull();
  expect(JSON.parse(JSON.stringify(await describePreset(world, dock)))).toEqual(sent);
});

test("what the service refuses is saved on this device, and the project stays as it is", async () => {
  const { world, frame } = await placeCarousel();
  const { Workarea } = world.components;
  setComponent(world, frame, Workarea, { start: 12, end: 40 });
  // Counted after the work area is set, so a difference at the end can only come from the
  // captures.
  const steps = world.history.undoCount;
  signInHere("ada");
  serve(() => answer(403, { error: "not_admin", message: "Only administrators can do this." }));
  const saved: string[] = [];
  // Stands in for the browser's download and notes the file name the link carries.
  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push(this.download);
  });
  const told: string[] = [];
  const tell = (title: string, description = "") => void told.push(`${title}: ${description}`);
  // Warnings and errors go into the same list, so an unexpected error would break the exact
  // comparison below.
  const stop = lendSlots(notices, { warning: tell, error: tell });
  const entry = await describePreset(world, frame);
  expect(await capturePresetPoster(entry, 1)).toBeNull();
  const stopping = new AbortController();
  // Stops at the first progress it hears of. A cancelled film leaves neither a file nor a notice,
  // so both lists below hold the poster alone.
  expect(await capturePresetVideo(entry, () => stopping.abort(), stopping.signal)).toBeNull();
  stop?.();
  click.mockRestore();
  expect(saved).toEqual(["carousel-04.jpg"]);
  expect(told).toEqual([
    "Poster saved to disk: Couldn’t attach it (server answered 403 Only administrators can do this.) — carousel-04.jpg downloaded instead.",
  ]);
  expect([Workarea.start[frame], Workarea.end[frame], world.history.undoCount]).toEqual([12, 40, steps]);
  expect(hasComponent(world, frame, world.components.Deleted)).toBe(false);
});

test("a draft has the template's settings of now, and the film that was made before", async () => {
  const { world, frame } = await placeCarousel();
  const entry = await describePreset(world, frame);
  const film = { thumb: "/template-service/media/carousel-04/0.webm", thumbDur: 4 };
  // The count of 99 stands for outdated settings: it must not come back in what is sent, while
  // thumb and thumbDur must.
  const drafts = {
    ...{ slug: entry.slug, versions: [2], published: true },
    entry: { ...entry, ...film, params: { count: 99 } },
  };
  let sent: PresetEntry | undefined;
  signInHere("ada");
  serve((address, init) => {
    if (init?.method === "POST") sent = JSON.parse(String(init.body));
    if (init?.method === "POST") return answer(200, { versions: [3, 2], version: 3 });
    return answer(200, address.includes("/drafts") ? [drafts] : { catalog: 1, version: 0, presets: [] });
  });
  const page = show(() =>
    createComponent(DocumentContext.Provider, {
      value: () => world,
      get children() {
        // Made inside a getter, so the panel is created under the provider and finds the document
        // in its context.
        return createComponent(PresetAuthoringPanel, { host: frame });
      },
    }),
  );
  const press = (label: string) =>
    [...page.querySelectorAll("button")].find(({ textContent }) => textContent === label)?.click();
  // The label changes once the draft's film has arrived. Pressing earlier would send an entry
  // without it.
  await expect.poll(() => page.textContent).toContain("Re-create video");
  press("Save draft");
  await expect.poll(() => sent).toBeDefined();
  expect(sent).toMatchObject({ ...film, params: entry.params });
  page.dispose();
});
