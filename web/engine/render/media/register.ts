/*
 * Plugs the caption decoder, the full-frame picker and the audio peaks into the slots of the
 * caption and paint modules on load.
 */
import { provide } from "@engine/basics";
import { CaptionStyle } from "@engine/captions";
import { loadedAssetPeaks } from "@engine/media/audio";
import { pickFullFrame } from "@engine/media/decode";
import { fullFrames, waveforms } from "@engine/render/paint";
import { captionStyles } from "./caption";

provide(captionStyles, { createDecoder: (type, asset) => new CaptionStyle(type, asset) });
provide(fullFrames, { finer: pickFullFrame });
provide(waveforms, { peaksOf: loadedAssetPeaks });
