/*
 * Pins down the contract helpers that work on plain values: channel names, tab routes and order,
 * recording areas, the recorder bar's set-up and version labels. Most cases sit at an edge, such
 * as one character too many or a screen that is too small, so a changed limit shows up here.
 * Nothing is mocked and no state is shared, so the tests run in any order.
 */
import { expect, it } from "vitest";
import { updateVersionLabel } from "./app-update";
import { MAIN_CHANNELS } from "./channels";
import { areaScreen, clampRecorderArea, mapPointerIntoArea, parseRecorderArea } from "./recorder";
import { cleanAreaPresets, recorderBarBounds, setupImage, setupOptions } from "./recorder-overlay";
import {
  describeDesktopTab,
  desktopTabDropIndex,
  desktopTabKeepsCommandDigit,
  desktopTabRoute,
  moveDesktopTabId,
  nextDesktopTabId,
} from "./tabs";

it("gives every channel one name of its own", () => {
  // A set drops repeated texts, so two keys with the same channel name make it smaller than the
  // list.
  const names = Object.values(MAIN_CHANNELS);
  expect(new Set(names).size).toBe(names.length);
});

/**
 * Its letters matter: they make the upper-case row below a different text, which digits alone
 * would not.
 */
const id = "0a1b2c3d-0000-4000-8000-00000000000f";
// Null refuses the route as a whole; a bad parameter only gets lost and the page stays. A project
// of 160 characters is kept and one of 161 dropped, and a parameter given twice goes even if both
// values agree. URL parsers read a backslash as a slash and skip tabs, so those rows would
// otherwise lead to another host.
it.each([
  ["/home", "/"],
  ["/?project=p1", "/studio?project=p1"],
  ["/?dashboard=settings&x=1", "/?dashboard=settings"],
  ["/?dashboard=templates", "/studio?dashboard=templates"],
  ["/templates", null],
  ["/view/a", null],
  ["//evil.example/studio", null],
  ["/\\evil.example/studio", null],
  ["/\t/evil.example", null],
  ["studio", null],
  [7, null],
  [`/?project=${"a".repeat(161)}`, "/studio"],
  [`/?project=${"a".repeat(160)}`, `/studio?project=${"a".repeat(160)}`],
  ["/production?mode=video&mode=video", "/production"],
  ["/production?mode=video", "/production?mode=video"],
  [`/orvel?board=${id}`, `/orvel?board=${id}`],
  [`/orvel?board=${id.toUpperCase()}`, "/orvel"],
  [`/orvel?board=${id}&board=${id}`, "/orvel"],
  [`/orvel-entry?return=/orvel/media/${id}`, `/orvel?return=%2Forvel%2Fmedia%2F${id}`],
  [`/orvel?return=/orvel/media/${id}/x`, "/orvel"],
])("brings the route %s into the form %s", (route, canonical) => {
  expect(desktopTabRoute(route)).toBe(canonical);
});

// "constructor" is a name that plain objects inherit, so a careless lookup would find something;
// it has to fall back to the dashboard.
it.each([
  ["/", "Dashboard", "home"],
  ["/?dashboard=help", "Help", "account"],
  ["/?dashboard=constructor", "Dashboard", "home"],
  ["/studio", "Studio", "studio"],
  ["/studio?project=a", "Untitled project", "studio"],
  ["/production", "Image", "production"],
])("names the tab of %s %s", (route, title, kind) => {
  expect(describeDesktopTab(route)).toEqual({ title, kind });
});

it("orders tabs", () => {
  // Places outside the list are clamped, 99 to the end and -3 to the start, while NaN leaves the
  // order alone.
  expect(moveDesktopTabId([1, 2, 3], 1, 99)).toEqual([2, 3, 1]);
  expect(moveDesktopTabId([1, 2, 3], 3, -3)).toEqual([3, 1, 2]);
  expect(moveDesktopTabId([1, 2, 3], 1, Number.NaN)).toEqual([1, 2, 3]);
  // Tab 9 isn't in the list, and the step goes as if from the first tab.
  expect(nextDesktopTabId([1, 2], 9, 1)).toBe(2);
  expect(nextDesktopTabId([1, 2], 1, -1)).toBe(2);
  expect(nextDesktopTabId([], 1, 1)).toBeUndefined();
  // A tab takes the place of a neighbour once its centre reaches the neighbour's.
  expect(desktopTabDropIndex([0, 100, 200], 100, 0, 99)).toBe(0);
  // The first tab's centre moves from 50 to 150, exactly its neighbour's; with 99 it stopped at
  // 149.
  expect(desktopTabDropIndex([0, 100, 200], 100, 0, 100)).toBe(1);
  expect(desktopTabDropIndex([0, 100, 200], 100, 2, -100)).toBe(1);
  expect(desktopTabKeepsCommandDigit("/studio?project=a", "1")).toBe(true);
  expect(desktopTabKeepsCommandDigit("/studio", "1")).toBe(false);
});

