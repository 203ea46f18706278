import { parentPort, workerData } from 'node:worker_threads';
import { demoAccountsText } from '@platform/local-cloud/demo-accounts';
import { startLocalCloud, type LocalCloudOptions } from '@platform/local-cloud/server';

/**
 * Worker thread of the built-in platform: posts one message when the server listens, and ends at any message.
 */

// One failed request must not end the platform in the middle of a class.
process.on('uncaughtException', (error) => console.error(`platform: ${error.stack}`));

const cloud = await startLocalCloud(workerData as LocalCloudOptions).catch((error: Error) => {
  parentPort!.postMessage({ error: error.message });
  parentPort!.close();
});
if (cloud) {
  parentPort!.postMessage({ origin: cloud.origin, accounts: demoAccountsText() });
  parentPort!.once('message', () => void cloud.close().finally(() => process.exit()));
}
