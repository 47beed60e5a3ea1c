import { type EditorWorld, hasComponent } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { readParamTracks, sliderOf } from "../draw/tracks";
import { FAMILIES } from "../families/index";
import { followLabels } from "../slots/slots";
import { withMedia } from "./media-params";
import { persistTemplateNow, scheduleTemplatePersist } from "./save";
import { changedParams, currentTemplate, loadedFamily, loopSeconds, setTemplateSettings } from "./settings";
import { followTemplate, lengthOf, presetOf, setTemplateLength } from "./surroundings";
import type { TemplateSettings } from "./text";

type TemplateChange = Partial<Pick<TemplateSettings, "params" | "images">>;

const HALF_FRAME_S = 1 / 60;

/** Keyframes with which a template came last as long as its loop, for as long as nobody has changed them. */
function withOwnMoves(shown: TemplateSettings, params: TemplateParams): TemplateParams {
  const { loopSec } = FAMILIES.get(shown.template) ?? {};
  const preset = presetOf(shown)?.params;
  const own = preset ? readParamTracks(preset) : {};
  if (!loopSec || !preset || !Object.keys(own).length) return params;
  const [usual, before, now] = [preset, shown.params, params].map(loopSec);
  if (Math.abs(before - now) < HALF_FRAME_S) return params;
  const tracks = readParamTracks(params);
  const paramTracks = Object.entries(tracks).map(([key, track]) => {
    const keys = own[key] ?? [];
    const isOwn =
      keys.length === track.length &&
      track.every(
        ({ time, value }, at) =>
          value === keys[at].value && Math.abs(time - (keys[at].time * before) / usual) <= HALF_FRAME_S,
      );
    return [key, isOwn ? keys.map((one) => ({ ...one, time: (one.time * now) / usual })) : track] as const;
  });
  return paramTracks.length ? { ...params, paramTracks: Object.fromEntries(paramTracks) } : params;
}

/**
 * Changes what a template shows. It belongs to the undo step that is open, or is one. Answers whether anything is
 * different now.
 */
export function editTemplate(
  world: EditorWorld,
  host: number,
  label: string,
  edit: (shown: TemplateSettings) => TemplateChange | null,
): boolean {
  // A picture may still have been on its way when somebody deleted it.
  const shown = hasComponent(world, host, world.components.Deleted) ? null : currentTemplate(world, host);
  const family = FAMILIES.get(shown?.template ?? "");
  const change = shown && family && edit(shown);
  if (!change) return false;
  const labels = (params: TemplateParams) => family.slotLabels?.(params) ?? [];
  const changed = { ...shown, ...change };
  const { images, params: wanted } = change.images
    ? changed
    : followLabels(changed, labels(shown.params), labels(changed.params));
  const all = withOwnMoves(shown, withMedia(world, family, wanted, images, shown.images));
  const isChanged = Object.keys(changedParams(shown.params, all)).length > 0;
  if (!isChanged && JSON.stringify(images) === JSON.stringify(shown.images)) return false;
  const params = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined));
  world.history.transaction(label, () => {
    setTemplateSettings(world, host, { ...shown, params, images });
    followTemplate(world, host, { ...shown, params, images }, shown);
  });
  scheduleTemplatePersist(world);
  return true;
}

/** The "Duration" with which a loop takes so many seconds; for many templates it is that of one picture. */
function durationFor(
  world: EditorWorld,
  host: number,
  { template, params }: TemplateSettings,
  seconds: number,
): number | null {
  const secondsWith = (duration: number) => loopSeconds(world, host, { ...params, duration });
  if (Math.abs(secondsWith(seconds) - seconds) <= 0.01) return seconds;
  const slider = sliderOf(loadedFamily(template)?.controls ?? [], "duration", params);
  if (!slider) return null;
  let [low, high] = [slider.min, slider.max];
  for (let halving = 0; halving < 30; halving++) {
    const middle = (low + high) / 2;
    if (secondsWith(middle) < seconds) low = middle;
    else high = middle;
  }
  const found = Math.round(high * 1e4) / 1e4;
  return lengthOf(secondsWith(found)) === lengthOf(seconds) ? found : null;
}

/** Lets a template play for so many seconds: faster or slower, or else cut. A recording is as long as its own clips. */
export function setTemplateDuration(world: EditorWorld, host: number, seconds: number): void {
  const shown = currentTemplate(world, host);
  if (!shown) return;
  const loop = loopSeconds(world, host, shown.params);
  if (lengthOf(loop) === lengthOf(seconds)) return;
  const duration = durationFor(world, host, shown, seconds);
  const hasClips = FAMILIES.get(shown.template)?.clips !== undefined;
  if (hasClips && !shown.images.some(Boolean)) {
    // Without a film it is as long as anybody likes.
    const params = { ...shown.params, durationSec: seconds };
    editTemplate(world, host, "Edit template setting", () => ({ params }));
  } else if (duration === null) setTemplateLength(world, host, hasClips ? loop : seconds);
  else {
    editTemplate(world, host, "Edit template setting", ({ params }) => {
      const delay = Number(params.delay) * (seconds / loop);
      const slower = { ...params, duration, delay: Math.round(delay * 1e4) / 1e4 };
      // Rests within the loop get longer and shorter with it.
      const isWithin = delay > 0 && Math.abs(loopSeconds(world, host, slower) - seconds) <= 0.01;
      return { params: isWithin ? slower : { ...params, duration } };
    });
  }
}

/** Gives a template other parameters, outside the history. */
export async function persistTemplateHost(
  world: EditorWorld,
  host: number,
  params: TemplateParams,
): Promise<void> {
  const { __velkOrder: _live, ...kept } = params;
  world.history.untrack(() => editTemplate(world, host, "Edit template setting", () => ({ params: kept })));
  await persistTemplateNow(world);
}
