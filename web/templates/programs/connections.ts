import { isRecord } from "@contracts/values";
import {
  ensureEntityKey,
  findEntityByKey,
  frameReference,
  isTopLevelItem,
  templateImageKeys,
} from "@document/commands";
import {
  activateScene,
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  onComponent,
  onWorldCreated,
  selectEntitiesOnly,
} from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import type { TemplateParams } from "@document/world/templates";
import { reachableSet } from "@ground/basics";
import { AVATAR_KEYS } from "../chrome/brush";
import { FAMILIES } from "../families/index";
import { removeTemplateImages, slotsOf, withSlots } from "../slots/slots";
import { editTemplate } from "./edit";
import { addToSlots, setStoryAvatarImage, usesDeviceChrome } from "./media";
import { currentTemplate } from "./settings";
import { hostKind, listTemplateMounts, topOf } from "./surfaces";
import { settingsIn } from "./text";

/** Frames that templates show in their slots are connected to them. */
export interface SceneConnection {
  /** The template. */
  consumer: number;
  sourceKey: string;
  /** What it shows; null once that is gone. */
  source: number | null;
}

/** All connections of a project, in the order of the templates' slots. */
export const listSceneConnections = (world: EditorWorld): SceneConnection[] =>
  listTemplateMounts(world).flatMap((consumer) => {
    const template = currentTemplate(world, consumer);
    const keys = new Set(template ? templateImageKeys(template) : []);
    return [...keys].map((sourceKey) => ({ consumer, sourceKey, source: findEntityByKey(world, sourceKey) }));
  });

/** Names among the parameters of a template the frames that came with it, as it shows them. */
export const OWN_FRAMES = "__velkOwnFrames";

/** Whether a frame came with a template. Carousels of older projects don't say so: their posts go by their name. */
function cameWith(world: EditorWorld, { consumer, source, sourceKey }: SceneConnection): boolean {
  const template = currentTemplate(world, consumer);
  if (!template || source === null) return false;
  const own = template.params[OWN_FRAMES];
  if (Array.isArray(own)) return own.includes(frameReference(sourceKey));
  return currentTemplate(world, source)?.name.startsWith(`${template.name} | `) ?? false;
}

/**
 * The frames on the canvas that templates among some layers show, also through each other. `isOwn` are those that came with
 * a template and that no other one shows.
 */
export function framesShownBy(
  world: EditorWorld,
  layers: readonly number[],
): { frame: number; isOwn: boolean }[] {
  const connections = listSceneConnections(world).filter(({ source }) => source !== null);
  if (!connections.length) return [];
  const inside = new Set(layers);
  const holds = (eid: number) => [eid, ...ancestorsOf(world, eid)].some((around) => inside.has(around));
  const found = new Map<number, boolean>();
  for (let isSettled = false; !isSettled; ) {
    isSettled = true;
    for (const connection of connections) {
      const { consumer, source } = connection;
      const frame = source!;
      if (found.has(frame) || holds(frame) || !isTopLevelItem(world, frame) || !holds(consumer)) continue;
      const isShownElsewhere = connections.some((one) => one.source === frame && !holds(one.consumer));
      found.set(frame, !isShownElsewhere && cameWith(world, connection));
      inside.add(frame);
      isSettled = false;
    }
  }
  return Array.from(found, ([frame, isOwn]) => ({ frame, isOwn }));
}

/** Whether a frame shows another one, or a template in it, itself or through frames that it shows. */
export function reaches(world: EditorWorld, source: number, consumer: number): boolean {
  const connections = listSceneConnections(world);
  const shownBy = (frame: number) =>
    connections.flatMap((one) =>
      one.source !== null && topOf(world, one.consumer) === frame ? one.source : [],
    );
  return reachableSet(source, shownBy).has(topOf(world, consumer));
}

const isMeant = (row: EntityRow) => row.MountScript !== undefined && isRecord(row.Template);

/** Whether a template among some layers, or their stored rows, would show itself if it lay in `parent`. */
export function wouldShowItself(
  world: EditorWorld,
  of: number | readonly EntityRow[],
  parent: number,
): boolean {
  const shown =
    typeof of === "number"
      ? entitySubtree(world, of).map((eid) => currentTemplate(world, eid))
      : of
          .filter(isMeant)
          .map(({ Template }) =>
            settingsIn(((Template as { params?: object }).params as TemplateParams) ?? {}),
          );
  return shown
    .flatMap((template) => (template ? templateImageKeys(template) : []))
    .some((key) => {
      const frame = findEntityByKey(world, key);
      return frame !== null && reaches(world, frame, parent);
    });
}

/** Whether a template can show a frame or layer that stands on the canvas itself. None ever shows itself. */
export const canConnectScene = (world: EditorWorld, consumer: number, source: number): boolean =>
  hostKind(world, consumer) !== null && isTopLevelItem(world, source) && !reaches(world, source, consumer);

/** The template is what one goes on with. */
function selectTemplateAfterConnect(world: EditorWorld, consumer: number): void {
  selectEntitiesOnly(world, [consumer]);
  const frame = topOf(world, consumer);
  if (hasComponent(world, frame, world.components.Scene)) activateScene(world, frame);
}

