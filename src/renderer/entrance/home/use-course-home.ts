import { computed, nextTick, onScopeDispose, ref, useTemplateRef, watch } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { isConfirmed, toast, useLoad } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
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
  const isGuideSeen = ref(LocalStore.getSingleData('noviceStatus') === false);
  const isTeacher = computed(() => Boolean(store.userInfo.is_teacher));
  const isBindPhone = computed(() => Boolean(store.userInfo.is_bind_phone));
  watch(isBindPhone, (bound) => LocalStore.setData({ user_is_bindPhone: bound }), { immediate: true });

  const { failure, load: handleFirstActiveSiderIndex } = useLoad(
    () => chooseFirstTab(services.lesson),
    (first) => {
      // The user may have chosen a tab during the request.
      if (sidebarIndex.value === NO_TAB) sidebarIndex.value = first;
    },
  );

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
      void checkHasNewLessonBig();
      liveList.value?.refresh();
    } else if (sidebarIndex.value === Tabs.CLASS) {
      void checkHasNewLessonPub();
      bigClassList.value?.refresh();
    } else fileDish.value?.reloadFileList();
  }

  /** A class ends while this window is hidden, which can take longer than a notice stays. */
  let hasNewRole = false;

  function tellOfNewRole(): void {
    hasNewRole = false;
    toast.warning(t('c_roleHasChange'));
  }

  function onReload(): void {
    if (hasNewRole) tellOfNewRole();
    if (LocalStore.getSingleData('updateEvent')) {
      // Reset the flag, so that the view opens only once.
      LocalStore.setData({ updateEvent: false });
      store.changeisShowUpdateWindow(true);
    }
    refresh();
  }

  function kickedOutTip(): void {
    void isConfirmed({
      title: t('c_loggedOtherDeviceTip'),
      confirmText: t('okay2'),
      cancelText: '',
      isShadowClose: false,
    });
  }

  function updatedAssistantTip(): void {
    hasNewRole = true;
    if (!ipc.getWindowInfo('entrance', 'isVisible')) return;
    tellOfNewRole();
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

  return {
    sidebarIndex,
    isTeacher,
    isBindPhone,
    /** The lists' requests need the user's data. */
    hasUser: computed(() => store.userInfo.unionid !== undefined),
    /** Why no tab could be chosen. */
    failure,
    noviceStatus: computed(() => isTeacher.value && !isGuideSeen.value),
    handleFirstActiveSiderIndex,
    handleSidebarChange,
    refresh,
    enterFileDish: () => (sidebarIndex.value = Tabs.DRIVE),
    closeNovice,
  };
}
