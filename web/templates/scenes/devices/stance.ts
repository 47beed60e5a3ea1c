/*
 * Arranges device, camera, desk and light for one picture at a time. `set` places device and
 * camera first, because card bleed, desk and light all depend on where they stand. The desk is
 * made when a picture first needs it, then kept and only shown or hidden.
 */
import { Euler, type Group, type PerspectiveCamera, type Scene, type Texture } from "three";
import { drawnScreenOf } from "../../chrome/screens";
import type { PictureSize } from "../../draw/cards";
import type { MockupParams } from "../../families/mockup01/params";
import type { Pose } from "../rigs/pose";
import { isDeskSurface } from "../rigs/rigs";
import type { DeviceBody } from "./body";
import { createDesk, HOME_ON_DESK, standingPose, strike } from "./stage";

/** Stands a device before the camera, on a desk where its settings have one, and lights it. */
export function createStance(scene: Scene, device: Group, camera: PerspectiveCamera) {
  const turn = new Euler();
  let desk: ReturnType<typeof createDesk> | null = null;
  return {
    set(
      made: DeviceBody,
      params: MockupParams,
      pose: Pose,
      size: PictureSize,
      surroundings: Texture | null,
    ): void {
      const isOnDesk = isDeskSurface(params);
      const whole = drawnScreenOf(params) === "home" ? { ...pose, ...HOME_ON_DESK } : pose;
      const struck = isOnDesk ? standingPose(whole) : pose;
      camera.aspect = size.width / size.height;
      strike(struck, device, camera);
      // Gets the pose as it was given, not the one changed for the desk.
      made.move(pose, params);
      made.applyCardBleed?.(size, device, camera);
      if (isOnDesk) {
        if (!desk) scene.add((desk = createDesk()).mesh);
        // The root's scale stands for a metre, so a thousandth is the millimetre that the desk is
        // measured in.
        desk.stand(device, made, camera, made.root.scale.x / 1000);
      }
      if (desk) desk.mesh.visible = isOnDesk;
      scene.updateMatrixWorld();
      camera.updateMatrixWorld();
      // The light turns with the camera: edges shine from wherever one looks.
      turn.setFromQuaternion(camera.quaternion);
      made.light(surroundings!, turn);
      desk?.light(surroundings!, turn);
    },
    // Does nothing if no desk was ever made.
    release: () => desk?.release(),
  };
}
