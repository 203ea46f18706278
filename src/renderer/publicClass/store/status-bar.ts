import { defineStore } from 'pinia';
import type { Bounds } from '@common/geometry';
import { LIVE_CANVAS, SHARED_STREAMS, StreamKinds, type SharedKind } from '@common/live-picture';
import { BoardStates, MixModes, type BoardState, type MixMode, type UiMode } from '../constants/streams';
import { USUAL_DEFINITION } from '../constants/definitions';
import { BOARD_RETRY_MS } from '../constants/times';
import { ownUserId } from './identity';
import { layoutOf } from './layout';
import { useMulTeachersModule } from './mul-teachers';
import { useRoomModule } from './room';

interface MixPositions {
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
  /** The stream beside the cameras in this client's next layout. */
  shared: SharedKind | undefined;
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
  /** User id of the member whose screen is shown. */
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
  /** Sound and picture don't reach the room, whether or not the messages do. */
  isOutside: boolean;
}

/** The layout of the viewers' picture, as it is sent to the server. */
export interface MixTemplate extends MixPositions {
  appendStream: number;
  appendStreamId: string | null;
}

let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** The picture that viewers see, the own devices, and what the room shows. */
export const useStatusBarModule = defineStore('statusBarModule', {
  state: (): StatusBarState => ({
    shared: undefined,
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
    isOutside: false,
  }),
  getters: {
    /** The camera has its place in the picture as long as it is on. */
    getCurrentMode: ({ shared, iscameraOn }): MixMode => {
      if (!shared) return iscameraOn ? 'camera' : 'empty';
      return iscameraOn ? `camera_${shared}` : shared;
    },
    mixin(): number {
      return MixModes[this.getCurrentMode];
    },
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
      const { boardId, getScreenSharingUser } = useMulTeachersModule();
      const stream = this.shared ? SHARED_STREAMS[this.shared] : 'camera';
      // The list learns of the own share only from this layout; elsewhere than at a round table it is the only one.
      const isOwnScreen = this.selectedScreenId !== null || !useRoomModule().isRoundTable;
      const ids = {
        camera: null,
        board: boardId,
        screen: (!isOwnScreen && getScreenSharingUser?.user_id) || ownUserId(),
      };
      return { ...this.getPositionParams, appendStream: StreamKinds[stream], appendStreamId: ids[stream] };
    },
    getRateModel: (state): number => (useRoomModule().qualitySwitch ? state.rateModel : USUAL_DEFINITION),
  },
  actions: {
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
