import { type EditorWorld, perWorld, sharedPictureState } from "@document/world/core";

/** Frames in which media may come to the playhead, after the last thing that may have moved them. */
const SETTLING = 60;
/** How often they are looked at afterwards: a file may have come that nobody told of. */
const EVERY = 15;

interface Stand {
  time: number | undefined;
  since: number;
}
interface Calm {
  frame: number;
  since: number;
  state: readonly unknown[];
  stands: Map<number, Stand>;
}
const calms = perWorld(
  (world): Calm => ({ frame: 0, since: 0, state: sharedPictureState(world), stands: new Map() }),
);

/** Begins a frame. The answer tells of a top-level layer whether its media may have to move in it. */
export function mediaToMove(world: EditorWorld): (root: number) => boolean {
  if (world.mode !== "realtime") return () => true;
  const { components } = world;
  const state = sharedPictureState(world);
  const calm = calms(world);
  calm.frame++;
  if (calm.state.some((value, at) => !Object.is(value, state[at]))) {
    Object.assign(calm, { since: calm.frame, state });
  }
  const { frame, since, stands } = calm;
  return (root) => {
    const time = components.Computed.localTime[root];
    const stand = stands.get(root);
    if (components.Playback.playing[root] === 1 || !stand || stand.time !== time) {
      stands.set(root, { time, since: frame });
      return true;
    }
    return frame - Math.max(since, stand.since) < SETTLING || (frame + root) % EVERY === 0;
  };
}
