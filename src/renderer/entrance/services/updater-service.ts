import type { Flag } from '@common/records';
import { entranceIpc } from '@foundation/bridge';
import { LocalStore } from '@foundation/settings';
import { entranceHttp } from './entrance-http';

interface VersionAnswer {
  is_must_update: Flag;
  is_update: Flag;
  is_alert: Flag;
  is_full_update: Flag;
  version: string;
  remark: string;
  buttton_text: string;
  is_jump: Flag;
  src: string;
  update_button_state: Flag;
  /** Where the main process finds the new version. */
  url: string;
}

export interface VersionNews {
  mode: 'must' | 'optional' | 'not_update';
  /** Empty when there is nothing new. */
  version: string;
  /** Release notes, as markup. */
  remark: string;
  butttonText: string;
  isJump: Flag;
  src: string;
  updateButtonState: Flag;
  isAlert?: Flag;
  isFullUpdate?: Flag;
}

/** Knows whether there is a newer client, and has the main process fetch it. */
export class UpdaterService {
  private updaterData: Partial<VersionAnswer> = {};

  async checkVersion(): Promise<VersionNews> {
    const answer = await entranceHttp.post<VersionAnswer>('client/qv.big_class.client.check_version');
    this.updaterData = answer;
    const news = {
      version: answer.version,
      remark: answer.remark,
      butttonText: answer.buttton_text,
      isJump: answer.is_jump,
      src: answer.src,
      updateButtonState: answer.update_button_state,
    };
    if (!answer.is_must_update && !answer.is_update) return { mode: 'not_update', ...news };
    return {
      mode: answer.is_must_update ? 'must' : 'optional',
      ...news,
      isAlert: answer.is_alert,
      isFullUpdate: answer.is_full_update,
    };
  }

  checkForUpdate(): void {
    entranceIpc.checkForUpdate(this.updaterData.url ?? '');
  }

  /** Whether the announced version is newer than the one that the user was told of before. */
  compareVersionWithLocal(): boolean {
    const stored = this.formatVersionToArrar(LocalStore.getSingleData('checkedVersion'));
    const announced = this.formatVersionToArrar(this.updaterData.version);
    if (!stored.length) return announced.length > 0;
    const first = announced.findIndex((part, index) => Number(part) !== Number(stored[index] ?? 0));
    return first >= 0 && Number(announced[first]) > Number(stored[first] ?? 0);
  }

  formatVersionToArrar(version?: string): string[] {
    return version ? version.split('.') : [];
  }

  updateCheckedVersion(version: string): void {
    LocalStore.setData({ checkedVersion: version });
  }
}
