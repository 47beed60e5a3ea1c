import { emptiedUpkeep } from "@document/commands/delete";
import { textDelayUpkeep } from "@document/text-animator/timing";
import { turnedGroupUpkeep } from "@document/transforms/hold-groups";
import { pivotUpkeep, watchTurned } from "@document/transforms/pivots";
import { onWorldCreated, registerUpkeep } from "@document/world/core";
import { arrivalUpkeep } from "./arrivals";
import { closeUpkeep } from "./close-up";
import { clipEdgeUpkeep } from "./end-anchors";
import { sequenceUpkeep } from "./overlaps";

// What follows from a step, in the order in which it is worked out. It holds wherever layers are changed, also where no
// engine is, as when two versions of a project are merged.
for (const upkeep of [
  emptiedUpkeep,
  closeUpkeep,
  turnedGroupUpkeep,
  pivotUpkeep,
  textDelayUpkeep,
  arrivalUpkeep,
  sequenceUpkeep,
  clipEdgeUpkeep,
])
  registerUpkeep(upkeep);
onWorldCreated(watchTurned);
