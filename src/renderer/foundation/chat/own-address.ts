import { isOwnFile } from '@common/environment';
import { BridgeBase } from '../bridge';

const ipc = new BridgeBase();

/** Whether a message's file may load by itself, whoever has sent it. */
export const isOwnAddress = (address: string): boolean =>
  isOwnFile(ipc.getLocalConfig('cloud', 'environment', 'platform'), address);
