import {
  Box3,
  Color,
  type Euler,
  ExtrudeGeometry,
  type Group,
  MathUtils,
  Mesh,
  MeshStandardMaterial,
  type PerspectiveCamera,
  Shape,
  type Texture,
  Vector3,
} from "three";
import type { Pose } from "../rigs/pose";

const MAX_ORBIT = 1.48;
const MAX_ELEVATION = 1.396;
/** Nothing comes closer to the camera. */
const NEAREST = 0.5;
/** Devices on a desk are seen through a long lens. */
const DESK_FOV = 2 * Math.atan(12 / 200);

const UP = new Vector3(0, 1, 0);
const [towards, right, up] = [new Vector3(), new Vector3(), new Vector3()];

/** Close-ups of icons would show neither the phone nor the desk that it stands on. */
export const HOME_ON_DESK = { posX: 0, posY: 0, posZ: 0, camDistance: 5, camOrbit: 0, fov: 30 };

/** On a desk a device stands upright, and turns instead of the camera. */
export function standingPose(pose: Pose): Pose {
  const fov = MathUtils.degToRad(pose.fov);
  const closer = Math.tan(fov / 2) / Math.tan(DESK_FOV / 2);
  const isWide = fov > DESK_FOV;
  return {
    ...pose,
    tiltX: 0,
    tiltZ: 0,
    tiltY: pose.tiltY - pose.camOrbit,
    camElevation: 0,
    camRoll: 0,
    camOrbit: 0,
    fov: isWide ? MathUtils.radToDeg(DESK_FOV) : pose.fov,
    camDistance: isWide ? pose.posZ + (pose.camDistance - pose.posZ) * closer : pose.camDistance,
  };
}

/** Puts a device and the camera where a pose has them. */
export function strike(pose: Pose, device: Group, camera: PerspectiveCamera): void {
  const turn = MathUtils.degToRad;
  device.rotation.set(turn(pose.tiltX), turn(pose.tiltY), turn(pose.tiltZ));
  const orbit = MathUtils.clamp(turn(pose.camOrbit), -MAX_ORBIT, MAX_ORBIT);
  const elevation = MathUtils.clamp(turn(pose.camElevation), -MAX_ELEVATION, MAX_ELEVATION);
  const distance = pose.camDistance * (1 + 0.6 * (1 - Math.cos(orbit)));
  towards.set(
    Math.sin(orbit) * Math.cos(elevation),
    Math.sin(elevation),
    Math.cos(orbit) * Math.cos(elevation),
  );
  camera.position.copy(towards).multiplyScalar(distance);
  camera.up.copy(UP);
  camera.lookAt(0, 0, 0);
  if (pose.camRoll) camera.rotateZ(turn(pose.camRoll));

  right.crossVectors(UP, towards).normalize();
  up.crossVectors(towards, right);
  const depth = Math.min(pose.posZ, distance - NEAREST);
  const gap = distance - depth;
  camera.near = gap > 50 ? 0.004 * gap : 0.2;
  camera.far = gap > 50 ? gap + 50 : 100;
  camera.fov = pose.fov;
  camera.updateProjectionMatrix();
  device.position
    .set(0, 0, 0)
    .addScaledVector(right, pose.posX)
    .addScaledVector(up, pose.posY)
    .addScaledVector(towards, depth);
}

/** In millimetres: a board whose front edge is round. */
const DESK = { depth: 4400, width: 9000, height: 40, edge: 9.5 };

function deskGeometry(): ExtrudeGeometry {
  const { depth, width, height, edge } = DESK;
  const profile = new Shape()
    .moveTo(depth, 0)
    .lineTo(edge, 0)
    .quadraticCurveTo(0, 0, 0, -edge)
    .lineTo(0, edge - height)
    .quadraticCurveTo(0, -height, edge, -height)
    .lineTo(depth, -height);
  const board = new ExtrudeGeometry(profile, { depth: width, bevelEnabled: false, curveSegments: 10 });
  // Its round edge faces the camera.
  return board.translate(0, 0, -width / 2).rotateY(Math.PI / 2) as ExtrudeGeometry;
}

/** How far a device reaches to the side and to the back, however it turns. */
const surfaceReach = ({ min, max }: Box3, { x }: Vector3): number =>
  Math.hypot(Math.max(x - min.x, max.x - x), (max.z - min.z) / 2);

/** The desk that devices stand on. */
export function createDesk() {
  const material = new MeshStandardMaterial({
    color: new Color("#303031"),
    roughness: 0.96,
    metalness: 0,
    envMapIntensity: 0.5,
  });
  const mesh = new Mesh(deskGeometry(), material);
  mesh.frustumCulled = false;
  const box = new Box3();
  const place = new Vector3();
  return {
    mesh,
    /** Has the camera look at a device that stands on it. `unit` is a millimetre. */
    stand(device: Group, body: { root: Group }, camera: PerspectiveCamera, unit: number) {
      device.updateWorldMatrix(true, true);
      box.setFromObject(body.root);
      if (box.isEmpty()) return;
      device.getWorldPosition(place);
      camera.position.y += box.min.y;
      camera.lookAt(place.x, (box.min.y + box.max.y) / 2, place.z);
      camera.updateMatrixWorld();
      const seen = 2 * camera.position.distanceTo(place) * Math.tan(MathUtils.degToRad(camera.fov) / 2);
      mesh.scale.setScalar(unit);
      // It may turn without reaching over the edge.
      mesh.position.set(0, box.min.y, place.z + surfaceReach(box, place) + DESK.edge * unit + 0.012 * seen);
      mesh.updateMatrixWorld();
    },
    light(surroundings: Texture, turn: Euler) {
      material.envMap = surroundings;
      material.envMapRotation.copy(turn);
    },
    release() {
      mesh.geometry.dispose();
      material.dispose();
    },
  };
}
