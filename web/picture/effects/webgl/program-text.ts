import type { EffectDefinition, ShaderProgram } from "../registry/definition";

/** Our own effects fill their box, so the picture's coordinates are the box's, from its top left corner. */
const VERTEX = `#version 300 es
layout(location = 0) in vec4 a_position;
out vec2 v_imageUV;
void main() {
  gl_Position = a_position;
  v_imageUV = vec2(0.5 + 0.5 * a_position.x, 0.5 - 0.5 * a_position.y);
}
`;

const afterVersion = (text: string, added: string) =>
  text.replace(/^\s*#version 300 es\s*\n/, `$&${added}\n`);

const cut = (output: string) => `  if (u_velkCut != 0) {
    highp vec2 place = velkFragCoord.xy;
    highp float most = texelFetch(u_velkBelow, ivec2(place.x, u_velkSize.y - place.y), 0).a;
    if (u_velkCut == 2) {
      highp vec2 first = vec2(place.x, u_velkSize.y - place.y) - u_velkMargin.xy;
      highp vec2 inner = clamp(min(first, u_velkSize - u_velkMargin.xy - u_velkMargin.zw - first) + 0.5, 0.0, 1.0);
      most = max(most, inner.x * inner.y);
    }
    // Most effects keep the alpha below: it must not count twice.
    if (${output}.a > most) ${output} *= most / ${output}.a;
  }
`;

/**
 * Readies a program for drawing into the texture that the next effect reads. Textures begin with the top row, the
 * canvas with the lowest, so `u_velkTurn` turns everything over. With `u_velkCut` at 1, the result keeps to what
 * the picture below, `u_velkBelow`, covers; at 2 it may also fill the layer's box, which has `u_velkMargin` pixels around it.
 * `u_velkPlain` gives colours as they are, not multiplied by their alpha.
 */
function adaptProgram({ vertex, fragment }: ShaderProgram, keepsAlpha: boolean): ShaderProgram {
  const output = /\bout\s+(?:\w+p\s+)?vec4\s+(\w+)\s*;/.exec(fragment)?.[1];
  if (!output) throw new Error("The shader has no output");
  const drawing = fragment
    .replaceAll("gl_FragCoord", "velkFragCoord")
    .replace(/\bvoid\s+main\s*\(/, "void velkDraw(");
  return {
    vertex: afterVersion(vertex, "uniform highp float u_velkTurn;").replace(
      /\}\s*$/,
      "  gl_Position.y *= u_velkTurn;\n}\n",
    ),
    fragment: `${afterVersion(drawing, "highp vec4 velkFragCoord;")}
uniform highp float u_velkTurn;
uniform highp vec2 u_velkSize;
uniform highp vec4 u_velkMargin;
uniform int u_velkCut;
uniform bool u_velkPlain;
uniform sampler2D u_velkBelow;
void main() {
  velkFragCoord = gl_FragCoord;
  if (u_velkTurn < 0.0) velkFragCoord.y = u_velkSize.y - gl_FragCoord.y;
  velkDraw();
${keepsAlpha ? "" : cut(output)}  if (u_velkPlain && ${output}.a > 0.0) ${output}.rgb /= ${output}.a;
}
`,
  };
}

export const loadProgramText = async ({
  fragment,
  keepsAlpha = false,
}: Pick<EffectDefinition, "fragment" | "keepsAlpha">): Promise<ShaderProgram> =>
  adaptProgram(typeof fragment === "string" ? { vertex: VERTEX, fragment } : await fragment(), keepsAlpha);
