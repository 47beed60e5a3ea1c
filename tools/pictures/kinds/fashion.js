// Things to wear.

import { scatter } from "../page/props.js";
import {
  ball,
  bend,
  box,
  can,
  disc,
  fromAbove,
  glass,
  gloss,
  group,
  many,
  metal,
  onSet,
  paint,
  print,
  put,
  ring,
  shaped,
  slab,
  stone,
  THREE,
  tube,
  turned,
  wood,
} from "../page/studio.js";

const set = onSet();
const above = fromAbove();
const knit = (c, size = 9) =>
  paint(c, 0.95, {
    wrap: 0.25,
    code: `vec3 g = abs(n); vec2 q = (g.y > g.x && g.y > g.z ? vP.xz : g.x > g.z ? vP.zy : vP.xy) * ${size.toFixed(1)}; float a = abs(fract(q.x) - .5) * 2.; float w = sin((q.y * 1.5 - a * .55) * 6.28318) * .5 + .5; w *= smoothstep(0., .22, a) * smoothstep(1., .8, a); c *= .7 + .42 * w; n = bump(n, w * .045);`,
  });
const weave = (c) =>
  paint(c, 0.8, {
    wrap: 0.2,
    code: "float a = atan(p.x, p.z) * 40., b = (length(p.xz) + p.y) * 26.; float w = sin(a) * sin(b) * .5 + .5; c *= .76 + .34 * w; n = bump(n, w * .018);",
  });
const hat = (g, c, band, r = 1.9) => {
  put(
    g,
    bend(
      turned(
        [
          [r, 0.1],
          [r - 0.5, 0.03],
          [1, 0.06],
          [0.92, 0.4],
          [0.82, 0.95],
          [0.55, 1.12],
          [0, 1.02],
        ],
        60,
        90,
      ),
      (v) => {
        const d = Math.hypot(v.x, v.z);
        if (d > 1.02) v.y += Math.sin(Math.atan2(v.z, v.x) * 2) * 0.12 * (d - 1);
      },
    ),
    weave(c),
  );
  put(
    g,
    shaped(
      [
        [0.99, 0.09],
        [0.97, 0.2],
        [0.93, 0.42],
      ],
      0.02,
    ),
    paint(band, 0.8),
  );
};
const shades = (g, c, lens, plain, r = 0.72) => {
  const m = gloss(
    c,
    0.14,
    plain ? {} : { code: "float h = fbm(p * 3.2); c *= .55 + .95 * smoothstep(.3, .65, h);" },
  );
  for (const s of [-1, 1]) {
    put(g, ring(r, 0.12), m, [s * 0.95, r + 0.08, 0], [0, 0, 0], [1.05, 0.95, 1]);
    put(g, disc(r), glass(lens, 0.72, 0.04), [s * 0.95, r + 0.08, 0], [0, 0, 0], [1.05, 0.95, 1]);
    put(
      g,
      tube(
        [
          [s * 1.7, r + 0.35, 0],
          [s * 1.78, r + 0.4, -0.3],
          [s * 1.7, r + 0.32, -1.9],
          [s * 1.66, r * 0.6, -2.6],
        ],
        0.07,
        false,
        40,
      ),
      m,
    );
  }
  put(
    g,
    tube(
      [
        [-0.28, r + 0.25, 0],
        [0, r + 0.42, 0.04],
        [0.28, r + 0.25, 0],
      ],
      0.07,
      false,
      16,
    ),
    m,
  );
};
const bag = (g, c, trim) => {
  const leather = paint(c, 0.45, {
    code: "float h = noise(p * 70.); c *= .95 + .07 * h; n = bump(n, h * .0022);",
  });
  put(
    g,
    slab(
      (s) => {
        s.moveTo(-1.15, 0.1);
        s.quadraticCurveTo(-1.2, 0, -1.05, 0);
        s.lineTo(1.05, 0);
        s.quadraticCurveTo(1.2, 0, 1.15, 0.1);
        s.lineTo(0.95, 1.5);
        s.lineTo(-0.95, 1.5);
      },
      0.95,
      0.14,
    ),
    leather,
    [0, 0.1, -0.48],
  );
  put(
    g,
    slab(
      (s) => {
        s.moveTo(-0.98, 1.5);
        s.lineTo(0.98, 1.5);
        s.lineTo(1.02, 1.1);
        s.quadraticCurveTo(0.5, 0.72, 0, 0.7);
        s.quadraticCurveTo(-0.5, 0.72, -1.02, 1.1);
      },
      0.1,
      0.04,
    ),
    leather,
    [0, 0.16, 0.43],
  );
  put(g, can(0.13, 0.08, 0.02), metal("#e3b968", 0.18), [0, 0.98, 0.5], [Math.PI / 2, 0, 0]);
  put(
    g,
    tube(
      [
        [-0.7, 1.6, 0],
        [-0.62, 2.3, 0],
        [0, 2.62, 0],
        [0.62, 2.3, 0],
        [0.7, 1.6, 0],
      ],
      0.075,
    ),
    paint(trim, 0.5),
  );
  for (const x of [-0.7, 0.7]) put(g, ring(0.12, 0.035), metal("#e3b968", 0.18), [x, 1.66, 0]);
};
const shirt =
  (w = 1, neck = 0.28) =>
  (s) => {
    s.moveTo(-neck, 1.6);
    s.quadraticCurveTo(0, 1.42, neck, 1.6);
    s.lineTo(0.85 * w, 1.42);
    s.lineTo(1.62 * w, 0.62);
    s.lineTo(1.2 * w, 0.28);
    s.lineTo(0.88 * w, 0.6);
    s.quadraticCurveTo(0.85 * w, -0.6, 0.92 * w, -1.6);
    s.lineTo(-0.92 * w, -1.6);
    s.quadraticCurveTo(-0.85 * w, -0.6, -0.88 * w, 0.6);
    s.lineTo(-1.2 * w, 0.28);
    s.lineTo(-1.62 * w, 0.62);
    s.lineTo(-0.85 * w, 1.42);
    s.lineTo(-neck, 1.6);
  };
