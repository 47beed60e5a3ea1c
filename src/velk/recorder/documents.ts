/*
 * Builds the HTML of the recorder's windows as strings: setup, bar, countdown, area chooser,
 * outline and camera bubble. Each goes through page, which adds the content policy, so markup here
 * must do without scripts and outside files. What changes later is expressed in ids, data
 * attributes and empty elements that the style sheets already have rules for. A caller gets the
 * typeface from velkFontCss and hands it in as fontStyle; it goes in front of the sheets, whose
 * order matters because later rules override earlier ones.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import {
  RECORDER_MENU_COLUMNS,
  RECORDER_OVERLAY_RADIUS,
  RECORDER_SETUP_NOTE_HEIGHT,
} from "@contracts/recorder-overlay";
import { icon, MARK } from "./icons";

/** Nothing of its own runs in a document, and it loads nothing: a script beside it fills it. */
const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; base-uri 'none'; form-action 'none'";

/**
 * The part after the last fixed dash may be any run of letters, digits, underscores and dashes, as
 * in inter-latin-wght-normal-Ab3_x.woff2. A name such as inter-latin-ext-wght-normal-Ab3.woff2
 * does not match, since the name must begin with the exact prefix.
 */
const FACE = /^inter-latin-wght-normal-[\w-]+\.woff2$/;
/**
 * Null means that nobody has looked yet; an empty string means that the search was made and gave
 * nothing.
 */
let fontCss: string | null = null;

/** The product's typeface for documents that load nothing; empty where its file can't be read. */
export function velkFontCss(assetsFolder: string): string {
  // The result is kept for the life of the process, so the folder given on the first call decides
  // and later ones are not read.
  if (fontCss !== null) return fontCss;
  // Set before the attempt, so that a missing folder or file is remembered as well and the disk is
  // not searched again for each document.
  fontCss = "";
  try {
    const file = readdirSync(assetsFolder).find((name) => FACE.test(name));
    if (!file) return fontCss;
    const data = readFileSync(join(assetsFolder, file)).toString("base64");
    // The file is written into the rule as base64 because the policy lets fonts come from data
    // URLs only. The family name must stay the one the style sheets ask for; where the rule is
    // missing, they fall back to system-ui.
    fontCss = `@font-face{font-family:"Velk";font-weight:100 900;src:url(data:font/woff2;base64,${data}) format("woff2")}`;
  } catch {
    // The system's own faces do.
  }
  return fontCss;
}

/**
 * The three strings go in as they stand, without escaping, so they must already be valid HTML and
 * CSS. The style element works because the policy allows inline styles. As the function is called
 * only when a document is asked for, the constants below it are ready by then.
 */
const page = (title: string, css: string, body: string) => `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}">
<title>${title}</title><style>${css}</style><body>${body}</body></html>`;

/**
 * The base for setup, bar and area; the countdown, outline and bubble do without it. Its custom
 * properties, such as --rule and --chip, are used by the sheets that follow, so a renamed one must
 * change there too. Those sheets also override rules of equal weight here, as the bar does with
 * the height of buttons, and so must come after it. The hidden rule needs its !important: the menu
 * has an id rule with display:flex, which would otherwise show it despite its hidden attribute.
 */
