import { wait } from '@common/wait';
import { LessonStates } from '@foundation/constants';
import { isUnanswered, leaveTrace } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { useRoomModule } from '../../store';
import { liveCommands, shopCommands } from '../api';
import type { AvService, ImService } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import type { RoomService } from '../room/room-service';
import { ownName } from '../room-options';

/** Longest time that a closing window waits for the server. */
const LONGEST_CLOSE_MS = 4000;
/** For each of his last words: to the others, and to the messaging service. */
const LONGEST_GOODBYE_MS = 500;
const LONGEST_END_MS = 5000;
const STOPPED = 1;

interface Neighbours {
  room: RoomService;
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'exitRoom' | 'once'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
}

/** A leaving teacher's state. */
interface Farewell {
  /** The live stops with him. */
  isPresenting: boolean;
  /** The teacher's share, or his pages, are still shown. */
  isHolding: boolean;
  /** The live was ended for good, not paused. */
  hasEnded: boolean;
}

/** The last requests and messages of a client that leaves a live; none of them is waited for without an end. */
export class LiveLeaving {
  constructor(private readonly services: Neighbours) {}

  /** False: the server keeps the live or says nothing, and it can only be paused. */
  async endForGood(): Promise<boolean> {
    const { quorvoTim } = this.services;
    let endListening = () => {};
    // The server tells everybody, also when its answer is lost.
    const isTold = new Promise<boolean>((resolve) => {
      endListening = quorvoTim.on('liveStopped', () => resolve(true));
    });
    const hasEnded = await Promise.race([
      isTold,
      this.askForEnd(isTold),
      wait(LONGEST_END_MS).then(() => false),
    ]);
    endListening();
    return hasEnded;
  }

  private async askForEnd(isTold: Promise<boolean>): Promise<boolean> {
    try {
      const { state } = await shopCommands.manualStopAlive(
        useRoomModule().roomInfo.group_id ?? '',
        'stopAlive',
      );
      return state === STOPPED;
    } catch (error) {
      if (!isUnanswered(error)) return false;
      const record = await liveCommands.getRoundTableData().catch(leaveTrace);
      return record?.alive_state_num === LessonStates.AFTER_CLASS || isTold;
    }
  }

  async leave(farewell: Farewell): Promise<void> {
    const { quorvoTim } = this.services;
    const wasPushed = useRoomModule().streamPushing;
    if (farewell.isPresenting) useRoomModule().goOffAir();
    // Nobody is seen or heard any more once his window has gone.
    const hasExited = this.exit();
    const isDone = Promise.all([this.release(farewell), quorvoTim.allSent()]);
    await Promise.race([isDone, wait(LONGEST_CLOSE_MS)]);
    if (farewell.isPresenting) {
      await Promise.race([this.tellOthers(farewell, wasPushed), wait(LONGEST_GOODBYE_MS)]);
    }
    await Promise.race([Promise.all([quorvoTim.logout(), hasExited]), wait(LONGEST_GOODBYE_MS)]);
  }

  private exit(): Promise<void> {
    const { quorvoTrtc } = this.services;
    const hasExited = new Promise<void>((resolve) => quorvoTrtc.once('on-exit-room', () => resolve()));
    quorvoTrtc.exitRoom();
    return hasExited;
  }

  private async release({ isPresenting, isHolding }: Farewell): Promise<void> {
    const { room, quorvoErrorReport } = this.services;
    const requests: Promise<unknown>[] = [];
    if (isHolding) {
      // With the host everybody leaves the stage of a round table.
      const isForAll = useRoomModule().isRoundTable && isPresenting;
      requests.push(isForAll ? room.endPages(() => true) : room.endOwnPages());
    }
    if (isPresenting) requests.push(liveCommands.stopStreamMixin());
    requests.push(room.leaveRoom());
    await Promise.all(requests).then(
      (res) => quorvoErrorReport.report({ api_url: 'close_client_promises', api_msg: { res } }),
      publicClassIpc.logFailure,
    );
    await Promise.allSettled(requests);
  }

  async leaveRoom(): Promise<void> {
    await this.services.room.leaveRoom().catch(publicClassIpc.logFailure);
  }

  private async tellOthers({ hasEnded }: Farewell, wasPushed: boolean): Promise<void> {
    const { quorvoTim } = this.services;
    const pause = wasPushed ? 'pauseStreaming' : 'pauseLive';
    await Promise.allSettled([
      quorvoTim.sendStatusSyncMsg(hasEnded ? 'endLive' : pause),
      !hasEnded && quorvoTim.sendSysIm({ system_type: 0, system_action: 'pauseLive', ...ownName() }),
      quorvoTim.sendStatusSyncMsg('updateOnlineList'),
    ]);
  }
}
