import { runProgram } from './build.mjs';

/** `node scripts/program.mjs NAME …`: a built program for another script, which it does not outlive. */

const [name] = process.argv.splice(2, 1);
await runProgram(name);
