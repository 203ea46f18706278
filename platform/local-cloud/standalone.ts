/*
 * Runs the platform as a program of its own: reads the arguments, starts the server, prints the
 * demo accounts and the address, and closes the server on a signal. Errors in the arguments and at
 * the start end in the same catch.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { demoAccountsText } from './demo-accounts';
import { startLocalCloud } from './server';

/** `npm run platform -- --port=PORT [--data-dir=DIR] [--test [--demo-data]]` */

function readArguments() {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '0' },
      'data-dir': { type: 'string', default: join(homedir(), '.velmora-platform') },
      test: { type: 'boolean', default: false },
      'demo-data': { type: 'boolean', default: false },
    },
  });
  const port = Number(values.port);
  // The text is tested as well, since Number would also take "", "0x50" and "1e3".
  if (!/^\d+$/.test(values.port) || port > 65535) throw new Error(`--port=${values.port} is no port`);
  // Resolved beside the running module, so the working directory does not matter.
  const built = (name: string) => fileURLToPath(new URL(name, import.meta.url));
  return {
    port,
    dataFolder: values['data-dir'],
    testMode: values.test,
    demoData: values['demo-data'] || !values.test,
    documentReader: built('document-reader.js'),
    viewerPage: built('viewer'),
  };
}

try {
  const cloud = await startLocalCloud(readArguments());
  console.log(demoAccountsText());
  console.log(`Platform: ${cloud.origin}`);
  console.log('Ready');

  let ending = false;
  const end = () => {
    if (ending) return;
    // A second signal during the closing must not close the server twice.
    ending = true;
    void cloud.close().then(() => process.exit(0));
  };
  process.on('SIGINT', end);
  process.on('SIGTERM', end);
} catch (error) {
  const inUse = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  console.error(inUse ? 'This port is in use; choose another with --port=PORT' : String(error));
  // Only sets the code, so that the message can still be written out before the process ends.
  process.exitCode = 1;
}
