import { commandKeys } from "@document/commands";
import { anyOf, ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { useEngine } from "@ui/controls";
import { Button, Shortcut } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";

const TEST_EVERY_MS = 500;
const SHOWN_AFTER_MS = 1500;
/** A layer that covers less of the view is as good as gone. */
const VISIBLE_SHARE = 0.0005;

function contentOf(world: EditorWorld): readonly number[] {
  const { AdjustmentLayer, Deleted, Geometry, Group, Hidden } = world.components;
  const layer = anyOf(Geometry, Group, AdjustmentLayer);
  return queryEntities(world, [layer, noneOf(Deleted, Hidden), noneOf(ChildOf("*"))]);
}

/** Null while there is no content. */
function isContentOutOfView(world: EditorWorld): boolean | null {
  const { canvas } = world;
  const { WorldBounds } = world.components;
  const area = canvas ? canvas.width * canvas.height : 0;
  const content = contentOf(world).filter((eid) => WorldBounds.maxX[eid] > WorldBounds.minX[eid]);
  if (!canvas || !area || !content.length) return null;
  // All of it is there, however small.
  const isWhole = (eid: number) =>
    WorldBounds.minX[eid] >= 0 &&
    WorldBounds.minY[eid] >= 0 &&
    WorldBounds.maxX[eid] <= canvas.width &&
    WorldBounds.maxY[eid] <= canvas.height;
  if (content.every(isWhole)) return false;
  return !content.some((eid) => {
    const width = Math.min(canvas.width, WorldBounds.maxX[eid]) - Math.max(0, WorldBounds.minX[eid]);
    const height = Math.min(canvas.height, WorldBounds.maxY[eid]) - Math.max(0, WorldBounds.minY[eid]);
    return width > 0 && height > 0 && (width * height) / area >= VISIBLE_SHARE;
  });
}

/** Offers the way back when the view has drifted away from everything on the canvas. */
export function BackToContentButton() {
  const engine = useEngine();
  const { world, camera } = engine;
  const [isShown, setShown] = createSignal(false);
  let lostSince: number | null = null;
  /** Whether the project opens with content that the view has yet to be compared with. */
  let isOpening: boolean | undefined;
  const timer = setInterval(() => {
    if (!engine.initialized) return;
    // What others draw into an empty project later doesn't move the view.
    isOpening ??= contentOf(world).length > 0;
    const isLost = isContentOutOfView(world);
    // Since somebody looked at the project here, it may have got another content: that of an older version, for one.
    if (isOpening && isLost) goBack();
    if (isLost !== null) isOpening = false;
    if (!isLost) lostSince = null;
    else lostSince ??= performance.now();
    setShown(lostSince !== null && performance.now() - lostSince >= SHOWN_AFTER_MS);
  }, TEST_EVERY_MS);
  onCleanup(() => clearInterval(timer));

  function goBack() {
    camera.focusEntities(contentOf(world));
    lostSince = null;
    setShown(false);
  }
  return (
    <Show when={isShown()}>
      <Button
        data-velk-view-allow
        variant="secondary"
        class="absolute bottom-16 left-1/2 z-20 -translate-x-1/2 animate-untouchable gap-2 shadow-lift"
        onClick={goBack}
      >
        Back to content
        <Shortcut>{commandKeys("zoom-to-fit")}</Shortcut>
      </Button>
    </Show>
  );
}
