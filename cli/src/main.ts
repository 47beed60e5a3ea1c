/*
 * Runs one command from the shell: reads the words, asks the open page, saves pictures if wanted
 * and prints what is left. A failure on the way ends as a message on stderr and exit code 1.
 */
import { printedAnswer } from "./answer";
import { readCommand } from "./arguments";
import { askPage } from "./link";
import { savePictures } from "./pictures";
import { readProgram } from "./program";

const USAGE = `Usage: velk start                            opens Velk for development
       velk PROCEDURE [--name value …] [JSON]  e.g. velk asset.add --paths *.mp4
       velk help [PROCEDURE]                 lists the procedures, or tells what one takes
--save NAME.png writes the pictures of an answer to files, --get NAME prints one value of it.`;

async function run(): Promise<void> {
  const words = process.argv.slice(2);
  if (/^--?h(elp)?$/.test(words[0] ?? "")) {
    console.log(USAGE);
    return;
  }
  const command = readCommand(words, process.cwd());
  if (!command.path) throw new Error(USAGE);
  const { path, input } = command;
  // A code that names a script file is replaced by the file's text, so the page needn't read this
  // disk.
  if (typeof input.code === "string") input.code = await readProgram(input.code, process.cwd());
  const answer = await askPage({ path, input });
  if (path === "project.open" && answer === null) throw new Error(`There is no project ${input.id}.`);
  const told = printedAnswer(command.save ? savePictures(answer, command.save) : answer, command.get);
  if (told !== null) console.log(told);
}

// Setting the code instead of exiting lets pending output be written.
run().catch((error: Error) => {
  console.error(error.message);
  process.exitCode = 1;
});
