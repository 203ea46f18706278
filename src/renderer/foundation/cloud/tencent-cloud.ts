import type { AvHost } from '@platform/av-engine';
import type { Cloud } from './contract';
import { nameOfPage } from './name-of-page';
import { platformCloud } from './platform-cloud';

/** A group there drops messages beyond about 40 a second. */
const STROKE_MS = 100;

/**
 * Rooms and files at Tencent Cloud, files of lives that name the second provider at Aliyun. The platform's
 * own server keeps whiteboards and videos.
 */
export const tencentCloud = (server: string, host: AvHost): Cloud => ({
  ...platformCloud(server, host),
  loadForClass: () => Promise.all([import('@platform/im/tencent'), import('@platform/whiteboard')]),
  async createImClient(options) {
    const { createTencentImClient } = await import('@platform/im/tencent');
    return createTencentImClient(options);
  },
  async createAvPlatform() {
    const { createTencentAvPlatform } = await import('@platform/av-engine/tencent');
    return createTencentAvPlatform({ host });
  },
  async createBoard(settings) {
    const { TEduBoard } = await import('@platform/whiteboard');
    return new TEduBoard({ ...settings, nameOfPage, server, strokeInterval: STROKE_MS });
  },
  async createStorage(options) {
    const { TencentStorage } = await import('@platform/storage/tencent');
    return new TencentStorage(options);
  },
  async createSecondStorage(options) {
    const { AliyunStorage } = await import('@platform/storage/aliyun');
    return new AliyunStorage(options);
  },
});
