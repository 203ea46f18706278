import type { BoardCore } from './core';
import type { BoardEventQueue, TranscodeProgress } from './events';
import { transcode, upload } from './sync/uploads';

/**
 * The board's own conversion: uploads a document and reports the progress; the caller adds the result to the board. The
 * documents that teachers upload don't come here, but through the drive or a live's library.
 */
export async function transcodeDocument(
  core: BoardCore,
  events: BoardEventQueue,
  file: File,
  userData: unknown,
): Promise<void> {
  const tell = (state: Partial<TranscodeProgress>) =>
    events.emit('TEB_TRANSCODEPROGRESS', {
      code: 0,
      message: '',
      status: 'UPLOADING',
      progress: 0,
      userData,
      resultUrl: '',
      title: file.name,
      pages: 0,
      resolution: '',
      ...state,
    });
  try {
    const task = await upload(core.access, file, 'documents', (part) =>
      tell({ progress: Math.round(part * 100) }),
    );
    tell({ status: 'CREATED' });
    await transcode(core.access, task, tell);
  } catch (error) {
    tell({ status: 'ERROR', message: error instanceof Error ? error.message : String(error) });
  }
}
