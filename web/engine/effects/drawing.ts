// Everything that draws effects: loading it fills the places that the renderer leaves open.
import "./document/adjustments";
import "./painters/hosts";
import "./pass/effect-pass";
import "./pass/readiness";
import "./path-visualizer";
import "./repeat/repeat-pass";
