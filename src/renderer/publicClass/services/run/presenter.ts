import { LessonStates } from '@foundation/constants';
import { InStep, untilAccepted } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import { isOwn, useMulTeachersModule, useRoomModule } from '../../store';
import { liveCommands, shopCommands } from '../api';
import type { AvService, ImService } from '../contract';

interface PresenterEvents {
  /** Viewers get this teacher. `isNews`: until now they got somebody else, or nothing. */
  onAir: [userId: string, isNews: boolean];
  /** Viewers get nothing. */
  offAir: [];
}

interface Neighbours {
  quorvoTim: Pick<ImService, 'on'>;
  quorvoTrtc: Pick<AvService, 'on'>;
}

/**
 * Whose stream the viewers get. The server says so when a stream begins. Its record names whoever has last told it
 * that he presents, which may be late: it counts for what was said while this client couldn't hear it.
 */
export class Presenter extends TinyEventEmitter<PresenterEvents> {
  private hasMissed = true;
  /** The record knows of this teacher, should he present. */
  private isRecorded = true;
  /** Counts messages about the presenter: an answer to an earlier request is older than they are. */
  private news = 0;
  private readonly record = new InStep(() => this.read());

  constructor(services: Neighbours) {
    super();
    const { quorvoTim, quorvoTrtc } = services;
    quorvoTim.on('startLive', ({ from_user_id }) => {
      useRoomModule().hasStartLive = true;
      this.forget();
      this.show(from_user_id, this.nameOf(from_user_id));
    });
    quorvoTim.on('txIm-enter-room', () => void this.readAnew());
    // The server's record decides: a teacher's client may tell of a step before the server has taken it.
    for (const kind of ['startLive', 'pauseStreaming', 'pauseLive', 'endLive'] as const) {
      quorvoTim.on(kind, () => void this.record.update());
    }
    // The server may have given up this client's stream during the break.
    quorvoTrtc.on('onConnectionRecovery', () => void this.record.update());
  }

  /** Resolves when viewers get this teacher from now on. */
  untilOwn(): Promise<void> {
    return new Promise((resolve) => {
      const end = this.on('onAir', (userId) => {
        if (!isOwn(userId)) return;
        end();
        resolve();
      });
    });
  }

  /** Makes answers to earlier requests out of date. */
  forget(): void {
    this.news += 1;
  }

  /** Asks the server who presents: its messages don't tell. */
  readAnew(): Promise<void> {
    this.hasMissed = true;
    return this.record.update();
  }

  /** Tells the record that this teacher presents. */
  async tell(isPresenting: () => boolean): Promise<void> {
    this.isRecorded = false;
    const tell = async () => {
      if (isPresenting()) await shopCommands.changeLecture();
    };
    await untilAccepted(tell).catch(publicClassIpc.logFailure);
    this.isRecorded = true;
    if (this.hasMissed) void this.record.update();
  }

  private async read(): Promise<void> {
    const { news } = this;
    const { push_state, main_user_id, main_teacher, alive_state_num } =
      await liveCommands.getRoundTableData();
    if (news !== this.news) return void this.record.update();
    const room = useRoomModule();
    room.roomEnd = alive_state_num === LessonStates.AFTER_CLASS;
    Object.assign(room.roomInfo, { push_state, alive_state_num });
    if (push_state !== 1) {
      this.hasMissed = false;
      room.goOffAir();
      this.emit('offAir');
      return;
    }
    if (this.hasMissed) {
      if (!this.isRecorded) return;
      if (!main_user_id) throw new Error('The presenter has not told the server yet');
      this.hasMissed = false;
    } else if (main_user_id !== room.roomInfo.main_user_id) return;
    this.show(main_user_id, main_teacher);
  }

  private show(main_user_id: string, main_teacher: string): void {
    const room = useRoomModule();
    const isNews = !room.isStreaming || room.roomInfo.main_user_id !== main_user_id;
    room.isStreaming = true;
    Object.assign(room.roomInfo, { push_state: 1, main_user_id, main_teacher });
    this.emit('onAir', main_user_id, isNews);
  }

  private nameOf(userId: string): string {
    const { roomInfo } = useRoomModule();
    if (isOwn(userId)) return roomInfo.wx_nickname ?? '';
    const listed = useMulTeachersModule().getOnlineUsers.find(({ user_id }) => user_id === userId);
    return listed?.user_name ?? (roomInfo.main_user_id === userId ? (roomInfo.main_teacher ?? '') : '');
  }
}