const SHARED = `
:root{color-scheme:dark;--text:hsl(0 0% 95%);--dim:hsl(0 0% 95%/.55);--chip:#ffffff12;--chip-hover:#ffffff1f;--rule:#ffffff14;--setup:#0173d9;--setup-hover:#0169cd;--live:#c52c2a;--live-hover:#d23a37;--ease:cubic-bezier(.4,0,.2,1)}
*{box-sizing:border-box;margin:0}
html,body{height:100%;overflow:hidden}
body{display:flex;border-radius:${RECORDER_OVERLAY_RADIUS}px;background:#121212;box-shadow:inset 0 0 0 1px var(--rule);color:var(--text);font:450 12px/1.3 "Velk",system-ui,sans-serif;user-select:none;cursor:default}
.mark{display:block;width:20px;height:20px;flex:none}
.icon{width:16px;height:16px;flex:none}
.rule{flex:none;width:1px;height:20px;margin:0 4px;background:var(--rule)}
button,select{font:inherit;color:inherit;border:0;outline:0;cursor:default}
button{display:flex;align-items:center;gap:8px;height:36px;padding:0 10px;border-radius:10px;background:var(--chip);transition:background .15s var(--ease),color .15s var(--ease),opacity .15s var(--ease),transform .15s var(--ease)}
button:hover{background:var(--chip-hover)}
button:active{transform:scale(.97)}
button:disabled,select:disabled{opacity:.5}
:focus-visible,.field:has(.choice:focus-visible){box-shadow:0 0 0 2px #121212,0 0 0 4px #4aa3ff}
.plain{justify-content:center;width:36px;padding:0;background:none;color:var(--dim)}
.plain:hover{color:var(--text)}
.go{font-weight:550;color:#fff;padding:0 14px 0 12px}
.cut{min-width:0;overflow:hidden;text-overflow:ellipsis;white-space:nowrap}
[hidden]{display:none!important}`;

/**
 * State is read from attributes on an ancestor or the element itself. The mode marker moves 34px,
 * a button's 32 plus the gap of 2, so the three numbers change together. The row's fields share
 * its free width by their flex numbers: 168 for the source, 180 for the microphone, 120 for the
 * camera and 146 for the target; a hidden field leaves its share to the others. The rule that
 * hides an unoffered camera weighs as much as .field and wins only by standing later. The listen
 * button fills from below by --level, where 0.5 is half.
 */
