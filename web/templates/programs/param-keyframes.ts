/*
 * Lets the sliders of a template be keyed on the timeline like other animated values, and keeps
 * the stored tracks in step with it. A write goes to keyframes where the setting has a track and
 * to the plain settings otherwise, and settings that depend on it are carried along. In realtime
 * worlds each finished, undone or redone step then compares the timeline with the stored tracks
 * and stores the difference. Timeline keyframes count in frames, stored tracks in seconds, so
 * values pass through the frame rate on the way.
 */
import { registerPropertyFamily } from "@canvas/edit/animated-value";
import { keyAtPlayhead, setKeyframe, toggleTrackKeyframe } from "@document/keyframes";
import {
  evaluateChannelKeyframes,
  findKeyframeTrack,
  keyframesOf,
  layerLocalFrame,
} from "@document/world/animation";
import { type EditorWorld, onWorldCreated } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import {
  applyFamilyParamTracks,
  isKeyframableParam,
  readParamTracks,
  sampleParamTrack,
  sliderOf,
} from "../draw/tracks";
import { FAMILIES } from "../families/index";
import { sliderValue } from "../registry/controls";
import { editTemplate } from "./edit";
import { CHANNEL_PREFIX, paramChannel, tracksOf, withKeyframes } from "./keyed-params";
import { scheduleTemplatePersist } from "./save";
import { currentTemplate, loadedFamily, setTemplateSettings } from "./settings";
import { findTemplateHost, getTemplateDrawingSurface, listTemplateMounts } from "./surfaces";

/**
 * Cuts the number off a formatted 1, which leaves the unit: "1px" gives "px".
 */
const UNIT = /^[\d.]+/;

registerPropertyFamily(CHANNEL_PREFIX, (world, layer, channel) => {
  // What follows the prefix is family and setting, as in "carousel01.gap".
  const [family, key = ""] = channel.slice(CHANNEL_PREFIX.length).split(".");
  const host = findTemplateHost(world, layer);
  const contents = loadedFamily(family);
  const slider =
    contents && sliderOf(contents.controls, key, currentTemplate(world, host ?? layer)?.params ?? {});
  if (host === null || !slider || !isKeyframableParam(contents, slider)) return null;
  const { label } = slider;
  const { min, max, step, format } = slider.ui ?? slider;
  const keyed = () => {
    const track = findKeyframeTrack(world, layer, channel);
    const frame = layerLocalFrame(world, layer);
    // Null means that there is no track, so that a keyed value of 0 still wins over the plain
    // setting in read.
    return track === null ? null : evaluateChannelKeyframes(world, keyframesOf(world, track), frame, channel);
  };
  const read = () => {
    const params = currentTemplate(world, host)?.params ?? {};
    return keyed() ?? sliderValue(slider, params);
  };
  return {
    label,
    display: {
      min,
      max,
      step,
      decimals: step >= 1 ? 0 : Math.ceil(-Math.log10(step)),
      unit: format?.(1).replace(UNIT, ""),
      ...(slider.ui && { ui: slider.ui }),
    },
    read,
    write(value) {
      // A slider with a write of its own may change several settings at once; the others change
      // just their key.
      const patch = slider.write?.(value, paramsAtPlayhead(world, host)) ?? { [key]: value };
      const trackOf = (name: string) => findKeyframeTrack(world, layer, paramChannel(family, name));
      const isKeyed = trackOf(key) !== null;
      // What a value takes along gets keyframes with it: it must fit at each moment at which one of them changes.
      const along = Object.keys(patch).filter((name) => {
        // Only numbers can be carried along by keyframes. A setting that has a track qualifies at
        // once; one without joins only if the written setting is keyed and the other can be.
        if (name === key || typeof patch[name] !== "number") return false;
        const other = sliderOf(contents.controls, name, currentTemplate(world, host)?.params ?? {});
        return trackOf(name) !== null || (isKeyed && other && isKeyframableParam(contents, other));
      });
      const { time, easing } = world.components.Keyframe;
      const keysOf = (name: string) => {
        const track = trackOf(name);
        return track === null ? [] : keyframesOf(world, track);
      };
      const moments = new Set([key, ...along].flatMap(keysOf).map((at) => time[at]));
      // The write sets a key at the playhead, so the others must fit there too, even if none had a
      // key at that frame.
      if (isKeyed) moments.add(layerLocalFrame(world, layer));
      // Taken before anything is written: the new values along the way are worked out from the
      // settings as they were.
      const before = new Map(
        along.length ? [...moments].map((at) => [at, paramsAt(world, host, at / world.frameRate)]) : [],
      );
      world.history.transaction("Edit template setting", () => {
        // The key comes first, since the loop reads the changed curve at each moment. With a lens
        // of 30 keyed at seconds 0 and 2, writing 10 at second 2 gives 30 and 10 there.
        if (isKeyed) keyAtPlayhead(world, layer, channel, Number(patch[key]));
        for (const [at, then] of before) {
          const now = isKeyed ? evaluateChannelKeyframes(world, keysOf(key), at, channel)! : value;
          const own = keysOf(key).find((one) => time[one] === at);
          for (const name of along) {
            const isThere = keysOf(name).some((one) => time[one] === at);
            // Where the value did not change, an existing key stays as it is; a missing one is
            // still added, or the new track would not hold the old value there.
            if (isThere && now === sliderValue(slider, then)) continue;
            // A new key takes over the easing of the written setting's key at the same time, so
            // that both move alike between keys.
            setKeyframe(world, layer, paramChannel(family, name), {
              time: at,
              value: Number(slider.write!(now, then)[name]),
              ...(!isThere && own !== undefined && { easing: easing[own] ?? "" }),
            });
          }
        }
        // What went into keyframes is left out here; the rest of the patch becomes plain settings
        // in the same undo step.
        const plain = Object.entries(patch).filter(
          ([name]) => !along.includes(name) && !(isKeyed && name === key),
        );
        if (plain.length)
          editTemplate(world, host, "Edit template setting", ({ params }) => ({
            params: { ...params, ...Object.fromEntries(plain) },
          }));
      });
    },
    toggleKey: () => toggleTrackKeyframe(world, layer, channel, read()),
  };
});

