import { loadedAssetPeaks } from "@engine/media/audio";
import { pickFullFrame } from "@engine/media/decode";
import { registerFullFrames, registerWaveformPeaks } from "@engine/render/paint";

registerFullFrames(pickFullFrame);
registerWaveformPeaks(loadedAssetPeaks);
