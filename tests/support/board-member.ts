import { TEduBoard, type BoardEventName, type BoardSettings } from '../../platform/whiteboard';
import { enterGroups } from './im-member';

/** Runs in a page: one member with a board whose records travel as messages of the room, as in the client. */

const EXTENSION = 'board-test';
const WATCHED: BoardEventName[] = [
  'TEB_INIT',
  'TEB_HISTROYDATA_SYNCCOMPLETED',
  'TEB_REFRESH',
  'TEB_ERROR',
  'TEB_WARNING',
  'TEB_GOTOBOARD',
  'TEB_GOTOSTEP',
  'TEB_SWITCHFILE',
  'TEB_ADDFILE',
  'TEB_DELETEFILE',
  'TEB_ADDTRANSCODEFILE',
  'TEB_ADDBOARD',
  'TEB_DELETEBOARD',
  'TEB_ADDELEMENT',
  'TEB_FILEUPLOADPROGRESS',
  'TEB_VIDEO_STATUS_CHANGED',
  'TEB_AUDIO_STATUS_CHANGED',
  'TEB_H5PPT_STATUS_CHANGED',
  'TEB_IMAGE_STATUS_CHANGED',
  'TEB_TRANSCODEPROGRESS',
];

export interface BoardMember {
  board: TEduBoard;
  /** Names and values of all events since the last look. */
  events: [BoardEventName, ...unknown[]][];
  /** Records handed out, as text. */
  records: string[];
  /** Milliseconds from the constructor until the history stood on the screen. */
  joining: number;
  snapshot(): Promise<string>;
}

/** Without `isOnline` the member hears the others through the history alone. */
export async function enterBoard(settings: BoardSettings, isOnline: boolean): Promise<BoardMember> {
  const { server, classId, sdkAppId, userId, userSig } = settings;
  const account = { server, appId: String(sdkAppId), userId, userSig };
  const room = isOnline ? await enterGroups(account, classId) : undefined;

  const start = performance.now();
  const board = new TEduBoard(settings);
  const member: BoardMember = {
    board,
    events: [],
    records: [],
    joining: 0,
    snapshot: () =>
      new Promise((resolve) => {
        const take = ({ image }: { image: string }) => {
          board.off('TEB_SNAPSHOT', take);
          resolve(image);
        };
        board.on('TEB_SNAPSHOT', take);
        board.snapshot();
      }),
  };
  for (const name of WATCHED) board.on(name, (...values: unknown[]) => member.events.push([name, ...values]));
  board.on('TEB_SYNCDATA', (record) => {
    const data = JSON.stringify(record);
    member.records.push(data);
    const payload = { data, description: '', extension: EXTENSION };
    const message = { to: classId, conversationType: 'CONV_GROUP' as const, payload };
    void room?.client.sendMessage(room.client.createCustomMessage(message));
  });
  room?.client.on('MESSAGE_RECEIVED', ({ data }) => {
    for (const message of data) {
      if (message.type === 'TIMCustomElem' && message.payload.extension === EXTENSION) {
        board.addSyncData(JSON.parse(message.payload.data));
      }
    }
  });
  await new Promise<void>((ready) => board.on('TEB_HISTROYDATA_SYNCCOMPLETED', ready));
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
  member.joining = performance.now() - start;
  return member;
}
