/*
 * Keeps track of the two permissions and drives the plugin's installation. A check runs at once
 * and again whenever the lesson's state changes, until the class is over. `install` only starts
 * the work; the result comes back as a `macAudio` event, which may lead to another attempt. The
 * window and the reminder take turns: closing the one shows the other.
 */
import { computed, onScopeDispose, ref, watch } from 'vue';
import { SCREEN_SETTINGS } from '@classroom/constants';
import { useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../page';

/** Permissions of macOS for recording a class: the screen, and the computer's own sound. */
export function useRecordAuth() {
  const { services, ipc } = useClassroom();
  const { courseManage, user } = services;
  const root = useRootStore();
  // Both begin as granted, so nothing counts as missing before the first check, and a lack found
  // there opens the window.
  const hasPlugin = ref(true);
  const hasScreenAccess = ref(true);
  const isInstalling = ref(false);
  const isMissing = computed(() => !hasPlugin.value || !hasScreenAccess.value);
  const isOpen = ref(false);
  const isReminding = ref(false);

  async function checkRecordAuth(): Promise<void> {
    if (!user.isTeacherRole()) return;
    // Has to be read before the two refs change. From nothing missing to something missing opens
    // the window; a lack that was already known leaves it as it is.
    const wasMissing = isMissing.value;
    hasScreenAccess.value = !ipc.askScreenAccess();
    hasPlugin.value = !(await courseManage.needToInstallShareRecordPlugin());
    // Opened only when something is newly missing: after closing it the user still has the reminder.
    if (isMissing.value && !wasMissing) isOpen.value = true;
  }

  function install(): void {
    // A second press while an installation runs does nothing.
    if (hasPlugin.value || isInstalling.value) return;
    isInstalling.value = true;
    courseManage.installShareRecordPlugin();
  }

  async function followInstallation(type: string): Promise<void> {
    // Cleared first, whatever the result: `install` returns at once while this is set, so trying
    // again below would have no effect.
    isInstalling.value = false;
    if (type === 'installMacAudioSuccess') {
      hasPlugin.value = true;
      toast.success(t('c_installMacAudioSuccess'));
    } else if (type === 'openMacAudioFail' || type === 'installMacAudioFail') {
      const again = await isConfirmed({
        title: t('c_installMacAudioFail'),
        confirmText: t('c_installMacAudioFail_confirm'),
        cancelText: t('c_installMacAudioFail_cancel'),
        buttonRightDown: true,
        isShadowClose: false,
        width: 480,
      });
      // Whoever declines keeps the reminder, from which `open` leads back to the window.
      if (again) install();
      else isReminding.value = true;
    }
  }

  watch(
    () => root.lessonState,
    () => {
      if (!root.afterClass) void checkRecordAuth();
    },
    { immediate: true },
  );
  onScopeDispose(ipc.registerIpcEvent('macAudio', ({ type }) => void followInstallation(type)));

  return {
    hasPlugin,
    hasScreenAccess,
    isOpen,
    isReminding,
    isMissing,
    install,
    openSettings: () => ipc.openExternal(SCREEN_SETTINGS),
    open() {
      isReminding.value = false;
      isOpen.value = true;
    },
    close() {
      isOpen.value = false;
      isReminding.value = true;
    },
  };
}
