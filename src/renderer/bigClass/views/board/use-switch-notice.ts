/*
 * Compares the file on the board with the last one seen whenever a page is shown, and gives notice
 * when it changes at the hands of another person than before. Incoming and own sync data share the
 * last switcher and the last file. One's own switch sets the switcher first, so nothing is told
 * before it, and a notice passes the role on. Own sync data is also counted for a usage report.
 */
import { onScopeDispose } from 'vue';
import { usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { isTeacherMember } from '@classroom/store/members';
import { followBoard } from '@foundation/board';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { actionsOf, BoardActions } from './board-actions';
import type { PageList } from './pages/use-page-list';

const USE_REPORT_MS = 30_000;

/** Tells who took another file where one's own was shown, and counts how much the board is used. */
export function useSwitchNotice(list: PageList): void {
  const { services } = useClassroom();
  let lastSwitcher = '';
  let lastFile = '';

  function tell(operator: string, toBoardId = ''): void {
    const member = useUsersModule().getUserList[operator];
    const who =
      member && isTeacherMember(member) ? t('tutor') : `${t('ta')} ${member?.user_name ?? ''}`.trim();
    // An id such as "1#c" names courseware, and so does a missing one, which arrives here as "".
    const isWhiteboard = toBoardId.includes('DEFAULT');
    toast.info(`${who} ${t(isWhiteboard ? 'c_changeWhiteBoard' : 'c_changeCW')}`);
  }

  let uses = 0;
  let reporting: ReturnType<typeof setTimeout> | undefined;
  // Each use puts the report off by another 30 s: uses at 0, 10 and 20 s go out as one report of 3
  // at 50 s.
  function countUse(): void {
    uses += 1;
    clearTimeout(reporting);
    reporting = setTimeout(() => {
      services.sensorsLogService.sentLog('use_whiteboard', { cmm2: uses });
      uses = 0;
    }, USE_REPORT_MS);
  }
  onScopeDispose(() => clearTimeout(reporting));

  followBoard(services, (service) => [
    service.on('boardSyncDataUpdated', (value) => {
      const { operator = '' } = value ?? {};
      const switched = actionsOf(value).find(({ action }) => action === BoardActions.SHOWN);
      if (!switched) return;
      if (operator !== lastSwitcher && list.fileId !== lastFile && lastSwitcher && lastFile) {
        tell(operator, switched.toBoardId);
        lastSwitcher = operator;
      }
      // Kept up to date even without a notice, so turning pages within one file never looks like a
      // change of file.
      lastFile = list.fileId;
    }),
    service.on('sendBoardSyncData', (value) => {
      if (actionsOf(value).some(({ action }) => action === BoardActions.SHOWN)) {
        if (list.fileId !== lastFile) lastSwitcher = usePersonalInfoModule().getSelfUserId;
        lastFile = list.fileId;
      }
      countUse();
    }),
  ]);
}
