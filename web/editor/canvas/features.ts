// What the editor adds to its engine. Each module registers itself when it loads: a new overlay or gesture of a panel is
// its own folder and one line here.
import "@cloud/media/fonts";
import "@cloud/preferences/first-easings";
import "@templates/programs";
import "@templates/reels/resize";
import "../effects/timeline-rows";
import "../host";
import "../media/library-files";
import "../templates/canvas";
import "./performance";
import "./scene-renderer";
