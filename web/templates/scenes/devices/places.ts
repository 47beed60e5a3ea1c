import { type PerspectiveCamera, SkinnedMesh, Vector3 } from "three";
import { type PictureSize, placeBetween, type SlotPlacement } from "../../draw/cards";
import type { DeviceBody, DeviceScreen, PrintObject } from "./body";

/** The corners of a screen in the scene, from its top left one clockwise. Those of one that folds move with its halves. */
function cornersOf({ mesh, width, height, side }: DeviceScreen): Vector3[] {
  const middle = mesh.geometry.boundingBox!.getCenter(new Vector3());
  return [
    [-1, 1],
    [1, 1],
    [1, -1],
    [-1, -1],
  ].map(([x, y]) => {
    const corner = new Vector3((side * x * width) / 2, (y * height) / 2, 0).add(middle);
    if (mesh instanceof SkinnedMesh) {
      mesh.applyBoneTransform(x < 0 ? 0 : mesh.geometry.attributes.position.count - 1, corner);
    }
    return corner.applyMatrix4(mesh.matrixWorld);
  });
}

/** Where a screen lies in the frame; null while it looks away. */
function placeOf(
  corners: readonly Vector3[],
  slot: number,
  camera: PerspectiveCamera,
  frame: PictureSize,
): SlotPlacement | null {
  const points = corners.map((corner) => {
    const { x, y } = corner.clone().project(camera);
    return [((x + 1) / 2) * frame.width, ((1 - y) / 2) * frame.height] as const;
  });
  const [a, b, c] = points;
  const isFacing = (b[0] - a[0]) * (c[1] - b[1]) - (b[1] - a[1]) * (c[0] - b[0]) > 0;
  if (!isFacing) return null;
  return placeBetween(slot, points.flat());
}

/** What can be seen of a print's faces, the farthest first. */
function placesOn(printed: PrintObject, camera: PerspectiveCamera, frame: PictureSize): SlotPlacement[] {
  const away = ({ corners }: { corners: readonly Vector3[] }) =>
    corners.reduce((sum, corner) => sum + corner.distanceTo(camera.position), 0);
  const facing = printed
    .faces()
    .sort((a, b) => away(b) - away(a))
    .flatMap(({ slot, corners }) => placeOf(corners, slot, camera, frame) ?? []);
  return facing.filter(
    ({ cx, cy }, at) => !facing.slice(at + 1).some(({ quad }) => pointInConvexQuad(quad!, cx, cy)),
  );
}

/** Whether a point lies in a figure whose corners go clockwise. */
const pointInConvexQuad = (quad: readonly number[], x: number, y: number) =>
  [0, 2, 4, 6].every((at) => {
    const [ax, ay, bx, by] = [quad[at], quad[at + 1], quad[(at + 2) % 8], quad[(at + 3) % 8]];
    return (bx - ax) * (y - ay) - (by - ay) * (x - ax) >= 0;
  });

/** Where the pictures of a device are seen in the frame. */
export function picturePlaces(
  { printed, screen, cover }: DeviceBody,
  camera: PerspectiveCamera,
  frame: PictureSize,
): SlotPlacement[] {
  if (printed) return placesOn(printed, camera, frame);
  return [screen, cover].flatMap((shown, slot) =>
    shown ? (placeOf(cornersOf(shown), slot, camera, frame) ?? []) : [],
  );
}
