/*
 * Translates root frames into the own time of a camera layer that sits in a screen recording's
 * frame. Both exported functions start from followedRecording, which gathers the recording's
 * parameters, first trim and surface times, or null when the camera has nothing to follow. One
 * then asks for the source time at a single frame; the other works out the stretches without
 * playback from the trim's segments.
 */
import { isRecordingCamera, settleFrame } from "../animation";
import { type EditorWorld, hasComponent, parentOf } from "../core";

import { segmentSeconds, templates } from "./services";

/**
 * A screen recording's frame can hold a camera layer that follows the recording's own time: while the
 * recording is cut, slowed or held, so is the camera.
 */

function followedRecording(world: EditorWorld, camera: number) {
  const { Computed } = world.components;
  if (!isRecordingCamera(world, camera)) return null;
  const host = parentOf(world, camera);
  const params = host === null ? null : templates.recordingParams(world, host);
  if (host === null || !params) return null;
  // A null first entry still counts: the holds then treat the recording as one uncut film from its
  // start.
  const trims = templates.slotTrims(params);
  const surface = trims.length > 0 ? templates.getTemplateDrawingSurface(world, host) : null;
  if (surface === null) return null;
  const delay = Computed.delay[surface] ?? 0;
  return {
    params,
    trim: trims[0],
    delay,
    start: Computed.start[surface] ?? delay,
    end: Computed.end[surface] ?? Number.POSITIVE_INFINITY,
  };
}

export function computeTemplateCameraTime(
  world: EditorWorld,
  camera: number,
  rootFrame: number,
): { localFrame: number; visible: boolean } | null {
  const recording = followedRecording(world, camera);
  if (!recording) return null;
  const { Computed, Trim } = world.components;
  const { params, delay } = recording;
  const fps = world.frameRate || 30;
  const clock = Math.max(0, rootFrame - delay) / fps;
  let source = templates.velkVideoSourceTime(params, 0, clock, clock);
  const { durationSec } = params;
  // A source time at or past the film's length wraps: second 12 of a 10 second film becomes second
  // 2.
  if (typeof durationSec === "number" && Number.isFinite(durationSec) && durationSec > 0)
    if (source >= durationSec) source %= durationSec;
  // Only the camera's offset from the surface is taken off: at 30 fps, source second 4 with delays
  // of 50 and 20 gives 120 - 30 = 90.
  const localFrame = settleFrame(source * fps - ((Computed.delay[camera] ?? 0) - delay));
  const trimmed = hasComponent(world, camera, Trim);
  const duration = Computed.duration[camera] ?? 0;
  const from = trimmed ? (Trim.start[camera] ?? 0) : 0;
  const to = trimmed ? (Trim.end[camera] ?? duration) : duration;
  const onSurface = recording.start <= rootFrame && rootFrame < recording.end;
  return { localFrame, visible: onSurface && from <= localFrame && localFrame < to };
}

/** The stretches of the camera's clip, in root frames, during which the recording stands still. */
export function listTemplateCameraHoldRanges(
  world: EditorWorld,
  camera: number,
): { startFrame: number; endFrame: number }[] {
  const recording = followedRecording(world, camera);
  if (!recording) return [];
  const { Computed } = world.components;
  const { trim, delay } = recording;
  const fps = world.frameRate || 30;
  // With a delay of 10 at 30 fps, a segment at 2 from 4 to 8 at rate 2 plays from frame 70 to 130.
  // Without segments, one open stretch begins at startAt.
  const playing: [from: number, to: number][] = trim?.segments?.map((segment) => [
    delay + segment.at * fps,
    delay + (segment.at + segmentSeconds(segment)) * fps,
  ]) ?? [[delay + (trim?.startAt ?? 0) * fps, Number.POSITIVE_INFINITY]];

  const cameraEnd = Computed.end[camera] ?? 0;
  let at = Computed.start[camera] ?? 0;
  const holds: [from: number, to: number][] = [];
  // The sweep moves only forward, so the stretches must come in ascending order. A clip from 0 to
  // 200 with playback from 70 to 130 leaves 0 to 70 and 130 to 200.
  for (const [from, to] of playing) {
    if (at >= cameraEnd) break;
    const start = Math.max(from, recording.start);
    const end = Math.min(to, recording.end);
    if (end <= start) continue;
    if (start > at) holds.push([at, Math.min(start, cameraEnd)]);
    at = Math.max(at, end);
  }
  if (at < cameraEnd) holds.push([at, cameraEnd]);
  return holds
    .filter(([from, to]) => to > from)
    .map(([from, to]) => ({ startFrame: Math.round(from), endFrame: Math.round(to) }));
}
