import { provide } from "@engine/basics";
import { type EditorWorld, setComponent } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { nanoid } from "nanoid";
import { slotTrims } from "../slots/edits";
import { videoSourceTime } from "../slots/timing";
import { countMissing, loopSeconds, readTemplate, showTemplates } from "./run";
import { saveTemplateParams, setTemplateLength } from "./save";
import { drawingSurfaceOf, hostKind } from "./surfaces";

export { type PlaceOptions, placeTemplate } from "./create";
export { drawTemplateFrame, openFamily } from "./painter";
export { previewTemplate, shownTemplate } from "./run";
export { keepTemplate, replaceTemplate } from "./save";

const due = new WeakSet<EditorWorld>();

provide(templates, {
  drawingSurfaceOf,
  hostKind,
  missingIn: countMissing,
  readParams: async (world, host) => (await readTemplate(world, host)).params,
  loopSeconds,
  setLength: setTemplateLength,
  persist: saveTemplateParams,
  slotTrims: (params) => {
    const stored = params[slotTrims.key];
    return slotTrims.read(params, Array.isArray(stored) ? stored.length : 0);
  },
  videoSourceTime,
  realizeMounts: showTemplates,
  copied(world, { copies, onSettled }) {
    const { Key, MountScript } = world.components;
    for (const { copyEid } of copies) {
      // Each is a template of its own from now on.
      setComponent(world, copyEid, Key, (Key[copyEid] ?? "").slice(0, -6) + nanoid(6), false);
      setComponent(world, copyEid, MountScript, { mountId: nanoid() }, false);
    }
    onSettled(world);
  },
  scriptInUse(world) {
    // An undo or another device brings it together with the layers that it needs.
    if (world.suspended.rows || world.mode !== "realtime" || due.has(world)) return;
    due.add(world);
    setTimeout(() => {
      due.delete(world);
      void showTemplates(world);
    });
  },
});
