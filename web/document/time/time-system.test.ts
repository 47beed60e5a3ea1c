/*
 * Builds small worlds by hand, sets a root's clock and reads back what the time step wrote. Tests
 * about times alone go through refreshLocalTimes; those about clocks, transitions, media or audio
 * run the whole step, with fakes that record when they are called. Results lie in Computed and are
 * overwritten by the next pass, so they are read right after it. Lent slots are shared by all
 * worlds and have to be given back when a test finishes.
 */
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { listTemplateCameraHoldRanges, type TemplateParams, templates } from "@document/world/templates";
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { formatCompactTimecode, formatTimecode, mediaSync, refreshLocalTimes, runTimeSystem } from ".";

let world: EditorWorld;
beforeEach(() => {
  world = createTestWorld();
});

/**
 * The delay counts from the start of the parent and the trim in the clip's own frames: a delay of
 * 60 with a trim of [0, 40] ends at the parent's frame 100.
 */
function clip(parent: number | null, delay: number, trim?: [start: number, end: number]): number {
  const { Geometry, Delay, Trim, ItemIndex } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  if (parent !== null) appendChild(world, eid, parent);
  setComponent(world, eid, Delay, delay);
  if (trim) setComponent(world, eid, Trim, { start: trim[0], end: trim[1] });
  // The entity's own number serves as index, so no two clips of a test share one.
  setComponent(world, eid, ItemIndex, eid);
  return eid;
}

/**
 * A root with a clock. Without the Scene component everything below it would rest at time 0 in
 * realtime mode, whatever the clock says.
 */
function scene(length: number): number {
  const eid = clip(null, 0, [0, length]);
  attachComponent(world, eid, world.components.Scene);
  return eid;
}

/**
 * Sets the root's clock directly; the refresh moves no clocks and leaves the root's own time as
 * written. The answer is the local time and visibility of the entity.
 */
function at(root: number, frame: number, eid: number) {
  const { Computed } = world.components;
  Computed.localTime[root] = frame;
  refreshLocalTimes(world);
  return [Computed.localTime[eid], Computed.visibility[eid]];
}

// Inside a scene, a delay of 30 at frame 0 would give local time -30 and hide the clip. Here it
// rests at 0 and shows.
test("beside the scenes all of a group shows at once", () => {
  const group = clip(null, 0);
  detachComponent(world, group, world.components.Geometry);
  attachComponent(world, group, world.components.Group);
  expect(at(group, 0, clip(group, 30, [0, 20]))).toEqual([0, 1]);
});

// At rate 2 a trim of 20 frames lasts 10, so the early clip spans frames 10 to 20. Frame 9 gives
// (9 - 10) * 2 = -2, and frame 20 is already outside. The last clip ends at 100 together with the
// scene, so that frame still counts as inside.
test("a clip shows within its span; one that reaches the scene's end also on its last frame", () => {
  const root = scene(100);
  const early = clip(root, 10, [0, 20]);
  const last = clip(root, 60, [0, 40]);
  setComponent(world, early, world.components.PlaybackRate, 2);
  expect(at(root, 9, early)).toEqual([-2, 0]);
  expect(at(root, 15, early)).toEqual([10, 1]);
  expect(at(root, 20, early)).toEqual([20, 0]);
  expect(at(root, 100, last)).toEqual([40, 1]);
  setComponent(world, early, world.components.PlaybackRate, 0.3);
  // A slow clip keeps fractions of a frame: frame 12 gives (12 - 10) * 0.3 = 0.6.
  expect([10, 11, 12, 20].map((frame) => at(root, frame, early)[0])).toEqual([0, 0.3, 0.6, 3]);
  // Dragged on the timeline, a clip stays in sight.
  attachComponent(world, early, world.components.Dragging, false);
  // At rate 0.3 the clip would end near frame 77. Only the visibility is compared, as a dragged
  // clip's local time is not written anew.
  expect(at(root, 90, early)[1]).toBe(1);
});

