import { mixColor } from "../kit/colour";
import type { Point, TrackBlob } from "./regions";

/** A region that is followed from frame to frame. Its own values are smoothed; `seen` holds the measured ones. */
export interface TrackRecord extends Omit<TrackBlob, "hull"> {
  id: number;
  seen: TrackBlob;
  /** Pixels a frame. */
  speedX: number;
  speedY: number;
  hits: number;
  /** Frames since it was last found. */
  missed: number;
  isConfirmed: boolean;
  /** How clearly it shows, from 0 to 1. */
  life: number;
  /** In frames. */
  age: number;
  /** Where it has been, the oldest place first. */
  trail: Point[];
}

interface FollowOptions {
  /** How much of the last frame's place stays. */
  bSmooth: number;
  /** Frames for which a lost region is waited for. */
  bPersist: number;
  /** Frames in which a region must be found before it shows. */
  bConfirm: number;
  bTrailLen: number;
  /** How far from where it is expected a region may be found, in pixels. */
  reach: number;
  nextId: () => number;
}

/** Finds the blob that continues each track, the likeliest pairs first. */
function matchTracks(tracks: readonly TrackRecord[], blobs: readonly TrackBlob[], reach: number) {
  const pairs: { track: TrackRecord; blob: TrackBlob; cost: number }[] = [];
  for (const track of tracks) {
    for (const blob of blobs) {
      const { seen, speedX, speedY } = track;
      const distance = Math.hypot(blob.x - seen.x - speedX, blob.y - seen.y - speedY);
      if (distance >= reach) continue;
      const resized = Math.abs(Math.log((blob.area + 1) / (seen.area + 1)));
      pairs.push({ track, blob, cost: distance * (1 + 0.35 * resized) });
    }
  }
  const found = new Map<TrackRecord, TrackBlob>();
  const taken = new Set<TrackBlob>();
  for (const { track, blob } of pairs.sort((a, b) => a.cost - b.cost)) {
    if (found.has(track) || taken.has(blob)) continue;
    found.set(track, blob);
    taken.add(blob);
  }
  return { found, fresh: blobs.filter((blob) => !taken.has(blob)) };
}

function startTrack(blob: TrackBlob, id: number, isConfirmed: boolean): TrackRecord {
  const motion = { speedX: 0, speedY: 0, hits: 1, missed: 0, life: 0, age: 0, trail: [] };
  return { ...blob, ...motion, id, seen: blob, isConfirmed };
}

function hit(track: TrackRecord, blob: TrackBlob, confirmAfter: number): void {
  track.speedX = 0.6 * track.speedX + 0.4 * (blob.x - track.seen.x);
  track.speedY = 0.6 * track.speedY + 0.4 * (blob.y - track.seen.y);
  track.seen = blob;
  track.area = blob.area;
  track.share = blob.share;
  track.color = mixColor(track.color, blob.color, 0.25);
  track.hits++;
  track.missed = 0;
  track.isConfirmed ||= track.hits >= confirmAfter;
}

/** A lost region is expected to go on as it did, ever slower. */
function miss(track: TrackRecord): void {
  const { seen, speedX, speedY } = track;
  track.missed++;
  track.seen = { ...seen, x: seen.x + speedX, y: seen.y + speedY };
  track.speedX *= 0.82;
  track.speedY *= 0.82;
}

const SMOOTHED = ["x", "y", "width", "height", "boxX", "boxY"] as const;

/** Tells the places of tracks in the pixels of a picture that has another size now, as that of a layer that grows. */
export function resizeTracks(tracks: readonly TrackRecord[], by: number): readonly TrackRecord[] {
  if (by === 1) return tracks;
  const resized = <T extends Record<(typeof SMOOTHED)[number], number>>(region: T): T => ({
    ...region,
    ...Object.fromEntries(SMOOTHED.map((key) => [key, region[key] * by])),
  });
  return tracks.map((track) => ({
    ...resized(track),
    seen: resized(track.seen),
    speedX: track.speedX * by,
    speedY: track.speedY * by,
    trail: track.trail.map(([x, y]): Point => [x * by, y * by]),
  }));
}

/**
 * Leads tracks on to the regions of a frame. Without `before` the picture stands alone: all its regions show at once.
 */
export function followRegions(
  before: readonly TrackRecord[] | null,
  blobs: readonly TrackBlob[],
  options: FollowOptions,
): TrackRecord[] {
  const { bSmooth, bPersist, bConfirm, bTrailLen, reach, nextId } = options;
  if (!before) {
    return blobs.map((blob) => ({
      ...startTrack(blob, nextId(), true),
      life: 1,
      age: 1,
      trail: [[blob.x, blob.y]],
    }));
  }
  const { found, fresh } = matchTracks(before, blobs, reach);
  for (const track of before) {
    const blob = found.get(track);
    if (blob) hit(track, blob, bConfirm);
    else miss(track);
  }
  const tracks = [...before, ...fresh.map((blob) => startTrack(blob, nextId(), bConfirm <= 1))].filter(
    ({ missed, isConfirmed }) => missed <= (isConfirmed ? bPersist : 1),
  );
  for (const track of tracks) {
    for (const key of SMOOTHED) track[key] += (track.seen[key] - track[key]) * (1 - bSmooth);
    const wanted = track.isConfirmed ? Math.max(0, 1 - track.missed / (bPersist + 1)) : 0;
    track.life += (wanted - track.life) * 0.22;
    track.age++;
    const last = track.trail.at(-1);
    if (!last || Math.hypot(track.x - last[0], track.y - last[1]) > 0.6) track.trail.push([track.x, track.y]);
    if (track.trail.length > bTrailLen) track.trail = track.trail.slice(-bTrailLen);
  }
  return tracks;
}
