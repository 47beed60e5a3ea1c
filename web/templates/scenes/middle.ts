import { Mesh, type PerspectiveCamera, PlaneGeometry, Vector3, type WebGLRenderer } from "three";
import type { PictureSize } from "../draw/cards";
import { depthOf } from "./cards/camera";
import { returnCardMaterial, takeCardMaterial } from "./cards/material";
import { SlotTextures } from "./textures";

/** A picture that stands in the middle of a scene and just fills the frame: the rest passes before and behind it. */
export class MiddlePlane {
  readonly mesh = new Mesh(new PlaneGeometry(), takeCardMaterial());
  private readonly textures = new SlotTextures();

  /** The camera's depths already fit all else that is shown. */
  show(
    picture: OffscreenCanvas | null,
    camera: PerspectiveCamera,
    renderer: WebGLRenderer,
    pixels: PictureSize,
  ): void {
    const [texture = null] = this.textures.sync(picture ? [picture] : [], renderer, pixels);
    this.mesh.visible = texture !== null;
    if (!texture) return;
    const { position, quaternion, scale, material } = this.mesh;
    material.uniforms.front.value = material.uniforms.back.value = texture;

    // A camera in the very middle sees it before everything else.
    const depth = Math.max(depthOf(camera, new Vector3()), camera.far / 5000);
    camera.near = Math.min(camera.near, depth / 2);
    camera.far = Math.max(camera.far, depth * 2);
    camera.updateProjectionMatrix();
    const seenAt = (x: number, y: number) => {
      const point = new Vector3(x, y, 0).applyMatrix4(camera.projectionMatrixInverse);
      return point.multiplyScalar(depth / -point.z).applyMatrix4(camera.matrixWorld);
    };
    const [topLeft, topRight, bottomLeft, bottomRight] = [
      seenAt(-1, 1),
      seenAt(1, 1),
      seenAt(-1, -1),
      seenAt(1, -1),
    ];
    position.copy(topLeft).add(bottomRight).multiplyScalar(0.5);
    quaternion.copy(camera.quaternion);
    scale.set(topLeft.distanceTo(topRight), topLeft.distanceTo(bottomLeft), 1);
  }

  forget(): void {
    this.textures.release();
  }

  release(): void {
    this.mesh.geometry.dispose();
    returnCardMaterial(this.mesh.material);
    this.textures.release();
  }
}
