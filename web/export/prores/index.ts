import { MAIN_CHANNELS } from "@contracts/channels";
import type { ExportEncoderFactory } from "@export/offline";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";

/** Whether this device has the encoder that ProRes needs. It may be installed while Velk runs. */
export const hasProResEncoder = async (): Promise<boolean> =>
  desktopBridge() !== undefined &&
  (await mainBridgeClient.call(MAIN_CHANNELS.PRORES_AVAILABLE).catch(() => false));

/** Renders a scene as a ProRes film. What it takes is loaded with the first one. */
export const createProResEncoder: ExportEncoderFactory = async (world, options) =>
  (await import("./encoder")).createProResEncoder(world, options);
