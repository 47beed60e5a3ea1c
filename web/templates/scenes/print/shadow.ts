/*
 * Renders the scene's depth from the key light and hands texture, matrix and range to the uniforms
 * that the print's shader reads. It draws again just when the version, the print's place or the
 * camera's rotation differs from the last call, so a call for each frame costs little. The target
 * is made on first use and kept until release.
 */
import { hasGraphicsCard } from "@ground/page";
import {
  Box3,
  type Camera,
  DepthTexture,
  DoubleSide,
  Matrix4,
  MeshBasicMaterial,
  type Object3D,
  OrthographicCamera,
  type Scene,
  Vector3,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import type { ShadowUniforms } from "./shader";

/** Of the picture that the light has of a print. */
const sideOf = () => (hasGraphicsCard() ? 2048 : 1024);
/** From the shadow camera's -1 to 1 to a texture's 0 to 1. */
const TO_TEXTURE = new Matrix4().set(0.5, 0, 0, 0.5, 0, 0.5, 0, 0.5, 0, 0, 0.5, 0.5, 0, 0, 0, 1);

function createTarget(): WebGLRenderTarget {
  const side = sideOf();
  return new WebGLRenderTarget(side, side, { depthTexture: new DepthTexture(side, side) });
}

const [box, middle, size, direction] = [new Box3(), new Vector3(), new Vector3(), new Vector3()];

/** Sees a print from the key light, which moves with the camera: what it doesn't see lies in shadow. */
export class PrintShadowCaster {
  private target: WebGLRenderTarget | null = null;
  private readonly eye = new OrthographicCamera();
  private readonly plain = new MeshBasicMaterial({ colorWrite: false, side: DoubleSide });
  private drawn = "";

  constructor(private readonly uniforms: ShadowUniforms) {}

  cast(
    renderer: WebGLRenderer,
    scene: Scene,
    print: Object3D,
    camera: Camera,
    key: Vector3,
    least: number,
    /** Changes with the print's shape and the renderer's life. */
    version: string,
  ): void {
    const { eye, uniforms } = this;
    // key and least aren't part of the state: when they change, version has to change too.
    const state = [version, ...print.matrixWorld.elements, ...camera.quaternion.toArray()].join();
    if (state === this.drawn) return;
    this.drawn = state;
    box.setFromObject(print);
    uniforms.uShadowOn.value = box.isEmpty() ? 0 : 1;
    if (box.isEmpty()) return;
    const target = (this.target ??= createTarget());
    // Half the diagonal would just hold the box from any side, so 0.6 leaves a margin: a flat
    // sheet of 0.21 by 0.297 metres gives 0.6 * 0.364 = 0.218.
    const half = Math.max(least, 0.6 * box.getSize(size).length());
    direction.copy(key).applyQuaternion(camera.quaternion);
    box.getCenter(middle);
    Object.assign(eye, { left: -half, right: half, top: half, bottom: -half });
    Object.assign(eye, { near: 0.25 * half, far: 8 * half });
    eye.up.set(0, 1, 0);
    // lookAt needs an up that isn't parallel to the view.
    if (Math.abs(direction.y) > 0.99) eye.up.set(0, 0, 1);
    eye.position.copy(middle).addScaledVector(direction, 4 * half);
    eye.lookAt(middle);
    eye.updateProjectionMatrix();
    eye.updateMatrixWorld();

    const before = { target: renderer.getRenderTarget(), autoClear: renderer.autoClear };
    renderer.autoClear = true;
    // Writes depth alone and from both sides, so a thin sheet blocks light whichever way it faces.
    scene.overrideMaterial = this.plain;
    renderer.setRenderTarget(target);
    renderer.render(scene, eye);
    scene.overrideMaterial = null;
    renderer.setRenderTarget(before.target);
    renderer.autoClear = before.autoClear;

    uniforms.uShadowMap.value = target.depthTexture;
    // Works from right to left: world to light camera, to clip space, to texture.
    uniforms.uShadowMatrix.value
      .copy(TO_TEXTURE)
      .multiply(eye.projectionMatrix)
      .multiply(eye.matrixWorldInverse);
    uniforms.uShadowRange.value.set(half, eye.far - eye.near);
    uniforms.uKeyDir.value.copy(direction);
  }

  release(): void {
    this.target?.dispose();
    this.target?.depthTexture?.dispose();
    this.plain.dispose();
  }
}
