/*
 * Wires up one world so that a write to a component brings along what is derived from it: the
 * lists parents keep, the timing of containers, the timeline index and the marks that lead to
 * storing. The themed registrations come first, and registerPlain then gives a simple hook to
 * stored components that still have none. Hooks also run while the history restores a step or rows
 * are applied, which is why some ask world.history.restoring or world.suspended before they change
 * anything further.
 */
import { isFiniteNumber } from "@contracts/values";
import { noteRetimed, refreshContainerTiming, refreshSubtreeTiming } from "../animation/clip-timing";
import { removeStrayTransitions } from "../animation/playback-clock";
import { registerTextAnimatorObserver } from "../animation/text-animators";
import { storedNames } from "../rows/stored";
import { templates } from "../templates/services";
import { followTemplateTrims } from "../templates/trims";
import { listedComponents, rebuildCaches, refreshParentCaches } from "./caches";
import { GeometryKind, PaintKind, TransitionType } from "./codes";
import type { Component, Tag } from "./components";
import { DEFAULT_CLIP_LENGTH } from "./create-entity";
import { documentSlots } from "./document-slots";
import {
  attachComponent,
  detachComponent,
  hasComponent,
  isLayer,
  onComponent,
  parentOf,
  queryEntities,
  touchEntity,
} from "./entities";
import { hookFields, hookValue, touchOnChange } from "./field-hooks";
import { registerLookHooks } from "./look-hooks";
import { refreshInteractive } from "./parenting";
import { followReplays } from "./reactivate-scene";
import { refreshComputedSize } from "./sizes";
import { ChildOf, noneOf } from "./store";
import { type FrameSpan, resolveExportRange } from "./work-area";
import type { EditorWorld } from "./world";

/**
 * Registers what happens in a world when component data changes. The set hooks are the only writers of the
 * columns; all hooks together keep the derived values, lists and timing right.
 */
export function registerWorldHooks(world: EditorWorld): void {
  followReplays(world);
  registerTextAnimatorObserver(world);
  followTemplateTrims(world);
  registerStructure(world);
  registerLookHooks(world);
  registerTime(world);
  registerDeletion(world);
  // Run any earlier, it would take components such as Trim for plain ones and hook them without
  // their fallbacks.
  registerPlain(world);

  // What has data is marked as changed by its set hook; a removal sets none.
  for (const component of world.hooks.set.keys()) {
    // The keys are the components that have a set hook by now, so this loop has to follow the last
    // registration. A component hooked later would lose its data without being marked.
    onComponent(world, "remove", component, (eid) => touchEntity(world, eid));
  }
}

/** Of most stored components nothing follows: they take any value, and mark their entity as changed. */
function registerPlain(world: EditorWorld): void {
  for (const name of storedNames(() => true)) {
    const component = world.components[name] as Component;
    if ((component as Tag).tag === true) {
      // Any add hook counts here, whatever it does, so a stored tag that gets one elsewhere has to
      // mark its entity there too. Sequential does it with touchEntity, Group through
      // touchOnChange.
      if (!world.hooks.add.has(component)) touchOnChange(world, component);
    } else if (world.hooks.set.has(component)) continue;
    else if (Array.isArray(component)) hookValue(world, component, {});
    else hookFields(world, component, Object.fromEntries(Object.keys(component).map((field) => [field, {}])));
  }
}

