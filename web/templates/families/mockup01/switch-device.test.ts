/*
 * Checks what becomes of a mockup's settings when its device is changed, and how long its film is
 * heard. The switch goes through the panel's own control, so the tests cover the path a user's
 * choice takes. `withDevice` gives back complete settings, which lets one switch follow another.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { contents } from "./contents";
import { mockup01 } from "./family";

const controls = contents.controls.flatMap((section) => section.controls);
/** The settings of a mockup once another device was chosen in its panel. */
function withDevice(params: TemplateParams, device: string): TemplateParams {
  const control = controls.find((one) => one.kind === "options" && one.key === "device");
  if (control?.kind !== "options") throw new Error("There is no choice of devices");
  const shown = { ...mockup01.defaults, ...params };
  // `write` gives only what changes. A key it sets to `undefined` still overwrites the old value
  // in this spread, which is how a setting is dropped.
  return { ...shown, ...control.write!(device, shown) };
}
/**
 * The index serves as the time: `keys(0, 50)` has 0 at time 0 and 50 at time 1.
 */
const keys = (...values: number[]) => values.map((value, time) => ({ time, value, easing: "" }));

test("a lid opens as far on another laptop, and no display's tilt shuts one", () => {
  expect(withDevice({ device: "displayxdr", lidAngle: 17 }, "macbook14").lidAngle).toBeUndefined();
  expect(withDevice({ device: "macbook14", lidAngle: 100 }, "displayxdr").lidAngle).toBeUndefined();
  expect(withDevice({ device: "iphoneduo", lidAngle: 40 }, "iphone18pro").lidAngle).toBeUndefined();
});

test("a colour of one's own stays on every device that can be painted", () => {
  const red = { device: "universal", bodyColor: "#ff0000" };
  for (const device of ["macbook14", "ipadpro", "displayxdr"])
    expect(withDevice(red, device).bodyColor, device).toBe("#ff0000");
  // This phone can't be painted, so red gives way to a colour of its own.
  expect(withDevice(red, "iphone18pro").bodyColor).toBe("#2e0f14");
});

test("another device has the keyframes that move it, and no others", () => {
  const paramTracks = { standHeight: keys(0, 50), lidAngle: keys(0, 10), tiltY: keys(0, 90) };
  const phone = withDevice({ device: "displayxdr", paramTracks }, "iphone18pro");
  expect(phone.paramTracks).toEqual({ tiltY: paramTracks.tiltY });
  // A home screen alone keeps the phone's motion for when it is on one again.
  const home = { device: "iphone18pro", homeFrame: "device", paramTracks: { tiltY: paramTracks.tiltY } };
  // The second switch starts from the result of the first, so motion lost on either way would
  // show.
  const back = withDevice(withDevice(home, "appicon"), "iphone18pro");
  expect([back.homeFrame, back.paramTracks]).toEqual(["device", home.paramTracks]);
});

test("devices that show one film are heard for as long as they are seen", () => {
  const film = { seconds: 30, total: 15 };
  // Three lengths that differ tell them apart: the expected `out` of 15 is `total`, not the film's
  // 30 seconds or the mockup's 10.
  const heard = (device: string) => contents.heardFilm!({ ...mockup01.defaults, device, duration: 10 }, film);
  for (const device of ["iphone18pro", "universal", "phoneflat"])
    expect(heard(device), device).toEqual([{ at: 0, in: 0, out: 15 }]);
  expect(heard("story")).toEqual([]);
});
