import type { Component, ComponentStores } from "./components";
import { type EntityStore, hasStoreComponent } from "./store";
import type { EditorWorld } from "./world";

/**
 * The frame loop works out and draws again only what may have changed. Changed components count by themselves.
 * What else changes a picture on its own (a decoded film frame, a loaded font, a blinking caret) tells so here.
 */

let changes = 0;

export const notePictureChange = (): void => {
  changes++;
};

/** Goes up with each change that may reach beyond one layer. */
export const pictureChanges = (): number => changes;

/** What the pictures of all scenes depend on, besides their times. */
export function sharedPictureState({ camera, canvas, ownChanges, resolution }: EditorWorld): unknown[] {
  const { a, b, c, d, e, f } = camera;
  return [changes, ownChanges.count, a, b, c, d, e, f, resolution, canvas?.width, canvas?.height];
}

/** What a layer shows by itself: when one of these is set, layers beside it stay as they are. */
const ownLook = (c: ComponentStores): Set<Component> =>
  new Set<Component>([
    ...[c.Position, c.Rotation, c.Scale, c.UniformScale, c.Skew, c.Size, c.CornerRadius],
    ...[c.Appearance, c.Color, c.Chars, c.TextStyle, c.Name, c.Selected],
  ]);

/** What layers don't show: whoever moves the view or the pointer sees to what follows from it. */
const unseen = ({ Culled, Hovering }: ComponentStores): Set<Component> =>
  new Set<Component>([Culled, Hovering]);

/** Collects the entities of one world that changed by themselves; whoever brings them up to date clears `eids`. */
export function createOwnChanges(components: ComponentStores, entities: EntityStore) {
  const { Audio, Computed, Selected } = components;
  const own = ownLook(components);
  const marks = unseen(components);
  const eids = new Set<number>();
  const renewed = new Set<number>();
  let count = 0;
  let outlined = 0;
  /** Selecting a layer in sight changes its outline only. A sound shows its box, and what is away is worked out first. */
  const isOutlinedOnly = (eid: number) =>
    Computed.visibility[eid] === 1 && !hasStoreComponent(entities, eid, Audio);
  return {
    eids,
    /** Paints that got another picture without any edit; whoever draws them anew clears it, too. */
    renewed,
    /** Goes up with each of these changes. */
    get count() {
      return count;
    },
    /** Goes up with each change that only the display over the picture shows. */
    get outlined() {
      return outlined;
    },
    note(component: Component, eid: number): void {
      if (component === Selected && isOutlinedOnly(eid)) outlined++;
      else if (own.has(component)) {
        count++;
        eids.add(eid);
      } else if (!marks.has(component)) changes++;
    },
  };
}