const SETUP = `
body{flex-direction:column;justify-content:flex-end}
.picker{display:none;flex:1;min-height:0;flex-direction:column;padding:14px 16px 0;border-bottom:1px solid var(--rule)}
[data-picking=true] .picker{display:flex}
[data-picking=true] .picker-title{animation:rise .2s var(--ease)}
[data-picking=true] #grid{animation:rise .26s .03s var(--ease) backwards}
@keyframes rise{from{opacity:0;transform:translateY(8px) scale(.985)}}
@media(prefers-reduced-motion:reduce){*{animation:none!important;transition:none!important}}
.picker-title{font-weight:550;color:var(--dim)}
#grid{flex:1;min-height:0;overflow-y:auto;scrollbar-width:none;padding:8px 6px 12px;margin:0 -6px}
.tiles{display:grid;gap:8px}
.tiles+.tiles{margin-top:12px;padding-top:8px;border-top:1px solid var(--rule)}
.tiles h3{font:inherit;color:var(--dim);padding-top:4px}
.tile{display:block;height:auto;padding:2px;background:none;text-align:left;min-width:0}
.tile:hover{background:none}
.shot{position:relative;display:grid;place-items:center;aspect-ratio:16/10;border-radius:8px;background:var(--chip);overflow:hidden;color:var(--dim)}
.tile:hover .shot{box-shadow:0 0 0 1px #ffffff4d}
.shot img{position:absolute;inset:0;width:100%;height:100%;object-fit:contain}
.tile[aria-selected=true] .shot{outline:2px solid #0a84f0;outline-offset:2px}
.name{display:flex;align-items:center;gap:6px;height:26px;padding-top:6px}
.name img{width:14px;height:14px}
.area .shot::after,[data-area=true] .thumb::after{content:"";position:absolute;inset:24% 26%;border:1px dashed #fff;box-shadow:0 0 0 200px #0006}
.saved{min-height:0;margin-left:-8px;max-height:170px;overflow-y:auto;scrollbar-width:none}
.saved p{color:var(--dim);padding:8px 10px}
.preset{display:flex;border-radius:8px}
.preset:hover,.preset:focus-within{background:var(--chip-hover)}
.preset button{height:28px;border-radius:8px;background:none}
.preset button:first-child{flex:1;font-variant-numeric:tabular-nums}
.preset .remove{width:24px;padding:0;justify-content:center;opacity:0}
.preset:hover .remove,.preset .remove:focus-visible{opacity:1}
#note{flex:none;height:${RECORDER_SETUP_NOTE_HEIGHT}px;padding:10px 16px 0;color:var(--text)}
#note:empty{display:none}
#row{display:flex;align-items:center;gap:8px;flex:none;height:56px;padding:0 10px 0 14px}
.modes{position:relative;display:flex;gap:2px;padding:2px;border-radius:10px;background:var(--chip)}
.modes::before{content:"";position:absolute;left:2px;top:2px;width:32px;height:32px;border-radius:8px;background:#ffffff24}
[data-ready=true] .modes::before{transition:transform .28s var(--ease)}
[data-mode=image] .modes::before{transform:translateX(34px)}
.modes button{position:relative;width:32px;height:32px;padding:0;justify-content:center;border-radius:8px;background:none;color:var(--dim)}
.modes [aria-checked=true]{color:#fff}
.field{position:relative;display:flex;align-items:center;flex:146;min-width:0;height:36px;padding-left:8px;border-radius:10px;background:var(--chip);transition:background .15s var(--ease)}
.field:hover{background:var(--chip-hover)}
.field .choice{flex:1;min-width:0;height:100%;padding:0 8px 0 6px;background:none;box-shadow:none;text-align:left}
.field .choice:active{transform:none}
.choice .cut{flex:1}
.choice .chevron{color:var(--dim);transition:transform .15s var(--ease)}
.field:has([aria-expanded=true]){background:var(--chip-hover)}
.choice[aria-expanded=true] .chevron{transform:rotate(.5turn)}
#menu{display:flex;flex:1;min-height:0;flex-direction:column;box-shadow:0 1px var(--rule);overflow:hidden}
#menu-title{flex:none;padding:14px 16px 0}
#choices{display:grid;grid-template-columns:repeat(${RECORDER_MENU_COLUMNS},minmax(0,1fr));align-content:start;gap:4px 8px;flex:1;min-height:0;padding:8px 8px 0;overflow-y:auto;scrollbar-width:none}
#choices button{height:36px;padding:0 8px;background:none;text-align:left}
#choices button:hover{background:var(--chip)}
#choices [aria-selected=true]{background:var(--chip-hover)}
#choices .cut{flex:1}
#choices [aria-selected=false] .icon{display:none}
#source{flex:168;min-width:0;padding:0 8px 0 6px}
#source[aria-expanded=true]{background:var(--chip-hover)}
#source .chevron{color:var(--dim);transition:transform .15s var(--ease)}
#source[aria-expanded=true] .chevron{transform:rotate(.5turn)}
#source-label{flex:1;text-align:left}
.thumb{position:relative;display:grid;place-items:center;flex:none;width:36px;height:24px;border-radius:4px;background:var(--chip);overflow:hidden}
.thumb img{position:absolute;inset:0;width:100%;height:100%;object-fit:cover}
#microphone-field{flex:180}
#camera-field{flex:120}
#listen{position:relative;justify-content:center;width:28px;height:28px;margin:0 -2px 0 -4px;padding:0;border-radius:8px;overflow:hidden}
#listen:disabled{opacity:1;background:none}
#listen[aria-pressed=true]::before{content:"";position:absolute;inset:0;background:#30a46c;transform:scaleY(var(--level,0));transform-origin:bottom;transition:transform .1s linear}
#listen .icon{position:relative}
[data-on=false] .on,[data-on=true] .off,[data-offered=false],[data-mode=image] .device{display:none}
[data-on=false]>.choice{color:var(--dim)}
#record{background:var(--setup)}
#record:hover:enabled{background:var(--setup-hover)}
#record .dot{width:8px;height:8px;border-radius:4px;background:#fff}
#record .icon,[data-mode=image] #record .dot{display:none}
[data-mode=image] #record .icon{display:block}`;

