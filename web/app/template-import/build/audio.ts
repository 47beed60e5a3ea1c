import type { AssetRecord } from "@document/sources";
import { appendChild, attachComponent, type EditorWorld, setComponent } from "@document/world/core";
import { createAssetLayer } from "@picture/media/import/insert";
import type { ImportAudioTrack } from "../read/record";

const SHORTEST_SEC = 0.01;
/** A thousandth of the full sound: nobody hears it. */
const SILENT = 0.001;

export interface AudioTiming {
  /** Frames; less than none where the sound begins in the midst of its file. */
  delay: number;
  trim: { start: number; end: number };
  volumeDb: number | null;
  muted: boolean;
}

/** The sound at `trimStartSec` of the file is heard at `offsetSec` of the frame. */
export function planAudioTiming(
  track: ImportAudioTrack,
  durationSec: number | null | undefined,
  frameRate: number,
): AudioTiming {
  const duration = durationSec && durationSec > 0 ? durationSec : Number.POSITIVE_INFINITY;
  const from = Math.max(0, track.trimStartSec);
  const wanted = Math.min(track.trimEndSec ?? Number.POSITIVE_INFINITY, duration);
  const to = Math.max(from + SHORTEST_SEC, Number.isFinite(wanted) ? wanted : 0);
  const start = Math.round(from * frameRate);
  const volumeDb = track.muted || !(track.volume > SILENT) ? null : 20 * Math.log10(track.volume);
  return {
    delay: Math.round((track.offsetSec - from) * frameRate),
    trim: { start, end: Math.max(start + 1, Math.round(to * frameRate)) },
    volumeDb,
    muted: volumeDb === null,
  };
}

/** Adds sounds to a template's frame for as long as its loop lasts: the frame would go on with them, and show nothing. */
export function buildAudioLayers(
  world: EditorWorld,
  frame: number,
  loopFrames: number,
  tracks: readonly (readonly [track: ImportAudioTrack, asset: AssetRecord])[],
): void {
  const { Delay, Muted, Trim, Volume } = world.components;
  for (const [track, asset] of tracks) {
    const { delay, trim, volumeDb, muted } = planAudioTiming(track, asset.duration, world.frameRate);
    const start = Math.max(trim.start, -delay);
    const end = Math.min(trim.end, loopFrames - delay);
    if (end <= start) continue;
    // The sound of a film, too.
    const layer = createAssetLayer(world, { ...asset, type: "AUDIO" }, null);
    appendChild(world, layer, frame);
    setComponent(world, layer, Delay, delay);
    setComponent(world, layer, Trim, { start, end });
    if (volumeDb) setComponent(world, layer, Volume, volumeDb);
    if (muted) attachComponent(world, layer, Muted);
  }
}
