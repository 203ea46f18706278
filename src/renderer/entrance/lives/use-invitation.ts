import { onScopeDispose, ref } from 'vue';
import { privateKeyOf } from '@common/invitation';
import type { LiveRecord } from '@common/records';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Stands in every invitation that was written to be copied. */
const INVITATION_MARK = 'quorvo-ilc';
const LOCK_MS = 1000;

/** Unreadable while another program has the focus. */
const readClipboard = () => navigator.clipboard.readText().catch(() => '');

/** Brings the user into the live of an invitation: a link that was opened, now or before the login, or a copied text. */
export function useInvitation(enterLiving: (live: LiveRecord) => Promise<void>) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const inviteLoading = ref(false);
  /** One invitation at a time; another one meanwhile is dropped. */
  let jumpLock = false;

  async function findLive(key: string): Promise<LiveRecord> {
    const {
      nickname = '',
      openid = '',
      wx_avatar = '',
      loginType = '',
    } = LocalStore.getData('nickname', 'openid', 'wx_avatar', 'loginType');
    const phone = store.userInfo.phone_number ?? '';
    return services.lesson.getImmediatelyLive(key, nickname, openid, phone, loginType, wx_avatar);
  }

  async function enterImmediatly(request?: { result: { privateKey: string } }): Promise<void> {
    const text = await readClipboard();
    const stored = LocalStore.getSingleData('privateKey');
    const isCopied = !stored && !request && text.includes(INVITATION_MARK);
    if (!stored && !request && !isCopied) return;
    LocalStore.clearData('privateKey');
    if (jumpLock) return ipc.consoleLog('[jump lock ]', 'info');

    jumpLock = true;
    inviteLoading.value = true;
    try {
      const key = stored || (isCopied ? privateKeyOf(text) : request?.result.privateKey);
      if (!key) throw new Error('The invitation has no key');
      // A text without a key stays: it may be the user's own.
      if (isCopied) await navigator.clipboard.writeText('');
      LocalStore.setData({ showBecomeTeacher: true });
      const live = await findLive(key);
      inviteLoading.value = false;
      await enterLiving(live);
    } catch (error) {
      ipc.consoleLog(error);
      LocalStore.clearData('showBecomeTeacher');
      toast.error(t('l_enterRoomFail'));
    }
    inviteLoading.value = false;
    setTimeout(() => (jumpLock = false), LOCK_MS);
  }

  onScopeDispose(ipc.registerIpcEvent('becomeTeacherEnterLive', enterImmediatly));
  return { inviteLoading, enterImmediatly };
}