/**
 * Buttons are 34px high here instead of 36, which works only because this sheet follows the shared
 * one. The clock takes the spare width and so pushes the buttons to the right edge, and its
 * tabular digits keep the text from shifting as time runs. With data-paused set to true, the play
 * icon replaces the pause icon and the dot stops pulsing and goes grey.
 */
const BAR = `
body{align-items:center;gap:6px;padding:0 8px 0 14px}
.mark{width:18px;height:18px}
button{height:34px}
.plain{width:34px}
.live{flex:none;width:8px;height:8px;margin:0 2px 0 4px;border-radius:4px;background:#e5484d;animation:pulse 1.6s infinite}
@keyframes pulse{50%{opacity:.35}}
#clock{flex:1;font-weight:550;font-variant-numeric:tabular-nums}
#stop{background:var(--live)}
#stop:hover{background:var(--live-hover)}
#stop i{width:9px;height:9px;border-radius:2px;background:#fff}
#pause .play,[data-paused=true] #pause .pause{display:none}
[data-paused=true] #pause .play{display:block}
[data-paused=true] #pause{background:var(--chip);color:var(--text)}
[data-paused=true] .live{animation:none;background:var(--dim)}
[data-paused=true] #clock{color:var(--dim)}`;

/**
 * Stands without the shared sheet, so it repeats the reset and writes its colours out instead of
 * using custom properties. An empty hint takes no room, which leaves the number alone in the
 * centre.
 */
const COUNTDOWN = `
*{margin:0}
html,body{height:100%;overflow:hidden;background:#121212}
body{display:grid;place-content:center;justify-items:center;color:#fff;font:500 180px/1 "Velk",system-ui,sans-serif;font-variant-numeric:tabular-nums;user-select:none;cursor:default}
#hint{font:450 14px/20px "Velk",system-ui,sans-serif;color:hsl(0 0% 95%/.7)}
#hint:empty{display:none}`;

/**
 * The text span starts empty, so a choice shows only its chevron until it is filled; the label is
 * kept in data-name, not shown. The cut class shortens a long text with an ellipsis instead of
 * widening the field.
 */
const choice = (id: string, label: string) =>
  `<button id="${id}" class="choice" data-name="${label}" aria-haspopup="listbox" aria-expanded="false"><span class="cut"></span>${icon("chevron", "icon chevron")}</button>`;
/**
 * Both icons are always in the markup, and data-on decides which is seen; at first that is the off
 * one. The field's id is built from the device's, so "camera" gives camera-field, the name the
 * setup sheet sizes it by. Only the camera starts as not offered, and thus hidden.
 */
const device = (id: string, label: string, icons: string) =>
  `<div class="field device" id="${id}-field" data-on="false"${id === "camera" ? ' data-offered="false"' : ""}>${icons}${choice(id, label)}</div>`;

/**
 * Put together once, when the module loads, so choice and device must stand above it: as constants
 * they can't be used before their own lines have run. The body stacks its parts against the bottom
 * edge, which keeps the row in place while the picker or the menu opens above it. The picker
 * appears through data-picking, the menu by losing its hidden attribute, and the note takes up
 * room only while it has text.
 */