/**
 * Sorted by name, so that the same tracks in another order do not count as a change.
 */
const inOrder = (tracks: Record<string, unknown>) => JSON.stringify(Object.entries(tracks).sort());

/**
 * Stores with a template the keyframes of its settings whenever they changed, wherever that was done. A setting whose
 * last keyframe went keeps what is shown, in the same undo step.
 */
function rebakeTemplateTracks(world: EditorWorld, isStep: boolean): void {
  for (const host of listTemplateMounts(world)) {
    const template = currentTemplate(world, host);
    const layer = getTemplateDrawingSurface(world, host);
    if (!template || layer === null) continue;
    const before = readParamTracks(template.params);
    const now = tracksOf(world, layer, template.template);
    // Templates whose tracks are unchanged are left alone, so that not every step of the history
    // leads to a save.
    if (inOrder(before) === inOrder(now)) continue;
    const lost = Object.entries(before).filter(([key]) => !now[key]);
    const seconds = layerLocalFrame(world, layer) / world.frameRate;
    // Sampled at the playhead: keys of 40 and 100 one second apart leave 70 when both are deleted
    // at half a second.
    const kept = Object.fromEntries(lost.map(([key, track]) => [key, sampleParamTrack(track, seconds)]));
    // An undo or redo must not add an edit to the history that it is moving through.
    if (isStep)
      editTemplate(world, host, "Remove keyframe", ({ params }) => ({ params: { ...params, ...kept } }));
    // Read again, because the edit above may just have changed the settings.
    const current = currentTemplate(world, host) ?? template;
    const params = withKeyframes(world, layer, current);
    setTemplateSettings(world, host, { ...current, params }, false);
    scheduleTemplatePersist(world);
  }
}

onWorldCreated((world) => {
  if (world.mode !== "realtime") return;
  world.history.velkOnStepEnd(() => rebakeTemplateTracks(world, true));
  world.history.velkOnReplayed(() => rebakeTemplateTracks(world, false));
});

/** The parameters of a template with all changes and keyframes that it has now. */
export function shownParams(world: EditorWorld, host: number): TemplateParams {
  const template = currentTemplate(world, host);
  const layer = getTemplateDrawingSurface(world, host);
  if (!template) return {};
  return layer === null ? template.params : withKeyframes(world, layer, template);
}

/** The same as they are at a second of the template. */
function paramsAt(world: EditorWorld, host: number, seconds: number): TemplateParams {
  const { template = "" } = currentTemplate(world, host) ?? {};
  // Defaults lie beneath, so that a slider also finds the settings that were never stored. While
  // the family is not loaded, the tracks stay unapplied.
  const params = { ...FAMILIES.get(template)?.defaults, ...shownParams(world, host) };
  const contents = loadedFamily(template);
  return contents ? applyFamilyParamTracks(params, seconds, contents.controls) : params;
}

export function paramsAtPlayhead(world: EditorWorld, host: number): TemplateParams {
  const layer = getTemplateDrawingSurface(world, host);
  // Without a drawing surface there is no local time, and second 0 is taken.
  return paramsAt(world, host, layer === null ? 0 : layerLocalFrame(world, layer) / world.frameRate);
}
