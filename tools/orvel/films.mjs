// Draws Orvel's own films. Run it when one was added, and `list.mjs` after it.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { writeFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { createCanvas, GlobalFonts } from "@napi-rs/canvas";

const FRAMES_PER_SECOND = 24;
const SECONDS = 5;
const TURN = 2 * Math.PI;
/** @param {string} name */
const at = (name) => fileURLToPath(new URL(`films/${name}`, import.meta.url));
const archivo = import.meta.resolve(
  "@fontsource-variable/archivo-narrow/files/archivo-narrow-latin-wght-normal.woff2",
);
GlobalFonts.registerFromPath(fileURLToPath(archivo), "Archivo");

/** @typedef {import("@napi-rs/canvas").SKRSContext2D} Canvas */
/** @typedef {(canvas: Canvas, width: number, height: number, time: number) => void} Draw */

/** @param {Canvas} canvas @param {number} height @param {...string} colors */
function down(canvas, height, ...colors) {
  const paint = canvas.createLinearGradient(0, 0, 0, height);
  for (const [at, color] of colors.entries()) paint.addColorStop(at / (colors.length - 1), color);
  return paint;
}
/** @param {Canvas} canvas @param {number} x @param {number} y @param {number} radius @param {string} color */
function disc(canvas, x, y, radius, color) {
  canvas.fillStyle = color;
  canvas.beginPath();
  canvas.arc(x, y, radius, 0, TURN);
  canvas.fill();
}

/**
 * A film's file, its size, title, owner and tags, and how it looks at a time from 0 to 1, where it begins anew.
 * @type {[name: string, width: number, height: number, title: string, owner: string, tags: string, draw: Draw][]}
 */
