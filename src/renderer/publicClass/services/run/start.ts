import { nextTick } from 'vue';
import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';
import { isUnanswered, untilAnswered } from '@foundation/http';
import { publicClassIpc } from '../../bridge';
import { useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';
import { liveCommands } from '../api';
import type { LayoutService, StageService } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import { reportedStep } from '../reports/reported-step';
import type { RoomService } from '../room/room-service';
import type { Presenter } from './presenter';

/** Waits before each look whether the stream has reached the viewers. */
const PUSH_CHECKS_MS = [0, 600, 1200, 2400, 4800, 5000];
/** Without a network each look takes long, too. */
const LONGEST_PUSH_MS = 20_000;
const PUSH_STATES: Record<number, PushOutcome> = { 0: 'notPushed', 1: 'pushed', 2: 'notPushed' };

/** "pushed": viewers get a stream, and it has not been said whose. */
type PushOutcome = 'onAir' | 'pushed' | 'notPushed' | 'unknown';

interface Neighbours {
  room: RoomService;
  readonly claimed: Promise<unknown>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  readonly layouts: Pick<LayoutService, 'begin'>;
  readonly stage: Pick<StageService, 'quit' | 'refresh'>;
}

/** The way of a live to its viewers: on stage, laid out, taken by the server, pushed. */
export class LiveStart {
  private push: Promise<PushOutcome> = new Promise(() => {});
  private count = 0;
  isGivenUp = false;

  constructor(
    private readonly services: Neighbours,
    private readonly presenter: Presenter,
    /** The teacher has left, or goes on with another client. */
    private readonly isOut: () => boolean,
  ) {}

  /** Resolves when the server has taken the live. */
  async begin(): Promise<void> {
    const { room, quorvoErrorReport, layouts, stage } = this.services;
    const { isRoundTable } = useRoomModule();
    const { iscameraOn, micOn } = useStatusBarModule();
    const isNewOnStage = !isRoundTable && !useMulTeachersModule().onStage;
    const api_msg = isRoundTable ? 'roundTable' : 'default';
    quorvoErrorReport.report({ api_url: 'start_live', api_code: 200, api_msg });
    try {
      await this.step('join_live', 'user', room.userJoinLive(iscameraOn, micOn));
      if (isRoundTable) {
        // The layout follows the list: what a guest shows stays in the picture.
        await stage.refresh();
        await nextTick();
      }
      await layouts.begin();
      this.checkIsHere();
      await this.step('start_live', 'startStreamMixin', this.askServer());
      this.checkIsHere();
    } catch (error) {
      quorvoErrorReport.report({ api_url: 'start_live_incomplete', api_code: 500, api_msg: error });
      // Another teacher was quicker: the stage is his.
      if (isNewOnStage && !this.isOut()) await stage.quit().catch(publicClassIpc.logFailure);
      throw error;
    }
  }

  private checkIsHere(): void {
    if (this.isOut()) throw new Error('The teacher has left during the start');
  }

  private async step(name: string, type: string, request: Promise<unknown>): Promise<void> {
    const report = (api_msg: object) =>
      this.services.quorvoErrorReport.report({
        api_url: `_live_client_sever/_live_client/${name}`,
        api_msg: { ...api_msg, type },
      });
    try {
      report({ res: await reportedStep(name, request) });
    } catch (error) {
      report({ err: error });
      throw error;
    }
  }

  /** Should the answer be lost, the stream itself tells whether the server has taken the live. */
  private async askServer(): Promise<unknown> {
    this.count += 1;
    this.isGivenUp = false;
    this.presenter.forget();
    this.push = this.presenter.untilOwn().then(() => 'onAir');
    try {
      return await Promise.race([liveCommands.startStreamMixin(), this.push]);
    } catch (failure) {
      if (!isUnanswered(failure)) throw failure;
      if ((await this.followPush(() => !this.isOut())) === 'onAir') return undefined;
      this.takeBack();
      throw failure;
    }
  }

  /** Asks whether the stream has reached the viewers until it has: the server needs a while. */
  async followPush(isWanted: () => boolean): Promise<PushOutcome> {
    const end = steadyNow() + LONGEST_PUSH_MS;
    const ask = async (): Promise<PushOutcome> =>
      PUSH_STATES[(await liveCommands.getPushState()).push_state] ?? 'unknown';
    let outcome: PushOutcome = 'unknown';
    for (const pause of PUSH_CHECKS_MS) {
      const look = wait(pause)
        .then(ask)
        .catch(() => 'unknown' as const);
      outcome = await Promise.race([this.push, look]);
      if (outcome === 'onAir' || !isWanted() || steadyNow() > end) break;
    }
    return outcome;
  }

  /** Gives a failed start up, also once its stream comes out later. */
  takeBack(): void {
    const { count } = this;
    const isWanted = () => count === this.count && !this.isOut();
    this.isGivenUp = true;
    this.services.claimed
      .then(() => isWanted() && untilAnswered(() => liveCommands.stopStreamMixin(), isWanted))
      .catch(publicClassIpc.logFailure);
  }
}