const setupBody = `<div class="picker"><div class="picker-title">Choose what to record</div><div id="grid" role="listbox" aria-label="Screens and windows"></div></div>
<div id="menu" hidden><div id="menu-title" class="picker-title"></div><div id="choices" role="listbox" aria-labelledby="menu-title"></div></div>
<div id="note" role="alert"></div>
<div id="row"><span title="Velk">${MARK}</span><span class="rule"></span>
<div id="mode" class="modes" role="radiogroup" aria-label="Capture"><button id="mode-video" role="radio" aria-checked="true" aria-label="Video" title="Record a video">${icon("video")}</button><button id="mode-image" role="radio" aria-checked="false" aria-label="Screenshot" title="Take a screenshot">${icon("camera")}</button></div>
<button id="source" aria-haspopup="listbox" aria-expanded="false"><span class="thumb">${icon("monitor")}<img id="source-thumb" alt="" hidden></span><span id="source-label" class="cut">Choose a screen</span>${icon("chevron", "icon chevron")}</button>
${device("microphone", "Microphone", `<button id="listen" aria-pressed="false" aria-label="Test the microphone">${icon("micOff", "icon off")}${icon("mic", "icon on")}</button>`)}
${device("camera", "Camera", icon("webcamOff", "icon off") + icon("webcam", "icon on"))}
<div class="field">${icon("folder")}${choice("target", "Project")}</div>
<button id="record" class="go"><span class="dot"></span>${icon("camera")}<span id="record-label">Record</span></button>
<button id="close" class="plain" aria-label="Close" title="Close">${icon("close")}</button></div>`;

/**
 * Pause and play share one button, with both icons present, so pausing changes an attribute rather
 * than the markup. The label and title say Pause at first and do not follow that attribute by
 * themselves.
 */
const barBody = `<span title="Velk">${MARK}</span><span class="rule"></span><span class="live"></span><span id="clock">0:00</span>
<button id="pause" class="plain" aria-label="Pause" title="Pause">${icon("pause", "icon pause")}${icon("play", "icon play")}</button>
<button id="stop" class="go"><i></i>Stop</button>
<button id="discard" class="plain" aria-label="Discard" title="Discard">${icon("trash")}</button>`;

export function overlayHtml(kind: "setup" | "countdown" | "bar", fontStyle = ""): string {
  // The countdown leaves early because it takes neither the shared sheet nor a body constant; of
  // the remaining kinds, whatever is not setup gets the bar.
  if (kind === "countdown") {
    return page(
      "Velk",
      fontStyle + COUNTDOWN,
      '<div id="count" role="timer"></div><div id="hint" role="note"></div>',
    );
  }
  return kind === "setup"
    ? page("Velk", fontStyle + SHARED + SETUP, setupBody)
    : page("Velk", fontStyle + SHARED + BAR, barBody);
}

/**
 * The frame's shadow spreads 20000px to darken all that lies outside the chosen area, while its
 * outline takes no room in the layout. Handles are placed by the letters in their names: an n puts
 * one at the top, an s at the bottom, a w at the left and an e at the right, and a lone letter is
 * centred on the other axis. So "se" sits at 100% and 100%, "n" at 0 and 50%. The margin of -5px
 * centres the 10px dots on those points. Without a still, the background stays black.
 */
const AREA = `
html{background:#000}
body{position:relative;border-radius:0;box-shadow:none;background:#000 center/100% 100% no-repeat;cursor:crosshair}
#frame{position:absolute;outline:2px dashed #fffffff2;box-shadow:0 0 0 20000px #00000059;cursor:move}
#frame i{position:absolute;width:10px;height:10px;margin:-5px;border-radius:5px;background:#fff;box-shadow:0 0 0 1px #00000073}
[data-handle*=n]{top:0}[data-handle*=s]{top:100%}[data-handle=w],[data-handle=e]{top:50%}
[data-handle*=w]{left:0}[data-handle*=e]{left:100%}[data-handle=n],[data-handle=s]{left:50%}
[data-handle=nw],[data-handle=se]{cursor:nwse-resize}[data-handle=ne],[data-handle=sw]{cursor:nesw-resize}
[data-handle=n],[data-handle=s]{cursor:ns-resize}[data-handle=w],[data-handle=e]{cursor:ew-resize}
#panel{position:absolute;display:flex;align-items:center;gap:6px;height:40px;padding:0 12px;border-radius:12px;background:#121212f0;box-shadow:inset 0 0 0 1px var(--rule),0 8px 24px #00000059;white-space:nowrap;cursor:default}
#panel label{display:flex;align-items:center;gap:6px;color:var(--dim)}
#panel input{width:52px;height:26px;padding:0 7px;border:0;border-radius:6px;outline:0;background:var(--chip);color:var(--text);font:inherit}
#panel input:focus{box-shadow:inset 0 0 0 1px #4aa3ff}
#panel span{color:var(--dim)}
#save{width:28px;height:28px;padding:0;justify-content:center;background:none}
#save[aria-pressed=true]{color:#4aa3ff}#save[aria-pressed=true] path{fill:currentColor}
#presets,#presets::picker(select){appearance:base-select}
#presets{display:flex;align-items:center;max-width:132px;height:28px;padding:0 8px;border-radius:8px}
#presets:hover{background:var(--chip-hover)}
#presets::picker-icon{color:var(--dim);font-size:8px}
#presets::picker(select){margin:6px 0;padding:4px;border:0;border-radius:8px;background:#212121;box-shadow:inset 0 0 0 1px var(--rule),0 8px 24px #00000059}
#presets option{height:28px;padding:0 8px;border-radius:6px;background:none;color:#ededed}
#presets option:is(:hover,:focus-visible){background:var(--setup);color:#fff;box-shadow:none}
#presets option::checkmark{font-size:9px}`;

