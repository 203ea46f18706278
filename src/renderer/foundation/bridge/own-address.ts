import { isOwnFile } from '@common/environment';
import { BridgeBase } from './bridge-base';

const ipc = new BridgeBase();

/** Whether a file may load by itself, whoever has sent its address. */
export const isOwnAddress = (address: string): boolean =>
  isOwnFile(ipc.getLocalConfig('cloud', 'environment', 'platform'), address);
