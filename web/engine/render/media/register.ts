import { ClassicCaptionStyle } from "@engine/captions";
import { loadedAssetPeaks } from "@engine/media/audio";
import { pickFullFrame } from "@engine/media/decode";
import { registerFullFrames, registerWaveformPeaks } from "@engine/render/paint";
import { registerCaptionStyles } from "./caption";

registerCaptionStyles((type, asset) => new ClassicCaptionStyle(type, asset));
registerFullFrames(pickFullFrame);
registerWaveformPeaks(loadedAssetPeaks);
