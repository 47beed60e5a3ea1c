import { findEntityByKey, getEntityPixelSize, templateImageKeys } from "@document/commands";
import { refreshLocalTimes } from "@document/time";
import { playedFrames } from "@document/world/animation";
import { type EditorWorld, onWorldCreated } from "@document/world/core";
import { editTemplate } from "./edit";
import { currentTemplate } from "./settings";
import { listTemplateMounts } from "./surfaces";
import { fitHeight, isAsHighAsNeeded } from "./surroundings";

/** What a template went by when it was last looked at: the sizes and lengths of the frames that it shows. */
interface Known {
  frames: string;
  isFitted: boolean;
}

function describeFrames(world: EditorWorld, keys: readonly string[]): string {
  const frames = keys.flatMap((key) => findEntityByKey(world, key) ?? []);
  return JSON.stringify(
    frames.map((frame) => [getEntityPixelSize(world, frame), playedFrames(world, frame)]),
  );
}

/** Templates are as high as the frames in their slots ask, and slides last as long: in the step that changes these. */
onWorldCreated((world) => {
  if (world.mode !== "realtime") return;
  let known = new Map<number, Known>();
  const look = (follow: (host: number, before: Known) => void) => {
    const now = new Map<number, Known>();
    let isTimed = false;
    for (const host of listTemplateMounts(world)) {
      const template = currentTemplate(world, host);
      const keys = template ? templateImageKeys(template) : [];
      if (!template || !keys.length) continue;
      if (!isTimed) refreshLocalTimes(world);
      isTimed = true;
      const frames = describeFrames(world, keys);
      const before = known.get(host);
      if (before && before.frames !== frames) follow(host, before);
      const isFitted = isAsHighAsNeeded(world, host, currentTemplate(world, host) ?? template);
      now.set(host, { frames, isFitted });
    }
    known = now;
  };
  world.history.velkOnStepEnd(() =>
    look((host, { isFitted }) => {
      editTemplate(world, host, "Follow frame", ({ images }) => ({ images }));
      const template = currentTemplate(world, host);
      if (template && isFitted) fitHeight(world, host, template, template, true);
    }),
  );
  world.history.velkOnReplayed(() => look(() => {}));
});
