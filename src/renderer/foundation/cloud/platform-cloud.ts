/*
 * Builds each service of a class against one server, whose address goes into whatever is created.
 * The packages are imported inside the methods, so opening the cloud loads none of them. The
 * Tencent cloud spreads this object and replaces most of its methods, so a change here can reach
 * that one too.
 */
import type { AvHost } from '@platform/av-engine';
import type { Cloud } from './contract';
import { nameOfPage } from './name-of-page';

/** The services of the platform's own server. */
export const platformCloud = (server: string, host: AvHost): Cloud => ({
  // Later imports of these two modules get the ones already loaded.
  loadForClass: () => Promise.all([import('@platform/im'), import('@platform/whiteboard')]),
  async createImClient(options) {
    const { createImClient } = await import('@platform/im');
    return createImClient({ ...options, server });
  },
  async createAvPlatform() {
    const { createLocalAvPlatform } = await import('@platform/av-engine');
    return createLocalAvPlatform({ address: server, host });
  },
  async createBoard(settings) {
    const { TEduBoard } = await import('@platform/whiteboard');
    // `server` stands after the spread, so settings can't replace it.
    return new TEduBoard({ ...settings, nameOfPage, server });
  },
  async createStorage(options) {
    const { ObjectStorage } = await import('@platform/storage');
    return new ObjectStorage({ ...options, server });
  },
  async createSecondStorage(options) {
    const { SecondProviderStorage } = await import('@platform/storage');
    return new SecondProviderStorage({ ...options, server });
  },
  async createVideoUploader() {
    const { VideoUploader } = await import('@platform/storage');
    return new VideoUploader(server);
  },
});
