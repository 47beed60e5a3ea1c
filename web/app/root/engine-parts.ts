import { engineServices } from "@document/loop";
import { restoreWorld, timeOpenStep } from "@document/store";
import { documentSlots } from "@document/world/core";
import { provide } from "@ground/basics";
import { recordAction } from "../report/action-trail";

// What every page with an engine in it gives to that.
provide(engineServices, { restoreWorld, timeOpenStep });
// A problem report tells the last edits and undos.
provide(documentSlots, { recordUserAction: recordAction });
