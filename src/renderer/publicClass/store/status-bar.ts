import { defineStore } from 'pinia';
import type { Bounds } from '@common/geometry';
import { LIVE_CANVAS } from '@common/live-picture';
import {
  BoardStates,
  MixModes,
  StreamKinds,
  type BoardState,
  type MixMode,
  type SharedKind,
  type UiMode,
} from '../constants/streams';
import { USUAL_DEFINITION } from '../constants/definitions';
import { BOARD_RETRY_MS } from '../constants/times';
import { ownUserId } from './identity';
import { layoutOf } from './layout';
import { useMulTeachersModule } from './mul-teachers';
import { useRoomModule } from './room';

export interface MixPositions {
  cameraX: number;
  cameraY: number;
  cameraWidth: number;
  cameraHeight: number;
  appendStreamX: number;
  appendStreamY: number;
  appendStreamWidth: number;
  appendStreamHeight: number;
}

interface StatusBarState extends MixPositions {
  mixin: number;
  positionTemplate: number;
  iscameraOn: boolean;
  micOn: boolean;
  mirror: boolean;
  deviceIdMap: { camera: string; microphone: string; speaker: string };
  /** The computer's sound is shared with the screen. */
  desktopAudioOn: boolean;
  selectedScreenId: string | null;
  selectedScreenName: string | null;
  selectedScreenType: number | null;
  /** Whose screen is shown. */
  remoteSubId: string;
  uiMode: UiMode;
  /** Definition level, 0 to 3; -1 until one is chosen. */
  rateModel: number;
  beautyState: { mode: boolean; type: string; beauty: number; white: number };
  online: boolean;
  isUnusualNetwork: boolean;
  boardState: number;
  /** Share links: web page, mini program, short. */
  aliveRoomUrl: string;
  littleProgramUrl: string;
  shortUrl: string;
  /** Another teacher has taken over; this teacher has entered elsewhere. */
  beenTicked: boolean;
  singleTick: boolean;
  defaultDeviceTestEnd: boolean;
  showPreview: boolean;
  showDeviceTest: boolean;
  /** A service of the room could not start: the live can't begin. */
  serviceNotReady: boolean;
}

/** What the server is told of the picture that the viewers see. */
export interface MixTemplate extends MixPositions {
  appendStream: number;
  appendStreamId: string | null | undefined;
}

let retryTimer: ReturnType<typeof setTimeout> | undefined;

const nameOf = (mode: number): MixMode =>
  (Object.keys(MixModes) as MixMode[]).find((name) => MixModes[name] === mode) ?? 'empty';

const withCamera = (mode: MixMode): MixMode => {
  if (mode === 'empty') return 'camera';
  return mode === 'screen' || mode === 'board' || mode === 'course' ? `camera_${mode}` : mode;
};

const withoutCamera = (mode: MixMode): MixMode =>
  mode === 'camera' ? 'empty' : (mode.replace('camera_', '') as MixMode);