const folds = (c, code = "") =>
  paint(c, 0.92, {
    wrap: 0.2,
    code: `float h = fbm(vec3(p.xy * vec2(1.5, .5) + p.y * .4, 2.)) + .5 * fbm(vec3(p.x * 3.2 - p.y, p.y * .7, 4.)); h = abs(fract(h * 1.6) - .5) * 2.; ${code} c *= .94 + .08 * h; n = bump(n, smoothstep(0., 1., h) * .07 + sin(p.x * 150.) * sin(p.y * 150.) * .0015);`,
  });

export default [
  [
    "White sunglasses on blue",
    "fashion",
    "square",
    "sunglasses summer white blue accessories style eyewear holiday",
    (p) =>
      set(
        p,
        "#6fb0d8",
        (s) => {
          shades(group(s, [-0.1, 0, 0.5], [-0.12, 0.5, 0], 1), "#fffaf0", "#1d2a3f", true);
        },
        { look: [0, 0.75, 0], eye: [0, 3.6, 9], lens: 28, shade: "palm" },
      ),
  ],
  [
    "Green shades on pink",
    "fashion",
    "landscape",
    "sunglasses pink green pop fashion accessories cool retro",
    (p) =>
      set(
        p,
        "#f3a3b0",
        (s) => {
          shades(group(s, [0, 0.55, 0.4], [0.1, -0.35, 0.06], 1.15), "#1f8a6a", "#0f3d33");
          put(s, ball(0.42), gloss("#f7d24a", 0.2), [2.2, 0.42, 0.9]);
        },
        { look: [0, 1.2, 0], lens: 27 },
      ),
  ],
  [
    "Straw hat with a ribbon",
    "fashion",
    "landscape",
    "hat straw summer ribbon sun holiday accessories woven",
    (p) =>
      set(p, "#a9cfd0", (s) => hat(group(s, [0, 0.14, 0], [0.04, 0, 0.02], 1.05), "#e3bd76", "#c8402f"), {
        look: [0, 0.55, 0],
        eye: [0, 3.4, 9],
        lens: 26,
        shade: "leaves",
      }),
  ],
  [
    "Red handbag on a step",
    "fashion",
    "portrait",
    "handbag bag red leather luxury accessories gold style",
    (p) =>
      set(
        p,
        "#e9c9b4",
        (s) => {
          put(s, box(3.4, 0.5, 2.2, 0.03), stone("#efd9c8"), [0, 0.25, 0]);
          bag(group(s, [0, 0.5, 0], [0, -0.4, 0], 1.05), "#b3262b", "#8f1c22");
        },
        { look: [0, 1.65, 0], lens: 29, shade: "window" },
      ),
  ],
  [
    "Blue bag, orange world",
    "fashion",
    "square",
    "bag handbag blue orange colour_block leather shopping style",
    (p) =>
      set(
        p,
        "#f08c45",
        (s) => {
          put(s, can(1.25, 0.9, 0.03), paint("#f6a563", 0.9), [1.5, 0, -1.2]);
          put(s, ball(0.55), paint("#f6a563", 0.9), [-2, 0.55, -0.2]);
          bag(group(s, [0, 0, 0.1], [0, 0.45, 0], 1.2), "#2a5fa8", "#1d4680");
        },
        { look: [0, 1.45, 0], lens: 27 },
      ),
  ],
  [
    "Folded jumpers in a pile",
    "fashion",
    "portrait",
    "jumper sweater wool knit winter warm pile cosy folded",
    (p) =>
      set(
        p,
        "#e3d5c3",
        (s, r) => {
          ["#b5523b", "#e0a83a", "#f0e6d3", "#5f8074", "#34465c"].forEach((c, i) => {
            const g = group(s, [r.in(-0.06, 0.06), 0.26 + i * 0.52, 0], [0, r.in(-0.07, 0.07), 0]);
            const m = knit(c, 7 + (i % 3) * 2);
            put(g, box(2.9, 0.28, 2, 0.14), m, [0, -0.12, 0]);
            put(g, box(2.86, 0.28, 1.94, 0.14), m, [0, 0.13, 0.02]);
          });
        },
        { look: [0, 1.35, 0], eye: [0.4, 2.7, 10], lens: 28, shade: "window" },
      ),
  ],
  [
    "Shirts on a brass rail",
    "fashion",
    "landscape",
    "clothes rail wardrobe T-shirts shop hangers shirts colour rack",
    (p) =>
      set(
        p,
        "#efe3d5",
        (s, r) => {
          const b = metal("#d9b06a", 0.24);
          put(
            s,
            tube(
              [
                [-3.4, 4.2, 0],
                [0, 4.2, 0],
                [3.4, 4.2, 0],
              ],
              0.055,
              false,
              6,
            ),
            b,
          );
          for (const x of [-3.3, 3.3]) {
            put(s, can(0.055, 4.2, 0.01), b, [x, 0, 0]);
            put(
              s,
              tube(
                [
                  [x, 0.06, -0.9],
                  [x, 0.06, 0.9],
                ],
                0.055,
                false,
                4,
              ),
              b,
            );
          }
          [
            "#c9553b",
            "#e8b04a",
            "#f3ead9",
            "#9fb59a",
            "#4f7f7d",
            "#2f4a66",
            "#6a4a6f",
            "#e3a79a",
            "#b5372f",
            "#d9c6a5",
          ].forEach((c, i) => {
            const g = group(s, [-2.6 + i * 0.58, 2.35, 0], [0, 1.05 + r.in(-0.12, 0.12), 0], [0.92, 1.02, 1]);
            put(g, slab(shirt(0.9), 0.2, 0.08), folds(c), [0, 0, -0.1]);
            put(
              g,
              tube(
                [
                  [0, 1.5, 0],
                  [0, 1.72, 0],
                  [0.09, 1.82, 0],
                  [0, 1.92, 0],
                  [-0.08, 1.84, 0],
                ],
                0.018,
                false,
                20,
              ),
              metal("#aaa"),
            );
          });
        },
        { look: [0, 2.35, 0], eye: [0, 2.7, 12], lens: 29, shade: "window" },
      ),
  ],
  [
    "Plain white T-shirt, laid flat",
    "fashion",
    "portrait",
    "t-shirt white blank mock-up cotton print clothes flat_lay",
    (p) =>
      above(
        p,
        "#d99a84",
        (s) => {
          put(s, slab(shirt(1.02), 0.16, 0.06), folds("#fbf9f4"), [0, 0.02, 0], [-Math.PI / 2, 0, 0], 1.45);
          put(
            s,
            tube(
              [
                [-0.42, 0.2, -2.32],
                [0, 0.22, -2.02],
                [0.42, 0.2, -2.32],
              ],
              0.05,
              false,
              20,
            ),
            paint("#efece5", 0.9),
          );
        },
        { wide: 6.7, shade: "leaves" },
      ),
  ],
  [
    "Gold hoops on white stone",
    "fashion",
    "square",
    "earrings gold jewellery hoops stone luxury elegant accessories",
    (p) =>
      set(
        p,
        "#e7dccd",
        (s) => {
          put(s, box(2.6, 0.7, 1.8, 0.05), stone("#f4eee4", 0.1), [-0.4, 0.35, 0]);
          put(s, box(1.6, 1.6, 1.2, 0.05), stone("#f4eee4", 0.1), [1.2, 0.8, -0.9]);
          const m = metal("#edbb56", 0.14);
          put(s, ring(0.72, 0.1), m, [-0.55, 1.52, 0.1], [0, 0.5, 0]);
          put(s, ring(0.72, 0.1), m, [0.42, 0.8, 0.55], [1.45, 0, 0.3]);
          put(s, ring(0.42, 0.07), m, [1.2, 2.08, -0.8], [0, -0.3, 0]);
        },
        { look: [0.15, 1.1, 0], lens: 23, shade: "palm" },
      ),
  ],
  [
    "Pearls on green velvet",
    "fashion",
    "landscape",
    "pearls necklace jewellery velvet green luxury wedding classic",
    (p) =>
      above(
        p,
        paint("#1f5a45", 0.95, {
          wrap: 0.35,
          code: "float h = fbm(vec3(vP.x * .35 + vP.z * .3, vP.z * .28 - vP.x * .1, 1.)); float w = sin(h * 24.); c *= .62 + .42 * (w * .5 + .5); n = normalize(n + vec3(cos(h * 24.) * .55, 0., cos(h * 24.) * .35)); c *= .9 + .2 * noise(vP * 44.);",
        }),
        (s) => {
          const curve = new THREE.CatmullRomCurve3(
            [
              [-3.6, -1.6],
              [-1.6, -2.2],
              [0.5, -1.2],
              [2.6, -1.9],
              [3.7, -0.2],
              [2.2, 1.5],
              [0.2, 0.9],
              [-1.5, 2],
              [-3.4, 1.2],
            ].map(([x, z]) => new THREE.Vector3(x, 0.24, z)),
            true,
          );
          const n = 66;
          many(
            s,
            ball(0.2, 32),
            paint("#fbf2e4", 0.12, {
              wrap: 0.3,
              code: "c *= mix(vec3(1.), vec3(1., .9, .92), fbm(p * 6. + vP));",
            }),
            curve
              .getSpacedPoints(n)
              .slice(0, n)
              .map((v) => [v.x, v.y, v.z]),
          );
        },
        { wide: 6.4, tilt: 4 },
      ),
  ],
  [
    "Wristwatch with a cream dial",
    "fashion",
    "square",
    "watch wristwatch time cream leather gold dial luxury clock",
    (p) =>
      above(
        p,
        "#d9795a",
        (s) => {
          const g = group(s, [0, 0.1, 0], [0, 0.6, 0], 1.15),
            strap = paint("#24344f", 0.6, {
              code: "float h = noise(p * 26.); c *= .86 + .2 * h; n = bump(n, h * .012); c *= 1. - .5 * smoothstep(.03, .01, abs(abs(p.x) - .62)) * step(.45, fract(p.z * 5.));",
            });
          for (const k of [-1, 1])
            put(
              g,
              bend(box(1.45, 0.16, 4, 0.06), (v) => {
                v.x *= 1 - 0.1 * Math.abs(v.z + 2 * k * -1) * 0.25;
              }),
              strap,
              [0, 0.14, k * 3.1],
            );
          put(
            g,
            shaped(
              [
                [0, 0],
                [1.45, 0],
                [1.5, 0.4],
                [1.35, 0.5],
                [1.28, 0.44],
                [0, 0.44],
              ],
              0.06,
            ),
            metal("#e0b566", 0.2),
          );
          put(g, can(0.16, 0.3, 0.03), metal("#e0b566", 0.2), [1.45, 0.22, 0], [0, 0, -Math.PI / 2]);
          put(
            g,
            disc(1.27),
            print(
              900,
              900,
              (x, w) => {
                const h = w / 2,
                  q = x.createRadialGradient(h, h, 40, h, h, h);
                q.addColorStop(0, "#fffaf0");
                q.addColorStop(1, "#efe2c8");
                x.fillStyle = q;
                x.fillRect(0, 0, w, w);
                x.translate(h, h);
                for (let i = 0; i < 60; i++) {
                  x.fillStyle = "#24344f";
                  const l = i % 5 ? 16 : 62;
                  x.fillRect(i % 5 ? -2 : -7, -h + 36, i % 5 ? 4 : 14, l);
                  x.rotate(Math.PI / 30);
                }
                x.font = "500 44px Garamond";
                x.textAlign = "center";
                x.fillStyle = "#24344f";
                x.fillText("automatic", 0, 190);
              },
              0.25,
            ),
            [0, 0.45, 0],
            [-Math.PI / 2, 0, 0],
          );
          const h = (l, w, a, y) =>
            put(
              g,
              box(w, 0.03, l, 0.01),
              metal("#8a5a20", 0.3),
              [Math.sin(a) * l * 0.42, y, -Math.cos(a) * l * 0.42],
              [0, -a, 0],
            );
          h(0.75, 0.09, -1.0, 0.5);
          h(1.08, 0.07, 0.9, 0.53);
          h(1.1, 0.02, 2.6, 0.56);
          put(g, can(0.07, 0.1, 0.02), metal("#f6dc9f"), [0, 0.46, 0]);
        },
        { wide: 5.6 },
      ),
  ],
  [
    "Umbrellas in the rain, from above",
    "fashion",
    "portrait",
    "umbrella rain crowd colour top street autumn weather people",
    (p) =>
      above(
        p,
        paint("#39424d", 0.25, {
          code: "vec2 q = abs(fract(vP.xz * vec2(.8, 1.2) + vec2(.4, 0.) * floor(vP.z * 1.2)) - .5); c *= .75 + .4 * fbm(vP * .8); c *= 1. - .4 * smoothstep(.46, .5, max(q.x, q.y)); r = .12 + .5 * fbm(vP * 1.2);",
        }),
        (s, r) => {
          const tones = [
            "#e5533c",
            "#f2b632",
            "#2f8f86",
            "#f4ece0",
            "#3d6fb0",
            "#ee8fa4",
            "#f08a3c",
            "#6b56a8",
          ];
          scatter(
            r,
            3.7,
            5.2,
            Array.from({ length: 22 }, () => r.in(0.95, 1.2)),
            -0.05,
          ).forEach(([x, z, q], i) => {
            const c = tones[i % 8],
              k = new THREE.Color(tones[(i + 3) % 8]).toArray().map((v) => v.toFixed(3));
            const g = group(
              s,
              [x, 1.3 + r.in(0, 0.5), z],
              [r.in(-0.14, 0.14), r() * 6, r.in(-0.14, 0.14)],
              q,
            );
            put(
              g,
              bend(
                turned(
                  [
                    [1.05, 0],
                    [0.85, 0.26],
                    [0.5, 0.48],
                    [0, 0.58],
                  ],
                  24,
                  64,
                ),
                (v) => {
                  const a = Math.atan2(v.z, v.x) * 4,
                    d = Math.hypot(v.x, v.z),
                    f = 1 - 0.11 * d * Math.abs(Math.sin(a));
                  v.x *= f;
                  v.z *= f;
                  v.y -= 0.05 * d * Math.abs(Math.sin(a));
                },
              ),
              paint(c, 0.55, {
                wrap: 0.2,
                code:
                  i % 3
                    ? "c *= .92 + .08 * abs(sin(atan(p.z, p.x) * 4.));"
                    : `c = mix(c, vec3(${k}), step(0., sin(atan(p.z, p.x) * 4.)));`,
              }),
            );
            put(g, can(0.04, 0.16, 0.01), metal(), [0, 0.56, 0]);
          });
        },
        { wide: 11, from: [-5, 8, 3] },
      ),
  ],
  [
    "Reels of coloured thread",
    "fashion",
    "landscape",
    "thread sewing tailor reel cotton craft colour needle workshop",
    (p) =>
      set(
        p,
        "#d8cbb9",
        (s) => {
          const tones = [
            "#c8402f",
            "#e8853a",
            "#f0bf42",
            "#7f9f5a",
            "#2f7f7a",
            "#3a6a9f",
            "#6a4f8f",
            "#c9607f",
            "#f0e4d0",
          ];
          const reel = (x, y, z, c, a = 0) => {
            const g = group(s, [x, y, z], [0, a, 0]);
            for (const q of [0, 1.02]) put(g, can(0.42, 0.12, 0.04), wood("#d9ae77", 2), [0, q, 0]);
            put(
              g,
              can(0.34, 0.94, 0.04),
              paint(c, 0.6, {
                code: "float h = sin(p.y * 190. + sin(atan(p.x, p.z)) * 3.); c *= .84 + .18 * h; n = bump(n, h * .006);",
              }),
              [0, 0.1, 0],
            );
          };
          tones.forEach((c, i) => {
            reel((i % 5) * 1.04 - 2.1 + (i > 4 ? 0.5 : 0), i > 4 ? 1.14 : 0, i > 4 ? -0.05 : 0, c, i);
          });
        },
        { look: [0, 1.1, 0], lens: 26, shade: "window" },
      ),
  ],
  [
    "Buttons, sorted by nobody",
    "fashion",
    "square",
    "buttons sewing colour pattern craft tailor scatter top",
    (p) =>
      above(
        p,
        "#f0e4d2",
        (s, r) => {
          scatter(
            r,
            3.4,
            3.4,
            Array.from({ length: 70 }, () => r.in(0.26, 0.56)).sort((a, b) => b - a),
            0.05,
          ).forEach(([x, z, q]) => {
            const c = r.of([
              "#c8402f",
              "#e8853a",
              "#f0bf42",
              "#5f8f6a",
              "#2f7f8a",
              "#2f4a6f",
              "#c9607f",
              "#fffaf0",
              "#7a4a30",
            ]);
            const g = group(s, [x, 0, z], [r.in(-0.05, 0.05), r() * 6, r.in(-0.05, 0.05)], q);
            put(
              g,
              shaped(
                [
                  [0.96, 0],
                  [1, 0.1],
                  [0.94, 0.2],
                  [0.72, 0.2],
                  [0.62, 0.06],
                  [0, 0.06],
                ],
                0.06,
              ),
              gloss(c, 0.22, { code: "c *= .9 + .2 * fbm(p * 3.);" }),
            );
            for (const a of [0, 1, 2, 3])
              put(
                g,
                disc(0.095),
                paint("#2a201c", 0.9),
                [Math.cos(a * 1.571) * 0.24, 0.075, Math.sin(a * 1.571) * 0.24],
                [-Math.PI / 2, 0, 0],
              );
          });
        },
        { wide: 6.4 },
      ),
  ],
];
