import { isStudentId } from '@common/member-ids';
import { bigClassIpc } from '@classroom/bridge';
import type { LessonDataService } from '@classroom/lesson';
import { useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { BoardRecord } from '@foundation/board';
import { bigClassKpiReport } from '@foundation/reports';
import type { GroupService } from '../group/group-service';
import type { MemberLookUps } from '../messages/member-look-ups';
import { mayDraw } from '../messages/message-rights';
import type { BoardService } from './board-service';

/** The board works on its records asynchronously and is done with one after this time. */
const BOARD_SETTLING_MS = 50;
/** Board action: somebody has moved to another place in a video. */
const SEEK_VIDEO = 701;

interface Services {
  quorvoTim: GroupService;
  lesson: LessonDataService;
  readonly quorvoBoard: BoardService | undefined;
}

/** What is drawn here goes to the other members. */
export function sendBoardRecords(board: BoardService, quorvoTim: GroupService): void {
  board.on('boardDataUpdated', (record) => {
    quorvoTim.sendBoardInfo(record).catch((error) => bigClassIpc.consoleLog(error, 'error'));
    setTimeout(() => board.emit('sendBoardSyncData', record.value), BOARD_SETTLING_MS);
  });
}

/** What others draw goes to the board that is there at the time, if they may draw. */
export function receiveBoardRecords(services: Services, lookUps: MemberLookUps): void {
  services.quorvoTim.on('boardSyncDataReceived', async (record) => {
    if (!isAllowed(record)) {
      // The members' list may be older than his right.
      await (lookUps.now(record.value?.operator ?? '') ?? lookUps.soon());
      if (!isAllowed(record)) return;
    }
    services.quorvoBoard?.board.addSyncData(record);
    const { value } = record;
    if (!services.lesson.getBoardSyncStatus(value?.boardId ?? '')) return;
    setTimeout(() => services.quorvoBoard?.emit('boardSyncDataUpdated', value), BOARD_SETTLING_MS);
  });
}

/** Students with the right to it draw; what else a record of theirs would do to the board is left undone. */
function isAllowed(record: BoardRecord): boolean {
  const { actions = [], operator } = record.value ?? {};
  if (!operator || !isStudentId(operator)) return true;
  if (actions[0]?.action === SEEK_VIDEO) {
    const report_content = JSON.stringify(record);
    bigClassKpiReport({ api_msg: '收到远端学员更新视频的信息', report_content }, { kpi_key: 'videoSeek' });
  }
  // A record that is refused here in error comes again with the board's history.
  return mayDraw(record, findMember(useUsersModule().users, operator));
}
