import {
  type ComponentData,
  type ComponentStores,
  type EditorWorld,
  setComponent,
} from "@document/world/core";

/** Playing and winding the frame that the timeline shows. None of it is an edit. */

const FASTEST = 3;

function play(world: EditorWorld, scene: number, playback: ComponentData<ComponentStores["Playback"]>): void {
  setComponent(world, scene, world.components.Playback, playback, false);
  // Browsers start sound only after the person did something.
  if (playback.playing !== 0 && world.audio.state === "suspended") void world.audio.resume();
}

export function togglePlayback(world: EditorWorld, scene: number | null = world.selection.scene): void {
  if (scene === null) return;
  const playing = world.components.Playback.playing[scene] === 1 ? 0 : 1;
  play(world, scene, { playing, speed: 1 });
}

function shuttle(world: EditorWorld, direction: 1 | -1): void {
  const { scene } = world.selection;
  if (scene === null) return;
  const { playing, speed } = world.components.Playback;
  const current = (speed[scene] || 1) * direction;
  const isOnItsWay = playing[scene] === 1 && current > 0;
  play(world, scene, {
    playing: 1,
    speed: direction * (isOnItsWay ? Math.min(2 * current, FASTEST) : 1),
  });
}

/** Plays forward, and faster with each call. */
export const shuttleForward = (world: EditorWorld): void => shuttle(world, 1);
/** Plays backward, and faster with each call. */
export const shuttleReverse = (world: EditorWorld): void => shuttle(world, -1);

export function stopPlayback(world: EditorWorld): void {
  const { scene } = world.selection;
  if (scene !== null) play(world, scene, { playing: 0, speed: 1 });
}