test("a looping scene runs on past its end and never shows its end frame", () => {
  const root = scene(90);
  const { Playback, Computed } = world.components;
  setComponent(world, root, Playback, { playing: 1, loop: 1 });
  Computed.localTime[root] = 89;
  Computed.localTimeInSeconds[root] = 89 / 30;
  // In milliseconds, so 3 frames at 30 a second: 89 + 3 = 92, which wraps round the length of 90
  // to frame 2.
  world.timestamp.delta = 100;
  runTimeSystem(world);
  expect(Computed.localTime[root]).toBe(2);
  expect(Playback.playing[root]).toBe(1);
});

test("two clips of a sequence show together while one passes into the other", () => {
  const { Sequential, Group, Transition, Computed, Playback } = world.components;
  const root = scene(200);
  setComponent(world, root, Playback, { playing: 0 });
  const sequence = createEntity(world);
  attachComponent(world, sequence, Group);
  attachComponent(world, sequence, Sequential);
  appendChild(world, sequence, root);
  const first = clip(sequence, 0, [0, 100]);
  const second = clip(sequence, 100, [0, 100]);
  setComponent(world, first, Transition, { duration: 10 });
  // As the media behind them find it: a film that comes in must have its picture by then.
  let found: (number | undefined)[] = [];
  const syncEntityMedia = () => {
    found = [Computed.visibility[first], Computed.visibility[second]];
  };
  onTestFinished(lendSlots(mediaSync, { sync: { syncEntityMedia } }));
  // Each call moves the root to another time, which makes its media due. At an unchanged time the
  // sync could be skipped and an older finding returned.
  const shown = (frame: number) => {
    Computed.localTime[root] = frame;
    runTimeSystem(world);
    return found;
  };
  // The cut lies at 100 and the transition takes 5 frames on either side: the window opens at 95
  // and is closed again at 105.
  expect([94, 95, 104, 105].map(shown)).toEqual([
    [1, 0],
    [1, 1],
    [1, 1],
    [0, 1],
  ]);

  // Outside a sequence there is nothing to pass into.
  const steps = world.history.undoCount;
  const info = vi.spyOn(console, "info").mockImplementation(() => {});
  setComponent(world, root, Transition, { duration: 10 }, false);
  runTimeSystem(world);
  info.mockRestore();
  expect(hasComponent(world, root, Transition)).toBe(false);
  // The count was taken before the transition was set, so its removal must not leave an undo step
  // either.
  expect(world.history.undoCount).toBe(steps);
});

test("media of scenes that stand are left alone once they are there, until anything moves them", () => {
  const { Computed, Playback, Position } = world.components;
  // In other modes the media of each root are synced in every frame, and there would be no calm to
  // measure.
  world.mode = "realtime";
  const [plays, stands] = [scene(100), scene(100)];
  const beside = clip(null, 0);
  setComponent(world, plays, Playback, { playing: 1 });
  const asked = new Map<number, number>();
  const syncEntityMedia = (_world: EditorWorld, root: number) => {
    asked.set(root, (asked.get(root) ?? 0) + 1);
  };
  onTestFinished(lendSlots(mediaSync, { sync: { syncEntityMedia } }));
  const askedIn = (frames: number) => {
    asked.clear();
    for (let frame = 0; frame < frames; frame++) runTimeSystem(world);
    return asked.get(stands) ?? 0;
  };
  // Long enough to pass the 60 frames in which a standing scene is still asked every time. After
  // that it is asked in one frame out of 15, so 4 times in 60.
  askedIn(100);
  expect(askedIn(60)).toBeLessThan(10);
  expect(asked.get(plays)).toBe(60);

  // The playhead is noticed by the root's own time. The other two leave that time alone and have
  // to be noticed through the state that all roots share.
  const moves = {
    playhead: () => (Computed.localTime[stands] = 7),
    layer: () => setComponent(world, beside, Position, { x: 5, y: 5 }),
    view: () => (world.camera = { ...world.camera, e: 40 }),
  };
  for (const [name, move] of Object.entries(moves)) {
    move();
    // 30 frames lie within the settling time, so none may be left out. The 100 that follow let the
    // scene come to rest before the next move.
    expect(askedIn(30), name).toBe(30);
    askedIn(100);
  }
});

