// What an editor's engine can do. Each module registers itself when it loads: a new tool, gesture or overlay
// is its own folder and one line here.
import "@cloud/media/fonts";
import "@cloud/preferences/first-easings";
import "@engine/edit/keyframes";
import "@engine/effects/drawing";
import "@engine/canvas/focus";
import "@engine/canvas/gestures";
import "@engine/canvas/gradient";
import "@engine/canvas/guides";
import "@engine/canvas/mask";
import "@engine/canvas/path";
import "@engine/canvas/rotate-ring";
import "@engine/canvas/tools/text";
import "@engine/clipboard";
import "@engine/clips";
import "@engine/live";
import "@engine/render/media/register";
import "@engine/render/pose/register";
import "@engine/world/commands/editor";
import "@templates/programs";
import "@templates/reels/resize";
import "../effects/timeline-rows";
import "../host";
import "../media/library-files";
import "../templates/canvas";
import "./performance";
import "./scene-renderer";
