import { computed, onScopeDispose, reactive, watch } from 'vue';
import { ConnectStates, RoleTypes } from '@common/live-messages';
import { StreamKinds } from '@common/live-picture';
import {
  createLocalAvPlatform,
  RoleType,
  VideoMirrorType,
  VideoResolution,
  type VideoEncoderParams,
} from '@platform/av-engine';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import type { LiveConnection } from '../live-connection';
import type { ViewerEntry } from '../wire';
import { useAvRoom } from './use-av-room';
import { useSilence } from './use-silence';

/** A student's camera is small in the picture. */
const OWN_CAMERA: VideoEncoderParams = {
  videoResolution: VideoResolution.TRTCVideoResolution_640_360,
  videoFps: 15,
  videoBitrate: 400,
};
const FIELDS = { camera: 'camera_on', microphone: 'mic_on' } as const;

type Device = keyof typeof FIELDS;
const DEVICES = Object.keys(FIELDS) as Device[];
/** The student is not seen or not heard. */
const DEVICE_ERRORS: Record<Device, number[]> = {
  camera: [
    ENGINE_ERRORS.noCamera,
    ENGINE_ERRORS.cameraRefusedBySystem,
    ENGINE_ERRORS.cameraNotAuthorised,
    ENGINE_ERRORS.cameraInUse,
    ENGINE_ERRORS.cameraCannotOpen,
  ],
  microphone: [
    ENGINE_ERRORS.microphoneNotAuthorised,
    ENGINE_ERRORS.microphoneInUse,
    ENGINE_ERRORS.microphoneCannotOpen,
  ],
};

/** Sound and pictures: received as long as somebody streams, sent while this student is on stage. */
export function useMedia(live: LiveConnection, entry: ViewerEntry) {
  const { state, ask } = live;
  const { viewer } = entry;
  const platform = createLocalAvPlatform({ address: location.origin });
  const engine = platform.createEngine();
  const { isInRoom, isBroken, isLost } = useAvRoom(engine, live, entry);
  const silence = useSilence(engine, live, () => isInRoom.value && !isLost.value);
  const devices = reactive({ camera: true, microphone: true });
  const hasFailed = reactive({ camera: false, microphone: false });
  /** Where the own picture stands in the live's. */
  let ownView: HTMLElement | null = null;

  /** Only who stands on stage is heard, and no student whom a teacher has silenced. */
  watch(
    () =>
      (state.value?.stage ?? []).flatMap(({ user_id, user_type, on_stage, role_type, mic_on }) => {
        const isHeard = on_stage && (role_type !== RoleTypes.student || mic_on);
        return user_type === StreamKinds.camera && user_id !== viewer.user_id
          ? [`${isHeard ? 1 : 0} ${user_id}`]
          : [];
      }),
    (members) => {
      for (const member of members) engine.muteRemoteAudio(member.slice(2), !member.startsWith('1'));
    },
    { immediate: true },
  );

  const connection = computed(() => state.value?.connection);
  const isOnStage = computed(() => isInRoom.value && (connection.value?.state ?? 0) >= ConnectStates.agreed);
  /** As the server has it. */
  const own = computed(() =>
    state.value?.stage.find(
      ({ user_id, user_type }) => user_type === StreamKinds.camera && user_id === viewer.user_id,
    ),
  );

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
    Object.assign(hasFailed, { camera: false, microphone: false });
    engine.switchRole(RoleType.TRTCRoleAnchor);
    engine.setVideoEncoderParam(OWN_CAMERA);
    engine.startLocalAudio();
    // After a break, too, devices that were off stay off.
    for (const device of DEVICES) {
      set(device, untold[device] ? devices[device] : own.value?.[FIELDS[device]] === 1);
    }
    await ask('connected').catch(() => {});
  }
  watch(isOnStage, () => void followStage());
  const noticeProblem = (code: number) => {
    if (!isOnStage.value) return;
    for (const device of DEVICES) if (DEVICE_ERRORS[device].includes(code)) hasFailed[device] = true;
  };
  engine.on('onError', noticeProblem);
  engine.on('onWarning', noticeProblem);
  engine.on('onDeviceOpened', (device) => {
    if (device !== 'speaker') hasFailed[device] = false;
  });

  function set(device: Device, isOn: boolean): void {
    devices[device] = isOn;
    if (device === 'microphone') engine.setAudioCaptureVolume(isOn ? 100 : 0);
    else if (isOn) engine.startLocalPreview(ownView);
    else engine.stopLocalPreview();
  }

  /** Switches that are on their way: what the server says of these is older. */
  const untold = { camera: 0, microphone: 0 };
  async function change(device: Device): Promise<void> {
    set(device, !devices[device]);
    untold[device] += 1;
    await ask('switch_device', { [FIELDS[device]]: devices[device] ? 1 : 0 }).catch(() => {});
    untold[device] -= 1;
    obey();
  }

  /** Teachers turn devices off, but never on. */
  function obey(): void {
    for (const device of DEVICES) {
      const isOff = own.value?.[FIELDS[device]] === 0 && !untold[device];
      if (isOnStage.value && isOff && devices[device]) set(device, false);
    }
  }
  watch(own, obey);

  onScopeDispose(() => engine.destroy());

  return {
    engine,
    isBroken,
    isLost,
    silence,
    isOnStage,
    devices,
    /** A device that should be on doesn't work. */
    hasProblem: computed(() => DEVICES.some((device) => devices[device] && hasFailed[device])),
    /** Without sound nothing of it is received. */
    setSound: (isOn: boolean) => engine.setDefaultStreamRecvMode(isOn, true),
    /** Null hides the own picture here; the others still see it. */
    showOwn(view: HTMLElement | null): void {
      ownView = view;
      if (!view) return;
      engine.setLocalRenderParams({ mirrorType: VideoMirrorType.TRTCVideoMirrorType_Enable });
      engine.startLocalPreview(view);
    },
    switchCamera: () => change('camera'),
    switchMicrophone: () => change('microphone'),
  };
}

export type Media = ReturnType<typeof useMedia>;
