import { effectScope, reactive, watch } from 'vue';
import { useAuthModule, useRootStore, useStatusBarModule } from '@classroom/store';
import { contentOf, countElements, onBoardEvent, settlesOnBoard } from '@foundation/board';
import { t } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { dataUrlToFile } from '@foundation/utilities/files';
import { randomId } from '@foundation/utilities/text';
import { useClassroom } from '../../page';
import type { BoardService } from '../../services/board/board-service';
import type { ServicesRoot } from '../../services/services-root';
import { phoneUploadCode } from './phone-upload';
import { coursewareText } from './texts';

const LARGEST_BYTES = 10 * 1024 * 1024;
/** Warnings that a picture isn't on the board. */
const NOT_ADDED = [0, 10];

const failureText = ({ isPictureTooLarge }: BoardService): string =>
  coursewareText(isPictureTooLarge ? 'tooManyPixels' : 'notAdded');

type Source = 'picture' | 'screenshot';

/** Pictures from this computer, from screenshots and from a phone, on their way to the board. */
export class BoardPictures {
  private readonly root = useRootStore();
  private readonly auth = useAuthModule();
  private readonly network = useStatusBarModule();
  /** The notice of a screenshot that is being loaded. */
  private progress: Toast | undefined;
  private isUploading = false;
  /** From the phone, in the order in which they came. */
  readonly received = reactive<string[]>([]);

  constructor(private readonly services: ServicesRoot) {
    services.on('boardInitFinished', () => this.follow(services.quorvoBoard));
    if (services.quorvoBoard?.initFinished) this.follow(services.quorvoBoard);
    services.quorvoTim.on('get-scan-picture', (address) => {
      if (/^https?:\/\//i.test(address)) this.received.push(address);
    });
    watch(
      () => this.mayDraw,
      () => {
        if (!this.hasLostRight) return;
        this.forget();
        // The board ends with the class, and with it its reports.
        this.progress?.close();
      },
    );
  }

  get mayDraw(): boolean {
    return this.auth.getOwnBoardAuth && !this.root.afterClass;
  }

  /**
   * Whether a teacher has taken the right to draw away. During a break of the network nobody may draw, but that
   * ends with it.
   */
  private get hasLostRight(): boolean {
    return !this.mayDraw && this.network.online;
  }

  /** The board takes pictures now. */
  get isOpen(): boolean {
    return this.mayDraw && !this.auth.getIsMP4;
  }

  /** The QR code that leads a phone here. */
  async phoneCode(): Promise<string> {
    const { sign = '' } = await this.services.user.initUserInfo();
    return phoneUploadCode(sign);
  }

  private follow(board: BoardService | undefined): void {
    if (!board) return;
    board.on('uploadImgProgress', (percent) => {
      if (this.progress) this.progress.progress = percent;
      if (percent >= 100) this.isUploading = false;
    });
    board.on('getBoardCaptureData', (dataUrl) =>
      this.addFile(dataUrlToFile(dataUrl, `${randomId()}.png`), 'screenshot'),
    );
    onBoardEvent(board.board, 'TEB_WARNING', (code) => {
      if (NOT_ADDED.includes(code) && this.isUploading) toast.error(failureText(board));
    });
  }

  private refusal(source: Source): string {
    const what = coursewareText(source);
    if (this.root.afterClass) return coursewareText('classIsOver', { what });
    if (!this.network.online) return t('c_networkError');
    if (!this.auth.getOwnBoardAuth) return coursewareText('noRight', { what });
    return this.auth.getIsMP4 ? coursewareText('videoIsShown') : '';
  }

  addFile(file: File, source: Source): void {
    const refusal = this.refusal(source);
    if (refusal) {
      toast.info(refusal);
      return;
    }
    if (file.size > LARGEST_BYTES) {
      toast.error(coursewareText('pictureTooLarge'));
      return;
    }
    if (source === 'screenshot') {
      this.progress?.close();
      this.progress = toast.info({ message: t('c_loadingScreenshot'), progress: 0 });
    }
    this.isUploading = true;
    this.services.quorvoBoard?.addImage(file);
    this.services.sensorsLogService.sentLog('ADM01004_click_upload_pic');
  }

  /** All that the phone has sent; what can't be added waits for another try. */
  async addReceived(): Promise<void> {
    const addresses = this.forget();
    const board = this.services.quorvoBoard;
    const refusal = this.refusal('picture');
    if (refusal) toast.info(refusal);
    if (refusal || !board) return;
    // One by one: they load at different speeds, and their order counts.
    for (const address of addresses) {
      const before = countElements(contentOf(board.board), address);
      board.addImage(address);
      const isThere = await settlesOnBoard(board.board, (now) => countElements(now, address) > before);
      if (isThere) continue;
      toast.error(failureText(board));
      if (!this.hasLostRight && !board.isPictureTooLarge) this.received.push(address);
    }
  }

  forget(): string[] {
    return this.received.splice(0);
  }
}

let pictures: BoardPictures | undefined;

/** One for the page: what a phone sends is kept while no menu is open. */
export function useBoardPictures(): BoardPictures {
  const { services } = useClassroom();
  // Views come and go, this stays.
  return (pictures ??= effectScope(true).run(() => new BoardPictures(services))!);
}
