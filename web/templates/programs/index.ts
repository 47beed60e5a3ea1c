import { provide } from "@engine/basics";
import type { EditorWorld } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { slotTrims } from "../slots/edits";
import { videoSourceTime } from "../slots/timing";
import { saveTemplateParams, setTemplateLength } from "./create";
import { countMissing, loopSeconds, readTemplate, showTemplates } from "./run";
import { drawingSurfaceOf, hostKind } from "./surfaces";

export { type PlaceOptions, placeTemplate } from "./create";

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
