import { BOARD_DATA, LIVE_SYNC, type LiveSyncMessages } from '@common/live-messages';
import { LIVE_CANVAS } from '@common/live-picture';
import {
  AppScene,
  createLocalAvPlatform,
  RoleType,
  VideoResolution,
  VideoStreamType,
  type AvEngine,
} from '@platform/av-engine';
import { createImClient, type ImClient } from '@platform/im';
import { TEduBoard } from '@platform/whiteboard';

/** A teacher's side of a live, small enough for one page: it speaks to the platform as the client does. */

type Value = string | number | { [name: string]: Value } | Value[];

const HOME = '_live_client_sever/_live_client';
const CORNER = { width: 480, height: 270 };
const BESIDE = { width: 519, height: 290, top: 395, sharedTop: 148, sharedHeight: 784 };

/** Camera and shared stream: bottom right, bottom left, top left, top right, beside it left and right. */
function layout(index: number): Record<string, number> {
  const { width, height } = index > 3 ? BESIDE : CORNER;
  const isRight = [0, 3, 5].includes(index);
  const camera = {
    camera_x: isRight ? LIVE_CANVAS.width - width : 0,
    camera_width: width,
    camera_height: height,
  };
  if (index > 3) {
    return {
      ...camera,
      camera_y: BESIDE.top,
      append_stream_x: isRight ? 0 : width,
      append_stream_y: BESIDE.sharedTop,
      append_stream_width: LIVE_CANVAS.width - width,
      append_stream_height: BESIDE.sharedHeight,
    };
  }
  return {
    ...camera,
    camera_y: index < 2 ? LIVE_CANVAS.height - height : 0,
    append_stream_x: 0,
    append_stream_y: 0,
    append_stream_width: LIVE_CANVAS.width,
    append_stream_height: LIVE_CANVAS.height,
  };
}

function* entries(value: Value, name: string): Generator<[string, string]> {
  if (typeof value !== 'object') return yield [name, String(value)];
  for (const [key, entry] of Object.entries(value)) yield* entries(entry, name ? `${name}[${key}]` : key);
}

export class LiveTeacher {
  readonly heard: { kind: string; data: any }[] = [];
  readonly chat: any[] = [];
  room: any;
  engine!: AvEngine;
  board!: TEduBoard;
  private im!: ImClient;
  private shown: 'camera' | 'board' | 'screen' = 'camera';
  private place = 0;

  constructor(
    private readonly token: string,
    private readonly live: { alive_id: string; app_id: string; user_id: string },
  ) {}

  async ask(path: string, fields: Record<string, Value> = {}): Promise<any> {
    const response = await fetch(`/${path}?token=${this.token}`, {
      method: 'POST',
      body: new URLSearchParams([...entries({ ...this.live, ...fields }, '')]),
    });
    const { code, msg, data } = await response.json();
    if (code !== 0) throw new Error(`${path}: ${msg}`);
    return data;
  }

  async enter(): Promise<void> {
    await this.ask(`${HOME}/set_current_teacher`, { request_union_id: crypto.randomUUID() });
    this.room = await this.ask(`${HOME}/v2/room_info`);
    const { trtc_pc_sdk_app_id: appId, trtc_pc_sign: userSig, room_id, group_id, user_id } = this.room;
    await this.openMessages(appId, user_id, userSig, [room_id, group_id]);

    const platform = createLocalAvPlatform({ address: location.origin });
    await platform.prepare();
    this.engine = platform.createEngine();
    const entered = new Promise<void>((done) => this.engine.on('onEnterRoom', () => done()));
    this.engine.on('onUserVideoAvailable', (userId, isOn) => this.showOther(userId, isOn === 1));
    const account = { sdkAppId: Number(appId), roomId: Number(room_id), userId: user_id, userSig };
    this.engine.enterRoom({ ...account, role: RoleType.TRTCRoleAnchor }, AppScene.TRTCAppSceneLIVE);
    await entered;
    await this.ask(`${HOME}/v2/enter_room`);

    this.board = new TEduBoard({
      id: 'board',
      classId: room_id,
      sdkAppId: Number(appId),
      userId: user_id,
      userSig,
      server: location.origin,
      styleConfig: { globalBackgroundColor: '#18191F' },
    });
    this.board.on('TEB_SYNCDATA', (record) => void this.tell('', record as object, BOARD_DATA));
    this.board.setBrushColor('#ffcc00');
  }