test("soloing silences everything outside the clip's chain or the group", () => {
  const { Group, AudioBus, AudioDecoder, Soloed } = world.components;
  const root = scene(100);
  const group = createEntity(world);
  attachComponent(world, group, Group);
  appendChild(world, group, root);
  const clips = [clip(group, 0), clip(group, 0), clip(root, 0)];
  for (const eid of clips) attachComponent(world, eid, AudioDecoder, false);
  const heard = new Map<number, boolean>();
  const all = [root, group, ...clips];
  for (const eid of all) {
    attachComponent(world, eid, AudioBus, false);
    // Every bus is synced before some are muted, so the last call recorded tells whether it is
    // heard.
    AudioBus[eid] = { sync: () => heard.set(eid, true), mute: () => heard.set(eid, false) };
  }
  const heardWithSolo = (eid: number) => {
    attachComponent(world, eid, Soloed, false);
    runTimeSystem(world);
    detachComponent(world, eid, Soloed, false);
    return all.map((each) => heard.get(each));
  };
  // The clip has a decoder and makes sound itself, so only it and what it lies in stay open. The
  // group has none, so the clips within it are heard too.
  expect(heardWithSolo(clips[0]!)).toEqual([true, true, true, false, false]);
  expect(heardWithSolo(group)).toEqual([true, true, true, true, false]);
});

test("the camera of a screen recording follows the recording's own time, and holds between its plays", () => {
  const { Key, MountScript } = world.components;
  const frame = scene(300);
  setComponent(world, frame, MountScript, { mountId: "abc123", scriptAssetId: "recording" });
  const surface = clip(frame, 30, [0, 240]);
  const camera = clip(frame, 30, [0, 240]);
  setComponent(world, camera, Key, "velk-camera");
  let recording: TemplateParams | null = null;
  const giveBack = lendSlots(templates, {
    getTemplateDrawingSurface: () => surface,
    recordingParams: () => recording,
    slotTrims: () => [{ segments: [{ at: 1, in: 0, out: 2 }] }],
    // The recording waits one second, plays for two and then holds its last moment.
    velkVideoSourceTime: (_params, _slot, time) => Math.min(2, Math.max(0, time - 1)),
  });
  onTestFinished(giveBack);
  expect(at(frame, 90, camera)).toEqual([60, 1]);
  recording = { durationSec: 10 };
  // Times count from frame 30, where the surface begins. Frame 45 is still in the wait and gives
  // 0; frame 90 is 2 s in, so 1 s of recording or 30 frames; frame 200 is held at 2 s, or 60.
  expect([45, 90, 200].map((time) => at(frame, time, camera))).toEqual([
    [0, 1],
    [30, 1],
    [60, 1],
  ]);
  expect(listTemplateCameraHoldRanges(world, camera)).toEqual([
    { startFrame: 30, endFrame: 60 },
    { startFrame: 120, endFrame: 270 },
  ]);
});

// A rate of 29.97 counts as 30, so one second comes out with no frames left over.
test.each([
  [1.5, 30, "00:00:01:15", "01s15f"],
  [0, 30, "00:00:00:00", "0f"],
  [3725, 30, "01:02:05:00", "01h02m05s"],
  [1, 29.97, "00:00:01:00", "01s"],
])("%f s at %f fps is %s", (seconds, rate, whole, compact) => {
  expect(formatTimecode(seconds, rate)).toBe(whole);
  expect(formatCompactTimecode(seconds, rate)).toBe(compact);
});
