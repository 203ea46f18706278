/*
 * Joins the room over the platform's socket connector and turns what it reports into two events:
 * whether the room was entered, and incoming chat records. `enterRoom` has to come first, since it
 * creates the connector that sending and the connection state rely on; before it, both answer
 * false. Progress and errors go to the KPI reports on the way.
 */
import { SocketImConnector, type EntryStep } from '@foundation/gateway';
import { bigClassKpiReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { ImCustomMsgKinds } from '@common/class-message-kinds';
import { usePersonalInfoModule } from '@classroom/store';
import type { RoomOptions } from '../room-options';
import type { WireRecord } from './records';

const STEPS: Record<EntryStep, string> = {
  gateConnected: 'quorvo-im init成功',
  serverConnected: 'quorvo-im connectIM连接成功',
  entered: 'quorvo-im joinroom成功',
  refused: 'quorvo-im joinroom失败',
  failed: 'quorvo-im joinroom请求失败',
};
const FAILURES = { reconnect_failed: 'quorvo-im 重连失败', connect_error: 'quorvo-im 连接错误' };

const ACCEPTED = 200;

/** `quorvoIm`: the platform's own message gateway, the second channel of the room's messages. */
export class GatewayChannel extends TinyEventEmitter<{
  'quorvoIm-enter-room': [entered: boolean];
  'quorvoIm-get-msg': [record: WireRecord];
}> {
  private connector: SocketImConnector | undefined;

  constructor(private readonly renewSign: () => Promise<string>) {
    super();
  }

  enterRoom({ userId, roomId, sdkInfo }: RoomOptions): void {
    const { avatar, user_name, class_no } = usePersonalInfoModule().getUserInfo;
    const data = {
      user_id: userId,
      room_id: roomId,
      class_no,
      user_type: usePersonalInfoModule().role,
      wx_avatar: avatar,
      wx_nickname: user_name,
      sign: sdkInfo.userSig,
      renewSign: this.renewSign,
    };
    const connector = new SocketImConnector(data, undefined, (step, detail) => this.follow(step, detail));
    this.connector = connector;
    // These errors are only reported. The entry event comes from `follow` alone, so they don't
    // change what listeners believe about the room.
    for (const [event, text] of Object.entries(FAILURES)) {
      connector.quorvoPomelo.on(event, (error) => report(text, String(error)));
    }
    connector.onChat(({ msg }) => this.receive(msg as WireRecord));
  }

  /**
   * Tells of the socket at this moment, not of the room: it can be true before `entered` has come.
   */
  get isConnected(): boolean {
    return this.connector?.socket?.connected ?? false;
  }

  /** Resolves with whether the gateway took it: without a connection it waits some seconds for one. */
  async sendMsg(record: WireRecord): Promise<boolean> {
    if (!this.connector) return false;
    // A rejection isn't caught here; `sendOnce` counts it like false.
    const { code, data } = await this.connector.send(record);
    // An answer with `data` counts as refused even with the right code: 200 without data gives
    // true, 200 with an object false.
    return code === ACCEPTED && !data;
  }

  private follow(step: EntryStep, detail: unknown): void {
    report(STEPS[step], detail);
    // The two connection steps before entry emit nothing, as the room can't be used yet.
    if (step === 'entered') this.emit('quorvoIm-enter-room', true);
    else if (step === 'refused' || step === 'failed') this.emit('quorvoIm-enter-room', false);
  }

  private receive(record: WireRecord): void {
    // The cast in `enterRoom` checks nothing, so null or a bare string is dropped before `type` is
    // read.
    if (!record || typeof record !== 'object') return;
    if (record.type === ImCustomMsgKinds.SET_ANSWER_MSG) {
      const report_content = JSON.stringify(record);
      bigClassKpiReport({ api_msg: 'qv-收到答题卡im消息', report_content }, { kpi_key: 'answerLog' });
    }
    this.emit('quorvoIm-get-msg', record);
  }
}

/**
 * Only an undefined detail is left out; null or false is still reported.
 */
function report(api_msg: string, detail?: unknown): void {
  bigClassKpiReport(
    { api_msg, ...(detail === undefined ? {} : { report_content: detail }) },
    { kpi_key: 'imInit' },
  );
}
