import { CHAT_CLIENT } from "@contracts/ai-link";
import type { EditorWorld } from "@document/world/core";
import { toast } from "@ui/kit";

/** Tools that only look need no notice. */
const LOOKING = /^(get|list|render)_/;

let loading: Promise<typeof import("../tools")> | undefined;

/**
 * The tools. Even of what is there already, an import makes the caller wait behind all that the page hears meanwhile;
 * a call would begin after the word that its answer was stopped.
 */
function loadTools() {
  loading ??= import("../tools").catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

/** What the open project answers an assistant. The tools are loaded for the first one that asks. */
export async function handleLinkMethod(
  world: EditorWorld,
  method: string,
  params: Record<string, unknown>,
): Promise<object> {
  const { velkAiLinkCall } = await loadTools();
  const answer = await velkAiLinkCall(world, method, params);
  if (!answer) throw new Error(`Unknown method "${method}"`);
  const name = String(params.name);
  // The open chat tells of its own steps.
  const isTold = params.client === CHAT_CLIENT && document.querySelector("[data-velk-chat]") !== null;
  if (method === "call_tool" && !isTold && !LOOKING.test(name) && !("isError" in answer)) {
    // A run of many calls shows one notice at a time.
    toast(`AI: ${name.replaceAll("_", " ")}`, { id: "ai-link" });
  }
  return answer;
}
