/*
 * Keeps the state of the panel in which students are chosen, and sends the orders that begin a
 * share or add students to it. The online students are narrowed by the search for display, and by
 * phone and earlier choice for ticking. Ticks are held as user ids and follow the students who can
 * still be chosen. Confirming puts them into the shared store, launches the share and, if none of
 * the chosen is being watched, gives the first ticked one the turn.
 */
import { computed, ref, watch } from 'vue';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useStatusBarModule,
  useUsersModule,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { TerminalNames } from '@foundation/constants';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { pickValues } from '@foundation/utilities/lists';
import { clearBoard } from '../../orders/clear-board';
import { useClassroom } from '../../page';
import { sendLaunch, sendOrder } from '../share-messages';
import { sharingText } from '../texts';

type Member = Readonly<MemberRecord>;

/** Phones can't share their screen with the class. */
export const isOnPhone = ({ terminal_type: terminal }: Member): boolean =>
  terminal === TerminalNames.android || terminal === TerminalNames.iphone;

/** Choosing the students whose screens are watched. */
export function useShareMembers() {
  const { services } = useClassroom();
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();

  const searchContent = ref('');
  /** Ticked since the panel was opened. */
  const checkedMembers = ref<string[]>([]);

  const students = computed<readonly Member[]>(() => members.getSortedStudentOnlineList);
  const listed = computed(() => {
    const text = searchContent.value.trim();
    // Blanks around the search text don't count, and upper and lower case differ. The search
    // affects only what is listed: selectable, and so ticking all, still covers every student.
    return text ? students.value.filter(({ user_name: name }) => name.includes(text)) : students.value;
  });
  const isAdded = ({ user_id: id }: Member) => chosen.checkedMemberIds.includes(id);
  const isFree = (member: Member) => !isOnPhone(member) && !isAdded(member);
  const selectable = computed(() => students.value.filter(isFree));

  watch(selectable, (free) => {
    // Unticks whoever goes offline or has been added. Ticks thus stay within selectable, which
    // lets isAll compare just the two lengths.
    checkedMembers.value = checkedMembers.value.filter((id) => free.some(({ user_id }) => user_id === id));
  });

  function toggle({ user_id: id }: Member, isChecked: boolean): void {
    // Removing the id first keeps it from being listed twice when a ticked student is ticked
    // again.
    checkedMembers.value = checkedMembers.value.filter((other) => other !== id);
    if (isChecked) checkedMembers.value.push(id);
  }

  const isAll = computed({
    get: () =>
      selectable.value.length > 0
        ? checkedMembers.value.length === selectable.value.length
        : students.value.some(isAdded),
    set: (all) => (checkedMembers.value = all ? selectable.value.map(({ user_id }) => user_id) : []),
  });

  const close = () => chosen.commit('setPanelState', false);

  function confirm(): void {
    const ownId = self.getSelfUserId;
    const isNew = !share.getIsMultiShare;
    // Nothing can be begun beside a single share or added to a colleague's, so the panel just
    // closes.
    if (share.getIsSingleShare || (!isNew && share.getControllerId !== ownId)) return close();
    // Keeps the list itself: once the students count as added, the watch replaces the ticks with a
    // new array, while ids is still needed for the orders.
    const ids = checkedMembers.value;
    if (ids.length === 0) {
      if (students.value.length > 0) toast.info(t('c_unSelectMember'));
      return;
    }
    // Checked before anything is committed, so the panel stays open with its ticks for another
    // try.
    if (!useStatusBarModule().getOnline) {
      toast.error(sharingText('tryLater'));
      return;
    }
    chosen.commit('setCheckedMemberIds', ids);
    close();
    if (isNew) clearBoard(services);
    // Staff are named in the launch too.
    const staff = [...members.getAssistantOnlineIdsList, ...useClassGlobalModule().getTeacherIdsList];
    sendLaunch(services, ownId, [...ids, ...staff], share.getMultiSharePerspectiveFollow);
    services.sensorsLogService.sentLog('ADM01007_open_now');
    const { getCurrentSharingUserId: prePuppetId } = share;
    // If s1 is watched and s2 is added, s1 keeps the turn and only the launch goes out.
    if (!chosen.checkedMemberIds.includes(prePuppetId)) {
      const content = { controllerId: ownId, puppetId: ids[0], prePuppetId };
      sendOrder(services, { action: 'switch', content });
    }
  }

  return {
    searchContent,
    students,
    listed,
    selectable,
    checkedMembers,
    checked: computed(() => pickValues(useUsersModule().users, checkedMembers.value) as readonly Member[]),
    isAll,
    isPartly: computed(() => checkedMembers.value.length > 0 && !isAll.value),
    isAdded,
    isFree,
    toggle,
    close,
    confirm,
  };
}
