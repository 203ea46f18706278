import { useIntervalFn } from '@vueuse/core';
import { computed, onScopeDispose, reactive, ref, watch } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAuthModule,
  useBoardModule,
  usePersonalInfoModule,
  useRootStore,
  useToolsModule,
} from '@classroom/store';
import { followBoard } from '@foundation/board';
import { toast } from '@foundation/ui';
import { secondsToClock } from '@foundation/utilities/time';
import { useClassroom } from '../../../page';
import { boardText } from '../texts';

/** What the board tells of its music. */
const Status = {
  ERROR: 1,
  LOADING: 2,
  LOADED: 3,
  PLAYED: 4,
  TIME: 5,
  PAUSED: 6,
  ENDED: 8,
  WAITING: 9,
  PLAYING: 10,
} as const;
export type MusicState = 'loading' | 'playing' | 'paused';

const MOST_FAILURES = 3;
const LOST_CHECK_MS = 3000;
const NO_MUSIC = { id: '', status: 0, progress: 0, duration: 0 };

const twoDecimals = (value: number) => Math.round(value * 100) / 100;

/** The words after the address's first "=" are the music's name. */
export function musicName(address = ''): string {
  const name = address.slice(address.indexOf('?') + 1).split('=')[1];
  if (!address.includes('?') || !name) return boardText('audioFile');
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** The music on the board: everybody hears it in step, the teaching side plays it. */
export function useBoardMusic() {
  const { services } = useClassroom();
  const { quorvoMsg } = services;
  const store = useBoardModule();
  const root = useRootStore();
  const { getSelfUserId: ownId, selfIsStaff: isStaff } = usePersonalInfoModule();

  const info = reactive({ ...NO_MUSIC });
  const state = ref<MusicState>('paused');
  let stateBeforeLoading: MusicState = 'paused';
  /** 0 to 1. A place that was chosen ahead stays shown until the music has come there. */
  const position = ref(0);
  let toldPosition = 0;

  function followState(status: number): void {
    if (status === Status.LOADING || status === Status.WAITING) {
      if (state.value !== 'loading') stateBeforeLoading = state.value;
      state.value = 'loading';
    } else if (status === Status.PLAYED) state.value = 'playing';
    else if (status === Status.PAUSED || status === Status.ENDED) state.value = 'paused';
    else if (state.value === 'loading') {
      state.value = status === Status.PLAYING ? 'playing' : stateBeforeLoading;
    }
  }

  function followPosition({ status, progress, duration }: typeof info): void {
    if (!duration) return;
    const told = twoDecimals(progress / duration);
    const isNew = ([Status.ENDED, Status.LOADED, Status.WAITING] as number[]).includes(status);
    if (told < position.value && !isNew && position.value !== toldPosition) return;
    position.value = told;
    toldPosition = told;
  }

  /** In a row; the music is loaded again by itself, then whoever plays it decides. */
  let failures = 0;

  function fail(): void {
    failures += 1;
    if (failures <= MOST_FAILURES) {
      services.quorvoBoard?.board.refresh();
      return;
    }
    state.value = 'paused';
    if (isStaff) toast.error(boardText('musicFailed'));
  }

  followBoard(services, (service) => [
    service.on('audioStatusChanged', (record) => {
      if (record.status === Status.ERROR) return fail();
      const element = service.getElementList().find(({ elementId }) => elementId === record.id);
      // The message that it was closed comes before its removal from the board, or after.
      if (!element || record.id === closedId) return;
      if (record.id !== info.id) {
        Object.assign(info, NO_MUSIC, { id: record.id });
        state.value = 'paused';
        stateBeforeLoading = 'paused';
        failures = 0;
        position.value = 0;
        toldPosition = 0;
        applyVolume();
      }
      if (record.status === Status.LOADED) {
        failures = 0;
        // A board that was made anew begins at full volume.
        applyVolume();
      }
      if (record.id !== store.getMusicId || !store.getMusicStatus) {
        store.commit('setMusicObj', { id: record.id, name: musicName(element.url), status: true });
      }
      followState(record.status);
      Object.assign(info, record);
      followPosition(info);
    }),
  ]);

  function forget(): void {
    Object.assign(info, NO_MUSIC);
    store.commit('setMusicObj', { id: '', name: '', status: false });
  }

  let closedId = '';
  /** Another music may play by the time that this is heard. */
  function followClosing(elementId: string): void {
    closedId = elementId;
    if (elementId === info.id || elementId === store.getMusicId) forget();
  }

  // Who was cut off missed that it was closed; the board itself knows.
  useIntervalFn(() => {
    const board = services.quorvoBoard;
    if (!store.getMusicStatus || !info.id || !board?.initFinished) return;
    if (!board.getElementList().some(({ elementId }) => elementId === info.id)) forget();
  }, LOST_CHECK_MS);

  const pause = () => services.quorvoBoard?.board.pauseAudio(info.id);

  /** From the class's begin on everybody hears the same. */
  function shareMusic(): void {
    if (!isStaff) return;
    services.quorvoBoard?.board.setSyncAudioStatusEnable(true);
    if (state.value === 'playing') pause();
  }
  const subscriptions = [
    quorvoMsg.on(`getCustomMsg-${Kinds.CLOSE_MUSIC_MSG}`, ({ data }) => followClosing(data.elementId)),
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, shareMusic),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.LESSON_STATE_MSG}`, shareMusic),
  ];
  onScopeDispose(() => subscriptions.forEach((stop) => stop()));
  watch(
    () => useAuthModule().getIsCapture,
    (isCaptured) => isCaptured && isStaff && pause(),
  );

  const isLocked = computed(() => {
    const opener = useToolsModule().getAudioUsedKey;
    return !root.inClass && Boolean(opener) && opener !== ownId;
  });

  /* Volume: everybody's own. */

  const volume = reactive({ volume: 1 });
  let volumeBeforeMute = 1;

  function applyVolume(): void {
    const board = services.quorvoBoard?.board;
    board?.setAudioVolume(info.id, volume.volume);
    board?.muteAudio(info.id, volume.volume === 0);
  }
  function setVolume(size: number): void {
    volume.volume = size;
    applyVolume();
  }

  return {
    state,
    position,
    isLocked,
    duration: computed(() => info.duration),
    clock: computed(() => `${secondsToClock(info.progress)} / ${secondsToClock(info.duration)}`),
    sound: {
      state: volume,
      setVolume,
      toggleMute(): void {
        if (volume.volume === 0) return setVolume(volumeBeforeMute);
        volumeBeforeMute = volume.volume;
        setVolume(0);
      },
    },

    toggle(): void {
      const board = services.quorvoBoard?.board;
      if (isLocked.value) return;
      if (state.value === 'playing') return pause();
      if (failures > MOST_FAILURES) {
        failures = 0;
        board?.refresh();
      }
      board?.playAudio(info.id);
    },
    seek(fraction: number): void {
      const seconds = twoDecimals(fraction * info.duration);
      if (isLocked.value || !info.duration || seconds < 0) return;
      services.quorvoBoard?.board.seekAudio(info.id, seconds);
      position.value = fraction;
    },
    close(): void {
      const elementId = info.id || store.getMusicId;
      quorvoMsg.sentCustomMsg({ type: Kinds.CLOSE_MUSIC_MSG, data: { elementId } });
      services.quorvoBoard?.board.removeElement(elementId);
      followClosing(elementId);
    },
  };
}