export const FILMS = [
  [
    "pendulums",
    480,
    600,
    "Twelve pendulums",
    "kiln_and_co",
    "pendulum ball rhythm physics orange beige calm 3d",
    (canvas, width, height, time) => {
      canvas.fillStyle = down(canvas, height, "#e9dcc6", "#d3bf9e");
      canvas.fillRect(0, 0, width, height);
      for (let at = 0; at < 12; at++) {
        const swing = 0.5 * Math.sin(TURN * (time + 0.04) * (at + 2));
        const length = 470 - at * 27;
        const [x, y] = [width / 2 + length * Math.sin(swing), 40 + length * Math.cos(swing)];
        disc(canvas, x + 26, y + 18, 17, "#7a5a3426");
        canvas.strokeStyle = "#5b4630";
        canvas.beginPath();
        canvas.moveTo(width / 2, 40);
        canvas.lineTo(x, y);
        canvas.stroke();
        disc(canvas, x, y, 17, `hsl(${14 + at * 3} 78% ${42 + at * 2}%)`);
        disc(canvas, x - 5, y - 6, 5, "#ffffff59");
      }
    },
  ],
  [
    "swell",
    640,
    400,
    "Swell, last light",
    "farfield",
    "sea waves dusk sunset layers calm purple",
    (canvas, width, height, time) => {
      canvas.fillStyle = down(canvas, height, "#2f2a55", "#b0577a", "#f3a765");
      canvas.fillRect(0, 0, width, height);
      disc(canvas, width * 0.66, 170 + 5 * Math.sin(TURN * time), 44, "#ffdca0");
      for (let layer = 0; layer < 7; layer++) {
        canvas.fillStyle = `hsl(${268 - layer * 7} 38% ${40 - layer * 4.6}%)`;
        canvas.beginPath();
        canvas.moveTo(0, height);
        for (let x = 0; x <= width; x += 8) {
          const along = (x / width) * TURN;
          const long = Math.sin(
            along * (1 + (layer % 3)) + TURN * (time * (layer % 2 ? 1 : -1) + layer * 0.3),
          );
          canvas.lineTo(
            x,
            190 + layer * 30 + (6 + layer * 2) * long + 3 * Math.sin(along * 5 + TURN * time * 2),
          );
        }
        canvas.lineTo(width, height);
        canvas.fill();
      }
    },
  ],
  [
    "moons",
    480,
    480,
    "A month of moons",
    "nightshift",
    "moon night space dark circles black white",
    (canvas, width, height, time) => {
      canvas.fillStyle = "#0e1016";
      canvas.fillRect(0, 0, width, height);
      for (let at = 0; at < 16; at++) {
        const [x, y] = [78 + (at % 4) * 108, 78 + Math.floor(at / 4) * 108];
        disc(canvas, x, y, 40, "#1d212c");
        const phase = ((at / 16 + time) % 1) * 2;
        const edge = 40 * Math.cos(Math.PI * phase);
        canvas.fillStyle = "#ece6d6";
        canvas.beginPath();
        canvas.arc(x, y, 40, -Math.PI / 2, Math.PI / 2, phase >= 1);
        canvas.ellipse(x, y, Math.abs(edge), 40, 0, Math.PI / 2, -Math.PI / 2, phase < 1 === edge > 0);
        canvas.fill();
      }
    },
  ],
  [
    "quarters",
    480,
    480,
    "Tiles that can’t decide",
    "papercut",
    "tiles pattern geometric shapes graphic playful color",
    (canvas, width, height, time) => {
      const colors = ["#e4572e", "#17375e", "#f3c13a", "#2e8f7b"];
      canvas.fillStyle = "#f2ead9";
      canvas.fillRect(0, 0, width, height);
      for (let at = 0; at < 25; at++) {
        const [column, row] = [at % 5, Math.floor(at / 5)];
        const delay = (column + row) / 16;
        const part = Math.min(1, Math.max(0, (((time - delay + 1) % 1) * 4) % 2));
        const turns = Math.floor(((time - delay + 1) % 1) * 2) + part * part * (3 - 2 * part);
        canvas.save();
        canvas.translate(48 + column * 96, 48 + row * 96);
        canvas.rotate(Math.PI * turns);
        canvas.fillStyle = colors[(column * 3 + row) % 4];
        canvas.beginPath();
        canvas.moveTo(-48, -48);
        canvas.arc(-48, -48, 96, 0, Math.PI / 2);
        canvas.fill();
        canvas.restore();
      }
    },
  ],
  [
    "headline",
    480,
    640,
    "Twice as slow, title sequence",
    "setinlead",
    "typography letters poster film graphic bold red",
    (canvas, width, height, time) => {
      canvas.fillStyle = "#d8382b";
      canvas.fillRect(0, 0, width, height);
      canvas.font = "700 112px Archivo";
      canvas.textBaseline = "middle";
      const line = "TWICE AS SLOW — ";
      const length = canvas.measureText(line).width;
      for (let row = 0; row < 7; row++) {
        const move = row % 2 ? time : 1 - time;
        canvas.fillStyle = row === 3 ? "#fff4df" : "#1b1210";
        for (const start of [0, 1]) {
          canvas.fillText(line, -move * length + start * length, 46 + row * 92);
        }
      }
    },
  ],
  [
    "steam",
    480,
    600,
    "Second cup",
    "halfmoon",
    "coffee cup steam morning breakfast warm still_life",
    (canvas, width, height, time) => {
      canvas.fillStyle = down(canvas, height, "#26484a", "#3d6a67");
      canvas.fillRect(0, 0, width, height);
      canvas.fillStyle = "#c98d55";
      canvas.fillRect(0, 470, width, 130);
      canvas.lineCap = "round";
      for (let strand = 0; strand < 3; strand++) {
        for (let part = 0; part < 40; part++) {
          const up = (part / 40 + time) % 1;
          const sway = Math.sin(TURN * (up * 1.5 + strand / 3)) * (8 + up * 26);
          const fade = Math.sin(Math.PI * up) ** 2;
          disc(
            canvas,
            190 + strand * 50 + sway,
            330 - up * 270,
            9 + up * 16,
            `rgb(255 250 240 / ${fade * 0.09})`,
          );
        }
      }
      canvas.strokeStyle = "#f3e9d8";
      canvas.lineWidth = 18;
      canvas.beginPath();
      canvas.arc(340, 405, 36, -Math.PI / 2, Math.PI / 2);
      canvas.stroke();
      canvas.fillStyle = "#f3e9d8";
      canvas.beginPath();
      canvas.roundRect(140, 340, 200, 150, [6, 6, 70, 70]);
      canvas.fill();
      canvas.fillStyle = "#3a2116";
      canvas.beginPath();
      canvas.ellipse(240, 342, 94, 13, 0, 0, TURN);
      canvas.fill();
    },
  ],
  [
    "rain",
    400,
    680,
    "Tram stop, raining",
    "nightshift",
    "rain night city lights window blue",
    (canvas, width, height, time) => {
      canvas.fillStyle = down(canvas, height, "#0d1526", "#1c2b47", "#141d30");
      canvas.fillRect(0, 0, width, height);
      for (let light = 0; light < 14; light++) {
        const glow = 0.28 + 0.12 * Math.sin(TURN * (time * (1 + (light % 3)) + light / 5));
        const hue = [38, 350, 205, 28][light % 4];
        disc(
          canvas,
          (light * 167) % width,
          280 + ((light * 97) % 300),
          18 + (light % 5) * 8,
          `hsl(${hue} 90% 62% / ${glow})`,
        );
      }
      canvas.strokeStyle = "#cfe0ff66";
      for (let drop = 0; drop < 90; drop++) {
        const y = ((((drop * 0.618) % 1) + time * (4 + (drop % 3))) % 1) * (height + 60) - 60;
        const x = (drop * 71) % width;
        canvas.beginPath();
        canvas.moveTo(x, y);
        canvas.lineTo(x - 5, y + 34 + (drop % 3) * 8);
        canvas.stroke();
      }
    },
  ],
  [
    "window",
    600,
    450,
    "One afternoon on a wall",
    "orange_hours",
    "sun shadow wall window warm summer architecture calm",
    (canvas, width, height, time) => {
      const late = 0.5 - 0.5 * Math.cos(TURN * time);
      canvas.fillStyle = `hsl(${32 - late * 12} ${52 + late * 18}% ${66 - late * 10}%)`;
      canvas.fillRect(0, 0, width, height);
      canvas.fillStyle = `hsl(${44 - late * 12} 92% ${82 - late * 6}%)`;
      for (let pane = 0; pane < 6; pane++) {
        const [column, row] = [pane % 2, Math.floor(pane / 2)];
        const lean = 20 + late * 110;
        const [x, y] = [90 + column * 130 + late * 170 + row * lean * 0.4, 50 + row * 116 + late * 24];
        canvas.beginPath();
        canvas.moveTo(x, y);
        canvas.lineTo(x + 114, y + lean * 0.12);
        canvas.lineTo(x + 114 + lean * 0.4, y + 104 + lean * 0.12);
        canvas.lineTo(x + lean * 0.4, y + 104);
        canvas.fill();
      }
      canvas.fillStyle = "#7c3f22";
      canvas.fillRect(0, height - 34, width, 34);
    },
  ],
];

