import { onScopeDispose, ref } from 'vue';
import { privateKeyOf } from '@common/invitation';
import type { LiveRecord } from '@common/records';
import { patiently } from '@foundation/http';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { hasRoom } from '../open-room';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** Stands in every invitation that was written to be copied. */
const INVITATION_MARK = 'quorvo-ilc';
const LOCK_MS = 1000;
/** A room that is only reloading has reopened by then. */
const RETURN_MS = 1500;

/** An invitation that was copied; unreadable while another program has the focus. */
async function copiedInvitation(): Promise<string> {
  const text = await navigator.clipboard.readText().catch(() => '');
  return text.includes(INVITATION_MARK) ? text : '';
}

/** Brings the user into the live of an invitation: a link that was opened, now or before the login, or a copied text. */
export function useInvitation(enterLiving: (live: LiveRecord, isInvited: true) => Promise<void>) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const inviteLoading = ref(false);
  /** Lock: further invitations are ignored while one is handled. */
  let jumpLock = false;
  let returning: ReturnType<typeof setTimeout> | undefined;
  /** Aborted when the user logs out. */
  const left = new AbortController();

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
    const opened = LocalStore.getSingleData('privateKey') || request?.result.privateKey;
    const copied = opened ? '' : await copiedInvitation();
    if (!opened && !copied) return;
    LocalStore.clearData('privateKey');
    if (jumpLock) return ipc.consoleLog('[jump lock ]', 'info');

    jumpLock = true;
    inviteLoading.value = true;
    try {
      const key = opened || privateKeyOf(copied);
      if (!key) throw new Error('The invitation has no key');
      // A text without a key stays: it may be the user's own.
      if (copied) await navigator.clipboard.writeText('');
      // Links are opened when the computer has just woken, before its network has.
      const live = await patiently(() => findLive(key), left.signal);
      if (left.signal.aborted) return;
      inviteLoading.value = false;
      await enterLiving(live, true);
    } catch (error) {
      ipc.consoleLog(error);
      if (left.signal.aborted) return;
      toast.error(t('l_enterRoomFail'));
    }
    inviteLoading.value = false;
    setTimeout(() => (jumpLock = false), LOCK_MS);
  }

  /** Handles an invitation link that was opened during a class. */
  function onReturn(): void {
    clearTimeout(returning);
    returning = setTimeout(() => {
      if (LocalStore.getSingleData('privateKey') && !hasRoom(ipc)) void enterImmediatly();
    }, RETURN_MS);
  }

  onScopeDispose(ipc.registerIpcEvent('becomeTeacherEnterLive', enterImmediatly));
  onScopeDispose(ipc.registerIpcEvent('reload', onReturn));
  onScopeDispose(() => clearTimeout(returning));
  onScopeDispose(() => left.abort());
  return { inviteLoading, enterImmediatly };
}