function registerStructure(world: EditorWorld): void {
  const c = world.components;

  // Whoever stands in a derived list of its parent joins and leaves it with the component.
  for (const component of listedComponents(c)) {
    onComponent(world, "add", component, (eid) => refreshParentCaches(world, eid, parentOf(world, eid)));
    onComponent(world, "remove", component, (eid) =>
      refreshParentCaches(world, eid, parentOf(world, eid), true, component),
    );
  }

  hookValue(world, c.Geometry, { or: GeometryKind.RECT });
  for (const tag of [c.Group, c.Scene, c.Audio, c.AdjustmentLayer]) touchOnChange(world, tag);
  // No longer as large as its content.
  onComponent(world, "remove", c.Group, (eid) => refreshComputedSize(world, eid));
  // An entity that changes from one of these kinds to another has its container timing worked out
  // for the loss and for the gain.
  for (const kind of [c.Geometry, c.Group, c.Scene, c.Audio, c.AdjustmentLayer]) {
    onComponent(world, "add", kind, (eid) => refreshContainerTiming(world, eid));
    onComponent(world, "remove", kind, (eid) => refreshContainerTiming(world, eid));
  }
  // audioEnabled falls back to null where videoEnabled falls back to true, so audio nobody has
  // decided on can be told from audio switched off.
  hookFields(world, c.ExportSettings, {
    templateId: { or: null },
    format: { or: "mp4" },
    videoEnabled: { or: true },
    videoCodec: { or: "avc" },
    videoBitrate: { or: 10_000_000 },
    videoFps: { or: null },
    videoResolution: { or: null },
    audioEnabled: { or: null },
    audioCodec: { or: "aac" },
    audioSampleRate: { or: 48_000 },
  });
  hookFields(world, c.LayoutGuides, { entries: { or: [] } });
  // Entity ids are handed out again, so the guides of before must not stay in the column for the
  // next one to find.
  onComponent(world, "remove", c.LayoutGuides, (eid) => {
    c.LayoutGuides.entries[eid] = [];
  });
  hookFields(world, c.AdjustTargets, { eids: { or: [] } });
  onComponent(world, "remove", c.AdjustTargets, (eid) => {
    c.AdjustTargets.eids[eid] = [];
  });

  // A selected audio clip shows its waveform.
  const showWaveforms = (eid: number, shown: boolean) => {
    // A clip without a parent keeps its waveform when it is no longer selected; hiding is for
    // clips that lie inside something.
    if (!hasComponent(world, eid, c.Audio) || (!shown && parentOf(world, eid) === null)) return;
    for (const paint of queryEntities(world, [c.Paint, noneOf(c.Deleted), ChildOf(eid)])) {
      if (c.Paint[paint] !== PaintKind.WAVEFORM) continue;
      // Selecting is no edit: it neither adds a step nor ends what can be redone.
      if (shown) detachComponent(world, paint, c.Hidden, false);
      else attachComponent(world, paint, c.Hidden, false);
    }
  };
  onComponent(world, "add", c.Selected, (eid) => showWaveforms(eid, true));
  onComponent(world, "remove", c.Selected, (eid) => showWaveforms(eid, false));

  // A mask does not count for the length of what it masks.
  touchOnChange(world, c.IsMask, (eid) => refreshContainerTiming(world, eid));
  touchOnChange(world, c.MountScript, (eid) => refreshContainerTiming(world, eid));
  // Whatever comes in ends as 0 or 1: 1 stays, 7 turns into 0. An unknown mode therefore replaces
  // the one before instead of being refused.
  hookValue(world, c.MaskMode, { or: 0, accept: (mode) => (mode === 1 ? 1 : 0) });
  // Answering undefined refuses the value and keeps the one before: after 24, setting 0, -3 or "x"
  // still leaves 24.
  hookValue(world, c.SceneFps, {
    accept: (fps) => (isFiniteNumber(fps) && fps > 0 ? fps : undefined),
  });
  // The check above lets no 0 through, so a 0 in this column marks a rate that was removed and not
  // one that was set.
  onComponent(world, "remove", c.SceneFps, (eid) => {
    c.SceneFps[eid] = 0;
  });
  hookValue(world, c.Name, { or: "" });
  hookValue(world, c.Key, { or: "" });
  // after runs once the columns are written, so the script reported as in use is the newly set
  // one.
  hookFields(
    world,
    c.MountScript,
    { mountId: { or: "" }, scriptAssetId: { or: "" } },
    { after: (eid) => templates.scriptInUse(world, c.MountScript.scriptAssetId[eid]) },
  );
  hookFields(world, c.MountPath, { mountId: { or: "" }, path: { or: "" } });
  hookValue(
    world,
    c.ItemIndex,
    { or: 0 },
    {
      // The index orders an entity among its siblings, so the parent's lists are refreshed before
      // the timeline index is rebuilt.
      after(eid) {
        refreshParentCaches(world, eid, parentOf(world, eid), false);
        world.rebuildTimelineIndex();
      },
    },
  );

  onComponent(world, "remove", c.ItemIndex, (eid) =>
    refreshParentCaches(world, eid, parentOf(world, eid), false),
  );

  // Giving a layer this tag turns it into a group and strips seven transforms, in the same step as
  // the tag. While the history restores or rows are applied this is left out, since both bring the
  // right components themselves, and stripping then would drop a position that belongs there.
  onComponent(world, "add", c.Sequential, (eid) => {
    if (!world.history.restoring && !world.suspended.rows) {
      // A sequence has no place of its own: its clips do.
      attachComponent(world, eid, c.Group);
      for (const transform of [c.Position, c.Offset, c.Rotation, c.Scale, c.Skew, c.Anchor, c.Flip]) {
        detachComponent(world, eid, transform);
      }
    }
    if (!world.suspended.rows) refreshInteractive(world);
    touchEntity(world, eid);
  });
  // The group stays and the transforms do not return through this hook. It is the undo that brings
  // those back, from the history.
  onComponent(world, "remove", c.Sequential, (eid) => {
    refreshContainerTiming(world, eid);
    refreshInteractive(world);
    touchEntity(world, eid);
  });
  touchOnChange(world, c.Expanded, () => world.rebuildTimelineIndex());
  hookValue(world, c.ClipHeight, { or: 40 });
  for (const tag of [c.Hidden, c.ClipsContent, c.AutoHeight, c.AnchorPosition]) touchOnChange(world, tag);
  onComponent(world, "remove", c.Generating, (eid) => touchEntity(world, eid));
  onComponent(world, "add", c.AudioBus, () => world.rebuildTimelineIndex());
}

