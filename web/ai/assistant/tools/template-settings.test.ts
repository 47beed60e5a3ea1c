/*
 * Checks which settings readTemplateSettings lets through for the mockup01 family. Each case hands
 * it what the template shows now and what is asked for, then looks at the settings that come back
 * or at the error.
 */
import type { TemplateParams } from "@document/world/templates";
import { contents } from "@templates/families/mockup01/contents";
import { mockup01 } from "@templates/families/mockup01/family";
import { expect, test } from "vitest";
import { readTemplateSettings } from "./methods/template-params";

const read = (shown: TemplateParams, given: TemplateParams) =>
  readTemplateSettings(mockup01, contents, shown, given);

test.each<[TemplateParams, TemplateParams]>([
  [{ device: "macbook14" }, { bodyColor: "#ff8800" }],
  [{ device: "displayxdr" }, { lidAngle: -5 }],
  [{ device: "phoneflat" }, { flatPhone: "ipadpro11-silver-landscape" }],
  [{ device: "story" }, { storyAvatarColor: "#f58529" }],
])("what the panel of %o sets can be set: %o", (shown, given) => {
  expect(read(shown, given)).toEqual(given);
});

test("settings count for the device that is chosen with them", () => {
  // The device of the same call counts although lidAngle stands before it: 120 is read for
  // macbook14, not for universal.
  const { device, lidAngle } = read({ device: "universal" }, { lidAngle: 120, device: "macbook14" });
  expect([device, lidAngle]).toEqual(["macbook14", 120]);
  expect(() => read({ device: "macbook14" }, { lidAngle: 170 })).toThrow("130");
  expect(() => read({ device: "iphone18pro" }, { bodyColor: "#ff8800" })).toThrow("must be one of");
});

test("a setting that keyframes hold isn't set in vain", () => {
  const paramTracks = {
    posY: [{ time: 0, value: -3, easing: "" }],
    tiltY: [{ time: 0, value: 9, easing: "" }],
  };
  const shown = { posY: 0.5, paramTracks };
  expect(() => read(shown, { posY: 0 })).toThrow('paramTracks without "posY"');
  // Giving tracks without posY in the same call frees posY, while tiltY keeps its track.
  const still = { posY: 0, paramTracks: { tiltY: paramTracks.tiltY } };
  expect(read(shown, still)).toEqual(still);
  // Values equal to those shown drop out, so repeating the held posY is no error and tiltX alone
  // is left.
  expect(read(shown, { ...shown, tiltX: 4 })).toEqual({ tiltX: 4 });
});