/**
 * A film's picture at a time, as wide as asked.
 * @param {(typeof FILMS)[number]} film
 */
export function drawFilm([, width, height, , , , draw], time = 0, wide = width) {
  const canvas = createCanvas(wide, Math.round((height / width) * wide));
  const context = canvas.getContext("2d");
  context.scale(wide / width, wide / width);
  draw(context, width, height, time);
  return canvas;
}

/** @param {(typeof FILMS)[number]} film */
async function make(film) {
  const [name, width, height] = film;
  const size = [
    "-f",
    "rawvideo",
    "-pix_fmt",
    "rgba",
    "-s",
    `${width}x${height}`,
    "-r",
    `${FRAMES_PER_SECOND}`,
  ];
  const codec = ["-c:v", "libvpx-vp9", "-crf", "38", "-b:v", "0", "-pix_fmt", "yuv420p", "-row-mt", "1"];
  const options = ["-y", "-loglevel", "error", ...size, "-i", "-", ...codec, at(`${name}.webm`)];
  const encoder = spawn("ffmpeg", options, { stdio: ["pipe", "inherit", "inherit"] });
  const frames = SECONDS * FRAMES_PER_SECOND;
  for (let frame = 0; frame < frames; frame++) {
    const pixels = Buffer.from(drawFilm(film, frame / frames).data());
    if (!encoder.stdin.write(pixels)) await once(encoder.stdin, "drain");
  }
  encoder.stdin.end();
  const [code] = await once(encoder, "exit");
  if (code !== 0) throw new Error(`${name} could not be made.`);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const film of FILMS) {
    await writeFile(at(`${film[0]}.webp`), await drawFilm(film).encode("webp", 86));
    await make(film);
  }
}