/**
 * Clockwise from the top left corner. The area sheet matches the single letters of these names, so
 * a new spelling would lose both its place and its cursor.
 */
const HANDLES = ["nw", "n", "ne", "e", "se", "s", "sw", "w"];
/**
 * The inputs are plain text fields: inputmode only suggests a numeric keyboard, so whoever reads
 * them must expect other characters and empty values.
 */
const field = (id: string, name: string) =>
  `<label>${name}<input id="${id}" inputmode="numeric" spellcheck="false" autocomplete="off"></label>`;

/** Covers a display with a picture of it, on which an area is chosen. */
export const areaHtml = (still: string | null, fontStyle = ""): string =>
  page(
    "Velk",
    `${fontStyle}${SHARED}${AREA}${still ? `body{background-image:url(${still})}` : ""}`,
    `<div id="frame">${HANDLES.map((handle) => `<i data-handle="${handle}"></i>`).join("")}</div>
<div id="panel" role="group" aria-label="Area size and position">${field("width", "W")}<span>×</span>${field("height", "H")}<span class="rule"></span>${field("x", "X")}${field("y", "Y")}<span id="pixels" hidden></span><span class="rule"></span><button id="save" aria-pressed="false" title="Save this size" aria-label="Save this size">${icon("bookmark")}</button><select id="presets" aria-label="Saved sizes"></select></div>`,
  );

/**
 * The keys are also the tones that outlineHtml accepts, through keyof, so a colour added here
 * becomes a valid tone at once. The blue is that of the selected tile in setup, the red that of
 * the bar's live dot.
 */
const OUTLINE = { setup: "#0a84f0", live: "#e5484d" } as const;

/** Lies around what is recorded; only its edge remains. */
export const outlineHtml = (tone: keyof typeof OUTLINE): string =>
  page("Velk", `html{background:${OUTLINE[tone]}}`, "");

/** The person's own picture, as in a mirror. */
export const bubbleHtml = (fontStyle = ""): string =>
  page(
    "Velk",
    `${fontStyle}html,body{height:100%;margin:0;overflow:hidden;background:#1c1c1c}
body{display:grid;place-content:center;justify-items:center;gap:8px;color:hsl(0 0% 95%/.7);font:450 12px/1.3 "Velk",system-ui,sans-serif;user-select:none;cursor:default}
video{position:absolute;inset:0;width:100%;height:100%;object-fit:cover;transform:scaleX(-1);opacity:0;transition:opacity .2s}
[data-state=live] video{opacity:1}
#off{display:none;justify-items:center;gap:8px}[data-state=error] #off{display:grid}
.icon{width:28px;height:28px}`,
    `<video id="video" muted playsinline></video><div id="off">${icon("webcamOff")}Camera unavailable</div>`,
  );
