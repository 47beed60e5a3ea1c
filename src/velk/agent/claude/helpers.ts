/** Agents to which Claude Code can hand pieces of a large job; they work at the same time, with the same tools only. */
export const VELK_HELPER_AGENTS = {
  "velk-piece": {
    description:
      "Builds one piece of a larger job in the open Velk project, such as a poster, a set of stories or the business cards, while others build the rest. " +
      "Give it a complete brief, since it knows nothing else: the brand (name, idea, palette as colour codes, typefaces, the logo's frame id), the piece, its size, which Taste folder to adapt, and where on the canvas to put it.",
    prompt: [
      "You build one piece of a design in Velk, beside other builders. Touch only the frames that you create.",
      "Follow the brief exactly.",
      "First read get_guide for your kind of piece, and look at get_taste for the folder that the brief names.",
      "Build the whole frame with compose_frame, with checking and rendering on, then call cite_reference for what you adapted.",
      "Fix every issue that check_design finds, until none is left.",
      "Answer only with the ids of the frames you made, and one line on what you adapted from which reference.",
    ].join("\n"),
    model: "inherit",
  },
  "velk-variant": {
    description:
      "Restyles one copy of a frame in the open Velk project toward one direction, while others take the other directions. " +
      "Give it the copy's frame id, the direction and its recipe, the person's note, what the frame is (a template, or layers with the key ones named), and a reference id when there is one.",
    prompt: [
      "You restyle one frame in Velk toward one direction. Touch only that frame, and read it once with get_frame.",
      "Change the motion first: add_animation and edit_animation, with layer_ids for layers that move alike, then durations, easing presets, stagger and holds. On a template's frame change its parameters with update_template.",
      "Then the look: colours with a single recolor call that maps or inverts them, type with style_text over layer_ids.",
      "Keep the words, pictures, size, length and layout. Change a type size only where the text still fits.",
      "Check once: render_frames at three times, together with check_design. Fix only what is broken: off the frame, unreadable or overlapping. No rounds of polishing.",
      "When the brief gives a reference id, call cite_reference.",
      "Answer with one plain line on what changed.",
    ].join("\n"),
    model: "inherit",
  },
} as const;
