/*
 * After `prepare`, runs the static checks side by side, then Vitest, and adds up both results. A
 * failed check or test doesn't stop the later steps; it only raises the failure count. `main`
 * turns the returned 0 or 1 into the exit code.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepare } from './build.mjs';
import { main, root, run } from './tools.mjs';

/** `npm test`: types, lint, formatting, unit tests, tests in the real client; one closing line counts them. */

const CHECKS = {
  types: ['vue-tsc/bin/vue-tsc.js', '--noEmit'],
  lint: ['eslint/bin/eslint.js', '.'],
  formatting: ['prettier/bin/prettier.cjs', '--check', '--log-level=warn', '.'],
};

/**
 * Starts the tool's script with this same Node, so neither a shell nor PATH matters; resolves to
 * its exit code.
 */
function runTool([tool, ...args]) {
  return run(process.execPath, [join(root, 'node_modules', tool), ...args]);
}

async function runCheck([name, command]) {
  const isPassed = (await runTool(command)) === 0;
  console.log(`${isPassed ? '✓' : '✗'} ${name}`);
  return isPassed;
}

async function runTests(filter) {
  const folder = mkdtempSync(join(tmpdir(), 'test-'));
  const report = join(folder, 'report.json');
  try {
    const status = await runTool([
      'vitest/vitest.mjs',
      'run',
      '--reporter=default',
      '--reporter=json',
      `--outputFile.json=${report}`,
      ...filter,
    ]);
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
    // A file that cannot even load, or an error outside any test, fails the run without a failed test.
    return { passed: numPassedTests, failed: Math.max(numFailedTests, status === 0 ? 0 : 1) };
  } catch (error) {
    console.error(`The test runner left no report: ${error.message}`);
    // Without a readable report nothing can be counted, so one failure stands for the whole run
    // and keeps the exit code at 1.
    return { passed: 0, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

await main(async () => {
  await prepare();
  const checks = await Promise.all(Object.entries(CHECKS).map(runCheck));
  // Arguments narrow only the Vitest run; the checks still cover everything.
  const tests = await runTests(process.argv.slice(2));
  // Each check counts like one test: lint failing beside 40 passing tests gives "42 passed, 1
  // failed".
  const passed = tests.passed + checks.filter((isPassed) => isPassed).length;
  const failed = tests.failed + checks.filter((isPassed) => !isPassed).length;
  console.log(`\n${passed} passed, ${failed} failed`);
  return failed === 0 ? 0 : 1;
});
