import { useIntervalFn } from '@vueuse/core';
import { computed, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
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
import { MusicStatus, twoDecimals, useMusicProgress } from './use-music-progress';
import { useMusicVolume } from './use-music-volume';

const MOST_FAILURES = 3;
const LOST_CHECK_MS = 3000;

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

  const { info, state, position, follow, begin, forget: forgetProgress } = useMusicProgress();
  const volume = useMusicVolume(() => info.id);

  /** Failures in a row. After the first ones the music is loaded again by itself, after the last one it pauses. */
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
      if (record.status === MusicStatus.ERROR) return fail();
      const element = service.getElementList().find(({ elementId }) => elementId === record.id);
      // The message that it was closed comes before its removal from the board, or after.
      if (!element || record.id === closedId) return;
      if (record.id !== info.id) {
        begin(record.id);
        failures = 0;
        volume.apply();
      }
      if (record.status === MusicStatus.LOADED) {
        failures = 0;
        // A board that was made anew begins at full volume.
        volume.apply();
      }
      if (record.id !== store.getMusicId || !store.getMusicStatus) {
        store.commit('setMusicObj', { id: record.id, name: musicName(element.url), status: true });
      }
      follow(record);
    }),
  ]);

  function forget(): void {
    forgetProgress();
    store.commit('setMusicObj', { id: '', name: '', status: false });
  }

  let closedId = '';
  /** Another music may play by the time that this is heard. */
  function followClosing(elementId: string): void {
    closedId = elementId;
    if (elementId === info.id || elementId === store.getMusicId) forget();
  }

  // During a break of the connection the closing is missed; the board itself knows of it.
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
  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.CLOSE_MUSIC_MSG}`, ({ data }) => followClosing(data.elementId)),
    quorvoMsg.on(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, shareMusic),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.LESSON_STATE_MSG}`, shareMusic),
  );
  watch(
    () => useAuthModule().getIsCapture,
    (isCaptured) => isCaptured && isStaff && pause(),
  );

  const isLocked = computed(() => {
    const opener = useToolsModule().getAudioUsedKey;
    return !root.inClass && Boolean(opener) && opener !== ownId;
  });

  return {
    state,
    position,
    isLocked,
    duration: computed(() => info.duration),
    clock: computed(() => `${secondsToClock(info.progress)} / ${secondsToClock(info.duration)}`),
    sound: volume,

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
