import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startLocalCloud } from '../../platform/local-cloud/server';
import type { MemberAccount } from './im-member';
import { startTencentIm } from './tencent-im-server';

/** A cloud that carries messages, played on this machine. */
export interface ImCloud {
  account(userId: string): MemberAccount;
  /** The user's connection breaks and cannot be made for so long. */
  drop(userId: string, seconds: number): unknown;
  close(): Promise<void>;
}

const APP = '1400100001';

export const IM_CLOUDS: Record<NonNullable<MemberAccount['cloud']>, () => Promise<ImCloud>> = {
  async platform() {
    const folder = await mkdtemp(join(tmpdir(), 'im-'));
    const { origin, services, close } = await startLocalCloud({
      port: 0,
      dataFolder: folder,
      testMode: true,
    });
    return {
      account: (userId) => ({
        ...{ server: origin, appId: APP, userId },
        userSig: services.signatures.sign(APP, userId),
      }),
      drop: (userId, seconds) =>
        fetch(`${origin}/local/test/im`, {
          method: 'POST',
          body: JSON.stringify({ do: 'drop', userId, seconds }),
        }),
      async close() {
        await close();
        await rm(folder, { recursive: true });
      },
    };
  },
  async tencent() {
    const { origin, drop, close } = await startTencentIm();
    let appId = 0;
    return {
      account: (userId) => ({
        ...{ cloud: 'tencent', server: origin, userId, userSig: 'signature' },
        // This process has one connection for each app id, and the stand-in ignores them.
        appId: String(++appId),
      }),
      drop,
      close,
    };
  },
};