const referenceTo = (world: EditorWorld, source: number) => frameReference(ensureEntityKey(world, source));

/**
 * Shows frames in a template behind what it shows already, or in place of that where it has no more room. Answers how
 * many came to it, in one undo step.
 */
export function connectScenes(world: EditorWorld, consumer: number, sources: readonly number[]): number {
  const wanted = [...new Set(sources)].filter((source) => canConnectScene(world, consumer, source));
  const { Key } = world.components;
  const { images: shown = [], params = {} } = currentTemplate(world, consumer) ?? {};
  const isIcon = usesDeviceChrome(params);
  const own = isIcon && params[AVATAR_KEYS.modeKey] === "image" ? [params[AVATAR_KEYS.assetKey]] : [];
  const there = new Set<unknown>(isIcon ? own : shown);
  const added = wanted
    .slice(0, isIcon ? 1 : undefined)
    .filter((source) => !there.has(frameReference(Key[source] ?? "")));
  if (!added.length) return 0;
  const label = added.length === 1 ? "Connect scene" : "Connect scenes";
  world.history.transaction(label, () => {
    const references = added.map((source) => referenceTo(world, source));
    if (isIcon) setStoryAvatarImage(world, consumer, label, references[0]);
    else addToSlots(world, consumer, label, references);
  });
  selectTemplateAfterConnect(world, consumer);
  // It may have had room for fewer.
  const shownNow = keysShownBy(world, consumer);
  return added.filter((source) => shownNow.has(Key[source] ?? "")).length;
}

const keysShownBy = (world: EditorWorld, consumer: number): ReadonlySet<string> =>
  new Set(listSceneConnections(world).flatMap((one) => (one.consumer === consumer ? one.sourceKey : [])));

/** Takes frames out of the icons and faces that show them; null when none does. */
function clearPictures(params: TemplateParams, references: readonly unknown[]): TemplateParams | null {
  const left = Object.entries(params).filter(([, value]) => !references.includes(value));
  if (left.length === Object.keys(params).length) return null;
  const isOwnGone = references.includes(params[AVATAR_KEYS.assetKey]);
  return { ...Object.fromEntries(left), ...(isOwnGone && { [AVATAR_KEYS.modeKey]: "none" }) };
}

/** Takes frames out of the templates that show them, with what was set for their slots. */
export function disconnectScenes(world: EditorWorld, connections: readonly SceneConnection[]): void {
  const label = connections.length === 1 ? "Disconnect scene" : "Disconnect scenes";
  world.history.transaction(label, () => {
    for (const consumer of new Set(connections.map((connection) => connection.consumer))) {
      const keys = connections.flatMap((one) => (one.consumer === consumer ? one.sourceKey : []));
      const references = keys.map(frameReference);
      editTemplate(world, consumer, label, (shown) => {
        const rows = shown.images.flatMap((image, at) => (references.includes(image) ? [at] : []));
        const isNamed = Boolean(FAMILIES.get(shown.template)?.slotLabels?.(shown.params).length);
        const change = rows.length
          ? withSlots(shown, removeTemplateImages(slotsOf(shown), rows, isNamed))
          : null;
        const params = clearPictures(change?.params ?? shown.params, references);
        return params ? { images: change?.images ?? shown.images, params } : change;
      });
    }
  });
}

/** Lets another template show what these connections show. Whether there was any that it can. */
export function moveSceneConnections(
  world: EditorWorld,
  connections: readonly SceneConnection[],
  consumer: number,
): boolean {
  const possible = connections.filter(
    (connection) =>
      connection.consumer !== consumer &&
      connection.source !== null &&
      canConnectScene(world, consumer, connection.source),
  );
  if (!possible.length) return false;
  world.history.transaction(possible.length === 1 ? "Move connection" : "Move connections", () => {
    connectScenes(
      world,
      consumer,
      possible.map(({ source }) => source!),
    );
    // What finds no room there stays where it is.
    const arrived = keysShownBy(world, consumer);
    disconnectScenes(
      world,
      possible.filter(({ sourceKey }) => arrived.has(sourceKey)),
    );
  });
  selectTemplateAfterConnect(world, consumer);
  return true;
}

/** Deleted frames leave the templates that showed them, and come back to them with an undo. */
function watchDeletedSceneConnections(world: EditorWorld): void {
  const { Deleted, Key } = world.components;
  const gone = new Set<string>();
  onComponent(world, "add", Deleted, (eid) => {
    if (!world.history.replaying && hasComponent(world, eid, Key) && Key[eid]) gone.add(Key[eid]);
  });
  world.history.velkOnStepEnd(() => {
    if (!gone.size) return;
    const lost = listSceneConnections(world).filter(
      ({ source, sourceKey }) => source === null && gone.has(sourceKey),
    );
    gone.clear();
    if (lost.length) disconnectScenes(world, lost);
  });
}
onWorldCreated(watchDeletedSceneConnections);
