import { provide } from "@engine/basics";
import { engineServices } from "@engine/render/loop";
import { restoreWorld, timeOpenStep } from "@engine/store";
import { documentSlots } from "@engine/world/core";
import { recordAction } from "../report/action-trail";

// What every page with an engine in it gives to that.
provide(engineServices, { restoreWorld, timeOpenStep });
// A problem report tells the last edits and undos.
provide(documentSlots, { recordUserAction: recordAction });
