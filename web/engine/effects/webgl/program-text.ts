import type { ShaderProgram } from "../registry/definition";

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

/**
 * Readies a program for drawing into the texture that the next effect reads. Textures begin with the top row, the
 * canvas with the lowest, so `u_velkTurn` turns everything over. With `u_velkMasked`, the picture below, which is
 * `u_velkBelow`, limits the alpha: an effect never reaches beyond the shape of its layer.
 */
export function adaptProgram({ vertex, fragment }: ShaderProgram): ShaderProgram {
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
uniform highp float u_velkHeight;
uniform bool u_velkMasked;
uniform sampler2D u_velkBelow;
void main() {
  velkFragCoord = gl_FragCoord;
  if (u_velkTurn < 0.0) velkFragCoord.y = u_velkHeight - gl_FragCoord.y;
  velkDraw();
  if (!u_velkMasked) return;
  float below = texelFetch(u_velkBelow, ivec2(velkFragCoord.x, u_velkHeight - velkFragCoord.y), 0).a;
  // Most effects keep the alpha below: it must not count twice.
  if (${output}.a > below) ${output} *= below / ${output}.a;
}
`,
  };
}

export const loadProgramText = async (
  fragment: string | (() => Promise<ShaderProgram>),
): Promise<ShaderProgram> =>
  adaptProgram(typeof fragment === "string" ? { vertex: VERTEX, fragment } : await fragment());