it("reads and clamps recording areas", () => {
  expect(parseRecorderArea("-20,0,640,480")).toEqual({ x: -20, y: 0, width: 640, height: 480 });
  for (const text of ["1,2,3", "1.5,0,64,64", "1000000,0,1,1", "0,0,0,480"])
    expect(parseRecorderArea(text)).toBeNull();
  const far = { x: -10, y: 5000, width: 10, height: 10 };
  // Both sides grow from 10 to 64, then y becomes 1080 − 64 = 1016 and x rises to 0.
  expect(clampRecorderArea(far, { width: 1920, height: 1080 })).toEqual({
    x: 0,
    y: 1016,
    width: 64,
    height: 64,
  });
  expect(clampRecorderArea(far, { width: 40, height: 30 })).toEqual({ x: 0, y: 0, width: 40, height: 30 });
  // A quarter and half of 1600 × 900, on even pixels.
  const half = { x: 400, y: 225, width: 800, height: 450 };
  const screen = { width: 1600, height: 900 };
  expect(clampRecorderArea(half, areaScreen(screen, 1))).toEqual({ ...half, y: 226 });
  expect(clampRecorderArea(half, areaScreen(screen, 2))).toEqual(half);
  // At 1.5, whole units land on even pixels in steps of 4, as 4 × 1.5 = 6 but 2 × 1.5 = 3. So 225
  // goes to 224 and 450 to 452, while 400 and 800 already fit.
  expect(clampRecorderArea(half, areaScreen(screen, 1.5))).toEqual({ ...half, y: 224, height: 452 });
  const area = { x: 100, y: 0, width: 100, height: 100 };
  // 4 outside the edge still counts and is pulled to 0; 6 outside, in the next line, does not.
  expect(mapPointerIntoArea({ x: 96, y: 50 }, area)).toEqual({ cx: 0, cy: 0.5 });
  expect(mapPointerIntoArea({ x: 94, y: 50 }, area)).toBeNull();
});

it("takes from a page's set-up only what its bar can show", () => {
  const picture = "data:image/png;base64,AAAA";
  const options = setupOptions([
    { value: 7, label: "no text" },
    { value: "a", label: "", kind: "tab", thumbnail: "data:image/gif;base64,AAAA" },
    ...Array.from({ length: 70 }, (_, index) => ({ value: `s${index}`, thumbnail: picture })),
  ]);
  expect(options[0]).toEqual({ value: "a", label: "a" });
  // 72 go in. The first 60 count, and the one whose value is no text is then dropped.
  expect(options).toHaveLength(59);
  expect(options.filter(({ thumbnail }) => thumbnail)).toHaveLength(24);
  expect(setupImage(picture, picture.length - 1)).toBeUndefined();
  expect(setupImage(`${picture}" onerror="x`, 100)).toBeUndefined();
  const areas = ["0,0,640,480", "9,9,640,480", "0,0,64"].map((value) => ({ value }));
  expect(cleanAreaPresets(areas)).toEqual([{ value: "0,0,640,480", label: "640 × 480" }]);
  expect(recorderBarBounds({ x: 0, y: 0, width: 1920, height: 1080 }).y).toBe(1004);
  // 76 above the bottom, as in the case before, would be 65 − 76 = −11, so y stays at the area's
  // top.
  expect(recorderBarBounds({ x: 0, y: 5, width: 200, height: 60 })).toEqual({
    x: 0,
    y: 5,
    width: 200,
    height: 48,
  });
});

it.each([
  ["Velk v1.4.2 ", "v1.4.2"],
  ["2.0.0-beta.1", "v2.0.0-beta.1"],
  [" Nightly ", "Nightly"],
])("labels the release %s %s", (name, label) => {
  expect(updateVersionLabel(name)).toBe(label);
});
