/*
 * Keys are sent through the browser to the listeners that registerEditorCommands puts on window,
 * and the tests check what becomes of positions, time, selection, tool and undo labels. Focus,
 * hovering and the browser's default actions therefore take part in the result. The hooks build a
 * world with one selected scene before a test and take the listeners away after it; layers come
 * from a small helper. Several tests clear the history once their layers stand, so that the labels
 * they compare come from the keys. Some call pickColour, checkCreateScene or the keyframe
 * clipboard directly.
 */
import "@canvas/run/parts";
import { copyKeyframes, pasteKeyframes } from "@canvas/edit/keyframe-clipboard";
import { clipPathTarget, startClipPathPicking } from "@canvas/mask";
import { beginTextEdit, endTextEdit } from "@canvas/tools/text";
import { createCameraController } from "@document/camera";
import { selectEntitiesOnly } from "@document/clips";
import { setKeyframe } from "@document/keyframes";
import { keyframesOf } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  EditorTool,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { resizeEntity } from "@document/world/geometry";
import { addText } from "@picture/text/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { checkCreateScene, registerEditorCommands } from ".";
import { pickColour } from "./looks";

let world: EditorWorld;
let scene: number;
let keyboard: ReturnType<typeof registerEditorCommands>;

beforeEach(() => {
  world = createTestWorld();
  // The null matters: without it the parent would default to the scene variable, which is unset at
  // first and later still holds the entity of the previous test's world.
  scene = layer(null);
  attachComponent(world, scene, world.components.Scene);
  world.selection.scene = scene;
  keyboard = registerEditorCommands(world, createCameraController(world));
  keyboard.init();
});
afterEach(() => {
  // The listeners sit on window, which outlives a test. Left in place, they would answer the next
  // test's keys for the old world too.
  keyboard.dispose();
  document.body.replaceChildren();
});

/**
 * The default parent is read at each call, so it is the scene of the running test; null makes a
 * layer without a parent. Fills are appended in turn, so the last one made lies in front.
 */
function layer(parent: number | null = scene, fills = 0): number {
  const { Geometry, Position, Paint } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  setComponent(world, eid, Position, { x: 0, y: 0 });
  if (parent !== null) appendChild(world, eid, parent);
  for (let count = 0; count < fills; count++) {
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    appendChild(world, fill, eid);
  }
  return eid;
}

const x = (eid: number) => world.components.Position.x[eid];
/**
 * Playback is kept on the scene, not on the world, so this reads the scene that the hook made.
 */
const isPlaying = () => world.components.Playback.playing[scene] === 1;
const steps = () => world.history.undoLabels;

test("arrows move all selected layers in one step, also while held", async () => {
  const group = layer();
  const layers = [layer(), group, layer(group)];
  selectEntitiesOnly(world, layers);
  world.history.clear();
  // Shift makes the step 10 instead of 1. The third layer is selected too, but its position counts
  // from its group: it stays 0, or it would move twice.
  await userEvent.keyboard("{Shift>}{ArrowRight}{/Shift}");
  // What lies in the group moves with it.
  expect(layers.map(x)).toEqual([10, 10, 0]);
  expect(steps()).toEqual(["Nudge"]);
  // Five keydowns without a release between them: the first is a press, the other four are
  // repeats. The group goes from 10 to 5, and each repeat is folded back to the history's serial
  // at the press, which leaves one more label instead of five.
  await userEvent.keyboard("{ArrowLeft>5/}");
  expect(x(group)).toBe(5);
  expect(steps()).toEqual(["Nudge", "Nudge"]);
});

test("arrows step through the film while no layer is selected", async () => {
  const { Computed, Trim } = world.components;
  // A length of 300 leaves room for all the steps that follow.
  setComponent(world, scene, Trim, { start: 0, end: 300 });
  selectEntitiesOnly(world, []);
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{Shift>}{ArrowRight}{/Shift}{ArrowLeft}");
  // 1 + 1 + 10 - 1 = 11: Shift makes steps of ten here as well.
  expect(Computed.localTime[scene]).toBe(11);
  // Over the timeline a selected scene isn't meant either.
  const timeline = Object.assign(document.createElement("canvas"), { id: "timeline-canvas" });
  document.body.append(timeline);
  selectEntitiesOnly(world, [scene]);
  await userEvent.keyboard("{ArrowRight}");
  // With the scene selected and the pointer elsewhere, the arrow moves the scene from 0 to 1 and
  // leaves the time at 11. Over the timeline it is the other way round.
  expect([x(scene), Computed.localTime[scene]]).toEqual([1, 11]);
  await userEvent.hover(timeline);
  await userEvent.keyboard("{ArrowRight}");
  expect([x(scene), Computed.localTime[scene]]).toEqual([1, 12]);
});

