import { computed, nextTick, onScopeDispose, ref, useTemplateRef, watch } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { confirm, toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { useRecovery } from '../use-recovery';
import { chooseFirstTab } from './first-tab';
import {
  rememberTab,
  Tabs,
  type BigClassListHandle,
  type FileDishHandle,
  type LiveListHandle,
  type Tab,
} from './tabs';
import { useNewLesson } from './use-new-lesson';

const NO_TAB = -1;

/** Which tab is open, who the user is, and what other windows tell the course home. */
export function useCourseHome() {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const { checkHasNewLessonBig, checkHasNewLessonPub } = useNewLesson();

  const liveList = useTemplateRef<LiveListHandle>('liveList');
  const bigClassList = useTemplateRef<BigClassListHandle>('bigClassList');
  const fileDish = useTemplateRef<FileDishHandle>('fileDish');

  const sidebarIndex = ref<Tab | typeof NO_TAB>(NO_TAB);
  const isTeacher = ref(false);
  const isBindPhone = ref(false);
  /** The request for the first tab got no answer. */
  const hasFailed = ref(false);
  const isGuideSeen = ref(LocalStore.getSingleData('noviceStatus') === false);

  function refreshUserInfo(teacher: boolean, bound: boolean): void {
    isTeacher.value = teacher;
    isBindPhone.value = bound;
  }
  watch(
    () => store.userInfo,
    ({ is_teacher, is_bind_phone }) => refreshUserInfo(Boolean(is_teacher), Boolean(is_bind_phone)),
    { immediate: true },
  );
  watch(isBindPhone, (bound) => LocalStore.setData({ user_is_bindPhone: bound }), { immediate: true });

  async function handleFirstActiveSiderIndex(): Promise<void> {
    try {
      const first = await chooseFirstTab(services.lesson);
      hasFailed.value = false;
      if (sidebarIndex.value === NO_TAB) sidebarIndex.value = first;
    } catch (error) {
      ipc.consoleLog(error);
      hasFailed.value = true;
    }
  }

  async function handleSidebarChange(tab: Tab): Promise<void> {
    sidebarIndex.value = tab;
    rememberTab(tab);
    await nextTick();
    if (tab === Tabs.LIVE) liveList.value?.handleSidebarChange();
    else bigClassList.value?.refresh();
  }

  /** Loads the open tab again and looks for news on the other one. */
  function refresh(): void {
    if (sidebarIndex.value === Tabs.LIVE) {
      void checkHasNewLessonBig(store.unionId);
      liveList.value?.refresh();
    } else if (sidebarIndex.value === Tabs.CLASS) {
      void checkHasNewLessonPub(store.unionId);
      bigClassList.value?.refresh();
    } else fileDish.value?.reloadFileList();
  }

  function onReload(): void {
    if (LocalStore.getSingleData('updateEvent')) {
      // One wish for an update opens its view once.
      LocalStore.setData({ updateEvent: false });
      store.changeisShowUpdateWindow(true);
    }
    refresh();
  }

  function kickedOutTip(): void {
    const question = { title: t('c_loggedOtherDeviceTip'), confirmText: t('okay2'), cancelText: '' };
    confirm({ ...question, isShadowClose: false }).catch(() => {});
  }

  function updatedAssistantTip(): void {
    toast.warning(t('c_roleHasChange'));
    refresh();
  }

  function closeNovice(): void {
    isGuideSeen.value = true;
    LocalStore.setData({ noviceStatus: false });
  }

  onScopeDispose(ipc.registerIpcEvent('reload', onReload));
  onScopeDispose(ipc.registerIpcEvent('kickedOutTip', kickedOutTip));
  onScopeDispose(ipc.registerIpcEvent('updatedAssistantTip', updatedAssistantTip));
  void handleFirstActiveSiderIndex();
  useRecovery(() => hasFailed.value, handleFirstActiveSiderIndex);

  return {
    sidebarIndex,
    isTeacher,
    isBindPhone,
    /** The lists need to know whose they are. */
    hasUser: computed(() => store.userInfo.unionid !== undefined),
    hasFailed,
    noviceStatus: computed(() => isTeacher.value && !isGuideSeen.value),
    handleFirstActiveSiderIndex,
    refreshUserInfo,
    handleSidebarChange,
    refresh,
    enterFileDish: () => (sidebarIndex.value = Tabs.DRIVE),
    closeNovice,
    gotoBigClass: () => (sidebarIndex.value = Tabs.CLASS),
  };
}