function registerTime(world: EditorWorld): void {
  const c = world.components;
  hookFields(world, c.Playback, { playing: { or: 0 }, loop: { or: 1 }, speed: { or: 1 } });

  // Delay and rate move everything inside the entity as well, so the subtree is retimed before the
  // container. Setting and removing share these steps, because a removal shifts the clips just as
  // much.
  const timeMoved = (eid: number) => {
    noteRetimed(world, eid);
    refreshSubtreeTiming(world, eid);
    refreshContainerTiming(world, eid);
  };
  hookValue(world, c.Delay, { or: 0 }, { after: timeMoved });
  hookValue(world, c.PlaybackRate, { or: 1 }, { after: timeMoved });
  onComponent(world, "remove", c.Delay, timeMoved);
  onComponent(world, "remove", c.PlaybackRate, timeMoved);
  hookFields(
    world,
    c.Trim,
    {
      start: { or: 0 },
      // The clip's own frames, while its duration counts those of the timeline.
      end: {
        // A duration of 100 at rate 2 gives an end of 200. A missing or zero rate counts as 1, but
        // a duration of 0 stays 0, since just a missing one is replaced by the default length.
        or: (eid) =>
          Math.round((c.Computed.duration[eid] ?? DEFAULT_CLIP_LENGTH) * (c.PlaybackRate[eid] || 1)),
      },
    },
    { after: (eid) => refreshContainerTiming(world, eid) },
  );
  onComponent(world, "remove", c.Trim, (eid) => refreshContainerTiming(world, eid));

  // Start and end limit each other, so they are settled together and not field by field. From 0 to
  // 40, a request for start 50 gives 39 to 40, and a request for 100 to 40 is turned round to 40
  // to 100. The default covers a set without a value, which keeps to the current span.
  onComponent(world, "set", c.Workarea, (eid, requested: Partial<FrameSpan> = {}) => {
    const current = { start: c.Workarea.start[eid], end: c.Workarea.end[eid] };
    const length = c.Computed.duration[eid] ?? DEFAULT_CLIP_LENGTH;
    const area = resolveExportRange(current, requested, length);
    c.Workarea.start[eid] = area.start;
    c.Workarea.end[eid] = area.end;
  });

  hookFields(world, c.KeyframeTrack, { property: { or: "" }, target: {} });
  // Each change of a keyframe refreshes the lists of its parent. path has no fallback, so it stays
  // unset until it is given.
  hookFields(
    world,
    c.Keyframe,
    { time: { or: 0 }, value: { or: 0 }, easing: { or: "linear" }, path: {} },
    { after: (eid) => refreshParentCaches(world, eid, parentOf(world, eid), false) },
  );
  hookFields(world, c.Animation, {
    duration: { or: 0 },
    delay: { or: 0 },
    type: { or: 0 },
    phase: { or: 0 },
  });
  // Waiting for the end of the step spares a transition that lacks its surroundings for a moment,
  // while the rest of the same step is still to come.
  world.history.velkOnStepEnd(() => {
    // Rows that are being applied get their parents last.
    if (!world.suspended.rows) removeStrayTransitions(world, true);
  });
  hookFields(world, c.Transition, { type: { or: TransitionType.DISSOLVE }, duration: { or: 0 } });

  onComponent(world, "add", c.Culled, (eid) => documentSlots.releaseDecoders(world, eid));
  // A fill that shows a colour again needs its film no more.
  onComponent(world, "remove", c.AssetId, (eid) => documentSlots.releaseDecoders(world, eid));
  // Where a drag began is of use during the drag alone, so these three are set apart from the
  // stored data.
  const ofTheMoment = { stored: false };
  hookFields(world, c.ClipDragOrigin, { delay: { or: 0 }, start: { or: 0 }, end: { or: 0 } }, ofTheMoment);
  hookFields(world, c.KeyframeDragOrigin, { time: { or: 0 } }, ofTheMoment);
  hookFields(world, c.TrimDragOrigin, { start: { or: 0 }, end: { or: 0 } }, ofTheMoment);
}

