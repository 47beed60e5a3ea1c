/*
 * Cuts layers in two at a given frame and names the new halves. The split command takes no
 * arguments but the world, so the selection, the active scene and the playhead are set up around
 * it and the playhead is put back afterwards. Times are asked for and answered in the frames of
 * the shot that holds the layers, but the cut itself is made in those of the whole scene. Success
 * is judged by whether the scene has more layers than before.
 */
import { splitAtPlayhead } from "@document/clips";
import { updateLocalTimes } from "@document/time";
import {
  activateScene,
  type EditorWorld,
  entitySubtree,
  isLayer,
  isLive,
  sceneOf,
} from "@document/world/core";
import { clamp } from "@ground/basics";
import { parseLayerIds } from "../methods/entities";
import { frameAround } from "../methods/kind";
import { withLayersSelected } from "../methods/selection";
import { requireNumberArg, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

const layersIn = (world: EditorWorld, frame: number) =>
  entitySubtree(world, frame).filter((eid) => isLive(world, eid) && isLayer(world, eid)).length;

/** Runs a command that works at the playhead with it at a frame, and puts it back where the person has it. */
function withPlayheadAt(world: EditorWorld, scene: number, frame: number, work: () => void): void {
  const { localTime, localTimeInSeconds } = world.components.Computed;
  // Frames and seconds are saved and set as a pair, as both describe the same playhead. The local
  // times are worked out again after each change, and the finally block restores them even when
  // the work throws.
  const before = [localTime[scene], localTimeInSeconds[scene]] as const;
  localTime[scene] = frame;
  localTimeInSeconds[scene] = frame / world.frameRate;
  // The film of a template is cut where it is then.
  updateLocalTimes(world, scene, scene);
  try {
    work();
  } finally {
    [localTime[scene], localTimeInSeconds[scene]] = before;
    updateLocalTimes(world, scene, scene);
  }
}

export const splitLayersTool: Tool = {
  name: "split_layers",
  kind: "edits",
  description:
    "Cut layers in two at a frame of the timeline of the frame that holds them; the second half is a new layer that starts at `at`.",
  inputSchema: objectSchema(
    { layer_ids: { type: "array", items: number() }, at: number("the frame to cut at") },
    ["layer_ids", "at"],
  ),
  async run(world, args, call) {
    const wanted = requireNumberArg(args.at, "at", TIME);
    const { isSplit, at, begin } = await call.edit("split", () => {
      const { Computed } = world.components;
      const layers = parseLayerIds(world, args.layer_ids);
      const scene = sceneOf(world, layers[0]!);
      if (scene === null) throw new Error("These layers are not in a frame");
      // A layer with no frame around it counts as lying in the scene itself, so all layers can be
      // compared by one value.
      const shot = frameAround(world, layers[0]!) ?? scene;
      if (layers.some((layer) => (frameAround(world, layer) ?? scene) !== shot))
        throw new Error("Split layers of one frame at a time");
      // A shot counts from its own beginning, also within its film.
      const begin = shot === scene ? 0 : (Computed.delay[shot] ?? 0);
      const frame = Math.round(clamp(begin + wanted, 0, Computed.end[scene] ?? wanted));
      // A cut on the very first frame or the end of a layer does not count as inside. One layer
      // that is cut through is enough to go on.
      const isInside = layers.some((layer) => Computed.start[layer] < frame && frame < Computed.end[layer]);
      const before = layersIn(world, scene);
      if (isInside)
        withLayersSelected(world, layers, () => {
          activateScene(world, scene);
          withPlayheadAt(world, scene, frame, () => splitAtPlayhead(world));
        });
      // Counted rather than assumed, because a frame inside a layer does not yet mean that the
      // command could split it.
      return { isSplit: layersIn(world, scene) > before, at: frame, begin };
    });
    if (isSplit) {
      const { Computed, Name } = world.components;
      // Of everything made during the call, the second halves are the layers that start at the
      // cut. The comparison uses the scene's frame, before the shot's beginning is subtracted.
      const second = call.witness.made().filter((layer) => Math.round(Computed.start[layer] ?? 0) === at);
      const made = second.map((layer_id) => ({ layer_id, name: Name[layer_id] || undefined }));
      return toolTextResult({ ok: true, at: at - begin, made });
    }
    const note =
      "Nothing was split (the frame must be inside each clip, and template internals cannot be split)";
    return toolTextResult({ ok: false, at: at - begin, note });
  },
};