  /** Camera and microphone on stage, and the stream to the viewers. */
  async start(): Promise<void> {
    this.engine.setVideoEncoderParam({
      videoResolution: VideoResolution.TRTCVideoResolution_1280_720,
      videoFps: 24,
      videoBitrate: 1600,
    });
    await this.join();
    await this.show(this.shown);
    await this.ask(`${HOME}/start_live`, { wy_roomid: this.room.wy_roomid });
    await this.ask('_alive/client/change_lecturer', { buz_data: { alive_id: this.live.alive_id } });
  }

  async join(): Promise<void> {
    this.engine.startLocalPreview(document.getElementById('own'));
    this.engine.startLocalAudio();
    const devices = { camera_on: 1, mic_on: 1, can_switch_camera: 1 };
    await this.ask(`${HOME}/v2/join_live`, { ...devices, user_type: 0, wy_roomid: this.room.wy_roomid });
  }

  async show(what: 'camera' | 'board' | 'screen', place = this.place): Promise<void> {
    if (what === 'screen' && this.shown !== 'screen') {
      this.engine.selectScreenCaptureTarget(
        1,
        '1',
        '',
        { left: 0, top: 0, right: 0, bottom: 0 },
        true,
        false,
      );
      this.engine.startScreenCapture(null, VideoStreamType.TRTCVideoStreamTypeSub);
    } else if (what !== 'screen' && this.shown === 'screen') this.engine.stopScreenCapture();
    Object.assign(this, { shown: what, place });
    const board = `tic_record_user_${this.room.trtc_pc_sdk_app_id}_${this.room.room_id}`;
    const stream = {
      camera: { append_stream: 0, append_stream_id: '' },
      board: { append_stream: 1, append_stream_id: board },
      screen: { append_stream: 2, append_stream_id: this.live.user_id },
    }[what];
    const { is_round_table_on: is_round_table } = this.room;
    await this.ask(`${HOME}/v2/update_template`, { is_round_table, ...layout(place), ...stream });
  }

  async say(text: string): Promise<void> {
    const comment_id = crypto.randomUUID().replaceAll('-', '');
    const { user_id, wx_avatar, wx_nickname, group_id } = this.room;
    const author = { user_id, user_type: 1, wx_avatar, wx_nickname, is_show: 1 };
    await this.write(group_id, { msg_content: text, content_type: 0, type: 0, comment_id, ...author });
    await this.ask('_alive/client/save_msg', {
      buz_data: {
        alive_id: this.live.alive_id,
        comment_id,
        content_type: 0,
        msg_content: text,
        msg_state: 0,
      },
    });
  }

  /** A system record in the viewers' group. */
  system = (system_action: string, fields: object = {}) =>
    this.write(this.room.group_id, { system_type: 0, system_action, ...fields });

  takeApplications = () => this.ask(`${HOME}/connect/set_connect_switch`, { state: 1 });
  agree = (userId: string) => this.ask(`${HOME}/connect/agree-applied`, { to_user_id: userId });
  invite = (userId: string, connect_mode = 1) =>
    this.ask(`${HOME}/connect/invite_connect`, { invite_user_id: userId, connect_mode });
  endConnection = (userId: string) => this.ask(`${HOME}/v2/quit_live`, { target_user_id: userId });
  signIn = (seconds: number) =>
    this.ask('_signin/publish', { buz_data: { alive_id: this.live.alive_id, type: seconds } });
  pause = () => this.ask(`${HOME}/stop_live`, { wy_roomid: this.room.wy_roomid });
  end = () =>
    this.ask('_alive/client/manual_stop', {
      buz_data: { alive_id: this.live.alive_id, room_id: this.room.group_id, action: 'stopAlive' },
    });

  /** A message to the other teachers. */
  tell<Kind extends keyof LiveSyncMessages>(
    kind: Kind | '',
    data: LiveSyncMessages[Kind] | object,
    extension = LIVE_SYNC,
  ) {
    const payload = { extension, description: kind, data: JSON.stringify(data) };
    const target = { to: this.room.room_id, conversationType: 'CONV_GROUP' as const };
    return this.im.sendMessage(this.im.createCustomMessage({ ...target, payload }));
  }

