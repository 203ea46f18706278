import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import {
  AppScene,
  createLocalAvPlatform,
  RoleType,
  VideoMirrorType,
  VideoResolution,
  type VideoEncoderParams,
} from '@platform/av-engine';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import type { LiveConnection } from '../live-connection';
import type { ViewerEntry } from '../wire';

/** A student's camera is small in the picture. */
const OWN_CAMERA: VideoEncoderParams = {
  videoResolution: VideoResolution.TRTCVideoResolution_640_360,
  videoFps: 15,
  videoBitrate: 400,
};
const ENTER_AGAIN_MS = 3000;
/** The student is not seen or not heard. */
const DEVICE_ERRORS: number[] = [
  ENGINE_ERRORS.noCamera,
  ENGINE_ERRORS.cameraRefusedBySystem,
  ENGINE_ERRORS.cameraNotAuthorised,
  ENGINE_ERRORS.cameraInUse,
  ENGINE_ERRORS.cameraCannotOpen,
  ENGINE_ERRORS.microphoneNotAuthorised,
  ENGINE_ERRORS.microphoneInUse,
  ENGINE_ERRORS.microphoneCannotOpen,
];
const AGREED = 2;
const VIDEO = 1;

/** Sound and pictures: received as long as somebody streams, sent while this student is on stage. */
export function useMedia({ state, ask }: LiveConnection, { account, viewer }: ViewerEntry) {
  const platform = createLocalAvPlatform({ address: location.origin });
  const engine = platform.createEngine();
  const isInRoom = ref(false);
  const isBroken = ref(false);
  /** The server is out of reach; pictures that come from teachers directly go on. */
  const isLost = ref(false);
  const devices = reactive({ camera: true, microphone: true });
  const problem = ref(false);
  /** Where the own picture stands in the live's. */
  let ownView: HTMLElement | null = null;
  let again: ReturnType<typeof setTimeout> | undefined;

  function enter(): void {
    clearTimeout(again);
    if (!state.value?.on_air) return;
    engine.enterRoom(
      {
        sdkAppId: Number(account.app_id),
        roomId: Number(account.room_id),
        userId: viewer.user_id,
        userSig: account.sign,
        role: RoleType.TRTCRoleAudience,
      },
      AppScene.TRTCAppSceneLIVE,
    );
  }
  engine.on('onEnterRoom', (result) => {
    isInRoom.value = result > 0;
    isBroken.value = result <= 0;
    isLost.value = false;
    if (result <= 0) again = setTimeout(enter, ENTER_AGAIN_MS);
  });
  engine.on('onConnectionLost', () => (isLost.value = true));
  engine.on('onConnectionRecovery', () => (isLost.value = false));
  engine.on('onExitRoom', () => {
    isInRoom.value = false;
    isBroken.value = isLost.value;
    isLost.value = false;
  });
  watch(
    () => state.value?.on_air === true,
    (isOnAir) => {
      clearTimeout(again);
      if (isOnAir) enter();
      else if (isInRoom.value) engine.exitRoom();
    },
    { immediate: true },
  );

  /** Only who stands on stage is heard. */
  watch(
    () =>
      (state.value?.stage ?? []).flatMap(({ user_id, user_type, on_stage }) =>
        user_type === 0 && user_id !== viewer.user_id ? [`${on_stage} ${user_id}`] : [],
      ),
    (members) => {
      for (const member of members) engine.muteRemoteAudio(member.slice(2), !member.startsWith('1'));
    },
    { immediate: true },
  );

  const connection = computed(() => state.value?.connection);
  const isOnStage = computed(() => isInRoom.value && (connection.value?.state ?? 0) >= AGREED);
  const sendsCamera = computed(() => isOnStage.value && connection.value?.mode === VIDEO);

  async function followStage(): Promise<void> {
    if (!isOnStage.value) {
      engine.stopLocalPreview();
      engine.stopLocalAudio();
      engine.switchRole(RoleType.TRTCRoleAudience);
      return;
    }
    // Asks for camera and microphone, which mere watching never does.
    await platform.prepare();
    if (!isOnStage.value) return;
    problem.value = false;
    Object.assign(devices, { camera: sendsCamera.value, microphone: true });
    engine.switchRole(RoleType.TRTCRoleAnchor);
    engine.setVideoEncoderParam(OWN_CAMERA);
    engine.startLocalAudio();
    engine.setAudioCaptureVolume(100);
    if (sendsCamera.value) engine.startLocalPreview(ownView);
    await ask('connected').catch(() => {});
  }
  watch(isOnStage, () => void followStage());
  const noticeProblem = (code: number) => {
    if (isOnStage.value && DEVICE_ERRORS.includes(code)) problem.value = true;
  };
  engine.on('onError', noticeProblem);
  engine.on('onWarning', noticeProblem);

  function tellDevices(): void {
    void ask('switch_device', {
      camera_on: devices.camera ? 1 : 0,
      mic_on: devices.microphone ? 1 : 0,
    }).catch(() => {});
  }

  onScopeDispose(() => {
    clearTimeout(again);
    engine.destroy();
  });

  return {
    engine,
    isBroken,
    isLost,
    isOnStage,
    sendsCamera,
    devices,
    problem,
    /** Without sound nothing of it is received. */
    setSound: (isOn: boolean) => engine.setDefaultStreamRecvMode(isOn, true),
    /** Null: it is out of sight, and whoever is on stage is still seen by the others. */
    showOwn(view: HTMLElement | null): void {
      ownView = view;
      if (!view) return;
      engine.setLocalRenderParams({ mirrorType: VideoMirrorType.TRTCVideoMirrorType_Enable });
      engine.startLocalPreview(view);
    },
    switchCamera(): void {
      devices.camera = !devices.camera;
      if (devices.camera) engine.startLocalPreview(ownView);
      else engine.stopLocalPreview();
      tellDevices();
    },
    switchMicrophone(): void {
      devices.microphone = !devices.microphone;
      engine.setAudioCaptureVolume(devices.microphone ? 100 : 0);
      tellDevices();
    },
  };
}

export type Media = ReturnType<typeof useMedia>;
