import { createChannelOf, type PageName } from '@common/pages';
import type { LiveRecord } from '@common/records';
import { BridgeBase } from '@foundation/bridge/bridge-base';
import { LocalStore } from '@foundation/settings';

/** The way from the live's page to the main process and to other windows. */
export class PublicClassBridge extends BridgeBase {
  /** 1: an enterprise live. */
  getShopType(): number {
    return Number(LocalStore.getRecord<LiveRecord>('publicClass')?.live_type ?? 0);
  }

  getInitData() {
    return LocalStore.getData('role', 'avatar');
  }

  createRenderes(name: PageName): void {
    this.send(createChannelOf(name));
  }

  createH5Preview(live: { appId: string; aliveId: string; token: string; source: 'camera' | 'screenshare' }) {
    this.send('public-create-h5', live);
  }

  showImgViewer(): void {
    this.send('showImgViewer');
  }

  getImgViewerId(): number | undefined {
    return this.request('registerGetImgViewerId');
  }

  hidePublicClass(): void {
    this.send('hidePublicClass');
  }

  /** Shows the window again, also when it was minimised. */
  restorePubilcClass(): void {
    this.send('restorePubilcClass');
  }

  /** "reload" opens the window again. */
  closePublicClass(type: 'close' | 'reload' = 'close'): void {
    this.send('closePublicClass', type);
  }

  /** 1: a close of the window is refused and the page is asked instead. */
  changePublicClassCloseFlag(flag: 0 | 1): void {
    LocalStore.setData({ isDisableClosePublicClass: flag });
  }
}

export const publicClassIpc = new PublicClassBridge();
