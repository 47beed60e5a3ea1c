/*
 * Defines the looks of the stories family and joins them with its controls and its drawing.
 * Presets are built against the family and its settings, and positions are read from the
 * parameters through readStories.
 */
import { EASE_IN_OUT, EASE_SNAP } from "../../draw/easing";
import { type FamilyContents, presetsOf, type TemplatePreset } from "../../registry/family";
import { openStories } from "./draw";
import { readStories, STORIES, stories01 } from "./family";

const storiesPreset = presetsOf(stories01, STORIES);
/** Only the pictures: no strip behind them, no rests between them. */
const BARE = { cornerRadius: 0, containerOpacity: 0, containerBlur: 0, delay: 0 };

/**
 * The first preset changes no setting. Where BARE is spread it comes first, so a later key in the
 * same preset would win over it.
 */
const STORIES_PRESETS: readonly TemplatePreset[] = [
  storiesPreset("stories-01", 5, {}),
  storiesPreset("stories-02", 5, {
    count: 7,
    thumbSize: 100,
    dimAmount: 38,
    direction: "down",
    thumbAspect: "3:4",
  }),
  storiesPreset("stories-03", 5, {
    ...BARE,
    count: 9,
    selectorPad: 5.5,
    selectorStroke: 1.5,
    dimAmount: 40,
    direction: "down",
    bezier: EASE_IN_OUT,
  }),
  storiesPreset("stories-04", 5, {
    ...BARE,
    count: 5,
    selectorPad: 0,
    selectorStroke: 0,
    dimAmount: 50,
    direction: "right",
    thumbAspect: "3:4",
    bezier: EASE_SNAP,
  }),
];

export const contents: FamilyContents = {
  // Goes through readStories rather than the raw parameter, so it gets the count as the family
  // reads it.
  positions: (params) => readStories(params).count,
  controls: STORIES.controls,
  presets: STORIES_PRESETS,
  open: openStories,
};
