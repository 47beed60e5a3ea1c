import type { createIdleThrottle } from "@document/loop/idle";
import { noteLayersDrawn, notePictureDrawn, pictureDrawnAt } from "@document/loop/picture-time";
import {
  velkPerfEnabled,
  velkPerfFrame,
  velkPerfNestedMs,
  velkPerfResting,
  velkPerfSystem,
  velkPerfTick,
} from "@document/loop/profiler";
import { type FrameSystemName, runFrameSystem } from "@document/loop/registry";
import { advanceClocks } from "@document/time";
import type { EditorWorld, HitRegion } from "@document/world/core";
import { followChanges } from "@picture/render/draw";
import { createFrameScope } from "./frame-scope";
import { createKeptDisplay } from "./kept-display";
import { createKeptPicture } from "./kept-picture";
import { settleLayers } from "./layer-pass";

const LONGEST_DELTA_MS = 2000;
const DEFAULT_DELTA_MS = 1000 / 60;
/** The display over the picture is drawn again after this time anyway. */
const DISPLAY_LASTS_MS = 1000;

/** Makes what an open project does with each frame of the screen: it hears its input, moves on and draws what changed. */
export function createFrameTick(
  world: EditorWorld,
  idle: ReturnType<typeof createIdleThrottle>,
): (now: number) => void {
  const scope = createFrameScope(world);
  const kept = createKeptPicture(world);
  const display = createKeptDisplay(world, () => runFrameSystem(world, "hud"));
  let outlined = 0;
  let displayedAt = Number.NEGATIVE_INFINITY;

  /** Works out what is shown of the layers that may have changed, and draws when any of them did. */
  function bringUpToDate(run: (name: FrameSystemName) => void, regions: HitRegion[]): void {
    const { now } = world.timestamp;
    advanceClocks(world);
    const changes = scope.next(now, idle.resting);
    const from = performance.now();
    if (changes === "all") {
      for (const name of ["playback", "velkEndAnchor", "motion", "velkTextMeasure", "transform"] as const)
        run(name);
    } else {
      run("velkEndAnchor");
      if (changes.length > 0) settleLayers(world, changes);
    }
    const holds = changes !== "all" && changes.length === 0;
    const isDisplayNew = outlined !== world.ownChanges.outlined;
    outlined = world.ownChanges.outlined;
    const isUntouched = !isDisplayNew && idle.isUntouched(now);
    if (holds && isUntouched && now - pictureDrawnAt(world) < DISPLAY_LASTS_MS) {
      // The input has used up the regions, and no drawing brings new ones.
      world.hitRegions = regions;
      return;
    }
    followChanges(world, changes);
    const { few } = scope;
    const isDisplayKept = isUntouched && now - displayedAt < DISPLAY_LASTS_MS;
    const part = few && isDisplayKept && !display.follows(few) ? kept.play(few) : null;
    if (part) display.show(part);
    else if (!few || !kept.show(few)) {
      kept.forget();
      run("render");
      if (scope.isSettled) kept.keep(scope.changing);
    }
    if (!few || few.length > 0) noteLayersDrawn(world);
    if (!few) scope.took(performance.now() - from);
    if (!part) {
      display.forget(scope.changing);
      run("hud");
      displayedAt = now;
    }
    notePictureDrawn(world);
  }

  function runSystems(run: (name: FrameSystemName) => void): void {
    const regions = idle.isUntouched(world.timestamp.now) ? [...world.hitRegions] : [];
    run("input");
    bringUpToDate(run, regions);
    run("syncDom");
  }

  function runSystemsTimed(): void {
    velkPerfResting(idle.resting);
    velkPerfFrame(world.timestamp.delta);
    const tickStart = performance.now();
    runSystems((name) => {
      const start = performance.now();
      const nested = velkPerfNestedMs();
      runFrameSystem(world, name);
      velkPerfSystem(name, performance.now() - start - (velkPerfNestedMs() - nested));
    });
    velkPerfTick(performance.now() - tickStart, world.frameRate);
  }

  return (now) => {
    // The time of a screen's frame lies a little before its turn.
    const delta = Math.max(0, now - world.timestamp.now);
    world.timestamp.delta = delta > LONGEST_DELTA_MS ? DEFAULT_DELTA_MS : delta;
    world.timestamp.now = now;
    if (velkPerfEnabled()) runSystemsTimed();
    else runSystems((name) => runFrameSystem(world, name));
  };
}
