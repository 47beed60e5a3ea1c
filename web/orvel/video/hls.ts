/** What plays a playlist in a video element. */
export interface PlaylistPlayer {
  startLoad(): void;
  stopLoad(): void;
  destroy(): void;
}
export type AttachPlaylist = (
  video: HTMLVideoElement,
  address: string,
  onFatalError: () => void,
) => PlaylistPlayer;

export interface HlsPolicy {
  /** Whether the browser plays playlists well by itself. */
  readonly nativeHls: boolean;
  /** Fetches the library when the first playlist needs it. */
  loadHls(): Promise<AttachPlaylist>;
}

/** Bits a second, until the line has been measured. */
const HLS_BANDWIDTH_ESTIMATE = 5_000_000;
const SETTINGS = {
  backBufferLength: 8,
  maxBufferLength: 16,
  maxMaxBufferLength: 30,
  capLevelToPlayerSize: true,
  abrEwmaDefaultEstimate: HLS_BANDWIDTH_ESTIMATE,
  enableWorker: true,
  lowLatencyMode: false,
};
/** A level may be so much smaller than its place. */
const ENOUGH = 0.9;

interface Level {
  width: number;
  height: number;
}
/** The smallest level that fills the place, or the largest; -1 without levels. */
export function pickStartLevel(levels: readonly Level[], width: number, height: number): number {
  const bySize = levels
    .map((level, index) => ({ level, index }))
    .sort((a, b) => a.level.height - b.level.height || a.level.width - b.level.width);
  const found = bySize.find(({ level }) => level.height >= ENOUGH * height && level.width >= ENOUGH * width);
  return (found ?? bySize.at(-1))?.index ?? -1;
}

let library: Promise<AttachPlaylist> | undefined;

async function load(): Promise<AttachPlaylist> {
  const { default: Hls } = await import("hls.js/light");
  if (!Hls.isSupported()) throw new Error("HLS playback is not available in this browser");
  return (video, address, onFatalError) => {
    const player = new Hls({ ...SETTINGS, autoStartLoad: !document.hidden });
    player.on(Hls.Events.ERROR, (_, { fatal }) => fatal && onFatalError());
    player.on(Hls.Events.MANIFEST_PARSED, (_, { levels }) => {
      const { clientWidth: width, clientHeight: height } = video;
      if (levels.length < 2 || !width || !height) return;
      player.startLevel = pickStartLevel(levels, width * devicePixelRatio, height * devicePixelRatio);
    });
    player.loadSource(address);
    player.attachMedia(video);
    return player;
  };
}

const hasMediaSource = "MediaSource" in globalThis || "ManagedMediaSource" in globalThis;
export const HLS_POLICY: HlsPolicy = {
  // Others say "maybe" to playlists, and play them badly.
  nativeHls: globalThis.navigator?.vendor === "Apple Computer, Inc." || !hasMediaSource,
  loadHls() {
    library ??= load().catch((error) => {
      library = undefined;
      throw error;
    });
    return library;
  },
};
