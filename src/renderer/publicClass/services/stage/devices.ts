import { ConnectStates, RoleTypes } from '@common/live-messages';
import { carryOut, leaveTrace, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { limitRate } from '@foundation/utilities/rate-limits';
import { Turns } from '@foundation/utilities/turns';
import { SETTLED_MS } from '../../constants/times';
import type { OnlineUser } from '../../records';
import { ownUserId, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';
import { liveCommands } from '../api';
import type { Device, ImService, Notices, RunService, StageDevices, StageReports } from '../contract';
import type { RoomService } from '../room/room-service';
import { isForMe, isSent } from './rules';

const CAMERA_QUESTION = 'camera';

const devicesOf = (camera: unknown, microphone: unknown) => `${Number(camera)} ${Number(microphone)}`;

interface Neighbours {
  room: Pick<RoomService, 'refreshOnlineUsers'>;
  quorvoTim: ImService;
  notices: Notices;
  readonly run: Pick<RunService, 'isOut'>;
}

/** Cameras and microphones of the stage: the own ones, and what teachers ask of each other and of students. */
export class LiveStageDevices implements StageDevices {
  private readonly turns = new Turns();
  /** The server has refused to take the last state. */
  private isUntold = false;
  /** The picture went with the last camera: nobody has turned it off. */
  private isCameraMissed = false;

  constructor(
    private readonly services: Neighbours,
    private readonly refresh: () => Promise<void>,
    private readonly reports: StageReports,
  ) {
    const { quorvoTim } = services;
    quorvoTim.on('switchOthersMic', (order) => {
      if (isForMe(order)) void this.obeyMicrophone(Boolean(Number(order.micOn)));
    });
    quorvoTim.on('switchOthersCamera', (order) => {
      if (isForMe(order)) void this.obeyCamera(Boolean(Number(order.cameraOn)));
    });
  }

  async switchCamera(isOn: boolean): Promise<void> {
    // The next camera turns it on.
    if (isOn && this.isCameraMissed) return;
    if (this.setCamera(isOn)) this.tellSwitched('camera', isOn);
    await this.report();
  }

  async followCamera(isThere: boolean): Promise<void> {
    if (isThere ? !this.isCameraMissed : !useStatusBarModule().iscameraOn) return;
    this.isCameraMissed = false;
    const switching = this.switchCamera(isThere);
    this.isCameraMissed = !isThere;
    await switching;
  }

  async switchMicrophone(isOn: boolean): Promise<void> {
    useStatusBarModule().micOn = isOn;
    this.tellSwitched('microphone', isOn);
    await this.report();
  }

  private tellSwitched(device: Device, isOn: boolean): void {
    const name = t(device === 'camera' ? 'l_CameraAlready' : 'l_MicAlready');
    publicClassReport({ content: `${name} ${t(isOn ? 'l_MicOn' : 'l_MicOff')}` });
    this.reports.emit('switched', device, isOn, 'self');
  }

  /** A client that begins anew finds its place on stage, with the devices as they were. */
  adopt({ camera_on, mic_on }: OnlineUser): void {
    useStatusBarModule().micOn = mic_on === 1;
    this.setCamera(camera_on === 1);
  }

  /**
   * With each list of the server; `own` is missing while this teacher is not on stage. He may have switched them on
   * his way there, another computer of his may have told something else, and he would believe to be heard.
   */
  compare(own: OnlineUser | undefined): void {
    if (!own) this.services.notices.dismissConfirm(CAMERA_QUESTION);
    const { iscameraOn, micOn } = useStatusBarModule();
    const isOther = own && devicesOf(own.camera_on, own.mic_on) !== devicesOf(iscameraOn, micOn);
    if (isOther || this.isUntold) void this.correct();
  }

  /** Two computers of one teacher don't correct each other without a pause. */
  private readonly correct = limitRate(async () => {
    // The other client of this teacher reports its own.
    if (!this.services.run.isOut) await this.report();
  }, SETTLED_MS);

  /** The picture that viewers get has a place for the camera as long as it is on. */
  private setCamera(isOn: boolean): boolean {
    const bar = useStatusBarModule();
    const isChange = bar.iscameraOn !== isOn;
    this.isCameraMissed = false;
    bar.iscameraOn = isOn;
    return isChange;
  }

  /** The server hears of the latest state, however often it changes while the network is slow or gone. */
  private async report(): Promise<void> {
    const bar = useStatusBarModule();
    const tell = () =>
      liveCommands.switchDevice({ userId: ownUserId(), cameraOn: bar.iscameraOn, micOn: bar.micOn });
    try {
      const isTold = await this.turns.take('own', async (isLatest) => {
        try {
          await untilAnswered(tell, isLatest);
          return true;
        } catch (error) {
          if (isLatest()) throw error;
          return false;
        }
      });
      // A newer state is on its way.
      if (!isTold) return;
    } catch (error) {
      leaveTrace(error);
      if (!this.isUntold) this.reports.emit('refused', 'devicesNotTold');
      this.isUntold = true;
      return;
    }
    this.isUntold = false;
    this.tellOthers();
  }

  private tellOthers(): void {
    this.services.quorvoTim.sendStatusSyncMsg('updateOnlineList').catch(leaveTrace);
    void this.refresh();
  }

  /* Orders of the host */

  private async obeyMicrophone(isOn: boolean): Promise<void> {
    useStatusBarModule().micOn = isOn;
    this.reports.emit('switched', 'microphone', isOn, 'host');
    await this.report();
  }

  /** Nobody is shown without his own word. */
  private async obeyCamera(isOn: boolean): Promise<void> {
    // The latest order counts.
    this.services.notices.dismissConfirm(CAMERA_QUESTION);
    const question = {
      title: t('l_invite_camera'),
      confirmText: t('c_openCamera'),
      confirmType: CAMERA_QUESTION,
    };
    if (isOn && !(await this.services.notices.isConfirmed(question))) return;
    if (isOn && this.isCameraMissed) {
      this.reports.emit('refused', 'noCamera');
      return;
    }
    this.setCamera(isOn);
    this.reports.emit('switched', 'camera', isOn, 'host');
    await this.report();
  }

  /* Orders to others */

  mayOperate(user: OnlineUser): boolean {
    if (user.role_type === RoleTypes.student) {
      return useMulTeachersModule().onStage && user.connect_state === ConnectStates.linked;
    }
    const room = useRoomModule();
    return room.isRoundTable && room.isHost;
  }

  private isAllowed(user: OnlineUser): boolean {
    if (this.mayOperate(user) && useMulTeachersModule().onStage) return true;
    this.reports.emit('refused', 'notOnStage');
    return false;
  }

  async switchOthersCamera(user: OnlineUser): Promise<void> {
    if (!this.isAllowed(user)) return;
    const isOn = user.camera_on === 1;
    if (user.can_switch_camera !== 1) {
      this.reports.emit('refused', isOn ? 'oldClientOff' : 'oldClientOn');
      return;
    }
    if (await this.order('switchOthersCamera', user, { cameraOn: !isOn })) {
      this.reports.emit('ordered', 'camera', !isOn, user);
    }
  }

  async switchOthersMicrophone(user: OnlineUser): Promise<void> {
    if (!this.isAllowed(user)) return;
    const isOn = user.mic_on === 1;
    if (isOn && user.role_type === RoleTypes.student) {
      await this.muteStudent(user);
    } else if (await this.order('switchOthersMic', user, { micOn: !isOn })) {
      this.reports.emit('ordered', 'microphone', !isOn, user);
    }
  }

  private order(
    kind: 'switchOthersCamera' | 'switchOthersMic',
    { user_id }: OnlineUser,
    data: { cameraOn: boolean } | { micOn: boolean },
  ): Promise<boolean> {
    return isSent(this.services.quorvoTim.sendStatusSyncMsg(kind, data, user_id), this.reports);
  }

  private async muteStudent(user: OnlineUser): Promise<void> {
    const { user_id, camera_on } = user;
    const cameraOn = camera_on === 1;
    const { room } = this.services;
    const findOut = async () => {
      await room.refreshOnlineUsers();
      const his = useMulTeachersModule().getOnStageUsers.find((one) => one.user_id === user_id);
      return his?.mic_on !== 1 || undefined;
    };
    try {
      await carryOut<unknown>(
        () => liveCommands.switchDevice({ userId: user_id, cameraOn, micOn: false }),
        findOut,
      );
    } catch (error) {
      leaveTrace(error);
      this.reports.emit('refused', 'microphoneNotSwitched');
      return;
    }
    this.reports.emit('ordered', 'microphone', false, user);
    this.tellOthers();
  }
}
