import { provide } from "@engine/basics";
import { type EditorWorld, setComponent } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { nanoid } from "nanoid";
import { slotTrims } from "../slots/edits";
import { videoSourceTime } from "../slots/timing";
import {
  countMissing,
  currentTemplate,
  loopSeconds,
  readTemplate,
  showTemplates,
  showUnsaved,
  unsavedTemplate,
} from "./run";
import { finishSaving, resumeSaving, saveSoon, saveTemplateParams, setTemplateLength } from "./save";
import { drawingSurfaceOf, hostKind } from "./surfaces";

export { type PlaceOptions, placeTemplate } from "./create";
export { paramChannel } from "./keyed-params";
export { drawTemplateFrame, openFamily } from "./painter";
export { shownParams } from "./param-keyframes";
export { shownTemplate } from "./run";
export { editTemplate, finishSaving, replaceTemplate } from "./save";

const due = new WeakSet<EditorWorld>();

provide(templates, {
  drawingSurfaceOf,
  hostKind,
  missingIn: countMissing,
  readParams: async (world, host) =>
    (currentTemplate(world, host) ?? (await readTemplate(world, host))).params,
  loopSeconds,
  setLength: setTemplateLength,
  persist: saveTemplateParams,
  finishSaving,
  slotTrims: (params) => {
    const stored = params[slotTrims.key];
    return slotTrims.read(params, Array.isArray(stored) ? stored.length : 0);
  },
  videoSourceTime,
  async realizeMounts(world) {
    await showTemplates(world);
    resumeSaving(world);
  },
  copied(world, { copies, onSettled }) {
    const { Key, MountScript } = world.components;
    for (const { sourceEid, copyEid } of copies) {
      // Each is a template of its own from now on.
      setComponent(world, copyEid, Key, (Key[copyEid] ?? "").slice(0, -6) + nanoid(6), false);
      setComponent(world, copyEid, MountScript, { mountId: nanoid() }, false);
      const changed = sourceEid === null ? null : unsavedTemplate(world, sourceEid);
      if (!changed) continue;
      showUnsaved(world, copyEid, changed);
      saveSoon(world, copyEid);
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
