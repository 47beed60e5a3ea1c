import type { Texture, WebGLRenderer } from "three";
import type { PictureSize } from "../../draw/cards";
import type { MockupParams } from "../../families/mockup01/params";
import type { Pose } from "../rigs/pose";
import type { DeviceRig } from "../rigs/rigs";
import type { DeviceBody, DeviceScreen } from "./body";
import { coverFoldWipe, createFoldPasses, type FoldWipe, innerFoldWipe } from "./fold";
import { applyCover } from "./screen";
import type { StudioUniforms } from "./shading";
import { acquireRoundedMaskTexture, placeholderTexture, type ScreenMask } from "./textures";

/** Puts pictures on the screens of a device. */
export function createScreens(rig: DeviceRig) {
  const masks = new Map<DeviceScreen, ScreenMask & { key: string }>();
  let foldPasses: ReturnType<typeof createFoldPasses> | null = null;

  /** Rounds the corners of a screen, which lie elsewhere once it is turned. */
  function mask(screen: DeviceScreen, aspect: number, top: number, bottom: number): void {
    const key = [aspect, top, bottom].join();
    const known = masks.get(screen);
    if (known?.key === key) return;
    const taken = acquireRoundedMaskTexture(aspect, top, bottom);
    masks.set(screen, { ...taken, key });
    screen.material.uniforms.mask.value = taken.texture;
    known?.giveBack();
  }

  function setScreenTexture(
    screen: DeviceScreen,
    texture: Texture | null,
    size: PictureSize | null,
    aspect: number,
  ): void {
    screen.material.uniforms.map.value = texture ?? placeholderTexture();
    applyCover(screen.material, texture && size ? size.width / size.height : aspect, aspect);
  }

  /** Turns a device and what its screen shows, and answers the screen's width by its height as they are seen then. */
  function applyScreenOrientation(
    made: DeviceBody,
    screen: DeviceScreen,
    { orientation }: MockupParams,
  ): number {
    const isUpright = rig.supportsPortrait === true && orientation === "portrait";
    const own = screen.width / screen.height;
    const aspect = isUpright ? 1 / own : own;
    made.root.rotation.z = isUpright ? -Math.PI / 2 : 0;
    screen.material.uniforms.isUpright.value = isUpright ? 1 : 0;
    const top = made.cardCornerFrac?.() ?? rig.screenCornerFrac;
    const bottom = made.cardCornerFrac?.() ?? rig.screenCornerBottomFrac ?? top;
    const factor = isUpright ? own : 1;
    mask(screen, aspect, top * factor, bottom * factor);
    return aspect;
  }

  function showPictures(
    made: DeviceBody,
    screen: DeviceScreen,
    params: MockupParams,
    slots: readonly (PictureSize | null)[],
    held: readonly (Texture | null)[],
    pose: Pose,
  ): void {
    const { cover: back } = made;
    const aspect = applyScreenOrientation(made, screen, params);
    screen.material.uniforms.brightness.value = pose.screenBright;
    setScreenTexture(screen, held[0] ?? null, slots[0] ?? null, aspect);
    if (!back) return;
    const backAspect = back.width / back.height;
    mask(back, backAspect, 0.08, 0.08);
    // Without a picture of its own the outer screen shows the middle of the inner one.
    const outer = held[1] ?? null;
    back.material.uniforms.brightness.value = pose.coverBright;
    setScreenTexture(back, outer ?? held[0] ?? null, outer ? slots[1] : (slots[0] ?? null), backAspect);
  }

  /** While a phone folds its screens blur from one side, and go out in turn. */
  function renderFoldScreens(
    renderer: WebGLRenderer,
    made: DeviceBody,
    inner: DeviceScreen,
    outer: DeviceScreen,
    hasOwnPicture: boolean,
    { foldBlur }: MockupParams,
  ): void {
    const open = made.openness();
    const wipe = (
      screen: DeviceScreen,
      which: "inner" | "cover",
      { amount, reach, bright, shift }: FoldWipe,
    ) => {
      const { uniforms: shown } = screen.material;
      const isBlurred = open < 1 && foldBlur !== false && shown.map.value !== placeholderTexture();
      shown.fold.value = isBlurred ? amount : 0;
      shown.foldShift.value = isBlurred ? shift : 0;
      if (isBlurred || which === "cover") shown.brightness.value *= bright;
      if (!shown.fold.value) return;
      shown.foldReach.value.set(...reach);
      foldPasses ??= createFoldPasses();
      shown.map.value = foldPasses[which].run(renderer, shown.map.value);
    };
    wipe(outer, "cover", coverFoldWipe(open, hasOwnPicture));
    wipe(inner, "inner", innerFoldWipe(open));
  }

  return {
    showPictures,
    renderFoldScreens,
    release(): void {
      foldPasses?.inner.release();
      foldPasses?.cover.release();
      for (const { giveBack } of masks.values()) giveBack();
    },
  };
}

/** Tells a laptop's body where its screen is and what that shows: it shines on the keys. */
export function updateLaptopScreenReflection(
  uniforms: StudioUniforms,
  { width, height, material, mesh }: DeviceScreen,
): void {
  const { elements } = mesh.matrixWorld;
  const [across, up] = [uniforms.laptopScreenU.value, uniforms.laptopScreenV.value];
  across.set(elements[0], elements[1], elements[2]);
  up.set(elements[4], elements[5], elements[6]);
  uniforms.laptopScreenSize.value.set(width * across.length(), height * up.length());
  uniforms.laptopScreenUnit.value = across.length() * 0.1;
  uniforms.laptopScreenNormal.value.crossVectors(across.normalize(), up.normalize());
  mesh.geometry.boundingBox!.getCenter(uniforms.laptopScreenCentre.value).applyMatrix4(mesh.matrixWorld);
  const map: Texture = material.uniforms.map.value;
  const { width: w = 1, height: h = 1 } = map.image as PictureSize;
  uniforms.laptopScreenTexture.value = map;
  uniforms.laptopScreenMaxLod.value = map.generateMipmaps ? Math.min(9, Math.log2(Math.max(w, h))) : 0;
  uniforms.laptopScreenGain.value = 0.55 * material.uniforms.brightness.value;
}
