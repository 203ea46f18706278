// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { usePublicClassStore, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { useStartButton } from './use-start-button';

test('the page that was shown last is shown again, of the whiteboard or of the selected document', async () => {
  const shown: string[] = [];
  // Current page by file: the whiteboard's file stands at 2, the document at 4.
  const pages: Record<string, number> = { '#DEFAULT': 2, slides: 4 };
  const { enter } = openLive({
    services: {
      board: { board: { getFileInfo: (fid) => ({ currentPageIndex: pages[fid] }) as never } },
      presentation: {
        // Nothing is interrupted, so both presses go through without a question.
        isInterrupting: () => false,
        showWhiteboard: async (page) => void shown.push(`whiteboard ${page}`),
        showCourseware: async ({ fid }, page) => void shown.push(`${fid} ${page}`),
      },
    },
  });
  const { button } = enter(() => ({ button: useStartButton() }));
  const bar = useStatusBarModule();
  usePublicClassStore().coursewareListUsing = [{ file_id: 'm_1', fid: 'slides' }] as never;
  for (const mode of ['board', 'course'] as const) {
    bar.uiMode = mode;
    // Mode, document and page are read before the first await in show, so changing the mode for
    // the second press can't alter the first.
    button.value.run();
  }
  // run doesn't hand out its promise, so the test waits until both calls have arrived.
  await vi.waitFor(() => expect(shown).toEqual(['whiteboard 2', 'slides 4']));
});