test("all clips are selected over the timeline, and all scenes over the canvas", async () => {
  const timeline = Object.assign(document.createElement("canvas"), { id: "timeline-canvas" });
  const canvas = document.createElement("canvas");
  document.body.append(timeline, canvas);
  const clips = [layer(), layer()];
  const selectAllOver = async (place: HTMLElement) => {
    // Selecting the scene again before each round keeps the clips found in the first from passing
    // for a result of the second.
    selectEntitiesOnly(world, [scene]);
    // The place is recognised by the id timeline-canvas and by :hover, so the pointer has to be
    // there before the key is pressed.
    await userEvent.hover(place);
    await userEvent.keyboard("{Control>}a{/Control}");
    return [...queryEntities(world, [world.components.Selected])].sort();
  };
  expect(await selectAllOver(timeline)).toEqual(clips);
  expect(await selectAllOver(canvas)).toEqual([scene]);
});

test("one key cuts captions with their film, and makes texts bold", async () => {
  const { Caption, Computed, Geometry, Trim } = world.components;
  const clips = [layer(), layer()] as const;
  // The first clip is a text as well, so being a text does not by itself make the key mean bold:
  // as a caption, selected with another clip, it is cut.
  setComponent(world, clips[0], Geometry, GeometryKind.TEXT);
  setComponent(world, clips[0], Caption, {});
  for (const clip of clips) setComponent(world, clip, Trim, { start: 0, end: 60 });
  // The playhead stands in the middle of both clips, which run from 0 to 60, so each of them ends
  // at 30 after the cut.
  Computed.localTime[scene] = 30;
  selectEntitiesOnly(world, clips);
  world.history.clear();
  await userEvent.keyboard("{Control>}b{/Control}");
  expect(steps()).toEqual(["Split"]);
  expect(clips.map((clip) => Computed.end[clip])).toEqual([30, 30]);
  selectEntitiesOnly(world, [addText(world, "Title", { parent: scene })]);
  world.history.clear();
  await userEvent.keyboard("{Control>}b{/Control}");
  expect(steps()).toEqual(["Toggle bold"]);
});

test("two quick digits make one opacity", async () => {
  const eid = layer();
  selectEntitiesOnly(world, [eid]);
  world.history.clear();
  await userEvent.keyboard("45");
  // The 4 and the 5 are read together as 45 percent and share one undo step.
  expect(world.components.Appearance.opacity[eid]).toBe(0.45);
  await userEvent.keyboard("0");
  // The third digit does not extend the 45. It begins a new value, and a 0 by itself stands for
  // full opacity, with an undo step of its own.
  expect(world.components.Appearance.opacity[eid]).toBe(1);
  expect(steps()).toEqual(["Opacity", "Opacity"]);
});

test("layers get a scene around them where they are, and scenes none", async () => {
  const { Position, Scene } = world.components;
  const layers = [layer(null), layer(null)];
  for (const [at, eid] of layers.entries()) {
    resizeEntity(world, eid, { width: 100, height: 50 });
    // The layers start at 2000 and 2300 and are 100 wide, so together they reach from 2000 to
    // 2400: a scene at 2000 with a width of 400.
    setComponent(world, eid, Position, { x: 2000 + at * 300, y: 70 });
  }
  selectEntitiesOnly(world, layers);
  await userEvent.keyboard("{Control>}{Alt>}g{/Alt}{/Control}");
  const made = world.selection.scene!;
  // Positions count from the parent, so the layers become 0 and 300 inside the new scene and stay
  // where they were on the canvas.
  expect(layers.map((eid) => [parentOf(world, eid), x(eid)])).toEqual([
    [made, 0],
    [made, 300],
  ]);
  expect([x(made), world.components.Computed.width[made], hasComponent(world, made, Scene)]).toEqual([
    2000,
    400,
    true,
  ]);
  // The check looks at the present selection, which is now the scene that was just made.
  expect(checkCreateScene(world)).toEqual({
    ok: false,
    kind: "frames",
    reason: "That is already a scene, and a scene cannot go inside another scene.",
  });
});

