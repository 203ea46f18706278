/*
 * Builds a room's people strip in one of two ways, so that the cost of the real view can be
 * compared with that of plain video. `showBare` drives the engine directly and gives each picture
 * an empty box. `showClass` fills the stores, wraps the same kind of engine in `TrtcService`,
 * stands in for the other services and mounts `VideoArea`. Both draw into `head` and enter the
 * room of the given account, and `picturesShown` counts the result for either.
 */
import { createPinia, setActivePinia } from 'pinia';
import { createApp, h } from 'vue';
import '@foundation/theme/theme.css';
import { useOperateAuthModule, usePersonalInfoModule, useRootStore } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { createPage } from '@foundation/page';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { createLocalAvPlatform, type AvEngine } from '@platform/av-engine';
import type { ClassroomPage } from '../../src/renderer/bigClass/page';
import { TrtcService } from '../../src/renderer/bigClass/services/trtc/trtc-service';
import VideoArea from '../../src/renderer/bigClass/views/room/VideoArea.vue';
import type { AvAccount } from './av-member';

/** A class's people in a page of their own, or as many bare pictures, for measurements. */

const ROOM = 'position: relative; display: flex; flex-direction: column; width: 1120px; height: 630px';
const STRIP = 'display: flex; justify-content: center; gap: 4px; height: 104px; padding: 4px';
const VOLUME_REPORT_MS = 200;

document.documentElement.dataset.theme = 'dark';
document.body.innerHTML = `
  <main id="live-room" style="--room-width: 1120px; ${ROOM}">
    <div id="live-head" style="height: 104px"></div>
    <div id="live-body" style="flex: 1"><div id="content" style="height: 100%"></div></div>
  </main>`;
const head = document.getElementById('live-head')!;

/**
 * The platform has to be prepared before it can give an engine, hence the two steps.
 */
async function createEngine({ address }: AvAccount): Promise<AvEngine> {
  const platform = createLocalAvPlatform({ address });
  await platform.prepare();
  return platform.createEngine();
}

/** Pictures in a row, and nothing else. */
export async function showBare(account: AvAccount): Promise<void> {
  const engine = await createEngine(account);
  head.style.cssText = STRIP;
  const addView = () => {
    const view = document.createElement('div');
    view.style.width = '182px';
    return head.appendChild(view);
  };
  engine.setVideoEncoderParam({ videoResolution: 2, videoFps: 15, videoBitrate: 100 });
  engine.startLocalPreview(addView());
  engine.startLocalAudio();
  engine.enableAudioVolumeEvaluation(VOLUME_REPORT_MS);
  // Registered before `enterRoom`, so that people who are already in the room are not missed.
  engine.on('onUserVideoAvailable', (userId) => engine.startRemoteView(userId, addView()));
  const { appId: sdkAppId, userSig, roomId, userId } = account;
  engine.enterRoom({ sdkAppId, userSig, roomId, userId }, 0);
}

/** Sends nothing, and every message arrives. */
class Messages extends TinyEventEmitter<Record<string, [object]>> {
  private lastId = 0;

  sentCustomMsg(message: { type: number }): object {
    const sent = { ...message, id: String(++this.lastId), userId: 'teacher' };
    // Emitted in a microtask, so the caller holds the returned message before its success is
    // reported. The first message of type 5 gets the id "1" and is reported as
    // `sendCustomSuccess-5`.
    queueMicrotask(() => this.emit(`sendCustomSuccess-${message.type}`, sent));
    return sent;
  }
}

/**
 * Holds only some of a member's fields, which is why it needs the cast; a view that reads another
 * field finds it undefined until it is added here.
 */
const recordOf = (user_id: string, role: 0 | 1, on_platform: 0 | 1) =>
  ({
    ...{ user_id, user_name: user_id, role, on_platform, is_online: 1, is_assistant: 0, terminal_type: 1 },
    ...{ is_forbid_camera: 0, is_forbid_microphone: 0, is_forbid_board: 1, on_board: 0, reward: 0 },
  }) as MemberRecord;

/** The own user is the teacher; `onPodium` have their pictures in the strip, `others` only listen. */
export async function showClass(account: AvAccount, onPodium: string[], others: string[]): Promise<void> {
  installFakeShell();
  const pinia = createPinia();
  // Makes the stores usable here, outside any component; the calls below depend on it.
  setActivePinia(pinia);
  const members = useOperateAuthModule();
  const own = recordOf(account.userId, 0, 0);
  usePersonalInfoModule().initUserInfo({ ...own, role: 0 });
  useRootStore().commit('setLessonState', 1);
  // Everyone is in the store before the view is mounted, so its first drawing already has the full
  // class.
  for (const record of [
    own,
    ...others.map((id) => recordOf(id, 1, 0)),
    ...onPodium.map((id) => recordOf(id, 1, 1)),
  ]) {
    members.addNewUser(record);
  }

  const quorvoTrtc = new TrtcService(await createEngine(account));
  // Answers the podium calls at once with the same result, without a server.
  const done = () => Promise.resolve({ operation_flag: 1 });
  const courseManage = { getBackground: () => undefined, updatePodiumList: done, updatePlatformState: done };
  const services = {
    quorvoTrtc,
    quorvoMsg: new Messages(),
    courseManage,
    sensorsLogService: { sentLog() {} },
  };
  // The cast hides that most of the page is absent. When the view starts to use another service,
  // it has to be added to `services`.
  const page = { ipc: {}, services } as unknown as ClassroomPage;
  const { appId: sdkAppId, userSig, roomId, userId } = account;
  quorvoTrtc.enterRoom({
    ...{ appScene: 0, userId, roomId: String(roomId), role: 0, lessonId: '', onPlatform: true },
    ...{ sdkInfo: { sdkAppId, userSig }, isHiddenVideo: false, _trtcVideoOptions: {}, domId: '', dom: null },
  });
  // Uses the same pinia that was filled above; a new one would show an empty class.
  createApp({ render: () => h(VideoArea) })
    .use(pinia)
    .use(createPage(page))
    .mount(head);
}

/**
 * A `readyState` above 2 means that the video has its current picture and data to go on, so
 * elements still waiting for a stream are left out.
 */
export const picturesShown = () =>
  [...document.querySelectorAll('video')].filter(({ readyState }) => readyState > 2).length;
