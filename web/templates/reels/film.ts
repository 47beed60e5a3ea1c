/** How a reel's film is made, where the reel says so: large, at 30 frames a second. */
export const FILM = {
  SceneFps: 30,
  ExportSettings: {
    ...{ templateId: "h264-mp4-1440p", format: "mp4" },
    ...{
      videoEnabled: true,
      videoCodec: "avc",
      videoBitrate: 24_000_000,
      videoFps: 30,
      videoResolution: 1440,
    },
    ...{ audioEnabled: true, audioCodec: "aac", audioSampleRate: 48_000 },
  },
};