function registerDeletion(world: EditorWorld): void {
  const c = world.components;
  /** The parent whose lists show the change; a deleted one shows nothing. */
  const livingParent = (eid: number) => {
    const parent = parentOf(world, eid);
    // The result is null both for an entity at the top and for one whose parent is deleted; the
    // hooks below need not tell them apart.
    return parent !== null && hasComponent(world, parent, c.Deleted) ? null : parent;
  };
  /** Adjustments are stored with those of their targets that are there. */
  const touchAdjustments = (target: number) => {
    if (!isLayer(world, target)) return;
    // Nothing leads from a target to its adjustments here, so each living one is searched for it.
    for (const eid of queryEntities(world, [c.AdjustTargets, noneOf(c.Deleted)])) {
      if (c.AdjustTargets.eids[eid]?.includes(target)) touchEntity(world, eid);
    }
  };
  // Deleted is a tag: the entity keeps its data and its parent, which is what lets undo bring it
  // back by taking the tag away.
  onComponent(world, "add", c.Deleted, (eid) => {
    const parent = livingParent(eid);
    touchAdjustments(eid);
    refreshParentCaches(world, eid, parent);
    documentSlots.releaseDecoders(world, eid);
    // When a parent is deleted before its children, this is null for them and its timing is not
    // worked out once per child.
    if (parent !== null && isLayer(world, eid)) refreshContainerTiming(world, parent);
    // With storing suspended the queue hears nothing, while lists, timing and timeline are still
    // brought up to date.
    if (!world.suspended.storing) world.store.queue.scheduleDelete(world, eid);
    world.rebuildTimelineIndex();
  });
  onComponent(world, "remove", c.Deleted, (eid) => {
    // Children came back before it, while nobody looked at its lists.
    rebuildCaches(world, eid);
    // A child that returns before its parent gets null here and is not listed yet; it is picked up
    // by rebuildCaches when the parent's own turn comes.
    refreshParentCaches(world, eid, livingParent(eid));
    if (isLayer(world, eid)) refreshContainerTiming(world, eid);
    // The deletion was passed to the queue, so the entity has to be marked as changed for its row
    // to be written again.
    touchEntity(world, eid);
    touchAdjustments(eid);
    world.rebuildTimelineIndex();
  });
}
