import { onMounted, ref, type Ref } from 'vue';

const canPlaySound = () => {
  const context = new AudioContext();
  const isAllowed = context.state === 'running';
  void context.close();
  return isAllowed;
};

/**
 * The page's player in the eyes of those who embed the page: while its element is paused, the live is silent. It
 * shows an empty picture, since what the teachers send is laid out above it.
 */
export function usePlayer(player: Ref<HTMLVideoElement | null>, setSound: (isOn: boolean) => void) {
  const isPlaying = ref(false);
  const play = () => void player.value?.play().catch(() => {});

  onMounted(() => {
    const video = player.value!;
    const canvas = document.createElement('canvas');
    canvas.getContext('2d')!.fillRect(0, 0, canvas.width, canvas.height);
    video.srcObject = canvas.captureStream(1);
    const follow = () => {
      isPlaying.value = !video.paused;
      setSound(isPlaying.value);
    };
    video.addEventListener('play', follow);
    video.addEventListener('pause', follow);
    setSound(false);
    // Without a click browsers keep a page silent.
    if (canPlaySound()) play();
  });

  return { isPlaying, play, pause: () => player.value?.pause() };
}
