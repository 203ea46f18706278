import { runProgram } from './build.mjs';

/** `node scripts/program.mjs NAME …`: runs a built program as a child of another script and ends with it. */

const [name] = process.argv.splice(2, 1);
await runProgram(name);
