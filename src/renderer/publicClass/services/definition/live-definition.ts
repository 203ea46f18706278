/*
 * Sets the picture quality of a live: the server is told first, then this client's stream and the
 * status bar follow. The room's default, the start of a class and the teacher's own choice all go
 * through `order`, which takes turns under one key, so a request can find out that a newer one has
 * replaced it.
 */
import { watch } from 'vue';
import { leaveTrace, untilAnswered } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { Turns } from '@foundation/utilities/turns';
import { DEFINITIONS, HIGHEST_DEFINITION, USUAL_DEFINITION } from '../../constants/definitions';
import { isOwn, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { liveCommands } from '../api';
import type { AvService, DefinitionService } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';

interface Neighbours {
  quorvoTrtc: Pick<AvService, 'setVideoModel'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
}

/** A teacher who only watches a colleague's running live doesn't change its quality. */
function isOthersLive(): boolean {
  const { streamPushing, roomInfo } = useRoomModule();
  return streamPushing && !usePublicClassStore().inClass && !isOwn(roomInfo.main_user_id);
}

/** Definition of the live's picture: the server mixes it, this client's streams fit it. */
export class LiveDefinition implements DefinitionService {
  private readonly turns = new Turns();
  private isChosen = false;
  /**
   * True after an order that was applied here without telling the server, because the live is a
   * colleague's; each order sets it afresh.
   */
  isUntold = false;

  constructor(private readonly services: Neighbours) {
    const bar = useStatusBarModule();
    const room = useRoomModule();
    const first = () => (room.clientUseHighDefinition ? HIGHEST_DEFINITION : USUAL_DEFINITION);
    // The shop's switches may arrive after the room.
    watch(
      () => (room.roomInfoReady && room.qualitySwitch ? first() : undefined),
      (level) => void (level !== undefined && !this.isChosen && this.begin(level)),
    );
    // A colleague may have told the server another one since.
    watch(
      () => usePublicClassStore().inClass,
      (isLive) => void (isLive && this.order(bar.rateModel).catch(leaveTrace)),
    );
    watch(
      () => bar.mixin,
      () => this.services.quorvoTrtc.setVideoModel(bar.getRateModel),
    );
  }

  /**
   * A failed default still leaves a definite level: the usual one is applied on this client alone,
   * after `order` has reported the failure.
   */
  private async begin(level: number): Promise<void> {
    await this.order(level).catch(() => this.apply(USUAL_DEFINITION));
  }

  private apply(level: number): void {
    this.services.quorvoTrtc.setVideoModel(level);
    useStatusBarModule().rateModel = level;
  }

  change(level: number): Promise<boolean> {
    // Set before the request, so a room default that arrives while it is running, or after it
    // failed, no longer replaces the teacher's choice.
    this.isChosen = true;
    return this.order(level);
  }

  /**
   * Resolves to true once the level is applied and to false when a newer order made a failure
   * irrelevant; other failures are reported and rethrown.
   */
  private async order(level: number): Promise<boolean> {
    const definition = DEFINITIONS[level]!;
    try {
      const isDone = await this.turns.take('level', async (isLatest) => {
        try {
          this.isUntold = isOthersLive();
          if (!this.isUntold) await untilAnswered(() => liveCommands.updateQuality(definition), isLatest);
        } catch (error) {
          // Only the latest order may fail loudly: an older one that breaks off would otherwise
          // make `begin` apply the usual level over the newer choice.
          if (isLatest()) throw error;
          return false;
        }
        this.apply(level);
        return true;
      });
      if (!isDone) return false;
      publicClassReport({ typeName: 'common_active', content: `切换清晰度至：${level}` });
      return true;
    } catch (error) {
      this.services.quorvoErrorReport.report({ api_url: 'change_quality_error', api_msg: String(error) });
      throw error;
    }
  }
}
