import { parentPort, workerData } from 'node:worker_threads';
import { demoAccountsText } from '@platform/local-cloud/demo-accounts';
import { startLocalCloud, type LocalCloudOptions } from '@platform/local-cloud/server';
import type { PlatformNews } from './own-platform';

/** Worker thread of the built-in platform: posts how far its start is, and ends at any message. */

// One failed request must not end the platform in the middle of a class.
process.on('uncaughtException', (error) => console.error(`platform: ${error.stack}`));

const tell = (news: PlatformNews) => parentPort!.postMessage(news);

const cloud = await startLocalCloud({
  ...(workerData as LocalCloudOptions),
  onListening: (origin) => tell({ origin }),
}).catch((error: Error) => {
  tell({ error: error.message });
  parentPort!.close();
});
if (cloud) {
  tell({ accounts: demoAccountsText() });
  parentPort!.once('message', () => void cloud.close().finally(() => process.exit()));
}
