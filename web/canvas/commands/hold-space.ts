import { EditorTool, type EditorWorld } from "@document/world/core";

const HOLD_MS = 200;

/** What is pressed then is meant for the film, as far as a key means two things. */
export const isOverTimeline = (): boolean =>
  document.getElementById("timeline-canvas")?.matches(":hover") === true;

/**
 * Space plays and pauses when it is tapped, and is the hand for as long as it is held. Over the timeline it
 * plays at once, as there is nothing to drag there.
 */
export function createSpaceKey(world: EditorWorld, togglePlayback: () => void) {
  let held: { camera: string; played: boolean; timer: number; toolBefore: EditorTool | null } | null = null;
  const cameraState = () => [world.camera.a, world.camera.d, world.camera.e, world.camera.f].join();

  function press(): void {
    if (held) return;
    const played = isOverTimeline();
    const timer = window.setTimeout(() => {
      if (!held || world.selection.tool === EditorTool.HAND) return;
      held.toolBefore = world.selection.tool;
      world.selection.tool = EditorTool.HAND;
    }, HOLD_MS);
    held = { camera: cameraState(), played, timer, toolBefore: null };
    if (played) togglePlayback();
  }

  /** Whether the key had been pressed here. */
  function release(): boolean {
    if (!held) return false;
    const { camera, played, toolBefore } = held;
    cancel();
    // Whoever moved the view wanted the hand.
    if (!played && camera === cameraState()) togglePlayback();
    if (toolBefore !== null) world.selection.tool = toolBefore;
    return true;
  }

  function cancel(): void {
    if (!held) return;
    clearTimeout(held.timer);
    if (held.toolBefore !== null) world.selection.tool = held.toolBefore;
    held = null;
  }
  return { press, release, cancel };
}
