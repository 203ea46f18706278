import { createPinia, setActivePinia } from 'pinia';
import { shallowReactive } from 'vue';
import type { DeviceEvents } from '@foundation/devices/device-service';
import { createPage } from '@foundation/page';
import type { FakeShellOptions } from '@foundation/testing/fake-shell';
import { enterView, setPageStage, type Answers } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../bridge';
import type { PublicClassPage } from '../page';
import type { OnlineUser, RoomInfo } from '../records';
import type { ChatMessage, SystemRecord } from '../services/chat/records';
import type {
  AvEvents,
  ImEvents,
  PresentationEvents,
  RunEvents,
  ScreenShareEvents,
  ScreenShareState,
} from '../services/contract';
import { roomService } from '../services/room/room-service';
import type { LiveServices } from '../services/services-root';
import { useMulTeachersModule, useRoomModule } from '../store';

export const OWN_ID = 'u_me';
/** Path of the commands of a live room. */
export const LIVE = '/_live_client_sever/_live_client/';

/** A teacher on stage, with camera and microphone. */
export const teacher = (user_id: string, fields: Partial<OnlineUser> = {}) =>
  ({
    user_id,
    user_name: user_id,
    user_type: 0,
    role_type: 1,
    on_stage: 1,
    camera_on: 1,
    mic_on: 1,
    sort: 0,
    ...fields,
  }) as OnlineUser;

/** The messaging service without channels. */
export class FakeIm extends TinyEventEmitter<ImEvents> {
  /** Orders, oldest first: to the teachers "kind" or "kind target", to everybody "all: kind". */
  readonly status = 'joined';
  readonly told: string[] = [];
  /** Messages of the chat, oldest first. */
  readonly said: ChatMessage[] = [];
  /** Nothing gets through. */
  isCutOff = false;

  async sendStatusSyncMsg(kind: string, _data?: object, target?: string): Promise<void> {
    this.send(() => this.told.push(target ? `${kind} ${target}` : kind));
  }
  async sendSysIm({ system_action }: SystemRecord): Promise<void> {
    this.send(() => this.told.push(`all: ${system_action}`));
  }
  async sendNormalIm(message: ChatMessage): Promise<void> {
    this.send(() => this.said.push(message));
  }
  untilSent<Result>(sending: Promise<Result>): Promise<Result> {
    return sending;
  }
  async allSent(): Promise<void> {}
  async logout(): Promise<void> {}
  quitGroup(): void {}

  private send(keep: () => void): void {
    if (this.isCutOff) throw new Error('No connection');
    keep();
  }

  /** Something arrives, well-formed or not. */
  hear(kind: keyof ImEvents, record: unknown = {}): void {
    this.emit(kind, record as never);
  }
}

function fakeAv() {
  const current: ScreenShareState = { state: 'none' };
  const screen = {
    current: shallowReactive(current),
    getSources: () => [],
    choose() {},
    callOff() {},
    stop() {},
  };
  const device = { deviceId: 'd_1', deviceName: 'First' };
  const devices = {
    getCameraDevicesList: () => [device],
    getCurrentCameraDevice: () => device,
    getMicDevicesList: () => [device],
    getCurrentMicDevice: () => device,
  };
  return Object.assign(new TinyEventEmitter<AvEvents>(), {
    devices: Object.assign(new TinyEventEmitter<DeviceEvents>(), devices),
    screen: Object.assign(new TinyEventEmitter<ScreenShareEvents>(), screen),
    exitRoom() {},
  });
}

/** What a fake may leave out: members of a service, and fields of what they answer. */
type Part<Real> = Real extends (...given: infer Given) => infer Result
  ? (...given: Given) => Result extends Promise<infer Answer> ? Promise<PartOrNothing<Answer>> : Part<Result>
  : Real extends object
    ? { [Member in keyof Real]?: Part<Real[Member]> }
    : Real;
type PartOrNothing<Answer> = [Answer] extends [void] ? unknown : Part<Answer>;

interface LiveOptions {
  userId?: string;
  /** What the room's record says beyond its ids. */
  room?: Partial<RoomInfo>;
  /** Who is in the room. */
  users?: Partial<OnlineUser>[];
  /** The fakes that a test needs beyond the usual ones. */
  services?: Part<LiveServices>;
  answers?: Answers;
  shell?: FakeShellOptions;
}

/** The live's page with fake services: composables run in it, and services beside it, as in the real one. */
export function openLive(options: LiveOptions = {}) {
  const { userId = OWN_ID, room, users, answers, shell } = options;
  const settings = { real_user_id: userId, publicClass: '{"alive_id":"l_1","app_id":"shop"}' };
  const stage = setPageStage(answers, { ...shell, settings: { ...settings, ...shell?.settings } });
  const pinia = createPinia();
  setActivePinia(pinia);
  useRoomModule().setRoomInfo({ user_id: userId, alive_id: 'l_1', app_id: 'shop', ...room });
  if (users) useMulTeachersModule().setOnlineUsers(users);

  const im = new FakeIm();
  const av = fakeAv();
  const fakes: Record<string, object> = {
    room: { ...roomService },
    quorvoTim: im,
    quorvoTrtc: av,
    materials: Object.assign(new TinyEventEmitter(), { shown: [] }),
    presentation: Object.assign(new TinyEventEmitter<PresentationEvents>(), {
      isInterrupting: () => false,
      showCamera: async () => {},
      beginLive() {},
    }),
    claimed: Promise.resolve(),
    run: Object.assign(new TinyEventEmitter<RunEvents>(), { isOut: false }),
    notices: { isConfirmed: async () => true, dismissConfirm() {} },
    heat: { count() {} },
    quorvoErrorReport: { report() {} },
    sensorsLogService: { click() {} },
  };
  for (const [name, fake] of Object.entries<object>(options.services ?? {})) {
    const usual = fakes[name];
    fakes[name] = usual ? Object.assign(usual, fake) : fake;
  }
  const services = Object.assign(new TinyEventEmitter(), fakes) as unknown as LiveServices;
  const page = createPage<PublicClassPage>({ ipc: publicClassIpc, services });
  return {
    ...stage,
    /** Also what a service under test gets as its neighbours. */
    services,
    im,
    av,
    /** For tests that mount a view. */
    plugins: [pinia, page],
    /** Runs a composable inside a mounted view; `leave` unmounts it. */
    enter: <Result>(use: () => Result) => enterView(use, pinia, page),
  };
}
