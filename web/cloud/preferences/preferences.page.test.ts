/*
 * Checks, against a faked service, that preferences changed on two devices end up merged, and that
 * colours and gradients of the first generation are taken over from local storage. The sync test
 * runs the real path from sign-in to the saved record.
 */
import { createPreferenceList } from "@ground/settings";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { savedPaintsStore } from "@ui/controls";
import { afterEach, expect, it, vi } from "vitest";
import { installPreferenceSync, pullPreferences } from ".";
import { convertLegacyGradient, importLegacySavedColours } from "./legacy-colours";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

it("lays changes over what another device saved meanwhile, and gives back what it doesn't know", async () => {
  const isEntry = (value: unknown) => typeof value === "string";
  const colours = createPreferenceList("colours", { isEntry });
  let record = { version: 3, prefs: { colours: ["red"], later: { x: 1 } } };
  // Makes just the first PUT lose. It brings version 3 but meets 4 and gets a 409; the next try
  // reads green and red, lays blue before them and saves as 5.
  let isOvertaken = true;
  fakeService({
    "GET /v1/studio/prefs": () => record,
    "PUT /v1/studio/prefs": ({ query, json }) => {
      if (isOvertaken) record = { version: 4, prefs: { ...record.prefs, colours: ["green", "red"] } };
      isOvertaken = false;
      if (Number(query.get("version")) !== record.version) return answer(409, { error: "version_moved" });
      record = { version: record.version + 1, prefs: json };
      return { version: record.version };
    },
  });
  installPreferenceSync();
  signInHere("ada");
  colours.put("blue");
  await pullPreferences();
  expect(record).toEqual({ version: 5, prefs: { colours: ["blue", "green", "red"], later: { x: 1 } } });
  expect([colours.value(), colours.unsent("ada")]).toEqual([["blue", "green", "red"], []]);
});

// Without stops, the two colours fall back to 0 and 1. In the second case 100 and 25 are
// percentages, the empty stop drops out and the rest is sorted. A single usable colour makes no
// gradient.
it.each([
  [
    { color1: "red", color2: "#00F" },
    { type: "linear", rotation: 0, at: [0, 1] },
  ],
  [
    {
      type: "radial",
      angle: 30,
      stops: [{ color: "red", position: 100 }, { color: "#00f", position: 25 }, {}],
    },
    { type: "radial", rotation: 30, at: [0.25, 1] },
  ],
  [{ stops: [{ color: "red" }], color1: "red" }, null],
])("takes over an older gradient: %j", (record, expected) => {
  const found = convertLegacyGradient(record);
  expect(
    found && { type: found.type, rotation: found.rotation, at: found.stops.map(({ offset }) => offset) },
  ).toEqual(expected);
});

it("takes over older colours once, in their order", () => {
  localStorage.setItem("savedColors", '["#f00", "no colour", null, "00ff00"]');
  importLegacySavedColours();
  expect(savedPaintsStore.colors()).toEqual(["#FF0000", "#00FF00"]);
  // Red is removed so that a second import would show: without the stored mark it would come back.
  savedPaintsStore.removeColor("#FF0000");
  importLegacySavedColours();
  expect(savedPaintsStore.colors()).toEqual(["#00FF00"]);
});
