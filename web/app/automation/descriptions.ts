/** What each procedure does, for those who know it by its name alone. Seconds and frames count from 0. */
export const PROCEDURE_DESCRIPTIONS: Readonly<Record<string, string>> = {
  ping: "Answers once the page is there.",
  whoami: "Who is signed in.",
  context: "The open project: its scenes, which one is open, playhead, fonts and selection.",
  mount:
    "Runs a small program that makes scenes and goes on running. --code names its file; cli/examples/clock.jsx is one.",
  logs: "What the application wrote down. --level is debug, info, warning or error, --tail how many of the newest.",
  screenshot: "A picture of the page. --save names its file.",
  help: "Lists the procedures; “help NAME” tells what one does and takes.",
  "project.active": "The open project.",
  "project.list": "All projects on this machine.",
  "project.create": "Makes a project and opens it.",
  "project.open": "Opens a project.",
  "project.delete": "Deletes a project for good.",
  "asset.add": "Brings files into the project's media.",
  "asset.list": "The project's media with all that is known of them; with --ids only these.",
  "asset.tree": "The folders of the media with what lies in them.",
  "asset.delete": "Removes media from the project.",
  "asset.move": "Moves media into the folder --to, without it to the top.",
  "asset.export": "Writes a medium to the file --output, or several into that folder with --isDir.",
  "folder.list": "The folders in a folder of the media, or at the top.",
  "folder.create": "Makes a folder for media.",
  "folder.rename": "Gives a folder another name.",
  "folder.move": "Moves folders into the folder --to, without it to the top.",
  "folder.delete": "Deletes folders with all that lies in them.",
  "media.probe":
    "What a file holds: length, size, tracks and codecs. --id names a medium, --path a file on disk.",
  "media.frame":
    "Pictures of a film: at --times in seconds, --count of them, or --auto those that tell most. All on one sheet unless --combine=false.",
  "media.filmstrip": "A film as a strip of pictures with their times.",
  "media.waveform": "The loudness of a sound as a picture, and where it is silent.",
  "media.transcribe": "What is said in a film or sound, each word with its seconds.",
  "media.listen": "Asks --prompt about what is heard in a film or sound.",
  models: "What pictures, films and sounds can be generated with.",
  voices: "The voices that can speak.",
  "node.list": "The scenes and what lies beside them, or with --parentId the layers in one.",
  "node.tree": "A scene or layer with all that is in it; --depth says how many levels.",
  "node.grep": "Finds layers by what is stored of them: --pattern is a regular expression.",
  "node.capture":
    "Pictures of a scene at --frames, on one sheet unless --combine=false. --save names the file.",
  "node.render":
    'Writes a scene as a film to --output, whose ending names the format. --config changes the usual settings: {"video": {"resolution": 720, "fps": 25, "bitrate": 4000000}, "audio": {"enabled": false}}',
  "node.insert":
    "Puts what a small program makes into a scene or group. --code names its file; cli/examples/title.jsx is one.",
  "node.patch":
    'Changes properties as those programs name them: --patches \'[{"id": 3, "x": 80, "opacity": 0.5}]\'',
  "node.delete": "Deletes scenes, layers or parts of them.",
  "node.duplicate": "Copies scenes or layers and selects the copies.",
  "selection.list": "What is selected.",
  "selection.set": "Selects these and nothing else.",
  "selection.focus": "Moves the view to what is selected.",
};