test("a scene made inside another one plays with it, and none is made where it could not play", async () => {
  const inside = layer();
  resizeEntity(world, inside, { width: 100, height: 50 });
  selectEntitiesOnly(world, [inside]);
  await userEvent.keyboard("{Control>}{Alt>}g{/Alt}{/Control}");
  const made = parentOf(world, inside)!;
  expect(parentOf(world, made)).toBe(scene);
  // The outer scene stays the current one, unlike in the test before, where the layers had no
  // scene and the new one became current.
  expect(world.selection.scene).toBe(scene);
  // What reaches beyond it was seen before.
  expect(hasComponent(world, made, world.components.ClipsContent)).toBe(false);

  // This group has no parent, so no scene lies above it that could play one made inside.
  const group = layer(null);
  attachComponent(world, group, world.components.Group);
  selectEntitiesOnly(world, [layer(group)]);
  expect(checkCreateScene(world)).toMatchObject({ ok: false, kind: "group" });
});

test("while clip paths are picked, their key does nothing else", async () => {
  const target = layer();
  startClipPathPicking(world, target);
  selectEntitiesOnly(world, [target]);
  // Making the layer may have left steps of its own, so the count is compared with this one and
  // not with zero.
  const before = steps().length;
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  expect([steps().length, clipPathTarget(world)]).toEqual([before, target]);
  await userEvent.keyboard("{Escape}");
  expect(clipPathTarget(world)).toBeNull();
});

test("a picked colour goes to the front solid fill that shows", () => {
  const { Color, Hidden } = world.components;
  const eid = layer(scene, 2);
  const [back, front] = world.components.Cache.fills[eid];
  // The front fill is hidden, so the colour has to go past it to the one behind, and the hidden
  // one must not even gain a Color.
  attachComponent(world, front, Hidden);
  selectEntitiesOnly(world, [eid]);
  expect(pickColour(world, 0x123456)).toBe(1);
  expect([Color[back], hasComponent(world, front, Color)]).toEqual([0x123456, false]);
});

test("Space plays when tapped and is the hand while held", async () => {
  world.selection.tool = EditorTool.PEN;
  // The key comes up before the 200 ms of holding are over, so the pen is never exchanged for the
  // hand, and the release starts playback.
  await userEvent.keyboard(" ");
  expect([isPlaying(), world.selection.tool]).toEqual([true, EditorTool.PEN]);

  await userEvent.keyboard("{ >}");
  await vi.waitFor(() => expect(world.selection.tool).toBe(EditorTool.HAND));
  // The release compares the camera with its state at the press. Without this move it would count
  // as a tap, however long the key was held, and stop the playback that the first tap began.
  world.camera.e += 40;
  await userEvent.keyboard("{/ }");
  expect([isPlaying(), world.selection.tool]).toEqual([true, EditorTool.PEN]);
});

test("keys of a field, a menu or a focused button stay theirs", async () => {
  const eid = layer();
  selectEntitiesOnly(world, [eid]);
  const undoable = steps().length;
  const pressed = vi.fn();
  document.body.innerHTML =
    '<input value="a"><button>Button</button><div role="menu" tabindex="0">Menu</div>';
  const [input, button, menu] = document.body.children as unknown as HTMLElement[];
  button.addEventListener("click", pressed);

  input.focus();
  await userEvent.keyboard("r{Backspace}{Control>}z{/Control}");
  menu.focus();
  await userEvent.keyboard("r{Backspace}");
  // A menu that was closed fades with the focus in it; that key closed it, the next one is the editor's.
  menu.addEventListener("keydown", (event) => {
    // The editor's capturing listener on window has looked for this mark before the menu sets it,
    // so the first Escape still counts as the menu's own. On the second the mark is found, and the
    // key passes although the menu prevents its default again.
    menu.dataset.closed = "";
    event.preventDefault();
  });
  await userEvent.keyboard("{Escape}");
  expect(hasComponent(world, eid, world.components.Selected)).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(hasComponent(world, eid, world.components.Selected)).toBe(false);
  selectEntitiesOnly(world, [eid]);

  input.focus();
  await userEvent.keyboard("{Tab}");
  // Tab makes the focus visible, and the editor remembers the button as reached by keyboard. That
  // is why Space and Enter below press it, twice in all, instead of playing.
  expect(document.activeElement).toBe(button);
  await userEvent.keyboard(" {Enter}");
  expect(pressed).toHaveBeenCalledTimes(2);
  expect([world.selection.tool, isPlaying(), steps().length]).toEqual([EditorTool.MOVE, false, undoable]);
  // Reached with the mouse it is done with its work.
  button.blur();
  // The blur before this lets the click bring a new focusin. The button was focused with the mouse
  // this time, so it is no longer remembered as reached by keyboard.
  await userEvent.click(button);
  await userEvent.keyboard(" ");
  // The third call is the mouse click itself. Space adds none and starts playback.
  expect([pressed.mock.calls.length, isPlaying()]).toEqual([3, true]);
  expect(queryEntities(world, [world.components.Selected])).toEqual([eid]);

  // Nobody types into a checkbox: an undo right after a click on it is the editor's.
  button.outerHTML = '<input type="checkbox">';
  await userEvent.click(document.querySelector("[type=checkbox]")!);
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(steps()).toHaveLength(undoable - 1);
});

