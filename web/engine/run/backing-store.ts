import { type EditorWorld, saveWorldState } from "@engine/world/core";

/** Keeps the canvas's pixels equal to the device pixels of the box it fills. */
export function createBackingStoreMatcher(world: EditorWorld) {
  let position: { left: number; top: number } | null = null;
  let followsParent = false;
  return {
    /** While on, the picture stays where it is on screen when the canvas's parent moves. */
    setFollowsParent(on: boolean): void {
      followsParent = on;
    },
    /** Answers whether the size changed, which also cleared the canvas. */
    match(): boolean {
      const { canvas } = world;
      if (!(canvas instanceof HTMLCanvasElement) || !canvas.parentElement) return false;
      const box = canvas.parentElement.getBoundingClientRect();
      if (followsParent && position && (position.left !== box.left || position.top !== box.top)) {
        world.camera.e += position.left - box.left;
        world.camera.f += position.top - box.top;
        saveWorldState(world);
      }
      position = { left: box.left, top: box.top };
      const ratio = devicePixelRatio;
      const width = Math.round(box.width * ratio);
      const height = Math.round(box.height * ratio);
      canvas.style.width = `${box.width}px`;
      canvas.style.height = `${box.height}px`;
      world.resolution = ratio;
      if (canvas.width === width && canvas.height === height) return false;
      canvas.width = width;
      canvas.height = height;
      return true;
    },
  };
}
