/*
 * Answers a chat message that names only sizes, such as "story and square", by copying the frame
 * without the agent. The message is parsed first, the chat shows a running step, and the frame is
 * then duplicated, moved and resized inside one edit of a tool call. A throw on that way clears
 * the shown steps and gives false, which leaves the message to the agent. After success the chat's
 * context moves on to the first copy. The turn's undo begins before the edit and ends once its
 * steps are noted.
 */
import type { ChatItem } from "@contracts/agent";
import { boxAround, duplicateSelection } from "@document/clips";
import { afterTemplateClones, getEntityPixelSize } from "@document/commands";
import {
  type EditorWorld,
  isLive,
  selectEntitiesOnly,
  selectedLayers,
  setComponent,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { besidePerson } from "../../tools/methods/selection";
import { resizeLayer } from "../../tools/methods/size";
import { listTopLevelScenes } from "../../tools/methods/state";
import { frameChildLayers } from "../../tools/methods/tree";
import { beginToolCall, type ToolCall } from "../../tools/protocol/call";
import { beginTurnUndo, endTurnUndo, noteTurnUndo } from "../../tools/turn-undo";
import {
  type ChatFrameContext,
  frameContext,
  setFrameContext,
  setLocalSteps,
  setLocalTurnKey,
  setPickedChoices,
} from "../panel/conversation";
import { parseResizeFormats, type ResizedCopy, type ResizeFormat, resizeReplyText } from "./resize-formats";

const GAP = 200;
/** A step that is over at once looks as if nothing happened. */
const LEAST_SHOWN_MS = 500;
/** The panel's own steps are a chat of their own to the undo. */
const LOCAL_CHAT = "velk-local";

/** Where the first copy stands: behind all frames that stand in the frame's row, at whose top all copies begin. */
function placeBehindRow(world: EditorWorld, frameId: number, formats: readonly ResizeFormat[]) {
  const frames = listTopLevelScenes(world);
  const frame = frames.find(({ eid }) => eid === frameId);
  if (!frame) throw new Error("The frame is gone");
  // The tallest copy can reach further down than the frame. For a frame at y 0 with height 1080
  // and a copy of height 1920, bottom is 1920, so a frame at y 1500 further right still pushes the
  // copies along.
  const bottom = frame.y + Math.max(frame.height, ...formats.map(({ height }) => height));
  // The frame itself passes this test as long as it has a height, which gives the maximum below at
  // least one value.
  const row = frames.filter(({ x, y, height }) => x >= frame.x && y < bottom && y + height > frame.y);
  return {
    name: frame.name || "Scene",
    x: Math.max(...row.map(({ x, width }) => x + width)) + GAP,
    y: frame.y,
  };
}

/** Whether something in a frame lies beside it, where nobody sees it. */
function losesLayers(world: EditorWorld, frame: number): boolean {
  const { width, height } = getEntityPixelSize(world, frame);
  return frameChildLayers(world, frame).some((layer) => {
    // Measured against the frame's own size from 0, so a layer that only touches an edge counts as
    // lost, while one that is partly inside doesn't.
    const box = boxAround(world, [layer]);
    return box.x >= width || box.y >= height || box.x + box.width <= 0 || box.y + box.height <= 0;
  });
}

/** Copies a frame at other sizes, all in one undo step. Fails, and changes nothing, where that isn't enough. */
export async function makeResizedCopies(
  world: EditorWorld,
  call: ToolCall,
  frameId: number,
  formats: readonly ResizeFormat[],
): Promise<ResizedCopy[]> {
  const { Name, Position } = world.components;
  const copies = await call.edit("resize", () =>
    besidePerson(world, () => {
      // Worked out once, before the first copy exists, so that the copies don't count as part of
      // the row.
      const { name, y, ...place } = placeBehindRow(world, frameId, formats);
      let { x } = place;
      return formats.map(({ name: format, width, height }) => {
        // Each round has to select the original again, because the copy is read back from the
        // selection and would otherwise be duplicated next.
        selectEntitiesOnly(world, [frameId]);
        duplicateSelection(world);
        const [eid] = selectedLayers(world);
        if (eid === undefined || eid === frameId) throw new Error("The copy did not come back");
        const copy = { eid, name: `${name} | ${format}`, width, height };
        setComponent(world, eid, Name, copy.name);
        setComponent(world, eid, Position, { x, y });
        resizeLayer(world, eid, { width, height });
        // One copy that loses a layer fails the whole request, even if other formats turned out
        // well.
        if (losesLayers(world, eid)) throw new Error("Some layers need another place");
        // With a row that ends at 1080, the first copy stands at 1280; if it is 1080 wide, the
        // next one stands at 2560.
        x += width + GAP;
        return copy;
      });
    }),
  );
  await new Promise<void>(afterTemplateClones);
  return copies;
}

/**
 * Answers a message that only asks for other sizes of a template, which adapts by itself. False when the agent has to
 * do it.
 */
export async function runLocalResize(
  world: EditorWorld,
  about: ChatFrameContext,
  message: string,
): Promise<boolean> {
  const { frame } = about;
  const formats = parseResizeFormats(message);
  // Nothing has been shown or changed up to here, so this way out needs no cleanup.
  if (!formats || !isLive(world, frame.id) || templates.hostKind(world, frame.id) === null) return false;

  const greeting: ChatItem = { id: "velk-local-greeting", kind: "assistant", text: about.greeting ?? "" };
  const ask: ChatItem = { id: "velk-local-ask", kind: "user", text: message };
  const step = { id: "velk-local-step", kind: "tool", name: "resize", title: "Resize" } as const;
  setLocalSteps([greeting, ask, { ...step, status: "running", detail: frame.name }]);
  // This very object serves as a mark: while frameContext() still returns it, nobody has moved the
  // chat elsewhere, and only then may the code below replace it.
  const shown: ChatFrameContext = { ...about, greeting: undefined, choices: undefined, sent: true };
  setFrameContext(shown);

  const turnKey = `velk-local-${Date.now()}`;
  beginTurnUndo(LOCAL_CHAT, turnKey);
  setLocalTurnKey(turnKey);
  const call = beginToolCall(world, true);
  // The clock starts before the work, so copies that take 200 ms wait another 300, and slower ones
  // than 500 don't wait at all.
  const leastShown = new Promise((done) => setTimeout(done, LEAST_SHOWN_MS));
  let copies: ResizedCopy[];
  try {
    copies = await makeResizedCopies(world, call, frame.id, formats);
  } catch {
    setLocalSteps([]);
    if (frameContext() === shown) setFrameContext(about);
    return false;
  } finally {
    // Runs after a failure too, before the false gets out, so the turn doesn't stay open.
    noteTurnUndo(world.history, turnKey, call.steps);
    endTurnUndo(LOCAL_CHAT);
  }
  setPickedChoices([]);
  await leastShown;
  const names = copies.map(({ name }) => name).join(", ");
  const reply: ChatItem = { id: "velk-local-reply", kind: "assistant", text: resizeReplyText(copies) };
  // Steps that were emptied during the wait stay empty.
  setLocalSteps((steps) =>
    steps.length ? [greeting, ask, { ...step, status: "done", detail: names }, reply] : steps,
  );
  // The copies exist even if the person has gone elsewhere, so the message still counts as
  // answered.
  if (frameContext() !== shown) return true;
  const told = copies.map(
    ({ eid, name, width, height }) => `${JSON.stringify(name)} (id ${eid}, ${width}×${height})`,
  );
  // There is one, since the parser gives null rather than an empty list of formats.
  const [first] = copies;
  setFrameContext({
    frame: { id: first!.eid, name: first!.name },
    chatId: null,
    sent: false,
    task: `Earlier in this chat the frame ${JSON.stringify(frame.name)} (id ${frame.id}) was copied to ${told.join(", ")}. Continue from there.`,
  });
  return true;
}
