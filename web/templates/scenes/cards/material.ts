import { Color, DoubleSide, ShaderMaterial, type Texture } from "three";

const vertexShader = `
  varying vec2 place;
  void main() {
    place = uv;
    gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  }
`;

/** Colours are mixed as they are stored, so that a card looks and fades as a flat one does. */
const fragmentShader = `
  uniform sampler2D front;
  uniform sampler2D back;
  uniform float hasBack;
  uniform vec2 mirror;
  uniform vec2 turnedOver;
  uniform float cornerRadius;
  uniform float aspect;
  uniform vec2 part;
  uniform vec3 fadeColor;
  uniform float fade;
  uniform float opacity;
  varying vec2 place;

  /** How much of a pixel lies within the rounded corners. */
  float coverage() {
    if (cornerRadius <= 0.001) return 1.0;
    vec2 reach = vec2(0.5, aspect / 2.0) - cornerRadius;
    vec2 beyond = abs((place - 0.5) * vec2(1.0, aspect)) - reach;
    float outside = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - cornerRadius;
    return clamp(0.5 - outside / max(fwidth(outside), 0.00001), 0.0, 1.0);
  }

  void main() {
    bool isBack = !gl_FrontFacing && hasBack > 0.5;
    vec2 at = mix(place, 1.0 - place, isBack ? turnedOver : mirror);
    at = (vec2(at.x, 1.0 - at.y) - 0.5) * part + 0.5;
    vec4 color = isBack ? texture2D(back, at) : texture2D(front, at);
    float alpha = color.a * coverage();
    // What isn't there must not hide the cards behind it.
    if (alpha < 0.02) discard;
    gl_FragColor = vec4(mix(color.rgb / color.a, fadeColor, fade), alpha * opacity);
  }
`;

const createUniforms = () => ({
  front: { value: null as Texture | null },
  back: { value: null as Texture | null },
  hasBack: { value: 0 },
  mirror: { value: [0, 0] },
  turnedOver: { value: [1, 0] },
  cornerRadius: { value: 0 },
  aspect: { value: 1 },
  part: { value: [1, 1] },
  fadeColor: { value: new Color(0) },
  fade: { value: 0 },
  opacity: { value: 1 },
});

const create = () =>
  new ShaderMaterial({
    vertexShader,
    fragmentShader,
    transparent: true,
    side: DoubleSide,
    uniforms: createUniforms(),
  });
export type CardMaterial = ReturnType<typeof create>;

/** While a material is kept, so is its program: making that takes longer than drawing many frames. */
const spare: CardMaterial[] = [];

export const takeCardMaterial = (): CardMaterial => spare.pop() ?? create();

/** Makes a material as it was at first, for whoever takes it next. */
export function returnCardMaterial(material: CardMaterial): void {
  for (const [name, { value }] of Object.entries(createUniforms())) material.uniforms[name].value = value;
  material.depthTest = material.depthWrite = true;
  spare.push(material);
}
