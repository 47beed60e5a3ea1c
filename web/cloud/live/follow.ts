import type { PresencePeer, ViewRect } from "@contracts/live-room";
import { markActivity } from "@document/loop/idle";
import { type EditorWorld, saveWorldState } from "@document/world/core";
import { applyAffine, invertAffine } from "@document/world/geometry";
import { clamp } from "@ground/basics";
import { followUser, otherPeers, presence, setFollowedView } from "./presence";

const NEARNESS = { smallest: 0.01, largest: 10 };
/** The part of the way that the view goes with each frame. */
const STEP = 0.3;
const SNAP_PX = 0.5;
const SNAP_ZOOM = 0.001;

/** What the canvas shows of the world; null while it has no size. */
export function visibleWorldRect(world: EditorWorld): ViewRect | null {
  const box = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect();
  if (!box || !(box.width > 0 && box.height > 0)) return null;
  const inverse = invertAffine(world.camera);
  const [from, to] = [applyAffine(inverse, 0, 0), applyAffine(inverse, box.width, box.height)];
  return { x: from.x, y: from.y, w: to.x - from.x, h: to.y - from.y };
}

/** The newest view among a person's pages. */
function newestViewOf(userId: string): ViewRect | null {
  let newest: PresencePeer | null = null;
  const at = ({ sid }: PresencePeer) => presence.viewedAt[sid] ?? 0;
  for (const peer of otherPeers()) {
    if (peer.userId === userId && peer.view && (!newest || at(peer) > at(newest))) newest = peer;
  }
  return newest?.view ?? null;
}

/** Moves the camera after whoever is followed; to be called with each frame. Following ends when anything else moves it. */
export function createFollower(world: EditorWorld) {
  let last: EditorWorld["camera"] | null = null;

  const isMovedByOthers = () => {
    if (!last) return false;
    const { a, e, f } = world.camera;
    return a !== last.a || e !== last.e || f !== last.f;
  };
  function stop() {
    last = null;
    followUser(null);
    saveWorldState(world);
  }

  return function step(): void {
    const userId = presence.followedUserId;
    if (userId === null) {
      last = null;
      return;
    }
    // Without the room nobody is there; they may come back with it.
    if (!presence.me) return;
    if (!otherPeers().some((peer) => peer.userId === userId) || isMovedByOthers()) {
      stop();
      return;
    }
    const view = newestViewOf(userId);
    const box = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect();
    if (!view || !box || !(box.width > 0 && box.height > 0)) return;
    setFollowedView(view);

    const { camera } = world;
    const goal = clamp(
      Math.min(box.width / view.w, box.height / view.h),
      NEARNESS.smallest,
      NEARNESS.largest,
    );
    const center = applyAffine(invertAffine(camera), box.width / 2, box.height / 2);
    const target = { x: view.x + view.w / 2, y: view.y + view.h / 2 };
    const isNear =
      Math.hypot(target.x - center.x, target.y - center.y) * goal < SNAP_PX &&
      Math.abs(camera.a / goal - 1) < SNAP_ZOOM;
    const zoom = isNear ? goal : Math.exp(Math.log(camera.a) + (Math.log(goal) - Math.log(camera.a)) * STEP);
    const x = isNear ? target.x : center.x + (target.x - center.x) * STEP;
    const y = isNear ? target.y : center.y + (target.y - center.y) * STEP;
    const next = {
      ...{ a: zoom, b: 0, c: 0, d: zoom },
      e: box.width / 2 - x * zoom,
      f: box.height / 2 - y * zoom,
    };
    if (!isNear || next.a !== camera.a || next.e !== camera.e || next.f !== camera.f) {
      world.camera = next;
      markActivity();
    }
    last = next;
  };
}