  private write(to: string, record: object) {
    const payload = { text: JSON.stringify({ msg_tag: crypto.randomUUID(), ...record }) };
    return this.im.sendMessage(this.im.createTextMessage({ to, conversationType: 'CONV_GROUP', payload }));
  }

  private async openMessages(SDKAppID: string, userID: string, userSig: string, groups: string[]) {
    this.im = createImClient({ SDKAppID, server: location.origin });
    this.im.on('MESSAGE_RECEIVED', ({ data }) => {
      for (const { type, payload } of data) {
        if (type === 'TIMTextElem') this.chat.push(JSON.parse(payload.text));
        if (type !== 'TIMCustomElem') continue;
        if (payload.extension === BOARD_DATA) this.board?.addSyncData(JSON.parse(payload.data));
        else this.heard.push({ kind: payload.description, data: JSON.parse(payload.data) });
      }
      this.onNews();
    });
    const ready = new Promise<void>((done) => this.im.on('SDK_READY', () => done()));
    await this.im.login({ userID, userSig });
    await ready;
    for (const groupID of groups) await this.im.joinGroup({ groupID, type: 'GRP_AVCHATROOM' });
  }

  private showOther(userId: string, isOn: boolean): void {
    const id = `other-${userId}`;
    document.getElementById(id)?.remove();
    if (!isOn) return this.engine.stopRemoteView(userId);
    const view = Object.assign(document.createElement('div'), { id, className: 'picture' });
    document.getElementById('pictures')!.append(view);
    this.engine.startRemoteView(userId, view);
  }

  onNews = (): void => {};
}

const STYLE = `body{margin:0;font:14px system-ui,sans-serif;background:#12151b;color:#eee}main{display:grid;gap:8px;padding:8px}
#pictures{display:flex;gap:8px}.picture{width:240px;height:135px;background:#000}#board{width:640px;height:360px}
ul{height:140px;overflow:auto;margin:0;padding:0 16px}button,select,input{font:inherit;margin:0 4px 4px 0;padding:4px 10px}`;

/** The page by hand: everything that `LiveTeacher` does has a button. */
export async function openTeacher(...given: ConstructorParameters<typeof LiveTeacher>): Promise<LiveTeacher> {
  const teacher = new LiveTeacher(...given);
  document.body.innerHTML = `<style>${STYLE}</style><main><div id="buttons"></div>
    <div id="pictures"><div id="own" class="picture"></div></div><div id="board"></div><ul id="news"></ul></main>`;
  const buttons = document.getElementById('buttons')!;
  const news = document.getElementById('news')!;
  const note = (text: string) => {
    news.append(Object.assign(document.createElement('li'), { textContent: text }));
    news.scrollTop = news.scrollHeight;
  };
  const add = (name: string, act: () => unknown) => {
    const button = Object.assign(document.createElement('button'), { textContent: name });
    button.onclick = () => void Promise.resolve(act()).catch((error) => note(String(error)));
    buttons.append(button);
  };
  const input = document.createElement('input');
  const applicant = () =>
    teacher.heard.findLast(({ kind }) => kind === 'apply_connect')?.data[0]?.from_user_id;
  const speaker = () => teacher.chat.findLast(({ user_type }) => user_type === 0)?.user_id;
  add('Start', () => teacher.start());
  for (const what of ['camera', 'board', 'screen'] as const) add(what, () => teacher.show(what));
  for (const place of [0, 1, 2, 3, 4, 5]) add(`Layout ${place}`, () => teacher.show(teacher['shown'], place));
  add('Join stage', () => teacher.join());
  add('Take applications', teacher.takeApplications);
  add('Agree to last applicant', () => teacher.agree(applicant()));
  add('Invite last speaker', () => teacher.invite(speaker()));
  add('Sign-in 60 s', () => teacher.signIn(60));
  add('Pause', teacher.pause);
  add('End', teacher.end);
  buttons.append(input);
  add('Say', () => teacher.say(input.value));
  let shown = 0;
  teacher.onNews = () => {
    for (const { wx_nickname, msg_content } of teacher.chat.slice(shown)) {
      if (wx_nickname) note(`${wx_nickname}: ${typeof msg_content === 'string' ? msg_content : '[…]'}`);
    }
    shown = teacher.chat.length;
  };
  await teacher.enter();
  return teacher;
}
