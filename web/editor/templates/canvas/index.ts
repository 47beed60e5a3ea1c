import "./bento";
import "./card-picks";
import "./drag-icons";
import "./drops";
import "./shot-drops";
import "./turn-devices";
import "./zoom-clips";
