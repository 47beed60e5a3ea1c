import { reportImportRun } from "@contracts/reports";
import { countAttempt } from "../auth";
import { route } from "../server";

/** For whoever reads what this program writes. */
export const importRun = route(reportImportRun, async (call) => {
  await countAttempt(call, "import runs", call.person.id);
  // As JSON, so that no page can write lines of its own.
  console.warn("First-generation templates were imported:", JSON.stringify(call.body));
});
