import type { AvHost } from '@platform/av-engine';
import type { BridgeBase } from '../bridge';

export type AvHostBridge = Pick<BridgeBase, 'consoleLog' | 'getStaticFilePath' | 'request' | 'ask'>;

const ABSOLUTE = /^([a-z][a-z\d+.-]*:|[\\/])/i;
/** Pages name the program's own pictures as if seen from their folder. */
const ABOVE = /^(\.\.[\\/])+/;

/** The desktop client's functions for the audio/video engine; the same for all rooms. */
export const createAvHost = (ipc: AvHostBridge): AvHost => ({
  captureSources: () => ipc.request('captureSources'),
  systemInfo: () => ipc.ask('systemInfo'),
  fileUrl: (path) =>
    window.shell.fileUrl(
      ABSOLUTE.test(path) ? path : ipc.getStaticFilePath(path.replace(ABOVE, ''), 'platformStatic'),
    ),
  log: (line) => ipc.consoleLog(line, 'info'),
});