/** The picture that viewers see, the own devices, and what the room shows. */
export const useStatusBarModule = defineStore('statusBarModule', {
  state: (): StatusBarState => ({
    mixin: MixModes.camera,
    positionTemplate: 0,
    cameraX: 0,
    cameraY: 0,
    cameraWidth: 480,
    cameraHeight: 270,
    appendStreamX: 0,
    appendStreamY: 0,
    appendStreamWidth: LIVE_CANVAS.width,
    appendStreamHeight: LIVE_CANVAS.height,
    iscameraOn: true,
    micOn: true,
    mirror: true,
    deviceIdMap: { camera: '', microphone: '', speaker: '' },
    desktopAudioOn: false,
    selectedScreenId: null,
    selectedScreenName: null,
    selectedScreenType: null,
    remoteSubId: '',
    uiMode: 'camera',
    rateModel: -1,
    beautyState: { mode: true, type: 'TRTCBeautyStyleSmooth', beauty: 5, white: 5 },
    online: true,
    isUnusualNetwork: false,
    boardState: BoardStates.notReady,
    aliveRoomUrl: '',
    littleProgramUrl: '',
    shortUrl: '',
    beenTicked: false,
    singleTick: false,
    defaultDeviceTestEnd: false,
    showPreview: false,
    showDeviceTest: false,
    serviceNotReady: false,
  }),
  getters: {
    getCurrentMode: (state): MixMode => nameOf(state.mixin),
    getPositionParams: (state): MixPositions => ({
      cameraX: state.cameraX,
      cameraY: state.cameraY,
      cameraWidth: state.cameraWidth,
      cameraHeight: state.cameraHeight,
      appendStreamX: state.appendStreamX,
      appendStreamY: state.appendStreamY,
      appendStreamWidth: state.appendStreamWidth,
      appendStreamHeight: state.appendStreamHeight,
    }),
    getUpdateTemplateParam(): MixTemplate {
      const teachers = useMulTeachersModule();
      const shared = withoutCamera(this.getCurrentMode);
      const positions = this.getPositionParams;
      if (shared === 'empty') return { ...positions, appendStream: StreamKinds.user, appendStreamId: null };
      return shared === 'screen'
        ? {
            ...positions,
            appendStream: StreamKinds.screen,
            // The list learns of the own share only from this template.
            appendStreamId:
              this.selectedScreenId === null
                ? (teachers.getScreenSharingUser?.user_id ?? ownUserId())
                : ownUserId(),
          }
        : { ...positions, appendStream: StreamKinds.board, appendStreamId: teachers.boardId };
    },
    getRateModel: (state): number => (useRoomModule().qualitySwitch ? state.rateModel : USUAL_DEFINITION),
  },
  actions: {
    updateMixin(mode: MixMode | number) {
      this.mixin = typeof mode === 'number' ? mode : MixModes[mode];
      this.updateMixinPosition();
    },
    setCombineMixinMode(shared: SharedKind) {
      this.updateMixin(this.iscameraOn ? `camera_${shared}` : shared);
    },
    /** The places stay: the camera may come back. */
    detachCamera() {
      this.mixin = MixModes[withoutCamera(this.getCurrentMode)];
    },
    toggleCameraMode() {
      const mode = this.getCurrentMode;
      const isWith = mode.startsWith('camera');
      this.mixin = MixModes[isWith ? withoutCamera(mode) : withCamera(mode)];
    },
    updateMixinPosition() {
      const size = { width: this.cameraWidth, height: this.cameraHeight };
      const { camera, shared } = layoutOf(this.positionTemplate, size);
      const place = (name: 'camera' | 'appendStream', { x, y, width, height }: Bounds) =>
        Object.assign(this, {
          [`${name}X`]: x,
          [`${name}Y`]: y,
          [`${name}Width`]: width,
          [`${name}Height`]: height,
        });
      place('camera', camera);
      place('appendStream', shared);
    },
    setCameraSize({ width, height }: { width: number; height: number }) {
      this.cameraWidth = width;
      this.cameraHeight = height;
    },
    /** A board that tries again has failed unless it succeeds in time. */
    setBoardState(state: BoardState) {
      clearTimeout(retryTimer);
      this.boardState = BoardStates[state];
      if (state !== 'retry') return;
      retryTimer = setTimeout(() => (this.boardState = BoardStates.fail), BOARD_RETRY_MS);
    },
    updateDeviceId(ids: Partial<StatusBarState['deviceIdMap']>) {
      Object.assign(this.deviceIdMap, Object.fromEntries(Object.entries(ids).filter(([, id]) => id)));
    },
    selectScreen(source?: { id: string; name: string; type: number }) {
      this.selectedScreenId = source?.id ?? null;
      this.selectedScreenName = source?.name ?? null;
      this.selectedScreenType = source?.type ?? null;
    },
  },
});