test("who presses a button beside the text that they write goes on writing", async () => {
  const text = addText(world, "Hi", { x: 0, y: 0 });
  const button = document.createElement("button");
  world.canvas = document.createElement("canvas");
  document.body.append(world.canvas, button);
  beginTextEdit(world, text, false);
  await userEvent.click(button);
  // The r is written and deleted again, then "t v" follows: "Hi" becomes "Hit v". The space is a
  // character too and must not start playback.
  await userEvent.keyboard("r{Backspace}t v");
  expect(world.components.Chars[text]).toBe("Hit v");
  expect(world.selection.tool).toBe(EditorTool.TEXT_EDIT);
  endTextEdit(world);
});

test("who saves while they write a text goes on writing, and the browser saves no page", async () => {
  const text = addText(world, "Hi", { x: 0, y: 0 });
  world.canvas = document.createElement("canvas");
  const stage = document.createElement("div");
  stage.append(world.canvas);
  document.body.append(stage);
  beginTextEdit(world, text, false);
  const saved = vi.fn((event: Event) => event.preventDefault());
  window.addEventListener("engine:save", saved, { once: true });
  // An event made by hand can be asked afterwards whether its default was prevented. It has to be
  // cancelable for that, and it has to bubble to reach the listener on window.
  const press = new KeyboardEvent("keydown", { key: "s", ctrlKey: true, bubbles: true, cancelable: true });
  document.activeElement!.dispatchEvent(press);
  expect([press.defaultPrevented, saved.mock.calls.length]).toEqual([true, 1]);
  await userEvent.keyboard("t");
  expect(world.components.Chars[text]).toBe("Hit");
  endTextEdit(world);
});

test("keyframes of a second fill land on another layer's only one", () => {
  const [from, to, empty] = [layer(scene, 2), layer(scene, 1), layer()];
  const { Cache, Computed } = world.components;
  // The keyframe belongs to the fill at index 1, and the layer that receives it has a fill at
  // index 0 alone.
  const copied = setKeyframe(world, Cache.fills[from][1], "opacity", { time: 0, value: 0.5 });
  selectEntitiesOnly(world, [copied]);
  expect(copyKeyframes(world)).toBe(true);
  Computed.localTime[to] = 12;
  selectEntitiesOnly(world, [to]);
  expect(pasteKeyframes(world)).toBe(true);
  const tracks = Cache.keyframeTracks[to];
  expect(tracks.map((track) => world.components.KeyframeTrack.target[track])).toEqual([Cache.fills[to][0]]);
  // The copied keyframe lay at 0 and the playhead of the receiving layer stands at 12, so it
  // arrives at 12.
  expect(keyframesOf(world, tracks[0]).map((key) => world.components.Keyframe.time[key])).toEqual([12]);
  selectEntitiesOnly(world, [empty]);
  pasteKeyframes(world);
  // Without a fill there is nothing that the opacity could belong to, so no track is made for the
  // layer.
  expect(Cache.keyframeTracks[empty] ?? []).toEqual([]);
});

test("Escape leads from a button that was reached by keyboard back to the layer, which the next one lets go", async () => {
  const eid = layer();
  selectEntitiesOnly(world, [eid]);
  document.body.insertAdjacentHTML("beforeend", "<button>Button</button>");
  const isSelected = () => hasComponent(world, eid, world.components.Selected);
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe("Button");
  await userEvent.keyboard("{Escape}");
  // The first Escape is used up by taking the focus from the button, so it does not reach the
  // command that clears the selection.
  expect([document.activeElement, isSelected()]).toEqual([document.body, true]);
  await userEvent.keyboard("{Escape}");
  expect(isSelected()).toBe(false);
});

test("words that somebody selected on the page are copied, not the selected layer", async () => {
  selectEntitiesOnly(world, [layer()]);
  const prompt = document.createElement("p");
  prompt.className = "select-text";
  prompt.textContent = "A fox in the snow";
  document.body.append(prompt);
  const copied = vi.fn();
  // The browser sends a copy event if the keydown was left to it; had the editor taken the keys
  // for the layer, their default would have been prevented.
  document.addEventListener("copy", copied, { once: true });
  getSelection()!.selectAllChildren(prompt);
  await userEvent.keyboard("{Control>}c{/Control}");
  expect(copied).toHaveBeenCalled();
});
