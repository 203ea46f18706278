/**
 * Runs in each document that the preview shows. A live that starts by itself would play the teacher's own
 * voice back; it is paused until the teacher has once clicked into the preview.
 */
export const SILENCE_PLAYER = `{
  const CLICKED = 'previewClicked';
  const click = () => sessionStorage.setItem(CLICKED, '1');
  const silence = () => {
    if (!sessionStorage.getItem(CLICKED)) document.getElementById('livePlayerInstance')?.pause?.();
  };
  document.addEventListener('pointerdown', click, { capture: true, once: true });
  document.addEventListener('play', silence, { capture: true, once: true });
}`;
