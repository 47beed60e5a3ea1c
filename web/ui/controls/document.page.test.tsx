import "../theme/theme.css";
import { flushLiveReaders } from "@document/live";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import { appendChild, createEntity, GeometryKind, PaintKind, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { mouse, show } from "../kit/testing";
import { DocumentContext } from "./document";
import { documentColors } from "./document-colors";
import { FillColorPicker } from "./fill-color-picker";
import { KeyframeToggle } from "./keyframe-toggle";

let shown: ReturnType<typeof show> | undefined;
afterEach(() => shown?.dispose());

/** A scene with a layer that has a red fill. */
function redLayer() {
  const world = createTestWorld();
  const c = world.components;
  const [scene, layer, fill] = [createEntity(world), createEntity(world), createEntity(world)];
  setComponent(world, scene, c.Playback, { playing: 1, loop: 0, speed: 1 });
  setComponent(world, layer, c.Geometry, GeometryKind.RECT);
  setComponent(world, layer, c.Position, { x: 5, y: 7 });
  appendChild(world, layer, scene);
  setComponent(world, fill, c.Paint, PaintKind.SOLID);
  setComponent(world, fill, c.Color, 0xff0000);
  appendChild(world, fill, layer);
  c.Computed.color[fill] = 0xff0000;
  c.Computed.localTime[layer] = 12;
  world.history.clear();
  return { world, c, scene, layer, fill };
}

test("the diamond adds a key with its companions, in one step, and stops the scene", async () => {
  const { world, c, scene, layer } = redLayer();
  const keys = (channel: string) => {
    const track = findKeyframeTrack(world, layer, channel);
    return track === null ? [] : keyframesOf(world, track).map((key) => c.Keyframe.time[key]);
  };
  shown = show(() => (
    <DocumentContext.Provider value={() => world}>
      <KeyframeToggle target={layer} property="position.x" alsoProperties={["position.y"]} />
      <KeyframeToggle target={scene} property="opacity" />
    </DocumentContext.Provider>
  ));
  expect(shown.querySelectorAll("button")).toHaveLength(1);
  const button = shown.querySelector("button")!;
  await mouse.click(button);
  expect([keys("position.x"), keys("position.y"), c.Playback.playing[scene]]).toEqual([[12], [12], 0]);
  expect(world.history.undoCount).toBe(1);
  flushLiveReaders(world);
  expect(button.getAttribute("aria-label")).toBe("Remove keyframe");
  button.focus();
  await userEvent.keyboard("{Enter}");
  expect([keys("position.x"), keys("position.y")]).toEqual([[], []]);
  world.history.undo();
  expect([keys("position.x"), keys("position.y")]).toEqual([[12], [12]]);
});

test("a drag in a fill's picker is one step, named after what it changes", async () => {
  const { world, c, fill } = redLayer();
  expect(documentColors(world)).toEqual([0xff0000]);
  shown = show(() => (
    <DocumentContext.Provider value={() => world}>
      <div style={{ width: "240px" }}>
        <FillColorPicker fillEid={fill} />
      </div>
    </DocumentContext.Provider>
  ));
  const hue = shown.querySelector('[aria-label="Hue"]')!.getBoundingClientRect();
  await mouse.press(hue.left + 10, hue.top + 6);
  await mouse.drag(hue.left + 20, hue.top + 6);
  await mouse.drag(hue.left + hue.width / 3, hue.top + 6);
  await mouse.release(hue.left + hue.width / 3, hue.top + 6);
  expect(c.Color[fill]).toBe(0x00ff00);
  expect(world.history.undoLabels).toEqual(["Update hue"]);
  world.history.undo();
  expect(c.Color[fill]).toBe(0xff0000);
});
