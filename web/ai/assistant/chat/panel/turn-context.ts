/*
 * Gathers what the agent is told of the editor with each message: the active frame, the selection,
 * the task, and, where there is something to tell, media, playhead, keyframes and selected words.
 * The world is only read here, and sendToAgent asks for the snapshot before it settles the edits,
 * since afterwards the text selection may be gone. Lists are cut to fixed lengths without a note
 * that more was selected.
 */
import type { TurnContext } from "@contracts/agent";
import { selectedAssets } from "@document/sources";
import { owningLayerOf, playbackClockFrame } from "@document/world/animation";
import {
  anyOf,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  selectedLayers,
} from "@document/world/core";
import { editedSelection } from "@picture/text/style";

const MOST_SELECTED = 12;
const MOST_MEDIA = 20;
const MOST_KEYFRAMES = 20;
const LONGEST_TEXT = 200;

/** The file that a layer shows. */
function mediaIn(world: EditorWorld, layer: number): string | undefined {
  const { AssetId, Paint } = world.components;
  // The layer itself is passed over, so only a fill below it counts. The first one that isn't a
  // plain colour and has an asset wins.
  const fill = entitySubtree(world, layer).find(
    (eid) =>
      eid !== layer && hasComponent(world, eid, Paint) && Paint[eid] !== PaintKind.SOLID && AssetId[eid],
  );
  return fill === undefined ? undefined : AssetId[fill];
}

function describeSelected(world: EditorWorld, eid: number) {
  const { Name, Scene } = world.components;
  const layer = { id: eid, name: Name[eid] || undefined };
  // Tested before any media, so that a frame with a video inside stays a frame.
  if (hasComponent(world, eid, Scene)) return { ...layer, kind: "frame" };
  const mediaId = mediaIn(world, eid);
  if (!mediaId) return { ...layer, kind: "layer" };
  // Whatever isn't a video counts as a photo, also an id that has no entry among the assets.
  return { ...layer, kind: world.assets.get(mediaId)?.type === "VIDEO" ? "video" : "photo", mediaId };
}

/** What the person looks at and has selected at this moment. */
export function buildTurnContext(
  world: EditorWorld,
  about?: { frame: { id: number; name: string }; task?: string },
): TurnContext {
  const { Chars, Deleted, Geometry, Group, Keyframe, KeyframeTrack, Name, Scene, Selected } =
    world.components;
  const { scene } = world.selection;
  const { root } = world.timelineIndex();
  // Selected keyframes are kept out because they get a list of their own below.
  const selected = queryEntities(world, [
    Selected,
    anyOf(Geometry, Group, Scene),
    noneOf(Deleted, Keyframe),
  ]).slice(0, MOST_SELECTED);
  // The frame that the chat is about goes before the one selected on the canvas.
  const context: TurnContext = {
    activeFrame: about?.frame ?? (scene === null ? undefined : { id: scene, name: Name[scene] || "Frame" }),
    selection: selected.map((eid) => describeSelected(world, eid)),
    task: about?.task,
  };

  const media = [...selectedAssets(world).values()].slice(0, MOST_MEDIA);
  if (media.length) context.media = media.map(({ id, name, type }) => ({ id, name, type }));

  // That of another frame would mean nothing in the one that the chat is about.
  if (root !== null && root === context.activeFrame?.id) {
    // Seconds come from the rounded frame, so that both name the same moment: frame 50 at 30
    // frames a second gives 1.67.
    const frame = Math.round(playbackClockFrame(world, root));
    context.playhead = { frame, seconds: Math.round((frame / world.frameRate) * 100) / 100 };
  }

  const keyframes = queryEntities(world, [Keyframe, Selected, noneOf(Deleted)]).slice(0, MOST_KEYFRAMES);
  if (keyframes.length)
    context.keyframes = keyframes.map((eid) => {
      // Without a track the property is "", and without an owning layer the id is -1, so each
      // entry keeps its shape.
      const track = parentOf(world, eid);
      return {
        layerId: owningLayerOf(world, eid) ?? -1,
        property: (track === null ? undefined : KeyframeTrack.property[track]) ?? "",
        frame: Math.round(Keyframe.time[eid]),
      };
    });

  for (const layerId of selectedLayers(world)) {
    const { start, end } = editedSelection(world, layerId) ?? { start: 0, end: 0 };
    // Only the text is shortened: a selection from 10 to 500 sends characters 10 to 210, but still
    // says that it ends at 500. Without a selection the slice is empty and the layer is skipped;
    // of several layers with selected text, the last one stays.
    const text = (Chars[layerId] ?? "").slice(start, Math.min(end, start + LONGEST_TEXT));
    if (text) context.textSelection = { layerId, start, end, text };
  }
  return context;
}
